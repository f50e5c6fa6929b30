/** The ten trails. x runs along the trail, y upwards, both in the units of the 3D scene. */

export interface Platform {
  /**
   * The place in the trail's list, where the ground comes first and the ledges after it.
   */
  id: number
  /** Left end, right end and top. */
  a: number
  b: number
  y: number
  ground: boolean
  /**
   * Underside of the platform: 3.3 below the top for ground, 0.45 for a ledge.
   */
  bottom: number
}
export interface Item {
  id: number
  x: number
  y: number
}
export interface Enemy extends Item {
  /** Half the way of its patrol. */
  range: number
  /**
   * Starts at 0.9 and grows by 0.09 with each enemy along the trail and by 0.13 with each trail
   * after the third. On the sixth trail the third enemy has 0.9 + 0.18 + 0.39 = 1.47.
   */
  speed: number
}
type Place = Omit<Item, 'id'>

export type Theme = (typeof THEMES)[number]

export interface Trail {
  name: string
  theme: Theme
  mission: string
  challenge: string
  /** Where the welcome house stands. */
  end: number
  checkpoint: number
  /**
   * This many platforms at the start of the list are ground; buildValley uses it to find the gaps
   * between them.
   */
  groundCount: number
  /** Where the later trails have their mushrooms and their heart. */
  mushroomXs?: number[]
  heartX?: number
  platforms: Platform[]
  pods: Item[]
  coins: Item[]
  mushrooms: Item[]
  enemies: Enemy[]
  hazards: Place[]
  heart: Place
  spawn: Place
  checkpointSpawn: Place
}

/**
 * Has to equal the number of entries in TEXTS and in PLANS, here 3 written out and 7 laid out. A
 * higher count would let level() read past their ends.
 */
export const COUNT = 10

/** The trail with that number, counted from 0; always the same. */
export function level(number: number): Trail {
  // From here on n is a valid index: 3.7 becomes 3, 12 becomes 9, and -2 or something that is no
  // number becomes 0.
  const n = numberOf(number)
  const [name, theme, mission, challenge] = TEXTS[n]!
  const plan = PLANS[n]!
  // The written plans name no places for mushrooms and heart, so they follow from the checkpoint:
  // on the first trail 47 gives a second mushroom at 57 and the heart at 59, both on the rock from
  // 42 to 62.
  const { end, checkpoint, hazards = [], mushroomXs = [4, checkpoint + 10], heartX = checkpoint + 12 } = plan
  const platforms = [...plan.ground, ...plan.ledges].map(([a, b, y], id) => {
    const ground = id < plan.ground.length
    return { id, a, b, y, ground, bottom: y - (ground ? 3.3 : 0.45) }
  })
  const grounds = platforms.filter(({ ground }) => ground)
  // Ledges do not count, so patrols and mushrooms stand on the ground even under a ledge. Over a
  // gap the answer is 0.
  const top = (x: number) => Math.max(0, ...grounds.filter(({ a, b }) => a <= x && x <= b).map(({ y }) => y))
  // The lists of platforms and things are made anew on each call, but mushroomXs is the plan's own
  // array and must not be changed by a caller.
  return {
    name,
    theme,
    mission,
    challenge,
    end,
    checkpoint,
    groundCount: plan.ground.length,
    mushroomXs: plan.mushroomXs,
    heartX: plan.heartX,
    platforms,
    pods: numbered(
      platforms.flatMap(({ a, b, y }) =>
        (a < 0 ? every(3.8, 3, b) : every(3.2, a + 1.5, b - 0.5)).map((x) => ({ x, y: y + 1 })),
      ),
    ),
    coins: numbered(
      grounds.flatMap(({ a, b, y }) =>
        every(2.2, Math.max(2, a + 0.9), b - 0.6).map((x) => ({ x, y: y + 0.55 })),
      ),
    ),
    mushrooms: numbered(mushroomXs.map((x) => ({ x, y: top(x) + 0.35 }))),
    enemies: plan.enemies.map(([x, range], id) => ({
      id,
      x,
      range,
      y: top(x),
      speed: 0.9 + 0.09 * id + 0.13 * Math.max(0, n - 2),
    })),
    hazards: hazards.map(([x, y]) => ({ x, y })),
    heart: { x: heartX, y: top(heartX) + 1 },
    spawn: { x: 1, y: 0 },
    checkpointSpawn: { x: checkpoint, y: top(checkpoint) },
  }
}

