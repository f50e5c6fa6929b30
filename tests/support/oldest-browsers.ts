/**
 * Takes away what iOS 16.4 or Chrome 110 do not have yet. Members hold phones that are years old: whoever uses one of
 * these learns it from a journey. Runs in the page.
 */
export function beAnOldBrowser(): void {
  const later: [owner: unknown, ...names: (string | symbol)[]][] = [
    [URL, 'canParse', 'parse'],
    [Promise, 'withResolvers', 'try'],
    [Object, 'groupBy'],
    [Map, 'groupBy'],
    [Array, 'fromAsync'],
    [AbortSignal, 'any'],
    [RegExp, 'escape'],
    [Intl, 'DurationFormat'],
    [Uint8Array, 'fromBase64', 'fromHex'],
    [Uint8Array.prototype, 'toBase64', 'toHex'],
    [ReadableStream.prototype, 'values', Symbol.asyncIterator],
    [Set.prototype, 'union', 'intersection', 'difference', 'isSubsetOf', 'isSupersetOf', 'isDisjointFrom'],
    [
      Object.getPrototypeOf(Object.getPrototypeOf([].values())),
      ...[
        'map',
        'filter',
        'take',
        'drop',
        'flatMap',
        'reduce',
        'toArray',
        'forEach',
        'some',
        'every',
        'find',
      ],
    ],
    [window, 'requestIdleCallback', 'scheduler'],
  ]
  for (const [owner, ...names] of later) {
    for (const name of names) delete (owner as Record<string | symbol, unknown>)[name]
  }
}
