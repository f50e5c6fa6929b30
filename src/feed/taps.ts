type Tap = (value: string, control: HTMLElement) => unknown

/**
 * What a tap on a card does, by the data attribute of the control and with its value. Code that comes later adds its
 * own; taps that come before it are kept.
 */
export const TAPS: Record<string, Tap> = {}

const attribute = (name: string) => `[data-${name.replace(/[A-Z]/g, (big) => `-${big.toLowerCase()}`)}]`

document.addEventListener('click', ({ target }) => {
  for (const [name, tap] of Object.entries(TAPS)) {
    const control = (target as Element).closest<HTMLElement>(attribute(name))
    if (control) return tap(control.dataset[name]!, control)
  }
})
