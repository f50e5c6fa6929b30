import type { Theme } from './trail'

/** Colours and light of a mission's hour and weather. */
export interface Air {
  /** The horizon, into which the land fades between these two distances. */
  haze: string
  fades: [from: number, to: number]
  sky: string
  /** Light from the whole sky, and from the sun or the moon. */
  soft: [colour: string, strength: number]
  sun: [colour: string, strength: number]
  exposure: number
  hasLamps: boolean
}

const day: Air = {
  haze: '#b4c8cb',
  fades: [65, 240],
  sky: '#6f9db6',
  soft: ['#cfdfef', 2.3],
  sun: ['#ffe0ab', 4.8],
  exposure: 1.08,
  hasLamps: false,
}
const warm: Air = { ...day, haze: '#d4ae88', sky: '#7896b6', hasLamps: true }
const mist: Air = { ...day, haze: '#a9b5b1', fades: [25, 150] }
const night: Air = {
  ...day,
  haze: '#192a46',
  sky: '#0c1630',
  soft: ['#90ace0', 1.8],
  sun: ['#b9cfee', 3],
  exposure: 1.2,
  hasLamps: true,
}

export const AIR: Record<Theme, Air> = {
  day,
  forest: day,
  river: day,
  gorge: day,
  mist,
  sunset: warm,
  dawn: warm,
  night,
}
