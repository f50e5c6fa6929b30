/*
 * A table gives every theme its set of colours, so a trail's theme from levels.ts is enough to
 * look up its air. The builders in land.ts turn the rock, grass and water strings into THREE
 * colours and vary them from corner to corner.
 */
import type { Theme } from './levels'

/** The weather and the time of day on a trail. */
export interface Air {
  /** The haze in which the hills fade, and the sky above it. */
  haze: string
  zenith: string
  /**
   * A base tone only: buildRock makes it lighter at the top, darker further down, and mixes in
   * damp and lichen.
   */
  rock: string
  /**
   * Colours the water itself on the river trail. Elsewhere it is mixed half and half with the
   * leaves and darkened to half for the valley floor.
   */
  water: string
  sun: string
  /** What grows: the grass in the sun, and the leaves. */
  grass: string
  leaves: string
}

/**
 * Typed by Theme, so a theme without colours, or an entry with one missing, does not compile.
 */
export const AIR: Record<Theme, Air> = {
  village: {
    haze: '#b9dfdf',
    zenith: '#4f9cc4',
    rock: '#a5ada5',
    water: '#47734a',
    sun: '#ffe4a9',
    grass: '#8fa653',
    leaves: '#5f8a3c',
  },
  daylight: {
    haze: '#a9c9ea',
    zenith: '#3d7fc0',
    rock: '#a6a5a1',
    water: '#4d6b49',
    sun: '#fff1c6',
    grass: '#97a552',
    leaves: '#638b3b',
  },
  cloud: {
    haze: '#cddcec',
    zenith: '#86a9cc',
    rock: '#b0bbc3',
    water: '#718996',
    sun: '#e9f3ff',
    grass: '#8ba36a',
    leaves: '#5d8558',
  },
  forest: {
    haze: '#91b5a1',
    zenith: '#5c9179',
    rock: '#6a8077',
    water: '#1e483d',
    sun: '#dbedb1',
    grass: '#6d8f43',
    leaves: '#3f7434',
  },
  river: {
    haze: '#a9e2ed',
    zenith: '#3a9cc9',
    rock: '#869b9c',
    water: '#247d96',
    sun: '#fff4cc',
    grass: '#8dac52',
    leaves: '#558c3e',
  },
  sunset: {
    haze: '#d39689',
    zenith: '#6f5a86',
    rock: '#a78685',
    water: '#745257',
    sun: '#ffba70',
    grass: '#a08c4c',
    leaves: '#71743a',
  },
  mist: {
    haze: '#bdc9c6',
    zenith: '#93a6a6',
    rock: '#929fa0',
    water: '#6e8784',
    sun: '#e3e6cf',
    grass: '#859a63',
    leaves: '#587d55',
  },
  moon: {
    haze: '#172b51',
    zenith: '#070f26',
    rock: '#73889e',
    water: '#263d63',
    sun: '#b9d8ff',
    grass: '#5f7d6d',
    leaves: '#3f6459',
  },
  gorge: {
    haze: '#d5b58e',
    zenith: '#7fa3b4',
    rock: '#b98c72',
    water: '#796858',
    sun: '#ffe1ad',
    grass: '#a89c55',
    leaves: '#7d8440',
  },
  summit: {
    haze: '#f0c7a0',
    zenith: '#7a92bd',
    rock: '#c4b3a5',
    water: '#8e989a',
    sun: '#ffe5a7',
    grass: '#a3a45a',
    leaves: '#6f8843',
  },
}
