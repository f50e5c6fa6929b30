/*
 * Composes the pictures of the town from the pieces in the kit, as SVG text that the scripts for
 * photos and films look up by name. A scene is one long sum of strings, and the order is the
 * depth: it begins with a backdrop over all of 800 by 600, and each later piece covers those
 * before it. The strings are made once, when the module is loaded. Scattered things such as beans,
 * stars and snow take their places from `chance`, so a scene comes out the same at every run, and
 * moving one of the numbers given to it moves them all.
 */
import {
  at,
  awning,
  basket,
  box,
  bunting,
  chance,
  cloth,
  disc,
  dome,
  heap,
  house,
  line,
  palm,
  person,
  pick,
  shape,
  times,
  trees,
} from './kit.ts'

/**
 * From dark to lighter. The festival fills its sky with the first, which has to stay darker than
 * the domes painted on it, or they would vanish into it. The exclamation mark at that place is for
 * the type checker, to which an entry read by its index may be undefined.
 */
const night = ['#0B2447', '#123462', '#1D4C8A']
/**
 * The backdrop of the market. Of the whole surface only a band stays visible: the awning hangs
 * down to about y = 110, and from 250 a darker box covers the rest.
 */
const sand = '#E9C98F'
/**
 * The table of the market, from y = 420 down. It is painted after the two people, whose feet are
 * at 430, so that they stand behind it, and before the three heaps, so that their baskets stand on
 * it. The edge of the desk in the computer class has the same colour written out and does not
 * change with this one.
 */
const earth = '#9A6A3C'
/**
 * Handed over as a list, not as one colour. `trees` draws a number from 0 to 8 for each crown and
 * wraps it round, so three greens have equal chances; with a fourth, the first would come up a
 * little more often. The cocoa pods take them in turn instead, so the seven big leaves go through
 * the list twice and begin it again.
 */
const leaf = ['#2F6B46', '#3C7C50', '#2F7A50']
/**
 * Serves as cloth, chalk, road marking and the goal posts, and as the second stripe of both
 * awnings. At the market the stripes are 80 wide, which makes ten, so red begins on the left and
 * cream ends on the right. The string of the bunting has the same value written out in the kit,
 * and so has the shirt at the cocoa drying.
 */
const cream = '#F3E6CC'
/**
 * Besides cloth this is the light in the windows. `house` uses its window colour for the door too,
 * so at the festival and at dusk both glow. In the snow each house has four windows and one of
 * them is lit, the one whose number is the rest of the house number divided by four: the first
 * window in house 0, the second in house 5.
 */
const gold = '#F6B42C'
/**
 * Begins the list of five thread colours in the weaving scene. The list is written there twice,
 * for the 22 threads on the loom and for the five stripes of finished cloth below, and both must
 * stay alike if the cloth is to match its threads. On the football field red sets the third player
 * apart from the two in gold.
 */
const red = '#C2401C'
/**
 * Used by name for one dress at the market and for the last of the seven garments on the tailor's
 * rail, at x = 700. Other scenes write the same value out, among them the school, the borehole and
 * the shop with the goat, so a change here leaves those as they are.
 */
const blue = '#2A6E8A'

/**
 * Two flat bands, the lower one from y = 260 to the bottom edge. Together they cover the whole
 * picture, so this has to be the first piece of a scene; anything painted earlier would be gone.
 * The land comes afterwards and hides the lower part.
 */
const sky = (top: string, below: string) => box(top, 0, 0, 800, 600) + box(below, 0, 260, 800, 340)
/**
 * Two pale domes at the sides and a darker one in front, painted last so that it overlaps both: it
 * starts at x = 170 while the left one ends at 240, and ends at 600 while the right one starts at
 * 520. The outer two run past the edges of the picture. With the ground at 300 the tops are at
 * 130, 150 and 30. At 270 the middle one just touches the upper edge, so a smaller number would
 * cut it off. Scenes put trees at the same height to cover the feet.
 */
const hills = (ground: number) =>
  dome(-140, 240, ground - 170, ground, '#B9A48E', '#A99179') +
  dome(520, 930, ground - 150, ground, '#B9A48E', '#A99179') +
  dome(170, 600, ground - 270, ground + 8, '#8F8780', '#7B736C')

