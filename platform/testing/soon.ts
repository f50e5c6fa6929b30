import { vi } from 'vitest'

/** Waits until the check holds, however busy the machine is. */
export const soon = <T>(check: () => T | Promise<T>): Promise<T> => vi.waitFor(check, { timeout: 30_000 })
