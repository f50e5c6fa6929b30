/*
 * Draws what lies over the picture of a mission: the vitals, the task, the buttons for fingers,
 * the card and the small map. `hud` gives a lit template worked out anew from the run and the
 * camera, and nothing here changes the run. The canvas of the small map comes out of that template
 * empty, and `drawMap` paints it in a separate call. Both take the goal from `objective`, so the
 * arrow, the distance and the gold dot agree.
 */
import { html, nothing } from 'lit-html'
import { count } from '../../lib/text'
import { icon } from '../../ui/icon'
import type { Card } from './cards'
import { aimTarget, guardsLeft } from './combat'
import { twoDigits } from './lobby'
import type { Run } from './mission'
import type { View } from './scene'
import { apart, COUNT, pathX } from './trail'
import { isAtPoint } from './walking'

/**
 * What the screen needs beyond the run itself. `playing` may be null here, yet `hud` can only be
 * called while it is set.
 */
export interface Mission {
  playing: Run | null
  card: Card | null
  toast: string
  sound: boolean
  blood: boolean
  /** Whether the buttons for running and aiming are on. */
  runs: boolean
  /**
   * These two give the pressed look of the buttons. The class `te-aiming` follows the run's own
   * `aiming` instead.
   */
  aims: boolean
}

/** How the player fares, as classes of the section. */
export const signsOf = (run: Run | null, blood: boolean) => ({
  'te-hurt': run !== null && run.t - run.hurtAt < 0.5,
  'te-blood-hit': run !== null && blood && run.t - run.hurtAt < 0.35,
  'te-low-health': run !== null && run.health < 0.3 * run.world.cfg.health,
  'te-reloading': run !== null && run.reload > 0,
  'te-aiming': run?.aiming === true,
})

export const CANVAS_LABEL =
  'Third-person Arkelo exploration. W A S D or arrow keys move, drag to look, Space jumps, F fires, R reloads and E rescues.'

/** All that lies over the picture. Until the farm stands there is no camera yet. */
export function hud(now: Mission, view: View | null) {
  const run = now.playing!
  const { chapter, world, health, lives, progress } = run
  // Without a camera the view counts as facing north, and no target is looked for.
  const yaw = view?.getYaw() ?? 0
  const full = world.cfg.health
  const goal = objective(run)
  // The angle from the camera's direction to the goal, growing to the left. With yaw 0 and the
  // goal 10 to the right it is atan2(-10, 0), about -1.571. CSS turns clockwise, so the arrow gets
  // the negated value, 1.571, and points right.
  const turn = Math.atan2(run.x - goal.x, run.z - goal.z) - yaw
  // Under a card the fight stands behind the dialog, so the crosshair does not lock.
  const target = view && !now.card ? aimTarget(run, yaw, view.aimRay()) : null
  // While a card is open the whole display is inert, so neither focus nor clicks reach it. Pause
  // then gives up its `data-back` mark, which the card's exit button carries instead. Health is
  // rounded up, so 0.4 still reads as 1 and a living player does not see 0.
  return html`
    <div class="te-hud" ?inert=${now.card !== null}>
      <div class="te-veil"></div>
      <div class="te-look" role="img" aria-label="Drag here to turn the camera"></div>
      <header class="te-bar on-sky">
        <button class="btn small" type="button" data-te="exit">Menu</button>
        <h2>DEZIV EREROVIVU <span>Chapter ${chapter + 1}/${COUNT} · ${world.name}</span></h2>
        <button class="btn small" type="button" data-te="sound">${now.sound ? 'Sound on' : 'Sound off'}</button>
        <button class="btn small" type="button" data-te="pause" ?data-back=${!now.card}>Pause</button>
      </header>
      <p class="te-compass" aria-label="Heading"><span>W</span><b>${heading(yaw)}</b><span>E</span></p>
      <div class="te-task">
        <span class="te-arrow" style="rotate:${(-turn).toFixed(3)}rad" aria-hidden="true">↑</span>
        <p>
          <small>MISSION ${twoDigits(chapter)} · ${world.name}</small>
          <b>${goal.name}</b>
          <span>${distanceLine(run)}</span>
          <small>${progress}/3 workers safe · ${count(guardsLeft(run), 'guard')}</small>
        </p>
      </div>
      <figure class="te-near-map">
        <canvas width="200" height="200" role="img" aria-label="Nearby trail map: gold objective, red guards, green workers"></canvas>
        <figcaption>LOCAL TRAIL</figcaption>
      </figure>
      <div class="te-vitals">
        ${icon(HEART)}<b>HEALTH ${Math.ceil(health)}</b><span>Lives ${lives}</span>
        <i><i style="width:${((100 * health) / full).toFixed(1)}%"></i></i>
      </div>
      <p class="te-weapon"><span>${WEAPON_NAMES[run.weapon]}</span><b>${rounds(run)}</b></p>
      <div class="te-reticle ${target ? 'te-locked' : ''}" role="img" aria-label="Aim reticle">
        <i></i><i></i><i></i><i></i>
      </div>
      <p class="te-progress" role="img" aria-label="Chapter progress">
        ${[0, 1, 2].map((i) => html`<i class=${i < progress ? 'te-reached' : ''}></i>`)}
      </p>
      <p class="te-toast" role="status">${now.toast}</p>
      ${pad(now, isReady(run))}
      <p class="te-keys">
        <span><kbd>W</kbd><kbd>A</kbd><kbd>S</kbd><kbd>D</kbd> Move</span><span><kbd>F</kbd> Fire</span>
        <span><kbd>R</kbd> Reload</span><span><kbd>E</kbd> Rescue</span>
      </p>
    </div>
    ${now.card ? dialog(now.card, chapter) : nothing}`
}

