/*
 * Writes artists, songs, plays, playlists and reports, then asks for the library, a search, the
 * member's own lists and the desk where a moderator works. Songs and playlists are found again by
 * their number, so the questions can name one that is known to exist.
 */
import { ANYBODY, ME, one, rows, text, type Years } from '../years.ts'

/**
 * The divisors follow the yearly amounts: 30,000 plays for 150 songs make n / 200, and 5000 items
 * for 500 playlists make n / 10. Every hundredth playlist is the asking member's, so playlist 100,
 * which the question opens, is theirs; it holds the items 990 to 999, songs 91 to 100. The songs
 * are written without a status, so the library question relies on what the table gives them.
 */
export default {
  written: [
    rows(
      'tav_viveverove_artists',
      { aYear: 40 },
      {
        owner_id: ANYBODY,
        artist_name: `'Artist ' || n`,
        legal_name: `'Ada Obi'`,
        role: `'Singer'`,
        genre: `'Highlife'`,
        location: `'Arkelo'`,
        email: `'ada@arkelo.example'`,
        phone: `'+234 803 000 0000'`,
        biography: text(400),
        rights_confirmed: 'true',
        status: `'approved'`,
        submitted_at: 'at',
      },
    ),
    rows(
      'tav_viveverove_tracks',
      { aYear: 150 },
      {
        id: one('song'),
        title: `'Song ' || n`,
        artist: `'Artist ' || n % 400`,
        details: text(400),
        lyrics: text(1000),
        kind: `'audio'`,
        owner_id: ANYBODY,
        media_path: `n || '/media.mp3'`,
        created_at: 'at',
      },
    ),
    rows(
      'app.recording_plays',
      { aYear: 30_000 },
      { member_id: ANYBODY, track_id: one('song', '1 + n / 200'), day: 'at::date' },
    ),
    rows(
      'tav_viveverove_playlists',
      { aYear: 500 },
      {
        id: one('playlist'),
        owner_id: `case when n % 100 = 0 then ${ME} else ${ANYBODY} end`,
        name: `'Songs'`,
      },
    ),
    rows(
      'tav_viveverove_playlist_items',
      { aYear: 5000 },
      { playlist_id: one('playlist', '1 + n / 10'), track_id: one('song', '1 + n % 150'), created_at: 'at' },
    ),
    rows(
      'tav_viveverove_reports',
      { aYear: 20 },
      { track_id: one('song'), reason: text(60), created_at: 'at', closed_at: 'at' },
    ),
  ],
  questions: {
    'the music library': {
      ask: `select id, title, artist, plays from tav_viveverove_tracks
        where status = 'visible' order by created_at desc limit 100`,
    },
    'a member’s own songs': { ask: `select id, title from tav_viveverove_tracks where owner_id = ${ME}` },
    'a search for a song': {
      ask: `select id, title from tav_viveverove_search('song 12')`,
      because: 'looks through all, once somebody has typed',
    },
    'a member’s playlists': { ask: 'select id, name from tav_viveverove_playlists' },
    'a playlist': {
      ask: `select * from tav_viveverove_playlist_items where playlist_id = ${one('playlist', '100')}`,
    },
    'what waits at the music desk': { ask: 'select * from tav_viveverove_waiting()', by: 'moderator' },
  },
} satisfies Years
