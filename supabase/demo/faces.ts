/*
 * Builds the portraits of the members as SVG text, in a square of 80 by 80. `face` stacks a
 * background, clothes, neck, head, extras and hair, and what comes later covers what came before.
 * That is why each hair style is a pair, one part for behind the head and one for on top.
 * Positions are fixed numbers that fit the one head centred at (40, 35), so moving or resizing it
 * means going over the hair and the extras as well. The portraits are put together once, when the
 * module is loaded, and are kept by member number.
 */
import { box, disc, line, shape, times } from './kit.ts'

/**
 * Each name needs an entry in `hairs`, which the type checker enforces through the `Record` there.
 */
type Hair = 'wrap' | 'fila' | 'crop' | 'afro' | 'braids' | 'bun' | 'veil' | 'grey' | 'bald' | 'bob' | 'locs'

/**
 * `skin` picks from `skins`, while `clothes` and `behind` are colours that go into the SVG as they
 * are.
 */
interface Face {
  hair: Hair
  /**
   * Colours the cloth of a wrap, fila or veil as well as real hair. Grey and bald take no notice
   * of it, and without it the hair is nearly black.
   */
  hairColour?: string
  skin: 'light' | 'middle' | 'dark'
  clothes: string
  behind: string
  /**
   * Drawn in the order in which they are listed, so with a moustache and then glasses the glasses
   * lie on top. Earrings are the exception: `face` draws them last wherever they stand.
   */
  extra?: ('glasses' | 'beard' | 'moustache' | 'earrings' | 'necklace' | 'collar')[]
}

/**
 * Neck and head take the same tone, so no seam shows where they overlap.
 */
const skins = { light: '#7A4A2C', middle: '#633824', dark: '#4A2B1C' }

/** Behind the head, then on it. */
const hairs: Record<Hair, (colour: string) => [string, string]> = {
  // Nothing behind the head. The cloth covers the forehead, the pale lines are its folds, and the
  // last shape is the knot on the right. The two extra digits in the colour of the lines are
  // opacity: 55 is a third.
  wrap: (c) => [
    '',
    shape(c, 'M22 32C12 18 24 5 41 6C55 2 67 12 59 31C50 21 32 21 22 32Z') +
      line('#FFFFFF55', 2, 'M24 25C32 16 48 15 58 23M29 17C37 11 47 10 55 15') +
      shape(c, 'M52 12c6-10 17-7 15 2-2 6-8 7-13 5Z'),
  ],
  // The crown is higher on the right, so the cap leans. Its lower edge bends upwards from y = 27
  // at the sides and leaves the forehead free, and the dashed line is trimming.
  fila: (c) => [
    '',
    shape(c, 'M24 27C22 10 34 6 46 7 58 9 58 18 56 27 46 22 34 22 24 27Z') +
      line('#FFFFFF77', 1.6, 'M26 22C36 17 46 17 55 22', 'stroke-dasharray="2 4"'),
  ],
  // The second half of the path runs back along the hairline, at y = 21 in the middle, so the face
  // below stays uncovered.
  crop: (c) => ['', shape(c, 'M24 33C21 17 30 11 40 11s19 6 16 22C53 22 46 21 40 21s-13 1-16 12Z')],
  // The disc reaches from x = 17 to 63 while the head spans about 25 to 55, so it stands out all
  // round. The part in front only draws the hairline.
  afro: (c) => [disc(c, 40, 25, 23, 20), shape(c, 'M25 31C26 18 54 18 55 31 48 23 32 23 25 31Z')],
  // The back hangs down on both sides, from x = 20 to 29 and from 51 to 60. The six pale lines
  // fall into these strips, three in each: at 21, 24 and 27, then 31 further on at 52, 55 and 58.
  braids: (c) => [
    shape(c, 'M20 60C16 34 20 9 40 9s24 25 20 51h-9V30H29v30Z') +
      times(6, (i) => line('#FFFFFF22', 1, `M${21 + (i % 3) * 3 + (i > 2 ? 31 : 0)} 26v32`)),
    shape(c, 'M25 32C25 17 38 14 41 14s15 4 14 18C50 22 42 20 40 16 38 20 30 22 25 32Z'),
  ],
  // The knot has its centre at y = 9 and is 9 high each way, so it just touches the upper edge of
  // the picture. Set any higher it would be cut off.
  bun: (c) => [
    disc(c, 40, 9, 11, 9),
    shape(c, 'M24 33C22 17 31 12 40 12s18 5 16 21C52 23 46 20 40 20s-12 3-16 13Z'),
  ],
  // The front is one path with two parts: a band over the forehead, and the cloth from the chin
  // down over neck and shoulders. It has to be in front, because the clothes are painted over the
  // part behind.
  veil: (c) => [
    shape(c, 'M14 74C10 26 22 8 40 8s30 18 26 66Z'),
    shape(c, 'M25 36C25 16 55 16 55 36L62 30C60 10 20 10 18 30ZM22 46C26 64 54 64 58 46L64 76H16Z'),
  ],
  // Has a colour of its own and therefore takes no parameter.
  grey: () => ['', shape('#D8D5CE', 'M24 34C20 18 30 10 40 10s20 8 16 24C54 25 50 21 40 21s-14 4-16 13Z')],
  // Still a pair, though empty, because `face` takes two parts from every style.
  bald: () => ['', ''],
  // The back is open between x = 26 and 54, where the head goes, and falls beside the face to
  // about y = 52. The front is a fringe parted right of the middle.
  bob: (c) => [
    shape(c, 'M17 52C14 22 24 8 40 8s26 14 23 44Q58 56 54 52V30H26v22q-5 4-9 0Z'),
    shape(c, 'M25 34C24 18 36 14 50 16 56 20 56 28 55 34 52 26 48 23 46 19 42 26 32 25 25 34Z'),
  ],
  // Eight thick lines that start 5.4 apart and spread as they fall: the first ends 7 further left,
  // the last 7 further right. The head is painted over the middle ones.
  locs: (c) => [
    times(8, (i) => line(c, 5, `M${21 + i * 5.4} 20q${(i - 3.5) * 1.4} 16 ${(i - 3.5) * 2} 30`)),
    shape(c, 'M24 32C21 15 31 10 40 10s19 5 16 22C52 23 46 20 40 20s-12 3-16 12Z'),
  ],
}