const HEART = 'M12 20C5 15 3.5 11.5 3.5 8.8A4.3 4.3 0 0 1 12 7a4.3 4.3 0 0 1 8.5 1.8C20.5 11.5 19 15 12 20z'

/**
 * The keys are the values of `run.weapon`, so a new weapon needs its name here. The entry for none
 * doubles as a hint.
 */
const WEAPON_NAMES = {
  none: 'Find the camp weapon',
  carbine: 'Farm guard carbine',
  sidearm: 'Trail sidearm',
}

/**
 * Without a weapon the dashes win over everything else, and while reloading the word takes the
 * place of the numbers.
 */
const rounds = ({ weapon, reload, ammo, reserve }: Run) =>
  weapon === 'none' ? '— / —' : reload > 0 ? 'Reloading…' : `${ammo} / ${reserve}`

/** Where to go: to the weapon first, then to the next worker. */
export const objective = ({ weapon, world, progress }: Run) =>
  weapon === 'none'
    ? { ...world.pickups[0]!, name: 'Collect the camp weapon' }
    : world.points[Math.min(progress, 2)]!

/**
 * Asks for the same three things that lead `distanceLine` to its line about the safe area, so the
 * marked button and that text appear together.
 */
const isReady = (run: Run) => run.weapon !== 'none' && isAtPoint(run) && !guardsLeft(run)

/**
 * The first case that holds decides: the weapon, then the way, then the guards. Guards are
 * therefore counted here only once the player stands at the point.
 */
function distanceLine(run: Run) {
  const far = Math.round(apart(run, objective(run)))
  if (run.weapon === 'none') return `Walk over the gold supply case · ${far} m`
  if (!isAtPoint(run)) return `${far} m · follow the gold marker`
  const left = guardsLeft(run)
  if (!left) return 'Area safe · tap Rescue or press E'
  return `Area unsafe · ${count(left, 'armed guard remains', 'armed guards remain')}`
}

/**
 * Listed against the clock, because yaw grows as the camera turns left.
 */
const HEADINGS = ['N', 'NW', 'W', 'SW', 'S', 'SE', 'E', 'NE']

/**
 * Yaw is rounded to eighths of a turn. The remainder of a negative number is negative in
 * JavaScript, hence the added 8: a yaw of -π/2 gives -2, then 6, which is E.
 */
export const heading = (yaw: number) => HEADINGS[(((Math.round((yaw * 4) / Math.PI) % 8) + 8) % 8) as 0]

// ---- For fingers

const WALKS = [
  ['forward', '↑'],
  ['left', '←'],
  ['right', '→'],
  ['backward', '↓'],
]

/**
 * The walking buttons carry `data-walk` and no `data-te`, so the section's click listener passes
 * them by. `ready` only marks the Rescue button; it does not lock it before.
 */
