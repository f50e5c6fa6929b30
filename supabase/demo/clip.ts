import { at, bunting, cloth, disc, line, person, shape, times } from './kit.ts'

const drum =
  shape('#C98F4E', 'M-60-80H60Q14 0 60 80H-60Q-14 0-60-80Z') +
  times(9, (i) => line('#F3E6CC', 3, `M${-52 + i * 13}-80Q${-14 + i * 3.5} 0 ${-52 + i * 13} 80`)) +
  disc('#5B3B26', 0, 80, 62, 16) +
  disc('#5B3B26', 0, -80, 62, 17) +
  disc('#F3E6CC', 0, -82, 56, 13)

/** When the stick falls, in parts of a bar. */
export const beats = [0, 0.25, 0.375, 0.625, 0.75]

/** A drummer and two dancers, at a moment of the bar between 0 and 1. 480 by 360. */
export function drumming(moment: number): string {
  const since = Math.min(...beats.map((beat) => (moment - beat + 1) % 1))
  const lift = Math.min(1, since * 8)
  const sway = Math.sin(moment * Math.PI * 2)
  const dancer = (x: number, top: string, side: number) =>
    at(
      x + sway * 8 * side,
      0,
      person(0, 560 - Math.abs(sway) * 14, 330, {
        top,
        hat: 'wrap',
        hatColour: '#F6B42C',
        left: [-16, -18 - sway * 8],
        right: [16, -18 + sway * 8],
      }),
    )
  return (
    `<rect width="800" height="600" fill="#5E2010"/>` +
    times(8, (i) => cloth(i * 104 - 16, 0, 100, '#8C2F18', '#B8522F', i)) +
    bunting(110, ['#F6B42C', '#F3E6CC', '#2F7A50'], 20 + sway * 3) +
    `<rect y="500" width="800" height="100" fill="#3C150B"/>` +
    dancer(120, '#2F7A50', 1) +
    dancer(690, '#5B3F95', -1) +
    person(400, 590, 430, {
      skin: '#633824',
      top: '#F3E6CC',
      legs: '#123462',
      hat: 'cap',
      hatColour: '#C2401C',
      left: [4, 28],
      right: [20, 10 - lift * 12],
    }) +
    at(400, 440, drum, 0.9) +
    at(
      400,
      366,
      `<ellipse rx="${50 + since * 300}" ry="${12 + since * 70}" fill="none" stroke="#F6B42C" stroke-width="4" opacity="${Math.max(0, 0.8 - since * 5)}"/>`,
    ) +
    at(500, 340 - lift * 50, line('#F6B42C', 11, 'M0 0Q-30-40-74 16'), 1, lift * 24)
  )
}
