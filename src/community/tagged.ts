// Some features keep their records in ordinary posts: the title begins with a tag, and the body holds labelled lines. The
// member writes such a post in the composer, and may edit, discuss and delete it like any other.

/** What a form hands to the composer. */
export interface Draft {
  title: string
  body: string
}

/** `Talent: Dance`, a line each. */
export const labelled = (values: Record<string, string>) =>
  Object.entries(values)
    .map(([label, value]) => `${label}: ${value}`)
    .join('\n')

/** What stands behind the label, on the first line that begins with it. */
export const behind = (body: string, label: string) =>
  body.match(new RegExp(`^${label}: (.*)$`, 'm'))?.[1]?.trim() ?? ''

/** The same where only some values count. */
export const oneOf = <Value extends string, Other>(
  values: readonly Value[],
  value: string,
  otherwise: Other,
) => values.find((one) => one === value) ?? otherwise
