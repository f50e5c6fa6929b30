interface Row {
  fullName: string
  displayName: string
  phone: string
  ageGroup: string
  area: string
  interests: string[]
  joinedAt: number
}

/** The register as rows that can be pasted into a spreadsheet. */
export const spreadsheet = (rows: Row[]) =>
  [
    ['Full name', 'Display name', 'Phone', 'Age group', 'Area', 'Interests', 'Joined'],
    ...rows.map((row) => [
      row.fullName,
      row.displayName,
      row.phone,
      row.ageGroup,
      row.area,
      row.interests.join(', '),
      row.joinedAt ? new Date(row.joinedAt).toISOString().slice(0, 10) : '',
    ]),
  ]
    .map((cells) => cells.map(cell).join('\t'))
    .join('\n')

/** One line, and never a formula: a spreadsheet would run a cell that begins like one. A phone number is none. */
function cell(text: string): string {
  const line = text.replace(/[\t\r\n]+/g, ' ')
  return /^[=@]|^[+-](?!\d+$)/.test(line) ? `'${line}` : line
}
