import './stage.css'
import { fullScreen } from '../../ui/full-screen'

const isTouched = () => matchMedia('(pointer: coarse)').matches

/**
 * Whether the device should be spared: what the player chose, else a small screen or a finger. `width` is the widest window
 * that counts as small.
 */
export const isSpared = (quality: Quality, width = 980) =>
  quality === 'balanced' || (quality === 'auto' && (innerWidth <= width || isTouched()))

export type Quality = 'auto' | 'balanced' | 'high'

/**
 * Lets a 3D game cover the screen, or gives the page back. A phone held upright shows it turned by a quarter, so that it
 * is always played sideways. Call it again whenever the window changes.
 */
export function takeStage(section: HTMLElement, on: boolean): void {
  markStage(section, on)
  fullScreen(section, on)
}

/**
 * The same for a game whose menu covers the screen too: only while it is played is it turned. `width` is the widest window
 * that counts as a phone.
 */
export function markStage(section: HTMLElement, on: boolean, width = 820): void {
  const isUpright = innerHeight > innerWidth && (innerWidth <= width || isTouched())
  section.classList.toggle('aha-active', on)
  section.classList.toggle('aha-landscape', on && isUpright)
  document.body.classList.toggle('aha-game-open', on)
}

/**
 * Lets nothing be pressed for a moment. Call it when buttons come up where a finger may still be playing, or where the
 * second tap of an eager one would land.
 */
export const settle = (section: HTMLElement) =>
  section.animate({ pointerEvents: ['none', 'none'] }, { duration: 400 })

/** What a game is drawn on; the label tells those who do not see it how it is played. */
export function makeCanvas(label: string): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.className = 'aha-canvas'
  canvas.tabIndex = 0
  canvas.setAttribute('role', 'img')
  canvas.setAttribute('aria-label', label)
  return canvas
}