/**
 * Finished pieces placed for the head in `face`: the earrings at 24.5 and 55.5 sit on its two
 * edges. The beads of the necklace are dashes without length, which the round ends of `line` turn
 * into dots.
 */
const extras = {
  glasses: line('#1B1512', 2, 'M27 35h10v7H27ZM43 35h10v7H43ZM37 37h6'),
  beard: shape('#17110E', 'M25 38C26 58 34 62 40 62s14-4 15-24C52 48 48 47 40 46 32 47 28 48 25 38Z'),
  moustache: shape('#D8D5CE', 'M30 48c3-5 8-4 10-2 2-2 7-3 10 2 1 8-5 12-10 12s-11-4-10-12Z'),
  earrings: disc('#F6B42C', 24.5, 42, 2.2) + disc('#F6B42C', 55.5, 42, 2.2),
  necklace: line('#F6B42C', 2.4, 'M29 61q11 13 22 0', 'stroke-dasharray="0 4"'),
  collar: line('#FFFFFF', 2.4, 'M31 60l9 9 9-9M40 69v12'),
}

/** A head with its shoulders, 80 by 80. */
export const face = ({ hair, hairColour = '#17110E', skin, clothes, behind, extra = [] }: Face) => {
  // The order of the pieces below matters. Hair behind the head comes before the clothes, the neck
  // after them so that it shows above the neckline, and the front hair over glasses and beard.
  // Earrings come at the very end, so that no hair or veil hides them.
  const [back, front] = hairs[hair](hairColour)
  return (
    box(behind, 0, 0, 80, 80) +
    back +
    shape(clothes, 'M6 80C8 65 20 59 40 59S72 65 74 80Z') +
    shape(skins[skin], 'M32 47H48V59Q47 66 40 66T32 59Z') +
    disc(skins[skin], 40, 35, 15.2, 19.5) +
    extra
      .filter((name) => name !== 'earrings')
      .map((name) => extras[name])
      .join('') +
    front +
    (extra.includes('earrings') ? extras.earrings : '')
  )
}

