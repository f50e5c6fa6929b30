/*
 * Holds the texts of the campaign and hands them out by mission number. The missions form one
 * ordered list, and a mission has no number of its own: its place in the list is its number. The
 * story object joins that list with the campaign's title, act names and summary, and its lookup
 * clamps the number, so one outside the list gives the first or the last mission. Nothing here
 * changes while the game runs; progress is kept elsewhere.
 */
import { clamp } from './trail'

/**
 * One farm's texts, in the order in which the story unfolds: the brief and the radio call set the
 * scene, objectives and beats go along with the three points, and clue and outro close it. Both of
 * Sade's texts, radio and outro, carry her name and the curly quotation marks inside the string,
 * so whatever shows them must not add either. The act is an index into story.acts and counts from
 * zero, so act 1 is the one headed with the numeral II.
 */
export interface Mission {
  /**
   * Not fit as a key: the last mission's title, Bring Them Home, is also the name of the third act
   * in story.acts, so a search for the words finds both.
   */
  title: string
  /**
   * The full name is repeated in the clue of the mission before, and shorter forms of it turn up
   * in briefs, beats and outros, so a farm that is renamed here must be renamed there too. One
   * name contains a slash, Hamdi/Ruvela Farm, and would be split if it were put into a path
   * unescaped.
   */
  farm: string
  /** Which of the three acts. */
  act: 0 | 1 | 2
  /**
   * A caption only as far as the trail is concerned: trail.ts takes the theme from its own THEMES
   * table by number, not from this text. The two lists have to be kept in step by hand. At index
   * 4, for example, Golden evening stands beside the theme sunset, and at index 6 Night patrol
   * beside night.
   */
  weather: string
  /**
   * Tells how things stand before the first point is reached, so it may build on the clue of the
   * mission before but must not give away a beat of its own. Soriba's brief, for instance, takes
   * up the white crescent with which Kuve's clue ended.
   */
  brief: string
  /** What Sade says over the village radio. */
  radio: string
  /** What is to be done at each of the three points, and what is told after each rescue. */
  objectives: [string, string, string]
  /**
   * Entry i answers objectives[i], and both have three entries because trail.ts lays three points
   * on every trail. At Kuve, objectives[0] asks for the storekeeper and beats[0] reports her safe.
   * Beats may also prepare the clue: at Dabrin the second one mentions a forgotten hat, and the
   * clue then tells what was in it. Entries that change places therefore have to do so in both
   * lists, and the clue must still make sense afterwards.
   */
  beats: [string, string, string]
  /** What leads to the next farm. */
  clue: string
  /**
   * Written to be read after the clue, on which it may lean: at Kuve Sade speaks of “that mark”,
   * which means nothing to a player who has not yet read about the painted crescent.
   */
  outro: string
}

/**
 * The order is part of the story. Each clue but the last names the farm of the next entry: the
 * torn sack of Kuve points to Soriba Ridge Farm, and the list found there to Meleku Green Valley.
 * Moving, adding or dropping an entry breaks that chain, and it also shifts the numbers against
 * the themes and the COUNT of ten in trail.ts. Acts never go back along the list: entries 0 to 2
 * belong to the first, 3 to 6 to the second and 7 to 9 to the third.
 */
