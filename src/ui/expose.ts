declare global {
  interface Window {
    // What one feature calls of another has its type while that feature is there: `window.TavroPay?.donate()`.
    // biome-ignore lint/suspicious/noExplicitAny: of a feature that has been taken out nobody knows more
    [feature: `Tavro${string}`]: any
  }
}

/**
 * Offers a feature's object to the rest of the page under its global name; several features may answer under one. Declare
 * its type on `Window` beside the call.
 */
export function expose<Name extends keyof Window>(name: Name, object: Partial<Window[Name]>): void {
  const page = window as unknown as Record<PropertyKey, object>
  const known = Object.getOwnPropertyDescriptors(page[name] ?? {})
  Object.defineProperties(object, { ...known, ...Object.getOwnPropertyDescriptors(object) })
  page[name] = object
}

/** Calls what another feature offers, by a name such as "TavroDJs.open"; false when nobody offers it. */
export async function callByName(call: string, about?: string): Promise<boolean> {
  const [object = '', name = ''] = call.split('.')
  const feature = (
    window as unknown as Record<string, Record<string, (about?: string) => unknown> | undefined>
  )[object]
  if (!feature?.[name]) return false
  await feature[name](about)
  return true
}