const pad = ({ runs, aims }: Mission, ready: boolean) => html`
  <div class="te-pad">
    <div class="te-stick" role="group" aria-label="Movement joystick">
      ${WALKS.map(
        ([way, sign]) =>
          html`<button type="button" data-walk=${way!} aria-label="Walk ${way}">${sign}</button>`,
      )}
      <span class="te-knob"></span><small>MOVE</small>
    </div>
    <div class="te-buttons">
      <button type="button" data-te="run" aria-pressed=${String(runs)}>Run</button>
      <button type="button" data-te="jump">Jump</button>
      <button type="button" data-te="reload">Reload</button>
      <button type="button" data-te="aim" aria-pressed=${String(aims)}>Aim</button>
      <button type="button" data-te="shoot">Fire</button>
      <button type="button" data-te="explore" class=${ready ? 'te-near' : ''}>Rescue</button>
    </div>
  </div>`

/**
 * Each button names its action in `data-te`, like the buttons of the display. The last one gets
 * the primary look, so the order in a card's list matters.
 */
const dialog = ({ title, body, buttons }: Card, chapter: number) => html`
  <div class="aha-over">
    <div class="aha-card te-card on-sky" role="group" aria-label=${title}>
      <p class="kicker">DEZIV EREROVIVU · FARM ${chapter + 1}</p>
      <h3>${title}</h3>
      <div class="te-told" role="status">${body}</div>
      <div class="actions">
        ${buttons.map(
          ([action, label], i) => html`
            <button
              class="btn ${i === buttons.length - 1 ? 'primary' : ''}"
              type="button"
              data-te=${action}
              ?data-back=${action === 'exit'}
            >${label}</button>`,
        )}
      </div>
    </div>
  </div>`

// ---- The small map

/** Drawn round the player, the way of the camera up. */
export function drawMap(canvas: HTMLCanvasElement, run: Run, yaw: number): void {
  const pen = canvas.getContext('2d')!
  const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)]
  // Turns the world about the player, who stays at 100, 100, at 3.1 pixels to a metre; the edge is
  // thus about 32 m away. With yaw 0 a point 10 m ahead has dz = -10 and lands at 100, 69, above
  // the player.
  const place = (x: number, z: number): [number, number] => {
    const [dx, dz] = [x - run.x, z - run.z]
    return [100 + (dx * cos - dz * sin) * 3.1, 100 + (dx * sin + dz * cos) * 3.1]
  }
  const dot = ({ x, z }: { x: number; z: number }, colour: string, radius: number) => {
    const [left, top] = place(x, z)
    // Dots near or beyond the edge are left out, not moved to the rim. A distant goal is missing
    // from the map, and the arrow of the display leads to it.
    if (Math.min(left, top) < 4 || Math.max(left, top) > 196) return
    pen.fillStyle = colour
    pen.beginPath()
    // An end angle of 7 is more than a full turn, about 6.28, so the circle closes.
    pen.arc(left, top, radius, 0, 7)
    pen.fill()
  }

  pen.fillStyle = '#122a35'
  pen.fillRect(0, 0, 200, 200)
  pen.lineWidth = 1
  pen.strokeStyle = '#ffffff1c'
  pen.beginPath()
  for (let at = 25; at < 200; at += 25) {
    pen.moveTo(at, 0)
    pen.lineTo(at, 200)
    pen.moveTo(0, at)
    pen.lineTo(200, at)
  }
  pen.stroke()
  pen.lineWidth = 7
  pen.lineCap = pen.lineJoin = 'round'
  pen.strokeStyle = '#8a949c'
  pen.beginPath()
  // The winding trail is drawn as short straight pieces, one for every 2 m. On an empty path the
  // first `lineTo` acts as a `moveTo`, so no start has to be set.
  for (let t = 0; t <= 142; t += 2) pen.lineTo(...place(pathX(t, run.chapter), -t))
  pen.stroke()

  // Later dots cover earlier ones, so the order runs from rocks to the goal, which stays visible
  // on top. A rock of radius 5 would be 15.5 pixels and is held to 12.
  for (const rock of run.world.rocks) dot(rock, '#31424b', Math.min(12, 3.1 * rock.r))
  for (const farmer of run.farmers) if (!farmer.rescued) dot(farmer, '#75d09a', 3)
  // Fallen guards vanish, and living ones show only within 22 m, which is about 68 pixels from the
  // middle.
  for (const guard of run.enemies) if (guard.hp > 0 && apart(guard, run) < 22) dot(guard, '#ff6a55', 3)
  dot(objective(run), '#f6b42c', 5)
  // The player's arrow needs no turning, since the map turns beneath it; its tip always points up.
  pen.fillStyle = '#fff'
  pen.beginPath()
  pen.moveTo(100, 92)
  pen.lineTo(106, 107)
  pen.lineTo(100, 103)
  pen.lineTo(94, 107)
  pen.fill()
}