/** Profile photos by the number of the member in `seed.sql`, 80 by 80. Members under 18 have none. */
export const faces: Record<number, string> = {
  1: face({ hair: 'bob', skin: 'light', clothes: '#2A6E8A', behind: '#F2C14E', extra: ['earrings'] }),
  2: face({
    hair: 'fila',
    hairColour: '#0B2447',
    skin: 'dark',
    clothes: '#FFFFFF',
    behind: '#BFD3EA',
    extra: ['glasses'],
  }),
  3: face({
    hair: 'wrap',
    hairColour: '#5B3F95',
    skin: 'middle',
    clothes: '#5B3F95',
    behind: '#F3D9C6',
    extra: ['earrings', 'necklace'],
  }),
  4: face({ hair: 'crop', skin: 'dark', clothes: '#17573A', behind: '#E9C98F', extra: ['beard'] }),
  5: face({
    hair: 'wrap',
    hairColour: '#D9541E',
    skin: 'middle',
    clothes: '#F0A21E',
    behind: '#CDE3D3',
    extra: ['earrings'],
  }),
  6: face({ hair: 'crop', skin: 'middle', clothes: '#C2401C', behind: '#CFE3EC', extra: ['collar'] }),
  7: face({ hair: 'veil', hairColour: '#2A6E8A', skin: 'light', clothes: '#2A6E8A', behind: '#F0E2B6' }),
  8: face({
    hair: 'grey',
    skin: 'dark',
    clothes: '#1D4C8A',
    behind: '#F0E2B6',
    extra: ['moustache', 'glasses'],
  }),
  9: face({ hair: 'braids', skin: 'middle', clothes: '#D23F78', behind: '#DCE6F4', extra: ['necklace'] }),
  10: face({
    hair: 'bald',
    skin: 'middle',
    clothes: '#2A3340',
    behind: '#C7D3E3',
    extra: ['beard', 'collar'],
  }),
  11: face({ hair: 'afro', skin: 'light', clothes: '#5B3F95', behind: '#E8D2EC', extra: ['earrings'] }),
  12: face({ hair: 'crop', skin: 'light', clothes: '#F6B42C', behind: '#CDE3D3', extra: ['glasses'] }),
  13: face({
    hair: 'wrap',
    hairColour: '#123462',
    skin: 'dark',
    clothes: '#1D4C8A',
    behind: '#E9C98F',
    extra: ['necklace'],
  }),
  14: face({ hair: 'locs', skin: 'dark', clothes: '#F08A2E', behind: '#BFE0EA' }),
  15: face({
    hair: 'bun',
    skin: 'middle',
    clothes: '#17573A',
    behind: '#F3D9C6',
    extra: ['glasses', 'earrings'],
  }),
  16: face({
    hair: 'fila',
    hairColour: '#A3301A',
    skin: 'middle',
    clothes: '#A3301A',
    behind: '#F2C14E',
    extra: ['beard'],
  }),
  20: face({
    hair: 'fila',
    hairColour: '#F3E6CC',
    skin: 'dark',
    clothes: '#F3E6CC',
    behind: '#8FB58F',
    extra: ['beard'],
  }),
  21: face({ hair: 'bun', skin: 'light', clothes: '#EBD3B0', behind: '#9A4D2B', extra: ['earrings'] }),
  22: face({ hair: 'afro', skin: 'middle', clothes: '#123462', behind: '#F6C673' }),
  23: face({
    hair: 'wrap',
    hairColour: '#17773A',
    skin: 'dark',
    clothes: '#C2401C',
    behind: '#F0E2B6',
    extra: ['glasses', 'necklace'],
  }),
  24: face({ hair: 'crop', skin: 'dark', clothes: '#1B5E8C', behind: '#DDE8EA', extra: ['collar'] }),
  25: face({
    hair: 'veil',
    hairColour: '#8C5A9E',
    skin: 'middle',
    clothes: '#8C5A9E',
    behind: '#CFE3EC',
    extra: ['glasses'],
  }),
  26: face({
    hair: 'crop',
    skin: 'light',
    clothes: '#7E2B18',
    behind: '#BFD3EA',
    extra: ['beard', 'glasses'],
  }),
  27: face({ hair: 'bald', skin: 'dark', clothes: '#4E5D70', behind: '#D9D3C4' }),
  28: face({ hair: 'locs', skin: 'light', clothes: '#2F7A50', behind: '#EAD3DC', extra: ['necklace'] }),
  29: face({ hair: 'braids', skin: 'dark', clothes: '#FFFFFF', behind: '#5B3F95', extra: ['earrings'] }),
  31: face({ hair: 'afro', skin: 'dark', clothes: '#D9541E', behind: '#CDE3D3', extra: ['collar'] }),
}
