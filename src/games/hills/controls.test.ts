/*
 * Tests the keyboard side of `makeControls` without a browser, on a bare event target that takes
 * the place of the window.
 */
import { expect, test, vi } from 'vitest'
import { makeControls } from './controls'

test('keys run, stop and jump, and Space presses the button of a pause', () => {
  const page = new EventTarget()
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
  vi.stubGlobal('document', { querySelector: () => null })
  const may = { listen: () => true, move: () => true }
  const pause = vi.fn()
  const { input } = makeControls(new EventTarget() as HTMLElement, may, pause)
  /** Whether the page took the key for itself. */
  const key = (type: string, key: string, more = {}) => {
    // Whatever is asked for is found, so each key seems pressed on a button.
    const target = { closest: () => 'a button' }
    const event = Object.assign(new Event(type, { cancelable: true }), { key, ...more })
    // `target` has only a getter on events, so `Object.assign` could not set it.
    Object.defineProperty(event, 'target', { value: target })
    page.dispatchEvent(event)
    return event.defaultPrevented
  }

  key('keydown', 'ArrowRight')
  expect(input.right).toBe(true)
  // Letting go counts even with Ctrl held, or the runner would never stop.
  key('keyup', 'ArrowRight', { ctrlKey: true })
  expect(input.right).toBe(false)

  expect(key('keydown', ' ')).toBe(true)
  expect(input.jump).toBe(true)
  may.move = () => false
  // A Space still held from a jump is swallowed; a fresh one is left to the button.
  expect(key('keydown', ' ', { repeat: true })).toBe(true)
  expect(key('keydown', ' ')).toBe(false)
  key('keydown', 'P')
  expect(pause).toHaveBeenCalledOnce()
})
