/**
 * Tells at the tap whether a fold opens, for its `<summary>`: `@click=${unfolds((isOpen) => …)}`. The browser's own
 * `toggle` comes later, and a page drawn in between would close the fold again. Redraw at `toggle`, not here: the browser
 * turns the fold after this.
 */
export const unfolds =
  (tell: (isOpen: boolean) => void) =>
  ({ currentTarget }: Event): void =>
    tell(!((currentTarget as HTMLElement).parentElement as HTMLDetailsElement).open)
