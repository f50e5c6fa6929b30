import type { About } from '../../core/features/feature'

export default {
  taps: [
    'lk-*',
    'data-hall',
    'data-lh',
    'data-live-audio',
    'data-live-camera',
    'data-live-fit',
    'data-lr',
    'data-teach-board',
  ],
  adds: ['session-stage', 'session-hall'],
  offers: {
    TavroLiveRoom: ['goLive', 'end', 'stopRecording'],
    TavroLiveHall: ['endPrompt'],
  },
  load: () => import('./room'),
  watch: () => import('./hand-alerts'),
} satisfies About
