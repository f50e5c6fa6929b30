import type { OwnTrack, Room } from '../../ui/room/room'
import type { Info, Invitation } from './rules'

/** A private call, from the tap that starts or answers it until it is over. */
export interface Call {
  /** Empty until the backend knows of it. */
  id: string
  /** Who was called, or who rang. */
  name: string
  /** No pictures so far, in either direction. */
  audioOnly: boolean
  label: string
  info?: Info
  /** Who started it ends it for everybody. */
  isCaller: boolean
  tracks: OwnTrack[]
  room?: Room
  /** Somebody was in the room with the member, and nobody is any more. */
  isDeserted: boolean
  /** Devices are being opened, or the backend is being asked. */
  busy: boolean
  /** The backend counts this page in: it has to hear when the member hangs up. */
  counted: boolean
  over: boolean
  /** A line for the member, who sees no other messages under the call. */
  notice: string
  recording?: { since: number; stop(): Promise<unknown> }
  /** Whom the member may add, while they choose. */
  candidates?: { id: string; name: string }[]
  /** What became of the last tap below the controls, and whether one is under way. */
  status: string
  working: boolean
  /** The first check of the call that failed since one succeeded. */
  failedSince: number
  /** The next check. */
  timer?: ReturnType<typeof setTimeout>
}

/** What goes on right now: one call at a time, and the invitation whose card is shown. */
export const now: {
  call: Call | null
  card: Invitation | null
  /** The room or group whose voice call the member is on. */
  voice?: string
  /** Asks the backend about the call; there once a call was. */
  follow?: () => unknown
} = { call: null, card: null }

/** What others find: they keep their sound to themselves while there is a call. */
export const context = () => ({
  call: now.call,
  room: now.call?.room ?? null,
  tracks: now.call?.tracks ?? [],
  panel: document.querySelector<HTMLDialogElement>('.call-screen'),
})
