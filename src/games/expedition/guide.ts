/*
 * Builds the two books that the player can open over the game: the journal, filled from the story
 * and the player's progress, and the guide, whose text is fixed. Both pass a lit template to
 * `openDialog` and return the dialog, so that the caller can close it later. The journal is built
 * from the state at the moment of opening. The two credits are imported as addresses of separate
 * files and serve as links in the guide.
 */
import { html } from 'lit-html'
import { type Dialog, openDialog } from '../../ui/dialog'
import guardianCredits from './assets/guardian-soldier.txt?no-inline'
import peopleCredits from './assets/human-body.txt?no-inline'
import type { Lobby } from './lobby'
import { twoDigits } from './lobby'
import { isDone } from './saved'
import { story } from './story'

/** The story so far: up to the running mission, or in the lobby up to the chosen one. */
export function openJournal(now: Lobby, upTo: number): Dialog {
  // A clue shows once the mission is done, or as soon as the third worker is safe in the run still
  // being played. A run in another chapter does not count: with chapter 4 running at progress 3,
  // chapter 5 stays closed unless `isDone` says otherwise.
  const isRead = (chapter: number) =>
    isDone(now, chapter) || (now.run?.chapter === chapter && now.run.progress === 3)
  // `upTo` is an index from 0 and its own mission is included, so 2 gives three sections. Later
  // missions are left out altogether, and the clue of an unread one is replaced by a hint, so
  // neither can be found in the page.
  return openDialog(
    { title: 'STORY JOURNAL', closeLabel: 'Close journal', className: 'te-journal' },
    html`
      <h3>The Last Harvest</h3>
      <p>${story.summary}</p>
      <p class="well"><b>YOUR GUARDIAN · ${now.hero}</b><br>Guided by Sade, the village radio coordinator.</p>
      ${story.missions.slice(0, upTo + 1).map(
        ({ farm, title, brief, clue }, chapter) => html`
          <section class="stack-s">
            <p class="kicker">${twoDigits(chapter)} · ${farm}</p>
            <h3>${title}</h3>
            <p>${brief}</p>
            ${
              isRead(chapter)
                ? html`<p class="well"><b>RECOVERED INTEL</b><br>${clue}</p>`
                : html`<p class="soft">Complete this mission to uncover its clue.</p>`
            }
          </section>`,
      )}
      <small>
        All characters, raids and farms are fictional. Inspired by local place names; no real person or farm is accused.
      </small>`,
  )
}

/**
 * The place in this list gives each step its number, so a step can be moved or added without
 * touching the others. The texts go in as plain text: markup written here would show as
 * characters.
 */
const STEPS: [title: string, text: string][] = [
  [
    'Collect your supplies',
    'The gold weapon case waits at the camp. Along the trail lie green boxes of ammunition, white medical cases and green hearts, each an extra life.',
  ],
  [
    'Follow the gold marker',
    'The arrow and the distance lead to it. On the small map the objective is gold, guards are red and workers are green.',
  ],
  [
    'Make the area safe',
    'Use rocks and shelters as cover. The Aim button, or the right mouse button, brings the view closer over the shoulder. Shots go where the crosshair in the middle points. Fire, and reload in time. Farmers are allies: nothing can harm them.',
  ],
  [
    'Bring the workers home',
    'When the guards are gone, go to the marker and press Rescue. Three rescued workers open the next farm and a clue of the story.',
  ],
]

/**
 * Takes no state, so it reads the same in the lobby and during a mission. The keys, the three
 * lives and the effects of the difficulties are told here in words only. Whoever changes one of
 * those rules or controls has to change this text too, as nothing ties them together.
 */
export const openGuide = (): Dialog =>
  openDialog(
    { title: 'QUICK FIELD GUIDE', closeLabel: 'Close guide', className: 'te-journal' },
    html`
      <h3>Four steps. One promise.</h3>
      <ol class="te-steps">
        ${STEPS.map(([title, text], i) => html`<li><b>${twoDigits(i)} ${title}</b><br>${text}</li>`)}
      </ol>
      <h3>Your controls</h3>
      <p><b>Phone:</b> the joystick walks, a finger drawn over the picture looks around, a tap fires, and the buttons on the right do the rest. The game turns itself to fit a phone that is held sideways.</p>
      <p><b>Computer:</b> W A S D or the arrow keys move, Shift runs, Space jumps. Drag the mouse or press J L I K to look, C to look up the trail. F or a click fires, Q or the right mouse button aims, R reloads, E rescues, Escape pauses.</p>
      <p>
        You have three lives on each farm. Easy has fewer guards and more health for you. Hard and Veteran bring more guards
        who attack faster, come round your cover and forgive less in your aim. Your progress is saved for your account on
        this browser. Pause, or open the journal, whenever you need a break. There are no cash prizes.
      </p>
      <small>
        The action is fictional, with brief and mild blood effects that Settings can switch off. No real person or farm is
        accused. People, grounds and sounds were made for this game: read about the
        <a href=${guardianCredits} target="_blank">guardian</a> and the
        <a href=${peopleCredits} target="_blank">guards and workers</a>.
      </small>`,
  )
