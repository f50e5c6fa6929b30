/** Rows as the text of a file that spreadsheets open. */
export const csv = (rows: readonly (readonly string[])[]) =>
  `\ufeff${rows.map((row) => row.map(cell).join()).join('\r\n')}`

/** A spreadsheet runs what begins like a formula. */
const cell = (text: string) => `"${text.replace(/^\s*[=+@-]/, "'").replaceAll('"', '""')}"`
