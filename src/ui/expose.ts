/** Offers a feature's object to the rest of the page under its global name. Declare its type on `Window` beside the call. */
export function expose<Name extends keyof Window>(name: Name, object: Window[Name]): void {
  const page: Window = window
  page[name] = object
}
