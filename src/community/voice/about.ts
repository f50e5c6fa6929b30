import type { About } from '../../core/features/feature'

// The board is ready and not open yet: no menu, address or control leads here. `npm run dev` shows it at /test/voice.html.
export default {
  places: {
    voice: {
      address: '#community-voice',
      closed: true,
      section: 'communityVoiceView',
      opener: 'openVoice',
    },
  },
  load: () => import('./voice'),
} satisfies About

declare module '../../core/features/feature' {
  interface Community {
    openVoice(): void
  }
}