/** Whatever is handed over, a trail comes of it. */
export const numberOf = (level: unknown) => Math.min(COUNT - 1, Math.max(0, Math.floor(Number(level)) || 0))

/**
 * The id is the position in the list, so a place added in the middle shifts the ids of all that
 * follow.
 */
const numbered = (places: Place[]): Item[] => places.map((place, id) => ({ id, ...place }))

/**
 * The end is left out, and a stretch too short gives an empty list. A ledge from 8 to 12 asks for
 * 9.5 up to 11.5 in steps of 3.2 and gets a single pod at 9.5.
 */
function every(step: number, from: number, to: number): number[] {
  const places = []
  for (let x = from; x < to; x += step) places.push(x)
  return places
}

/**
 * The names stay literal through as const, and Theme is made from them. A new one also needs its
 * entry in AIR.
 */
const THEMES = [
  'village',
  'daylight',
  'cloud',
  'forest',
  'river',
  'sunset',
  'mist',
  'moon',
  'gorge',
  'summit',
] as const

/**
 * Read by trail number, so the order must match PLANS.
 */
const TEXTS: [name: string, theme: Theme, mission: string, challenge: string][] = [
  [
    'Kuve Cocoa Trail',
    'village',
    'Collect cocoa and find your feet on the village trail.',
    'A gentle first adventure.',
  ],
  [
    'Dabrin Stone Steps',
    'daylight',
    'Climb the granite steps and cross the higher paths.',
    'Raised ground and extra patrols.',
  ],
  ['Arkelo Cloud Walk', 'cloud', 'Leap across the cloud-side ledges.', 'Wider gaps and higher rock ledges.'],
  [
    'Soriba Forest Run',
    'forest',
    'Find a route through the deep cocoa grove.',
    'Longer trails and quicker forest patrols.',
  ],
  [
    'Tasilu River Crossing',
    'river',
    'Cross the river islands and reach the trading lodge.',
    'Wider water gaps demand well-timed jumps.',
  ],
  [
    'Meleku Sunset Trail',
    'sunset',
    'Carry the evening light safely to the village.',
    'Jump the glowing thorn barriers; patrols are faster.',
  ],
  [
    'Dabrin Mist Passage',
    'mist',
    'Follow the gold coins through the misty heights.',
    'Shorter landing ledges and more rock obstacles.',
  ],
  [
    'Gembo Moonlight Run',
    'moon',
    'Reach the lantern house beneath the moon.',
    'Night patrols and thorn barriers guard the route.',
  ],
  [
    'Ferun Granite Gorge',
    'gorge',
    'Navigate the red-stone gorge to the hill camp.',
    'Narrow paths, high ledges and rapid patrols.',
  ],
  [
    'Arkelo Summit Quest',
    'summit',
    'Complete the final climb and bring the rhythm home.',
    'The longest route combines every jumping challenge.',
  ],
]

type Ground = [a: number, b: number, y: number]

interface Plan {
  end: number
  checkpoint: number
  ground: Ground[]
  ledges: Ground[]
  enemies: [x: number, range: number][]
  hazards?: [x: number, y: number][]
  mushroomXs?: number[]
  heartX?: number
}

/**
 * Ground is listed from left to right without overlaps, because the neighbours in the list bound
 * the gaps.
 */
