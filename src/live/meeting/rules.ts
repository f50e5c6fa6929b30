const TOKEN = /^[0-9a-f]{64}$/i

/** The part of a meeting link behind `#meeting=` that lets its guest in. */
export const isToken = (text: string) => TOKEN.test(text)

/** The token of a meeting link of this site; empty for any other address. */
export function tokenIn(address: string, site: string): string {
  let link: URL
  try {
    link = new URL(address.trim())
  } catch {
    return ''
  }
  const own = new URL(site)
  const isOurs =
    link.protocol === own.protocol &&
    link.port === own.port &&
    [own.hostname, `www.${own.hostname}`].includes(link.hostname)
  const [, token = ''] = link.hash.match(/^#meeting=(.*)$/) ?? []
  return isOurs && !link.username && !link.password && isToken(token) ? token : ''
}
