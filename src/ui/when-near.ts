import { noChange } from 'lit-html'
import { type AttributePart, Directive, directive } from 'lit-html/directive.js'

type Picture = HTMLImageElement | HTMLVideoElement

/**
 * A photo's address for html`<img src=${whenNear(url)}>`: it travels once somebody is about to see the photo. Browsers
 * fetch `loading="lazy"` up to three screens ahead, and one photo is as heavy as half the page. The styles keep its room.
 * The same for a film, whose first picture would travel at once.
 */
export const whenNear = directive(
  class extends Directive {
    private url = ''

    override update({ element }: AttributePart, [url]: [string]) {
      if (url !== this.url) wait(element as Picture, url)
      this.url = url
      return noChange
    }

    override render(_url: string): unknown {
      return noChange
    }
  },
)

const EMPTY = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='

/** What has been here before is on the device: it shows at once when its card is drawn again. */
const fetched = new Set<string>()

function wait(photo: Picture, url: string): void {
  if (!isFollowing) follow()
  photo.dataset.later = url
  if (!inSight || fetched.has(url)) return bring(photo)
  if (photo instanceof HTMLImageElement) photo.src = EMPTY
  inSight.observe(photo)
  if (isReading) near!.observe(photo)
}

function bring(photo: Picture): void {
  const { later } = photo.dataset
  if (!later) return
  delete photo.dataset.later
  photo.src = later
  fetched.add(later)
  inSight?.unobserve(photo)
  near?.unobserve(photo)
}

const watcher = (options?: IntersectionObserverInit) =>
  typeof IntersectionObserver === 'function'
    ? new IntersectionObserver((sightings) => {
        for (const { target, isIntersecting } of sightings) if (isIntersecting) bring(target as Picture)
      }, options)
    : undefined

/** What touches the screen's edge counts too: in a gallery that is the next photo. */
const inSight = watcher()
/** Whoever scrolls wants to read on: from then on photos come a screen ahead. */
const near = watcher({ rootMargin: '100% 0px', threshold: 0.01 })
let isReading = false

const waiting = () => document.querySelectorAll<Picture>('[data-later]')

let isFollowing = false
function follow(): void {
  isFollowing = true
  const read = () => {
    isReading = true
    for (const photo of waiting()) near?.observe(photo)
  }
  addEventListener('scroll', read, { once: true, passive: true })
  addEventListener('beforeprint', () => waiting().forEach(bring))
}