const missions: Mission[] = [
  {
    title: 'The Empty Store',
    farm: 'Kuve Cocoa Grove',
    act: 0,
    weather: 'Morning light',
    brief:
      'The Kuve cocoa store stood full on Friday. This morning its doors hang open, the sacks are gone and three workers never came home. Armed thieves still hold the grove. Go up the trail and bring our people back.',
    radio: 'Sade: “Take the case at the camp first, then follow the gold marker. I am listening.”',
    objectives: ['Find the storekeeper', 'Reach the drying shelter', 'Free the harvest team'],
    beats: [
      'The storekeeper is safe, and she counted eleven raiders and one lorry without a number.',
      'The drying shelter is ours again, and a boy who hid under the racks saw which way they carried the sacks.',
      'All three workers of Kuve are on their way home, and their families are waiting at the road.',
    ],
    clue: 'A torn sack bears a painted white crescent that somebody at Soriba Ridge Farm has seen before.',
    outro: 'Sade: “Kuve is singing tonight. Rest a little, then look at that mark with me.”',
  },
  {
    title: 'The Mark on the Sacks',
    farm: 'Soriba Ridge Farm',
    act: 0,
    weather: 'Forest canopy',
    brief:
      'At Soriba the same white crescent is painted on every stolen sack. The ridge workers tried to wash it off, and were taken for it. The raiders use the trees as a curtain; so can you.',
    radio: 'Sade: “The canopy hides them, but it hides you too. Go from trunk to trunk.”',
    objectives: ['Find the sack painter', 'Reach the ridge shelter', 'Recover the marked sacks'],
    beats: [
      'The painter was forced to mark the sacks, and he remembers each lorry that he loaded.',
      'The ridge shelter is safe, and its cook has hidden a delivery list in the flour.',
      'The marked sacks are back in Soriba, and so is everybody who carried them.',
    ],
    clue: 'The delivery list ends with one line: all crescents go by water, through Meleku Green Valley.',
    outro: 'Sade: “I have called Meleku four times since noon. Nobody answers.”',
  },
  {
    title: 'No Answer from Meleku',
    farm: 'Meleku Green Valley',
    act: 0,
    weather: 'River valley',
    brief:
      'The radio of Meleku has been silent for a day. Boats without lamps were heard on the river at night. Three workers kept the landing place, and the thieves need them to load.',
    radio: 'Sade: “Akin, Tola, whichever of you is nearer: go now. I will keep the line open.”',
    objectives: ['Find the radio keeper', 'Reach the river shelter', 'Free the boat crew'],
    beats: [
      'The radio keeper is free; he had taken the batteries out so that nobody could send false news.',
      'The river shelter is clear, and its wall is full of chalk strokes, one for each boat that left.',
      'The boat crew is safe, and the last boat lies on our side of the river, still full of cocoa.',
    ],
    clue: 'The boats were paid from a ledger that is kept at Warofe-Bensu Estate.',
    outro: 'Sade: “Meleku is on the air again. That was the best sound of my week.”',
  },
  {
    title: 'The Hidden Ledger',
    farm: 'Warofe-Bensu Estate',
    act: 1,
    weather: 'Morning mist',
    brief:
      'Whoever keeps the books knows who pays. The estate clerk hid the ledger before the raiders came for it, and now they hold her and two others until they have it. The mist will let you come close.',
    radio: 'Sade: “You will hear them before you see them. Stand still when you are not sure.”',
    objectives: ['Find the estate clerk', 'Reach the weighing shelter', 'Secure the hidden ledger'],
    beats: [
      'The clerk is safe, and the ledger, she says, lies where no thief would ever bend down to look.',
      'The weighing shelter is clear, and the scales that they had falsified are broken.',
      'The ledger was under the seedlings all along, and every stolen sack stands in it, with a date.',
    ],
    clue: 'The next date in the ledger is tonight, before sunset, at Gembo Nokari Farm.',
    outro: 'Sade: “Names, weights, dates: somebody was proud of this. Let us spoil the next line.”',
  },
  {
    title: 'Before the Light Goes',
    farm: 'Gembo Nokari Farm',
    act: 1,
    weather: 'Golden evening',
    brief:
      'The ledger promised the harvest of Nokari for this evening. The lorries are late, the workers are already locked in, and the sun is low. Be there before the light goes.',
    radio: 'Sade: “They look into the sun when they look down the trail. Use that.”',
    objectives: ['Find the harvest foreman', 'Reach the loading shelter', 'Stop the evening delivery'],
    beats: [
      'The foreman is free; he had let the air out of two lorries before they caught him.',
      'The loading shelter is clear, and a small transmitter hums between the crates.',
      'No lorry left Nokari tonight, and no worker was left behind.',
    ],
    clue: 'The transmitter answers to a second one, deep in Gembo Pelusa Grove.',
    outro: 'Sade: “I can hear that signal now, slow, patient, always the same. Go and find its hand.”',
  },
  {
    title: 'A Signal from Pelusa',
    farm: 'Gembo Pelusa Grove',
    act: 1,
    weather: 'Deep grove',
    brief:
      'A signal leaves Pelusa every hour and tells the raiders where the road is free. Three growers who know the grove were made to guard it. Switch it off, and bring them out.',
    radio: 'Sade: “When the signal stops, they will be blind. Then it is our turn to talk.”',
    objectives: ['Find the oldest grower', 'Reach the signal shelter', 'Secure the transmitter'],
    beats: [
      'The oldest grower is safe, and cross that it took a stranger to find his path.',
      'The signal shelter is clear, and its last message waits on a strip of paper.',
      'The transmitter is silent, and the grove belongs again to those who planted it.',
    ],
    clue: 'The last message reads: change the guard by lantern light, Hamdi/Ruvela Farm.',
    outro: 'Sade: “They are calling and calling, and nobody tells them anything. How I know that feeling.”',
  },
  {
    title: 'Lanterns in the Dark',
    farm: 'Hamdi/Ruvela Farm',
    act: 1,
    weather: 'Night patrol',
    brief:
      'Two families share this farm, and both are missing somebody tonight. The raiders walk with lanterns between the rocks. Where there is no light, there is a way.',
    radio: 'Sade: “Leave your lamp at home. The lanterns on the posts are ours; follow those.”',
    objectives: ['Find the night watchman', 'Reach the lantern shelter', 'Bring both families together'],
    beats: [
      'The watchman is safe; he has counted their steps for two nights and knows every pause.',
      'The lantern shelter is clear, and on its table lies a map with a river crossing.',
      'Hamdi and Ruvela sit at one table again, and nobody is missing from it.',
    ],
    clue: 'The map marks the place where the stolen harvest crosses the water: Tasilu Riverside Farm.',
    outro: 'Sade: “I saw the lanterns go out one by one from here. Then I saw one lit again, and I knew.”',
  },
  {
    title: 'The Tasilu Connection',
    farm: 'Tasilu Riverside Farm',
    act: 2,
    weather: 'Riverside trail',
    brief:
      'All that was stolen passes through Tasilu. Here sacks get new marks and new owners. Three workers refused to sign for them. They are held between the river and the great rocks.',
    radio: 'Sade: “The straight way is blocked by stone. Go round it, and look twice before you do.”',
    objectives: ['Find the ferry woman', 'Reach the riverside shelter', 'Recover the false papers'],
    beats: [
      'The ferry woman is free, and she kept a copy of each paper that she was told to burn.',
      'The riverside shelter is clear, and the new marks are still wet.',
      'The false papers are ours, and those who would not sign them walk home with their heads high.',
    ],
    clue: 'Every false paper is stamped for one address above the clouds: Dabrin Hill Farm.',
    outro: 'Sade: “One road is left to them, and it goes uphill. So do we.”',
  },
  {
    title: 'The Dabrin Approach',
    farm: 'Dabrin Hill Farm',
    act: 2,
    weather: 'Cloud and stone',
    brief:
      'Dabrin guards the only way to the summit. The raiders have drawn together here, and they expect you. Three workers carry stone for their wall. Take the hill before it is finished.',
    radio: 'Sade: “They have the height, you have the cloud. Be patient, and count your rounds.”',
    objectives: ['Find the stone carrier', 'Reach the cloud shelter', 'Secure the summit road'],
    beats: [
      'The stone carrier is safe, and the wall that he built has a gap exactly one person wide.',
      'The cloud shelter is clear, and somebody who left in a hurry forgot his hat, a fine one.',
      'The summit road is open, and the people of Dabrin hold it for us.',
    ],
    clue: 'In the hat is a name that all of them fear, the Broker, and a key to the store of Zelanko Summit Farm.',
    outro: 'Sade: “The whole town is awake and listening. One more farm.”',
  },
  {
    title: 'Bring Them Home',
    farm: 'Zelanko Summit Farm',
    act: 2,
    weather: 'First light',
    brief:
      'At the summit stands the last store, and in it the harvest of ten farms. The Broker will not give it up, nor the three workers who can prove whose it is. The cocoa can wait. The people come first.',
    radio: 'Sade: “When the sun comes up I want to count everybody. Everybody. Go.”',
    objectives: ['Find the summit farmer', 'Reach the last shelter', 'Bring the last worker home'],
    beats: [
      'The summit farmer is safe, and she points to the gate: the Broker is behind it.',
      'The last shelter is clear, and from here one can see all ten farms in the first light.',
      'The Broker is beaten, the raids are over, and every worker is on the way home.',
    ],
    clue: 'The summit store holds all that was taken, and every sack will go back to the farm that grew it.',
    outro: 'Sade: “I have counted three times, and nobody is missing. Come home, guardian.”',
  },
]

/** The campaign: one story over ten farms. */
export const story = {
  title: 'The Last Harvest',
  acts: ['I · The Missing Harvest', 'II · Follow the Broken Route', 'III · Bring Them Home'],
  summary:
    'Cocoa is vanishing from the farms around the town, and so are the people who grow it. Two guardians, Akin and Tola, follow the trail through ten farms, with Sade of the village radio at their ear. It leads along a network of stolen deliveries up to the last harvest store at the summit farm. The cocoa matters. The people come first.',
  missions,
  // Takes the number counted from zero. With ten missions, 12 becomes 9 and gives Bring Them Home,
  // while -1 becomes 0 and gives The Empty Store. The clamp does not round, so n has to be a whole
  // number: 2.5 would pass through it unchanged and find no entry, in spite of the exclamation
  // mark, which only quiets the type checker.
  mission: (n: number) => missions[clamp(n, 0, missions.length - 1)]!,
}
