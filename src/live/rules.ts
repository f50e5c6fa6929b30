import type { MemberId } from '../core/state'
import { isVideoId } from '../lib/media'
import { HOUR, MINUTE, ms } from '../lib/time'

/** How many characters each text may have, as the database allows: a test holds both together. */
export const LONGEST = { title: 120, description: 1000, summary: 2000 }
/** The table that keeps them. */
export const KEPT_IN = 'live_sessions'

/**
 * A live class or meeting, as the page knows it. A class here is one such session; those with members and homework are in
 * `src/learning/classroom`.
 */
export interface LiveSession {
  id: string
  hostId: MemberId
  title: string
  description: string
  startsAt: number
  /** The video of the broadcast or its recording; empty without one. */
  youtubeId: string
  status: 'scheduled' | 'live' | 'ended' | 'cancelled'
  /** When it went live; 0 before. */
  startedAt: number
  summary: string
  nextMeetingAt: number | null
  /** The site's own room, or the host's channel. */
  stream: 'livekit' | 'youtube'
  /** The host keeps a recording. */
  recording: boolean
  /** In a class the host gives the word; in a meeting everybody may speak. */
  mode: 'class' | 'meeting'
}

// biome-ignore lint/suspicious/noExplicitAny: rows also come through the change feed
export const toSession = (row: any): LiveSession => ({
  id: row.id,
  hostId: row.host_id,
  title: row.title,
  description: row.description ?? '',
  startsAt: ms(row.starts_at),
  youtubeId: isVideoId(row.youtube_id ?? '') ? row.youtube_id : '',
  status: row.status,
  startedAt: ms(row.started_at),
  summary: row.summary ?? '',
  nextMeetingAt: row.next_meeting_at ? ms(row.next_meeting_at) : null,
  stream: row.stream === 'livekit' ? 'livekit' : 'youtube',
  recording: Boolean(row.recording),
  mode: row.mode === 'meeting' ? 'meeting' : 'class',
})

/** A moment as a form's field shows it, on the device's own clock: `2026-12-05T18:30`. */
export const toField = (time: number) =>
  new Date(time - new Date(time).getTimezoneOffset() * MINUTE).toISOString().slice(0, 16)

/** Back again. What nobody changed stays as it was: an hour that the clocks repeat in autumn reads the same twice. */
export const fromField = (field: string, before: number) => (field === toField(before) ? before : ms(field))

/** It runs in the site's own room, or will within the hour. */
export const isDue = ({ status, stream, startsAt }: LiveSession, now = Date.now()) =>
  stream === 'livekit' && (status === 'live' || (status === 'scheduled' && Math.abs(startsAt - now) < HOUR))

/** Over, or planned for a time so long gone that nobody will come. */
const isPast = ({ status, startsAt }: LiveSession, now: number) =>
  status === 'ended' || status === 'cancelled' || (status === 'scheduled' && now - startsAt >= 6 * HOUR)

export const pastClasses = (sessions: LiveSession[], now = Date.now()) =>
  sessions.filter((session) => isPast(session, now)).sort((a, b) => b.startsAt - a.startsAt)

/** What a member finds on arriving: everything that runs now, and what they have planned themselves. */
export const yourMeetings = (sessions: LiveSession[], me: MemberId | null) =>
  sessions.filter(({ status, hostId }) => status === 'live' || (status === 'scheduled' && hostId === me))
