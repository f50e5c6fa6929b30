import type { About } from '../core/features/feature'

// Places that are being set up. Whoever brings one names it in an `about.ts` of their own, which takes over at once; what
// stands here under the same name may go then.
export default {
  announced: true,
  places: {
    viveverove: {
      address: '#viveverove',
      tall: true,
      menu: [60, 'Arkelo Viveverove'],
      preview: [
        'Arkelo Viveverove',
        'Music, playlists and recordings from our community.',
        'Sign in to listen and build playlists. Artists apply for moderator approval before uploading.',
      ],
    },
  },
  owner: {
    'music-upload': ['media', 10, '♫ Upload song', 'viveverove', 'TavroArtists.openUpload'],
    viveverove: ['media', 20, 'Music library'],
    'artist-review': ['media', 30, 'Review artists', 'viveverove', 'TavroArtists.openReviews'],
  },
} satisfies About
