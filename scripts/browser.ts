import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome.exe']
/** The same engine without a window of its own: tests take half the time in it. It shows no notifications. */
const windowless = ['chromium-headless-shell']
const inPath = (names: string[]) =>
  (process.env.PATH ?? '').split(delimiter).flatMap((folder) => names.map((name) => join(folder, name)))
const places = [
  ...inPath(names),
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
]

/** The Chromium of this machine: the one that `CHROMIUM` names, else the first one found. */
export function findChromium(): string | undefined {
  return process.env.CHROMIUM || places.find(runs)
}

/** The quickest one for tests that need no window. */
export const findQuickChromium = () => process.env.CHROMIUM || inPath(windowless).find(runs) || findChromium()

function runs(path: string) {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