const PLANS: Plan[] = [
  {
    end: 92,
    checkpoint: 47,
    ground: [
      [-8, 18, 0],
      [21, 38, 0],
      [42, 62, 0],
      [66, 96, 0],
    ],
    ledges: [
      [8, 12, 1.6],
      [25, 29, 1.6],
      [32, 35, 2.8],
      [51, 55, 1.7],
      [71, 75, 1.5],
      [78, 82, 2.9],
    ],
    enemies: [
      [14, 1.5],
      [30, 2],
      [56, 2],
      [74, 1.6],
      [86, 2],
    ],
  },
  {
    end: 100,
    checkpoint: 51,
    ground: [
      [-8, 15, 0],
      [18, 31, 0.7],
      [35, 47, 1.3],
      [50, 66, 0.5],
      [70, 84, 1.1],
      [88, 104, 0],
    ],
    ledges: [
      [6, 10, 1.7],
      [22, 26, 2.3],
      [40, 44, 2.9],
      [56, 60, 2.1],
      [76, 80, 2.8],
      [92, 96, 1.6],
    ],
    enemies: [
      [10, 1.4],
      [26, 1.7],
      [42, 1.5],
      [61, 2],
      [78, 1.7],
      [96, 1.7],
    ],
  },
  {
    end: 108,
    checkpoint: 55,
    ground: [
      [-8, 13, 0],
      [16, 29, 0.8],
      [33, 46, 1.5],
      [50, 65, 0.6],
      [69, 82, 1.3],
      [86, 112, 0.2],
    ],
    ledges: [
      [6, 10, 1.7],
      [20, 24, 2.5],
      [38, 42, 3.2],
      [54, 59, 2.2],
      [73, 77, 2.9],
      [91, 95, 1.9],
      [100, 104, 3.2],
    ],
    enemies: [
      [9, 1.5],
      [23, 1.6],
      [40, 1.7],
      [59, 2],
      [76, 1.8],
      [96, 2],
      [104, 1.2],
    ],
  },
  ...(
    [
      [8, 3.2, 0.3],
      [8, 3.5, 0.35],
      [9, 3.7, 0.38],
      [9, 3.9, 0.42],
      [10, 4.05, 0.44],
      [10, 4.2, 0.46],
      [11, 4.35, 0.48],
    ] as const
  ).map(([count, gap, step], k) => laidOut(count, gap, step, k)),
]

/** Islands of rock in a row, each inner one with a ledge and a patrol; the later the trail, the shorter they are. */
function laidOut(count: number, gap: number, step: number, k: number): Plan {
  // The lists are filled in the loop. The numbers set to 0 and the empty mushroomXs are replaced
  // on return, once the middle and the last rock are known.
  const plan: Required<Plan> = {
    ground: [],
    ledges: [],
    enemies: [],
    hazards: [],
    end: 0,
    checkpoint: 0,
    mushroomXs: [],
    heartX: 0,
  }
  let x = -8
  for (let i = 0; i < count; i++) {
    // The first rock is 23 wide, from -8 to 15, which leaves room to start. For k = 0 the others
    // are 16.4 and 15 in turn, for k = 6 they are 14.12 and 12.72.
    const width = i ? Math.max(10.2, 15 - 0.38 * k + 1.4 * (i % 2)) : 23
    // Heights climb in threes and drop back: with a step of 0.3 they go 0, 0.3, 0.6, 0.
    const y = (i % 3) * step
    plan.ground.push([x, x + width, y])
    if (i > 0 && i < count - 1) {
      plan.ledges.push([x + 3, x + 5.3, y + 1.65 + 0.15 * (i % 2)])
      // A patrol stays on its rock: for k = 0 it turns 4.35 and 1.85 before the right end.
      plan.enemies.push([x + width - 3.1, Math.max(0.7, 1.25 - 0.04 * k)])
      // Thorns start with the sixth trail, on every second inner rock. At 6.3 before the right end
      // they stand clear of the patrol, which turns 4.27 before it when k is 2.
      if (k >= 2 && i % 2 === 0) plan.hazards.push([x + width - 6.3, y])
    }
    x += width + gap + 0.12 * (i % 2)
  }
  // Checkpoint, second mushroom and heart share this middle rock. With 8 rocks it is the one at
  // index 4; for k = 0 it starts at 75.84, so the checkpoint is at 76.94.
  const [middle] = plan.ground[Math.floor(count / 2)]!
  const [, lastEnd] = plan.ground.at(-1)!
  return {
    ...plan,
    end: lastEnd - 3,
    checkpoint: middle + 1.1,
    mushroomXs: [4, middle + 1.4],
    heartX: middle + 2,
  }
}
