/** Random hexadecimal digits for file names and one-off keys. */
export const randomHex = (digits = 32) =>
  Array.from(crypto.getRandomValues(new Uint8Array(digits / 2)), (byte) =>
    byte.toString(16).padStart(2, '0'),
  ).join('')
