// What a host has answered, and whether a release is whole on it.

/** Many hosts answer with the page itself where a file is missing, and call that a success. */
export const isWhatWasAsked = (path: string, type: string | null) =>
  !type?.startsWith('text/html') || !/\.\w+$/.test(path) || path.endsWith('.html')

/** The code and styles without which a page stays empty. */
export const codeNamedIn = (page: string): string[] => page.match(/\/assets\/[\w.-]+/g) ?? []
