import { redraw } from './visit'

/** What the member has opened beside the picture. */
export const panels = { menu: false, speakers: false, comments: false, more: false }

export function toggle(panel: keyof typeof panels, on = !panels[panel]): void {
  panels[panel] = on
  redraw()
}

export const closePanels = () =>
  Object.assign(panels, { menu: false, speakers: false, comments: false, more: false })
