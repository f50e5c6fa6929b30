interface Policy {
  createScriptURL(url: string): string
}
type Factory = { createPolicy(name: string, rules: Policy): Policy }

const MAY_RUN = [location.origin, 'blob:', 'https://challenges.cloudflare.com/']
const check = (url: string) => {
  const full = new URL(url, location.href).href
  if (MAY_RUN.some((begin) => full.startsWith(begin))) return full
  throw new TypeError(`The page runs no code from ${full}`)
}

const policy = (globalThis as { trustedTypes?: Factory }).trustedTypes?.createPolicy('tavro', {
  createScriptURL: check,
})

/**
 * The address of code that the page may run: its own, its own workers, and the sign-in form's CAPTCHA.
 * The browser refuses any other text where a script, a worker or a service worker is started.
 */
export const scriptUrl = (url: string): string => policy?.createScriptURL(url) ?? check(url)
