const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/

export const isUuid = (text: string) => UUID.test(text)

/** Random hexadecimal digits for file names and one-off keys. */
export const randomHex = (digits = 32) =>
  Array.from(crypto.getRandomValues(new Uint8Array(digits / 2)), (byte) =>
    byte.toString(16).padStart(2, '0'),
  ).join('')

/** The id of a new row. Whoever sends names the row, so that a lost answer can be asked for. */
export function newId(): string {
  const digits = randomHex()
  const [a, b, c, d, e] = [
    digits.slice(0, 8),
    digits.slice(8, 12),
    digits.slice(13, 16),
    digits.slice(17, 20),
    digits.slice(20),
  ]
  return `${a}-${b}-4${c}-8${d}-${e}`
}
