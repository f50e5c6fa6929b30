/**
 * Where a sign-in link leads back to: any address on the site's own host, and those of the project's list, in which
 * `*` stands for one part of an address and `**` for anything. Any other is replaced by the site's address.
 */
export function returnAddress(asked: string | undefined, siteUrl: string, allowed: string[] = []): string {
  if (!asked || !URL.canParse(asked)) return siteUrl
  const address = new URL(asked)
  const onSite = /^https?:$/.test(address.protocol) && hostOf(address) === hostOf(new URL(siteUrl))
  const bare = asked.split('#')[0]!
  return onSite || allowed.some((pattern) => matches(pattern, bare)) ? asked : siteUrl
}

/** This machine answers to two names. */
const hostOf = ({ hostname }: URL) => (hostname === '127.0.0.1' ? 'localhost' : hostname)

function matches(pattern: string, address: string): boolean {
  const wild: Record<string, string> = { '**': '.*', '*': '[^./]*', '?': '[^./]' }
  const source = pattern.replace(/\*\*|[*?]|[\\^$.|+()[\]{}]/g, (sign) => wild[sign] ?? `\\${sign}`)
  return new RegExp(`^${source}$`).test(address)
}

/** The client finds its session, or what went wrong, behind the `#`. */
export function withFragment(address: string, values: Record<string, string>): string {
  const fragment = new URLSearchParams(values)
  fragment.sort()
  return `${address.split('#')[0]}#${fragment}`
}
