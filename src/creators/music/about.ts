import type { About } from '../../core/features/feature'

export default {
  places: {
    viveverove: {
      address: '#viveverove',
      label: 'Arkelo Viveverove',
      tall: true,
      menu: [60, 'Arkelo Viveverove'],
      preview: [
        'Arkelo Viveverove',
        'Music, playlists and recordings from our community.',
        'Sign in to listen and build playlists. Artists apply for moderator approval before uploading.',
      ],
      search: [
        '🎵',
        'Arkelo Viveverove',
        'Music, playlists and recordings from our community.',
        'songs artists albums listen',
        170,
      ],
    },
  },
  entries: {
    'music-desk': { who: 'moderators', icon: 'viveverove', tool: [36, 'Music reports & artists'] },
  },
  owner: {
    'music-upload': ['media', 10, '♫ Upload song'],
    viveverove: ['media', 20, 'Music library'],
    'artist-review': ['media', 30, 'Review artists', 'viveverove', 'TavroArtists.openReviews'],
  },
  taps: ['music-desk', 'data-owner-music-upload'],
  offers: {
    TavroViveverove: ['sync', 'stop', 'openUpload'],
    TavroArtists: ['load', 'check', 'open', 'openUpload', 'openReviews'],
  },
  load: () => import('./music'),
  watch: () => import('./waiting'),
  watchFor: 'moderators',
} satisfies About
