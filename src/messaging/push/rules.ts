import type { Fault } from '../../core/backend/backend'

export interface Situation {
  /** The site has a key for pushes, a registered member is here, and this browser has been looked at. */
  isKnown: boolean
  isNative: boolean
  isApple: boolean
  isInstalled: boolean
  isSupported: boolean
  permission: NotificationPermission
  isOn: boolean
}

/** Which of the texts the settings show, or nothing. */
export function textFor(now: Situation) {
  if (!now.isKnown) return null
  if (now.isNative) return 'native'
  if (now.isApple && !now.isInstalled) return 'apple'
  if (!now.isSupported) return 'unsupported'
  if (now.permission === 'denied') return 'blocked'
  return now.isOn ? 'on' : 'off'
}

export const bytesOfKey = (key: string) =>
  Uint8Array.from(atob(key.replaceAll('-', '+').replaceAll('_', '/')), (sign) => sign.charCodeAt(0))

export const keyOfBytes = (bytes: ArrayBuffer | null | undefined) =>
  btoa(String.fromCharCode(...new Uint8Array(bytes ?? new ArrayBuffer(0))))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replace(/=+$/, '')

// ---- Turning on, step by step

/** Seconds after which a silent device counts as one that does not answer. */
export const PATIENCE = { permission: 60, ready: 10, check: 10, reset: 10, subscribe: 20, save: 15 }
export type Step = keyof typeof PATIENCE

const silent = "Your phone didn't answer."
const HELP: Record<Step, string> = {
  permission: "Your phone didn't answer the permission question.",
  ready: "Tavro's helper isn't ready yet. Close Tavro completely, open it again, then try once more.",
  check: silent,
  reset: silent,
  subscribe: "The browser's notification service didn't answer.",
  save: "Tavro couldn't save this device.",
}
const APPLE_SILENT = "Apple didn't answer when signing this phone up for notifications."

/** What the member reads when a step failed. The backend's own sentences are written for members. */
export function failureOf(step: Step, error: Error, isApple: boolean): string {
  const { name, message } = error
  if ((error as Fault).code === 'P0001') return message
  const help = step === 'subscribe' && isApple ? APPLE_SILENT : HELP[step]
  const detail =
    name === 'TimeoutError' ? 'no answer' : `${name && name !== 'Error' ? `${name}: ` : ''}${message}`
  return `${help} Please try again. (Step: ${step}, ${detail.slice(0, 120)})`
}
