import { renderPlace } from '../../core/page/frame'
import { state } from '../../core/state'
import type { Playlist, Report } from './data'
import type { Artist, Kind, Track } from './rules'

/** Every recording that has come, by its id: lists and playlists name them, so that new totals show wherever it does. */
let tracks = new Map<string, Track>()
export const trackOf = (id: string) => tracks.get(id)
export const tracksOf = (ids: readonly string[]) => ids.flatMap((id) => tracks.get(id) ?? [])

/** Takes rows in, and gives their ids. */
export function hold(rows: readonly Track[]): string[] {
  for (const row of rows) tracks.set(row.id, row)
  return rows.map(({ id }) => id)
}

export function changeTrack(id: string, more: Partial<Track> | null): void {
  const track = tracks.get(id)
  if (track) tracks.set(id, { ...track, ...more })
}

/** No list and no playlist shows it any more. */
export const dropTrack = (id: string) => void tracks.delete(id)

const empty = () => ({
  /** What stands in the place of the library. */
  part: 'library' as 'library' | 'playlists' | 'form',
  newest: null as string[] | null,
  own: null as string[] | null,
  /** What the database has found for the words below. */
  found: null as string[] | null,
  isSearching: false,
  query: '',
  playlists: null as Playlist[] | null,
  /** The playlist that is open, and what it holds; null for a recording that is no longer there. */
  playlist: null as { id: string; entries: (string | null)[] | null } | null,
  reports: null as Report[] | null,
  showsReports: false,
  /** The member as an artist; undefined until that is known. */
  artist: undefined as Artist | null | undefined,
  isLoading: false,
  /** How the last thing ended. */
  said: '',
  isFault: false,
})

export const music = {
  ...empty(),
  kind: 'all' as Kind,
  showsOwn: false,
}

export function change(more: Partial<typeof music>): void {
  Object.assign(music, more)
  if (state.view === 'viveverove') renderPlace()
}

export const say = (said: string) => change({ said, isFault: false })
export const sayFault = (error: unknown) => change({ said: (error as Error).message, isFault: true })
/** Goes with what has worked: a fault that was told before it has passed. */
export const withoutFault = () => (music.isFault ? { said: '', isFault: false } : {})

/** So many reports and artists wait for a moderator; other content staff are told nothing. */
export const waiting = { reports: 0, artists: 0 }
export const openReports = () =>
  waiting.reports ||
  (music.reports ?? []).filter(({ closed_at, track }) => !closed_at && track.status === 'visible').length

/** Another member is here. */
export function forgetAll(): void {
  tracks = new Map()
  Object.assign(music, empty())
}

// ---- What the member may do, as far as the page knows; the database decides

export const isReviewer = () =>
  state.isModerator || Boolean(state.staff.active && state.staff.duties?.includes('content'))
export const isSiteOwner = () => state.staff.owner === true
/** Moderators publish without an approval. */
export const mayUpload = () => state.isModerator || music.artist?.status === 'approved'
