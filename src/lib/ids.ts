/** Random hexadecimal digits for file names and one-off keys. */
export const randomHex = (digits = 32) =>
  Array.from(crypto.getRandomValues(new Uint8Array(digits / 2)), (byte) =>
    byte.toString(16).padStart(2, '0'),
  ).join('')

/** Whether this can be the id of something in the database. */
export const isId = (text: string | null): text is string => /^[0-9a-f-]{36}$/i.test(text ?? '')
