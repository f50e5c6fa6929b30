import { tellNotLoaded } from '../../core/page/not-loaded'

/** A picture whose address names its member: a tap leads to the profile. Other controls say so by an attribute. */
export const MEMBER = /#m=([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})$/i

/** A tap on a picture that comes before the profiles is carried out when they have arrived. */
export function keepPictureTaps(): void {
  const keep = (event: MouseEvent) => {
    const { target } = event
    if (window.TavroMembers) return removeEventListener('click', keep, true)
    if (!(target instanceof HTMLImageElement) || !MEMBER.test(target.src)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    import('../feed').then(() => target.click(), tellNotLoaded)
  }
  addEventListener('click', keep, true)
}
