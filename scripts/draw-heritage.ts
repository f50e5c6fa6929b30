// Draws the pictures of the town's archive, the portraits of those who serve it and two views of its hills:
// npx tsx scripts/draw-heritage.ts
import { mkdir, writeFile } from 'node:fs/promises'
import { chromium } from '@playwright/test'
import { face } from '../supabase/demo/faces'
import { box, chance, disc, dome, house, line, palm, shape, times, trees } from '../supabase/demo/kit'
import { picture, svg } from '../supabase/demo/picture'
import { findChromium } from './browser'

const FOLDER = 'src/community/heritage/heritage-assets'

/** By the ids in `leaders.ts`. */
const portraits = {
  nation: face({ hair: 'fila', hairColour: '#17573A', skin: 'dark', clothes: '#F3E6CC', behind: '#C7D3E3' }),
  state: face({
    hair: 'wrap',
    hairColour: '#A3301A',
    skin: 'middle',
    clothes: '#A3301A',
    behind: '#E9D8B4',
    extra: ['glasses', 'necklace'],
  }),
  senate: face({
    hair: 'grey',
    skin: 'middle',
    clothes: '#2A3340',
    behind: '#CDE3D3',
    extra: ['moustache', 'collar'],
  }),
  house: face({ hair: 'braids', skin: 'light', clothes: '#1B5E8C', behind: '#F0E2B6', extra: ['earrings'] }),
  assembly: face({
    hair: 'crop',
    skin: 'dark',
    clothes: '#6B3A24',
    behind: '#DCE6F4',
    extra: ['beard', 'glasses'],
  }),
  council: face({ hair: 'bun', skin: 'middle', clothes: '#5B3F95', behind: '#F3D9C6', extra: ['collar'] }),
  palace: face({
    hair: 'fila',
    hairColour: '#A3301A',
    skin: 'dark',
    clothes: '#FFFFFF',
    behind: '#F6C673',
    extra: ['beard', 'necklace'],
  }),
}

const [GREEN, DEEP] = [['#2F6B46', '#3C7C50', '#4C8A58'], '#17573A']
const sky = box('#CFE0EA', 0, 0, 800, 533) + box('#E7EEF0', 0, 190, 800, 343)
const streak = (d: string) => line('#6E665F', 7, d, 'opacity=".6"')

const boulder = (x: number, ground: number, size: number, rock: string) =>
  shape(
    rock,
    `M${x - size} ${ground}C${x - size * 1.15} ${ground - size * 0.9} ${x - size * 0.5} ${ground - size * 1.35} ${x} ${ground - size * 1.3}S${x + size * 1.2} ${ground - size * 0.8} ${x + size} ${ground}Z`,
  ) +
  line(
    '#7B736C',
    3,
    `M${x - size * 0.6} ${ground - size * 0.2}C${x - size * 0.7} ${ground - size * 0.8} ${x - size * 0.2} ${ground - size * 1.05} ${x + size * 0.1} ${ground - size * 1.05}`,
    'opacity=".7"',
  )

const hills = [
  // Granite slopes and vegetation.
  sky +
    dome(-160, 280, 210, 400, '#B9A48E', '#A08A74') +
    dome(500, 960, 170, 400, '#A89D92', '#8F8479') +
    dome(90, 690, 70, 410, '#8F8780', '#7B736C') +
    streak('M330 96c-20 90-30 180-40 300M420 92c16 100 20 190 24 310M510 150c30 70 50 150 66 250') +
    trees(400, GREEN, 30) +
    box(DEEP, 0, 415, 800, 118) +
    trees(455, [DEEP, '#1F6243'], 42) +
    times(60, (i) =>
      line('#3C7C50', 4, `M${chance(i) * 800} ${500 + chance(i + 70) * 30}q4-18 ${chance(i) * 12 - 6}-30`),
    ),
  // Rounded granite boulders and trees.
  sky +
    dome(300, 900, 200, 380, '#C6B198', '#AD967D') +
    trees(370, GREEN, 34) +
    box('#A9B58A', 0, 385, 800, 148) +
    palm(700, 420, 190) +
    boulder(330, 350, 80, '#A89D92') +
    boulder(210, 440, 150, '#9F958B') +
    boulder(430, 450, 110, '#8F8780') +
    boulder(610, 470, 80, '#B9A48E') +
    palm(70, 470, 230) +
    times(9, (i) => disc(GREEN[i % 3]!, 20 + i * 98, 520 + chance(i) * 14, 46, 26)),
]

/** The road to the market, as the demo town remembers it and as it is. */
const road = (isNow: boolean) => {
  const [air, rock, seam, ground, way, wall, roof] = isNow
    ? ['#CFE0EA', '#8F8780', '#7B736C', '#6E9A5C', '#5A5F66', '#F3E6CC', '#A5552F']
    : ['#E4D9C2', '#B3A48C', '#A08F76', '#C2B18F', '#D8C9A8', '#CBB892', '#9C8865']
  return (
    box(air, 0, 0, 800, 600) +
    dome(-100, 330, 170, 380, rock, seam) +
    dome(380, 900, 120, 380, rock, seam) +
    box(ground, 0, 370, 800, 230) +
    shape(way, 'M330 370h90l190 230H150Z') +
    (isNow ? line('#F3E6CC', 8, 'M377 392L379 590', 'stroke-dasharray="26 30"') : '') +
    house(60, 440, isNow ? 190 : 130, wall, roof) +
    (isNow ? house(590, 450, 170, wall, '#8C4527') + house(500, 400, 90, wall, roof) : '') +
    palm(isNow ? 300 : 640, 440, isNow ? 210 : 150, isNow ? '#2F7A50' : '#8F8463')
  )
}
/** Where the entry of the demo town looks for them: `supabase/seeds/heritage.sql`. */
const ENTRY =
  'supabase/demo/tavro-heritage/00000000-0000-4000-8000-000000000023/94000000-0000-4000-8000-000000000001'

await mkdir(ENTRY, { recursive: true })
await mkdir(`${FOLDER}/leaders`, { recursive: true })
const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage()
for (const [id, drawing] of Object.entries(portraits)) {
  const portrait = svg(drawing, 560, 700, '8 0 64 80')
  await writeFile(`${FOLDER}/leaders/${id}.webp`, await picture(page, portrait, 560, 700, 0.6))
}
for (const [index, drawing] of hills.entries()) {
  const view = svg(drawing, 1280, 853, '0 0 800 533')
  await writeFile(`${FOLDER}/arkelo-hills-${index + 1}.webp`, await picture(page, view, 1280, 853, 0.6))
}
for (const [index, isNow] of [false, true].entries()) {
  const photo = await picture(page, svg(road(isNow), 800, 600), 1200, 900, 0.6)
  await writeFile(`${ENTRY}/95000000-0000-4000-8000-00000000000${index + 1}.webp`, photo)
}
await browser.close()
