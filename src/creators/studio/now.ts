import { type Pattern, patternOf } from './rules'
import type { Recording, Take } from './take'

/** What the member has set; what is typed is kept as it stands. */
export interface Settings {
  title: string
  preset: string
  pattern: Pattern
  tempo: string
  bars: string
  bass: boolean
  beat: number
  voice: number
}

export const FIRST: Settings = {
  title: 'My Arkelo song',
  preset: 'groove',
  pattern: patternOf('groove'),
  tempo: '100',
  bars: '8',
  bass: true,
  beat: 0.65,
  voice: 1,
}

export const now = {
  settings: FIRST,
  take: null as Take | null,
  /** Where the page's own player finds the take. */
  takeUrl: '',
  recording: null as Recording | null,
  step: -1,
  song: null as { url: string; name: string } | null,
}
