/*
 * Fills the game rooms and their invitations, then asks for the open tables of one game.
 */
import { ANYBODY, rows, type Years } from '../years.ts'

/**
 * Both tables build the code from the same md5 of n, so invitation 7 carries the code of room 7.
 * Odd rooms are whot and those up to 30 wait, which leaves fifteen waiting tables of that game.
 */
export default {
  written: [
    rows(
      'app.game_rooms',
      { once: 500 },
      {
        code: `upper(left(md5(n::text), 12))`,
        game: `case when n % 2 = 0 then 'ludo' else 'whot' end`,
        is_public: 'true',
        state: `jsonb_build_object('players', '[]'::jsonb, 'version', 1, 'phase', case when n > 30 then 'finished' else 'waiting' end)`,
        acted_at: 'at',
        seen_at: 'at',
        opened_at: 'at',
      },
    ),
    rows(
      'app.game_invites',
      { once: 500 },
      { sender: ANYBODY, code: `upper(left(md5(n::text), 12))`, invited: `'ada'`, sent_at: 'at' },
    ),
  ],
  questions: {
    'open tables of Whot': { ask: `tavro_whot('public', '', '{}')` },
  },
} satisfies Years