/** What the members of the demo town photograph. Each picture is 800 by 600. */
export const scenes: Record<string, string> = {
  'market-morning':
    box(sand, 0, 0, 800, 600) +
    box('#DDB676', 0, 250, 800, 350) +
    awning(0, [red, cream], 80, 90) +
    person(250, 430, 300, { top: blue, hat: 'wrap', hatColour: gold, left: [-4, 22], right: [14, 16] }) +
    person(560, 430, 310, {
      skin: '#6B3F27',
      top: '#5B3F95',
      hat: 'wrap',
      hatColour: '#D9541E',
      left: [-14, 18],
    }) +
    box(earth, 0, 420, 800, 180) +
    line('#7F5530', 5, 'M0 466h800M0 530h800') +
    heap(130, 420, '#D23F24', '#F08A6E', 24) +
    heap(400, 430, '#5E9C3A', '#A5D07A', 24) +
    heap(670, 420, '#F0A21E', '#FFD98A', 24),

  'new-yams':
    box('#6E8F5A', 0, 0, 800, 600) +
    trees(210, ['#587A48', '#4B6E3F'], 60) +
    box('#B98A55', 0, 300, 800, 300) +
    times(4, (row) =>
      times(7 - row, (i) =>
        at(
          150 + row * 42 + i * 84,
          500 - row * 66,
          shape(
            pick(['#7A5132', '#8A5F3C', '#6E4729'], i + row),
            'M-40-8C-34-40 30-42 42-12 50 20 26 40-6 38-34 38-46 18-40-8Z',
          ) +
            line('#5A3A22', 3, 'M-24-10h10M4 6h12M-8 20h8') +
            disc('#EBDCC0', 24, -6, 9, 14),
        ),
      ),
    ) +
    person(700, 560, 360, { top: red, legs: '#2A3340', hat: 'cap', hatColour: '#0B2447', left: [-22, 8] }),

  'cocoa-drying':
    sky('#F9D99A', '#F6C673') +
    hills(300) +
    trees(300, leaf, 36) +
    box('#17573A', 0, 320, 800, 80) +
    box('#D9B27A', 0, 380, 800, 220) +
    times(3, (i) => shape('#B07B45', `M${40 + i * 255} 400h200l34 160h-260Z`)) +
    times(300, (i) =>
      disc(
        pick(['#7A3E1E', '#5E2D14', '#8F4E28'], i),
        46 + (i % 3) * 255 + chance(i) * 200,
        410 + chance(i + 500) * 140,
        7,
        5,
      ),
    ) +
    person(330, 520, 300, {
      top: '#F3E6CC',
      legs: '#5B3B26',
      hat: 'cap',
      hatColour: red,
      left: [14, 26],
      right: [8, 24],
    }) +
    line('#6B4A2E', 7, 'M300 330L420 540M396 548l48-14'),

  'cocoa-pods':
    box('#1F5B3C', 0, 0, 800, 600) +
    times(7, (i) =>
      at(
        pick([0, 800, 40, 780, 220, 640, 420], i),
        pick([120, 60, 520, 480, 0, 600, 20], i),
        shape(pick(leaf, i), 'M0 0C90-100 270-86 360 0 270 86 90 100 0 0Z') +
          line('#1F5B3C', 3, 'M0 0h350M80 0l44-50M160 0l44-52M80 0l44 50M160 0l44 52'),
        1,
        pick([-15, 165, -35, 205, 70, 250, 100], i),
      ),
    ) +
    shape('#5B3B26', 'M360 0h80c-8 200 10 400 0 600h-90c14-200 4-400 10-600Z') +
    times(4, (i) =>
      at(
        pick([280, 520, 300, 500], i),
        pick([180, 230, 430, 470], i),
        shape(
          pick(['#F0A21E', '#D9541E', '#F4B63A', '#B9431A'], i),
          'M0-96C-48-80-70-34-66 18-62 70-30 104 0 124 30 104 62 70 66 18 70-34 48-80 0-96Z',
        ) + line('#00000033', 6, 'M0-92V118M-22-84C-44-30-40 50-14 108M22-84C44-30 40 50 14 108'),
        1,
        pick([14, -16, 8, -10], i),
      ),
    ),

  'cloth-line':
    sky('#CFE3EC', '#E8EFE6') +
    trees(360, ['#8FB58F', '#7BA67F'], 50) +
    box('#C9A36A', 0, 390, 800, 210) +
    line('#5B3B26', 10, 'M40 600V90M760 600V90') +
    line('#5B3B26', 4, 'M40 110Q400 140 760 110') +
    times(4, (i) =>
      times(2, (row) =>
        cloth(
          80 + i * 166,
          126 + row * 140,
          140,
          pick(['#123462', '#0B2447', '#1D4C8A', '#173B6C'], i),
          '#DCE6F4',
          i + row * 2,
        ),
      ),
    ) +
    person(690, 590, 330, { top: gold, hat: 'wrap', hatColour: '#123462', left: [-22, -14] }),

  weaving:
    box('#EBD9B8', 0, 0, 800, 600) +
    box('#B98A55', 0, 470, 800, 130) +
    times(22, (i) =>
      line(pick([red, gold, '#17573A', cream, '#123462'], i), 9, `M${230 + i * 16} 60L${250 + i * 14} 420`),
    ) +
    line('#5B3B26', 16, 'M190 60H620M200 60V540M610 60V540M190 430H620') +
    box('#8A5A2B', 230, 250, 350, 22, 8) +
    times(5, (i) => box(pick([red, gold, '#17573A', cream, '#123462'], i), 246, 434 + i * 18, 318, 18)) +
    person(690, 570, 400, { skin: '#4A2B1C', top: '#5B3F95', hat: 'wrap', hatColour: red, left: [-30, 2] }),

  football:
    sky('#BFE0EA', '#D9EDE4') +
    hills(270) +
    trees(270, leaf, 30) +
    box('#5E9C3A', 0, 290, 800, 310) +
    times(4, (i) => box('#6DAB45', 0, 310 + i * 80, 800, 36)) +
    line(cream, 7, 'M590 300V170H790V300') +
    times(7, (i) => line('#FFFFFF88', 2, `M${600 + i * 28} 176V300`)) +
    person(200, 500, 280, { top: gold, legs: '#123462', right: [20, -6], left: [-18, 12] }) +
    person(400, 560, 300, { skin: '#4A2B1C', top: gold, legs: '#123462', left: [-20, -12], right: [18, 8] }) +
    person(590, 470, 250, { skin: '#6B3F27', top: red, legs: cream, hat: 'round', left: [-16, 4] }) +
    disc('#FFFFFF', 480, 548, 19) +
    shape('#1B1512', 'M480 540l8 6-3 9h-10l-3-9Z'),

  'football-team':
    sky('#8FC3D9', '#A9D2DC') +
    trees(270, leaf, 44) +
    box('#5E9C3A', 0, 310, 800, 290) +
    times(6, (i) =>
      person(110 + i * 116, 440, 250, {
        skin: pick(['#5A3423', '#4A2B1C', '#6B3F27'], i),
        top: gold,
        legs: '#123462',
        hat: pick(['short', 'round', 'short'], i) as 'short',
      }),
    ) +
    times(5, (i) =>
      person(168 + i * 116, 560, 250, {
        skin: pick(['#6B3F27', '#5A3423', '#4A2B1C'], i),
        top: gold,
        legs: '#123462',
        left: i === 2 ? [8, -28] : undefined,
        right: i === 2 ? [-8, -28] : undefined,
      }),
    ) +
    at(
      400,
      226,
      shape('#FFD76A', 'M-26 0h52c0 34-10 50-26 54-16-4-26-20-26-54Z') +
        line('#FFD76A', 7, 'M-26 10c-24 0-20 26 6 26M26 10c24 0 20 26-6 26') +
        box('#FFD76A', -5, 50, 10, 18) +
        box('#8A5A2B', -20, 66, 40, 12, 3),
    ),

  school:
    sky('#CFE3EC', '#E8EFE6') +
    trees(250, leaf, 44) +
    box('#D9B27A', 0, 380, 800, 220) +
    box('#F5EAD4', 110, 200, 580, 190) +
    shape('#9A4D2B', 'M80 206L170 120H630L720 206Z') +
    times(5, (i) =>
      box(i === 2 ? '#7A5236' : '#2A6E8A', 150 + i * 110, i === 2 ? 270 : 250, 60, i === 2 ? 120 : 66),
    ) +
    line('#8A8A8A', 6, 'M740 390V90') +
    box('#17773A', 660, 92, 26, 52) +
    box('#FFFFFF', 686, 92, 26, 52) +
    box('#17773A', 712, 92, 26, 52) +
    times(6, (i) =>
      person(130 + i * 108, 560 - (i % 2) * 34, 220, {
        skin: pick(['#5A3423', '#6B3F27', '#4A2B1C'], i),
        top: i % 2 ? '#FFFFFF' : '#2A6E8A',
        legs: i % 2 ? '#2A6E8A' : undefined,
        hat: pick(['braids', 'short', 'round', 'short', 'veil', 'short'], i) as 'short',
        hatColour: i === 4 ? '#FFFFFF' : '#1B1512',
        right: i === 2 ? [12, -30] : undefined,
      }),
    ),

  'computer-class':
    box('#DCE6F4', 0, 0, 800, 600) +
    box('#17573A', 90, 50, 440, 150, 6) +
    line(cream, 5, 'M130 96h200M130 130h280M130 164h140') +
    box('#BFD3EA', 590, 50, 150, 150) +
    line('#FFFFFF', 8, 'M665 50v150M590 125h150') +
    times(3, (i) =>
      person(150 + i * 250, 560, 330, {
        skin: pick(['#5A3423', '#6B3F27', '#4A2B1C'], i),
        top: pick([gold, '#5B3F95', red], i),
        hat: pick(['braids', 'short', 'round'], i) as 'short',
        left: [4, 22],
        right: [-4, 22],
      }),
    ) +
    times(
      3,
      (i) =>
        box('#2A3340', 90 + i * 250, 360, 124, 84, 6) +
        box('#7EC8E3', 98 + i * 250, 368, 108, 66, 3) +
        line('#FFFFFF', 4, `M${110 + i * 250} 388h50M${110 + i * 250} 404h76`),
    ) +
    box('#B98A55', 0, 444, 800, 156) +
    box('#9A6A3C', 0, 444, 800, 14),

  festival:
    box(night[0]!, 0, 0, 800, 600) +
    times(50, (i) => disc('#FFFFFF', chance(i) * 800, chance(i + 90) * 260, 1.5 + chance(i + 7) * 2)) +
    dome(80, 560, 150, 420, '#123462', '#4A6EA3') +
    dome(460, 900, 220, 420, '#0F2E59', '#4A6EA3') +
    bunting(60, [gold, red, '#FFFFFF', '#2F7A50'], 36) +
    times(9, (i) => house(i * 96 - 20, 430, 76, '#17406F', '#0D2A52', gold)) +
    box('#5B3020', 0, 426, 800, 174) +
    times(5, (i) =>
      person(110 + i * 146, 570 - (i % 2) * 20, 270, {
        skin: pick(['#5A3423', '#6B3F27', '#4A2B1C'], i),
        top: pick([gold, red, '#2F7A50', '#FFFFFF', '#5B3F95'], i),
        hat: pick(['wrap', 'cap', 'wrap', 'cap', 'wrap'], i) as 'cap',
        hatColour: pick([red, '#123462', gold, red, gold], i),
        left: i % 2 ? [2, 20] : [-16, -24],
        right: i % 2 ? [-2, 20] : [16, -24],
      }),
    ) +
    times(2, (i) =>
      at(
        256 + i * 292,
        470,
        shape('#C98F4E', 'M-26-30H26L10 0 26 30H-26L-10 0Z') +
          line(cream, 2, 'M-20-28L20 28M20-28L-20 28M-6-28L6 28M6-28L-6 28') +
          disc(cream, 0, -30, 28, 8),
      ),
    ),

  cooking:
    box('#EBD9B8', 0, 0, 800, 600) +
    times(6, (i) =>
      times(5, (row) => cloth(i * 140 - 15, row * 140 - 45, 130, '#E3C894', '#D5B477', i + row)),
    ) +
    disc('#00000022', 400, 350, 262, 240) +
    disc('#FFFFFF', 400, 330, 250, 236) +
    disc('#E6EDF4', 400, 330, 206, 192) +
    disc('#A3402A', 330, 340, 122, 112) +
    times(26, (i) =>
      disc(
        pick(['#C65A2E', '#E08A3A', '#7E2B18'], i),
        250 + chance(i) * 160,
        260 + chance(i + 40) * 160,
        12,
        9,
      ),
    ) +
    disc('#F6EBD3', 480, 330, 104, 96) +
    disc('#FFFAEC', 460, 304, 44, 30) +
    times(5, (i) => shape(pick(['#2F7A50', '#3C7C50'], i), `M${350 + i * 30} 226q20-34 44-6q-20 22-44 6Z`)) +
    line('#B8BEC6', 16, 'M704 190V520') +
    disc('#B8BEC6', 704, 160, 30, 50),

  'kitchen-fire':
    box('#4A2B1C', 0, 0, 800, 600) +
    box('#5B3624', 0, 380, 800, 220) +
    times(3, (i) =>
      shape(
        pick(['#F6B42C', '#F08A2E', '#FFE08A'], i),
        `M${300 + i * 24} 520C${290 + i * 24} ${440 + i * 16} ${370} ${430 + i * 20} ${400} ${380 + i * 40}C${430} ${430 + i * 20} ${510 - i * 24} ${440 + i * 16} ${500 - i * 24} 520Z`,
      ),
    ) +
    line('#7A5236', 20, 'M270 530L530 500M530 530L270 500') +
    shape('#1B1512', 'M230 240h340c8 130-50 180-170 180S222 370 230 240Z') +
    disc('#2E2824', 400, 240, 172, 34) +
    disc('#C9541F', 400, 240, 150, 25) +
    times(9, (i) => disc('#E98A3E', 280 + i * 28, 236 + (i % 3) * 8, 11, 6)) +
    line('#FFFFFF55', 10, 'M330 190q-30-40 0-80t0-80M400 180q-30-40 0-80t0-80M470 190q-30-40 0-80t0-80') +
    person(660, 570, 440, { top: '#2F7A50', hat: 'wrap', hatColour: gold, left: [-30, 10] }) +
    line('#C98F4E', 10, 'M566 320L470 236'),

  'road-open-again':
    sky('#BFE0EA', '#D9EDE4') +
    hills(300) +
    trees(300, leaf, 34) +
    box('#7FA660', 0, 316, 800, 284) +
    shape('#6E6A66', 'M360 316h70L640 600H130Z') +
    line(cream, 7, 'M396 330L390 380M388 410l-6 60M380 500l-8 90', 'stroke-dasharray="40 30"') +
    shape('#B8B2A6', 'M210 480h430l20 40H190Z') +
    box('#9B958A', 200, 520, 460, 26) +
    times(
      4,
      (i) => shape(red, `M${230 + i * 130} 470l14-50h10l14 50Z`) + box(cream, 238 + i * 130, 440, 22, 9),
    ) +
    person(130, 540, 300, { top: '#F08A2E', legs: '#2A3340', hat: 'cap', hatColour: gold, right: [22, 8] }) +
    person(700, 560, 310, {
      skin: '#4A2B1C',
      top: '#F08A2E',
      legs: '#2A3340',
      hat: 'cap',
      hatColour: gold,
      left: [-18, 14],
    }),

  borehole:
    sky('#CFE3EC', '#E8EFE6') +
    trees(330, leaf, 44) +
    box('#C9A36A', 0, 370, 800, 230) +
    line('#8A9097', 12, 'M520 420V170M680 420V170M520 240L680 330M680 240L520 330') +
    box('#2A6E8A', 496, 70, 208, 120, 14) +
    line('#7EB6CC', 5, 'M500 110h200M500 150h200') +
    at(
      600,
      64,
      shape('#123462', 'M-90 0L-60-40H90L60 0Z') +
        line('#7E9CC8', 3, 'M-40-40l-30 40M10-40l-30 40M60-40l-30 40M-76-20H76'),
    ) +
    line('#8A9097', 14, 'M330 500V400H380V424') +
    line('#7EC8E3', 10, 'M380 436v80') +
    shape('#F0A21E', 'M346 516h68l-8 58h-52Z') +
    disc('#7EC8E3', 380, 517, 32, 7) +
    person(240, 570, 310, { top: '#5B3F95', hat: 'braids', right: [20, 12] }) +
    person(130, 580, 230, {
      skin: '#4A2B1C',
      top: red,
      legs: '#2A3340',
      left: [-12, -26],
      right: [12, -26],
    }) +
    times(3, (i) => shape(pick([red, '#2F7A50', '#2A6E8A'], i), `M${470 + i * 90} 530h56l-6 48h-44Z`)),

  'hills-at-dusk':
    box('#F2B25A', 0, 0, 800, 600) +
    box('#EE9A4B', 0, 120, 800, 480) +
    box('#D9743E', 0, 230, 800, 370) +
    disc('#FFF3D0', 668, 150, 56) +
    dome(-100, 300, 200, 470, '#6D4A6A', '#5E3F5C') +
    dome(480, 920, 190, 470, '#6D4A6A', '#5E3F5C') +
    dome(160, 640, 100, 480, '#4B3558', '#3E2B4A') +
    trees(460, ['#2B2440', '#342B4A'], 34) +
    box('#241D36', 0, 480, 800, 120) +
    times(8, (i) => house(i * 104 - 20, 560 - (i % 2) * 34, 78, '#3A2F52', '#1D172C', gold)),

  'morning-mist':
    box('#DDE8EA', 0, 0, 800, 600) +
    dome(120, 620, 110, 420, '#9DB0B6', '#8FA3AA') +
    disc('#FFFFFF55', 300, 290, 420, 26) +
    dome(-120, 320, 220, 470, '#7F979C', '#73898F') +
    dome(470, 940, 200, 470, '#7F979C', '#73898F') +
    disc('#FFFFFF66', 480, 410, 460, 28) +
    trees(470, ['#4F7466', '#5B8272'], 38) +
    box('#3F6355', 0, 490, 800, 110) +
    times(5, (i) => house(60 + i * 150, 570, 96, '#E6E2D6', '#8C5A44')) +
    palm(40, 560, 230, '#3F6355') +
    palm(750, 570, 260, '#3F6355'),

  'goat-at-the-shop':
    box('#CFE3EC', 0, 0, 800, 600) +
    box('#2A6E8A', 60, 30, 680, 400) +
    box('#F5EAD4', 60, 30, 680, 60) +
    times(
      3,
      (row) =>
        box('#1F566C', 80, 180 + row * 84, 640, 8) +
        times(13, (i) =>
          box(
            pick([gold, red, cream, '#2F7A50', '#EE7E45'], i * 3 + row),
            92 + i * 48,
            138 + row * 84,
            32,
            42,
            4,
          ),
        ),
    ) +
    box('#B98A55', 0, 430, 800, 170) +
    at(
      420,
      540,
      line('#6B4A2E', 14, 'M-90-60V0M-60-60V0M60-60V0M86-60V0') +
        shape(
          '#F5EFE2',
          'M-110-130C-60-160 60-156 100-136 116-100 100-52 70-50H-80C-112-52-120-100-110-130Z',
        ) +
        shape('#8A5A2B', 'M-40-150C0-158 40-154 60-148 50-110 0-100-40-110Z') +
        shape('#F5EFE2', 'M70-120L130-230 190-214C214-206 210-178 186-176L150-170 120-96Z') +
        line('#8A5A2B', 9, 'M142-226Q120-260 96-262M160-224Q152-258 132-270') +
        shape('#D8C7AA', 'M136-222l-34 10 26 12Z') +
        disc('#1B1512', 168, -198, 5) +
        line('#D8C7AA', 8, 'M180-176v26M-112-128q-16-14-10-30'),
    ),

  'fresh-bread':
    box('#F3E0C0', 0, 0, 800, 600) +
    awning(0, ['#17573A', cream], 100, 60) +
    times(2, (row) => box('#8A5A2B', 40, 268 + row * 180, 720, 22, 4)) +
    times(2, (row) =>
      times(5, (i) =>
        at(
          122 + i * 140,
          268 + row * 180,
          shape(
            pick(['#C9803A', '#D6924A', '#B8702E'], i + row),
            'M-58 0V-60C-70-96-36-112 0-112S70-96 58-60V0Z',
          ) + line('#F0C584', 7, 'M-32-84l20 22M-4-90l20 22M24-90l16 18'),
        ),
      ),
    ) +
    times(8, (i) => disc('#D6924A', 70 + i * 94, 556, 44, 30) + disc('#F0C584', 62 + i * 94, 546, 16, 7)),

  'first-snow':
    box('#C7D3E3', 0, 0, 800, 600) +
    times(
      6,
      (i) =>
        box(pick(['#9A4D3B', '#7E4A44', '#A8614A'], i), i * 140 - 20, 120 + (i % 2) * 24, 140, 360) +
        shape('#FFFFFF', `M${i * 140 - 30} ${126 + (i % 2) * 24}l80-60 80 60v14h-160Z`) +
        times(4, (w) =>
          box(
            w === i % 4 ? gold : '#3A4658',
            i * 140 + 10 + (w % 2) * 54,
            180 + Math.floor(w / 2) * 100,
            30,
            52,
          ),
        ),
    ) +
    shape('#FFFFFF', 'M0 460q200-40 400-10t400-10v160H0Z') +
    person(400, 570, 380, {
      top: '#5B3F95',
      hat: 'wrap',
      hatColour: gold,
      left: [-20, -16],
      right: [20, -16],
    }) +
    line(red, 14, 'M376 290q24 18 48 0M412 298l10 60') +
    times(90, (i) => disc('#FFFFFF', chance(i) * 800, chance(i + 33) * 560, 3 + chance(i + 5) * 4)),

  tailor:
    box('#EAD3DC', 0, 0, 800, 600) +
    line('#8A5A2B', 8, 'M40 70H760') +
    times(7, (i) =>
      at(
        100 + i * 100,
        76,
        shape(
          pick([red, '#123462', gold, '#2F7A50', '#5B3F95', cream, blue], i),
          'M-18 0H18L40 30 28 50 22 40 34 190H-34L-22 40-28 50-40 30Z',
        ),
      ),
    ) +
    person(250, 590, 440, { skin: '#6B3F27', top: gold, hat: 'braids', right: [28, 20], left: [20, 26] }) +
    box('#8A5A2B', 200, 450, 560, 26, 4) +
    line('#6B4A2E', 16, 'M240 476V600M720 476V600') +
    at(
      540,
      450,
      shape('#1B1512', 'M-110 0V-16H-80V-110C-80-130-66-140-46-140H90V-60H64V-96H-40V-16H110V0Z') +
        disc(gold, 104, -110, 30) +
        disc('#1B1512', 104, -110, 20) +
        line('#C9CED4', 5, 'M-66-60V-6') +
        line(gold, 4, 'M-40-118H60'),
    ) +
    shape('#2A6E8A', 'M330 448h220l-20 60q-60 40-110 6t-70-20Z'),

  'clean-up':
    sky('#F9D99A', '#F3E0B8') +
    trees(250, leaf, 44) +
    times(
      4,
      (i) =>
        box(pick(['#2A6E8A', red, '#2F7A50', '#5B3F95'], i), 40 + i * 190, 190, 160, 150) +
        shape('#8A9097', `M${26 + i * 190} 196l20-34h148l20 34Z`) +
        box('#2A3340', 62 + i * 190, 226, 116, 80),
    ) +
    box('#D9B27A', 0, 330, 800, 270) +
    times(
      4,
      (i) =>
        person(130 + i * 180, 550 - (i % 2) * 30, 280, {
          skin: pick(['#5A3423', '#4A2B1C', '#6B3F27'], i),
          top: pick(['#2F7A50', gold, '#2F7A50', gold], i),
          legs: i % 2 ? '#2A3340' : undefined,
          hat: pick(['wrap', 'short', 'wrap', 'cap'], i) as 'cap',
          hatColour: pick([gold, '#1B1512', red, '#123462'], i),
          right: [14, 18],
          left: [24, 22],
        }) +
        line('#8A5A2B', 6, `M${150 + i * 180} ${400 - (i % 2) * 30}L${196 + i * 180} ${540 - (i % 2) * 30}`) +
        shape(gold, `M${186 + i * 180} ${536 - (i % 2) * 30}h22l14 34h-46Z`),
    ) +
    basket(420, 520, 50),
}
