import { toast } from '../../ui/toast'

/** Tells why code did not come: the line is gone, or a release has replaced what a page that stayed open asks for. */
export async function tellNotLoaded(): Promise<void> {
  const answers = await fetch('/config.js', { cache: 'no-store' }).then(
    ({ ok }) => ok,
    () => false,
  )
  toast(
    navigator.onLine && answers
      ? 'Tavro has been updated. Reload the page to go on.'
      : 'This could not be loaded. Check your connection and try again.',
    8000,
  )
}
