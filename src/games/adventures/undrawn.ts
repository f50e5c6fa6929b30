/**
 * Where tests run there is no graphics card, and the processor takes long even to wipe a picture. The page does all its
 * work, and what the card would get is counted in `window.card`: the `calls` and `triangles` of the costliest picture.
 */
export const countInsteadOfDrawing = `
  window.card = { calls: 0, triangles: 0 }
  let [calls, triangles] = [0, 0]
  const count = (mode, corners, times = 1) => {
    calls++
    if (mode === 4) triangles += (corners / 3) * times
  }
  Object.assign(WebGL2RenderingContext.prototype, {
    clear() {},
    drawArrays: (mode, first, corners) => count(mode, corners),
    drawElements: (mode, corners) => count(mode, corners),
    drawArraysInstanced: (mode, first, corners, times) => count(mode, corners, times),
    drawElementsInstanced: (mode, corners, type, offset, times) => count(mode, corners, times),
  })
  const next = requestAnimationFrame.bind(window)
  window.requestAnimationFrame = (draw) =>
    next((time) => {
      calls = triangles = 0
      draw(time)
      card.calls = Math.max(card.calls, calls)
      card.triangles = Math.max(card.triangles, triangles)
    })`

/** For tests to which the 3D drawing does not matter: they take a browser that has none. */
export function withoutGraphics() {
  const open = HTMLCanvasElement.prototype.getContext
  HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, ...asked: unknown[]) {
    return asked[0] === 'webgl2' ? null : open.apply(this, asked as [string])
  } as typeof open
}
