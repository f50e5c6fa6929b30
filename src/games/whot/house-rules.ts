/*
 * Keeps the Whot card configuration of this device, shows it in a dialog and applies the presses
 * made there. The stored value is read once, when the module loads; after that each press that
 * alters it goes through change, which cleans it, stores it, redraws the open dialog and then the
 * caller's view. The buttons have no handlers of their own: they carry data attributes, and a
 * click listener has to hand the pressed element to pressedHouseRules. Other modules read the
 * result through getCfg.
 */
import { html, nothing } from 'lit-html'
import { type Dialog, openDialog } from '../../ui/dialog'
import { keep, recallJson } from '../../ui/storage'
import { type Config, cleanCfg, DEFAULT_CFG, SPECIALS, type Special } from './rules'

/**
 * The card configuration of this device. It holds from the next deal on and for online rooms that the member
 * opens; a round on the table keeps the one it was dealt with.
 */
const KEY = 'tavro-whot-cfg'
/**
 * Storage may hold nothing yet, or something odd; cleanCfg completes it to a full configuration
 * before anything reads it.
 */
let cfg: Config = cleanCfg(recallJson(KEY))
let panel: Dialog | null = null

export const getCfg = (): Config => cleanCfg(cfg)

/** "Tournament · 2 no defence · 5 defendable · no win on 1, 14" */
export function cfgSummary(given: Config): string {
  const { mode, win, defend } = cleanCfg(given)
  // Keeps the order of SPECIALS. When it is empty, the spread below adds no part, so no stray
  // separator is left at the end.
  const barred = SPECIALS.filter((n) => !win[n])
  return [
    mode === 'tournament' ? 'Tournament' : 'Quick play',
    `2 ${defend[2] ? 'defendable' : 'no defence'}`,
    `5 ${defend[5] ? 'defendable' : 'no defence'}`,
    ...(barred.length ? [`no win on ${barred.join(', ')}`] : []),
  ].join(' · ')
}

export const cfgBtn = () => html`
  <button class="icon-btn" type="button" data-wa="cfg" aria-label="Card configuration">
    <span class="glyph">⚙</span>
  </button>`

/** Answers a press on the panel or on what opens it. False when the press was meant for something else. */
export function pressedHouseRules(pressed: Element, redraw: () => void): boolean {
  // Dataset values are strings: a press on 14 gives wwin "14", and Number makes it 14 again for
  // the lookup. If cfg.win[14] was true, the spreads keep the other flags and set this one to
  // false.
  const { wa, wmode, wwin, wdef } = (pressed as HTMLElement).dataset
  if (wa === 'cfg') open(redraw)
  else if (wa === 'cfg-close') panel?.close()
  else if (wa === 'cfg-default') change(DEFAULT_CFG)
  else if (wmode) change({ ...cfg, mode: wmode as Config['mode'] })
  else if (wwin) change({ ...cfg, win: { ...cfg.win, [wwin]: !cfg.win[Number(wwin) as Special] } })
  else if (wdef) change({ ...cfg, defend: { ...cfg.defend, [wdef]: !cfg.defend[Number(wdef) as 2 | 5] } })
  else return false
  return true

  // Hoisted, so the branches above can call it although it stands below the return. cfg must be
  // set first, because choices reads it.
  function change(next: Config) {
    cfg = cleanCfg(next)
    keep(KEY, JSON.stringify(cfg))
    panel?.draw(choices())
    redraw()
  }
}

/**
 * The dialog is made only while panel is null, so a second press keeps the open one together with
 * the redraw it was given.
 */
function open(redraw: () => void) {
  panel ??= openDialog(
    {
      title: 'Card configuration',
      onClose() {
        // Must come before redraw, or cfgPanel would still return the choices of a closed dialog.
        panel = null
        redraw()
      },
    },
    choices(),
  )
}

/** What the open panel holds; nothing while it is closed. */
export const cfgPanel = () => (panel ? choices() : nothing)

const ROWS: [string, Special][] = [
  ['Pick two', 2],
  ['Pick three', 5],
  ['General market', 14],
  ['Hold on', 1],
  ['Suspension', 8],
]

const choices = () => html`
  <div class="tabs" role="group" aria-label="Game style">
    <button type="button" data-wmode="quick" aria-pressed=${cfg.mode === 'quick'}>Quick play</button>
    <button type="button" data-wmode="tournament" aria-pressed=${cfg.mode === 'tournament'}>Tournament</button>
  </div>
  <table class="wh-rules">
    <thead>
      <tr>
        <th>Action</th>
        <th>Number</th>
        <th>Win</th>
        <th>Defend</th>
      </tr>
    </thead>
    <tbody>
      ${ROWS.map(
        ([action, n]) => html`
          <tr>
            <th>${action}</th>
            <td>${n}</td>
            <td>
              <button
                class="btn small"
                type="button"
                data-wwin=${n}
                aria-pressed=${cfg.win[n]}
                aria-label=${`${action}: can win on it`}
              >
                ${yes(cfg.win[n])}
              </button>
            </td>
            <td>${defence(action, n)}</td>
          </tr>`,
      )}
    </tbody>
  </table>
  <p class="soft">
    Win: may a player finish the game on this card? Defend: may the next player answer with the same number (the same
    Pick two or Pick three passes on)? Quick play: 1 and 8 — you play again. Tournament: 1 skips the next player; 8 —
    everyone else misses a turn. Changes apply from your next round, and to online rooms you create.
  </p>
  <div class="actions">
    <button class="btn" type="button" data-wa="cfg-default">Load default</button>
    <button class="btn primary" type="button" data-wa="cfg-close">Done</button>
  </div>`

const yes = (flag: boolean) => (flag ? 'Yes' : 'No')

function defence(action: string, n: Special) {
  if (n === 14) return 'No'
  // 1 and 8 get an empty cell. Past this line n can only be 2 or 5, the two keys that cfg.defend
  // has.
  if (n !== 2 && n !== 5) return nothing
  return html`
    <button
      class="btn small"
      type="button"
      data-wdef=${n}
      aria-pressed=${cfg.defend[n]}
      aria-label=${`${action}: can be defended`}
    >
      ${yes(cfg.defend[n])}
    </button>`
}
