/**
 * Where tests run there is no graphics card. The page does all its work, and what the card would get is counted in
 * `window.card`: `times` holds the milliseconds that the page worked on each picture, `calls` and `triangles` are those of
 * the costliest one.
 */
export const countInsteadOfDrawing = `
  window.card = { times: [], calls: 0, triangles: 0 }
  let [calls, triangles] = [0, 0]
  const count = (mode, corners, times = 1) => {
    calls++
    if (mode === 4) triangles += (corners / 3) * times
  }
  Object.assign(WebGL2RenderingContext.prototype, {
    drawArrays: (mode, first, corners) => count(mode, corners),
    drawElements: (mode, corners) => count(mode, corners),
    drawArraysInstanced: (mode, first, corners, times) => count(mode, corners, times),
    drawElementsInstanced: (mode, corners, type, offset, times) => count(mode, corners, times),
  })
  const next = requestAnimationFrame.bind(window)
  window.requestAnimationFrame = (draw) =>
    next((time) => {
      calls = triangles = 0
      const began = performance.now()
      draw(time)
      if (!calls) return
      card.times.push(performance.now() - began)
      card.calls = Math.max(card.calls, calls)
      card.triangles = Math.max(card.triangles, triangles)
    })`
