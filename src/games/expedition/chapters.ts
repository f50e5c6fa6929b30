/** What a walker is told on the way up: of the chapter, of its three places, and of what each of them brings. */
interface Chapter {
  /**
   * A chapter carries no number of its own. Its position in `CHAPTERS` tells it from the others,
   * from 0 for 'The Morning Path' to 9 for 'First Light'.
   */
  name: string
  /**
   * What the walker is asked to do, as a single request; the background belongs in `story`.
   */
  mission: string
  /**
   * One sentence behind the request: the bell has to go back to the school because the children
   * find their way by its sound.
   */
  story: string
  /**
   * In the order of the walk, with the goal last: the old well, the resting stone, then the market
   * gate. The tuple holds exactly three, so a missing or a fourth place does not compile.
   */
  places: [string, string, string]
  /**
   * Belongs to `places` by index: 'The water is still cold.' is for 'The old well'. Whoever
   * reorders one list must reorder the other, as the compiler does not notice a mismatch.
   */
  beats: [string, string, string]
}

/**
 * Through the declared tuple types the array literals in the table are checked as three strings
 * each. The first three arguments are plain strings, though, so a swapped `mission` and `story`
 * would still compile.
 */
const chapter = (
  name: string,
  mission: string,
  story: string,
  places: Chapter['places'],
  beats: Chapter['beats'],
): Chapter => ({ name, mission, story, places, beats })

// biome-ignore format: a chapter each
export const CHAPTERS = [
  chapter('The Morning Path', 'Walk up to the village before the market opens.', 'Your grandmother has sent you ahead with the first greeting of the day.',
    ['The old well', 'The resting stone', 'The market gate'], ['The water is still cold.', 'From here one sees the whole road.', 'They were waiting for you.']),
  chapter('Under the Canopy', 'Find the way through the cocoa grove.', 'Three people remember this path, and each of them remembers it differently.',
    ['The first cocoa tree', 'The fallen trunk', 'The grove keeper’s door'], ['Somebody has tied a ribbon to it.', 'The ribbons go on behind it.', 'So it was you who tied them.']),
  chapter('The River Bend', 'Follow the water to its spring.', 'The river runs low, and the village wants to know why.',
    ['The ferry landing', 'The mill stones', 'The spring'], ['The boats lie on dry ground.', 'Upstream it still sounds strong.', 'Only leaves, and a hand is enough.']),
  chapter('Voices in the Mist', 'Bring the bell back to the school.', 'On such mornings the children find their way by its sound.',
    ['The milestone', 'The empty bell post', 'The school yard'], ['Somewhere a goat complains.', 'Here it used to hang.', 'One stroke, and they all come running.']),
  chapter('Before Sunset', 'Reach the hill while there is light.', 'Once a year the sun goes down exactly behind the great rock.',
    ['The two palms', 'The singers’ bench', 'The view'], ['Their shadows point the way.', 'The song has begun without you.', 'You came just in time.']),
  chapter('The Deep Grove', 'Look for the tree that was planted for you.', 'Every child of the village has one, and yours must be tall by now.',
    ['The seed beds', 'The row of cousins', 'Your own tree'], ['So small they all begin.', 'Theirs have grown well.', 'It carries its first pods.']),
  chapter('Lantern Night', 'Light the three lanterns of the trail.', 'A bus from the city comes late, and its people do not know the way.',
    ['The lower lantern', 'The lantern on the stairs', 'The lantern at the gate'], ['One light, and the road begins.', 'Now they can see the steps.', 'There they come, singing.']),
  chapter('Between Red Stones', 'Cross the gorge to the other side of the family.', 'Nobody recalls what the quarrel was about.',
    ['The echo', 'The narrow place', 'The other house'], ['It answers in your own voice.', 'Here only one can pass, so one has to wait.', 'They had just set out to you.']),
  chapter('Above the Clouds', 'Carry the letter to the house that is highest up.', 'It has travelled half the world, and the last hour is yours.',
    ['The cloud’s edge', 'The shepherd’s wall', 'The highest house'], ['Behind you the valley is gone.', 'He points without a word.', 'She reads it twice, and then aloud.']),
  chapter('First Light', 'Be at the top when the sun comes up.', 'All who have walked these trails meet there today.',
    ['The last farm', 'The stairs of the elders', 'The summit'], ['Smoke rises: they are up as well.', 'Each step has a name on it.', 'Everybody is here.']),
]
