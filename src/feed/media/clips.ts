import { html } from 'lit-html'
import { prefersStill } from '../../ui/motion'
import { isTalking } from '../../ui/playing'

/**
 * A clip among posts: silent, in a loop, and not fetched before it is near the screen. It opens on a frame a little
 * after the start, because many clips begin black.
 */
export const feedVideo = (src: string, name: string) => html`
  <figure class="clip">
    <video
      data-src="${src}#t=0.1"
      .muted=${true}
      loop
      playsinline
      preload="none"
      tabindex="0"
      aria-label="Video from ${name}"
    ></video>
    <span class="clip-play" aria-hidden="true">▶</span>
    <button class="clip-sound" type="button" data-bf-sound aria-label="Turn sound on">🔇</button>
    <figcaption>Video · tap to play</figcaption>
    ${ifUnplayable(src)}
  </figure>`

/** Follows a player, and shows when the device cannot play the file: older iPhones know no WebM. */
export const ifUnplayable = (src: string) => html`<p class="unplayable">
  This video does not play here. <a href=${src} target="_blank" rel="noopener">Open the file</a>
</p>`

type Clip = HTMLVideoElement

const CLIPS = '.clip video'
const clips = () => document.querySelectorAll<Clip>(CLIPS)

/** Clips that the member has stopped stay still until the next tap. */
const stopped = new WeakSet<Clip>()
const watched = new WeakSet<Clip>()
let near: IntersectionObserver | undefined
let inSight: IntersectionObserver | undefined

/** Lets the clips under an element load as they come near and play, one at a time, while they are in sight. */
export function bentoVideos(root: ParentNode): void {
  for (const clip of root.querySelectorAll<Clip>(CLIPS)) {
    if (watched.has(clip)) continue
    watched.add(clip)
    if (typeof IntersectionObserver === 'function') {
      near ??= new IntersectionObserver(comesNear, { rootMargin: '200px 0px' })
      inSight ??= new IntersectionObserver(comesInSight, { threshold: [0, 0.6] })
      near.observe(clip)
      inSight.observe(clip)
    } else {
      fetchClip(clip)
      clip.controls = true
    }
  }
}

function comesNear(sightings: IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting } of sightings) if (isIntersecting) fetchClip(target as Clip)
}

function comesInSight(sightings: IntersectionObserverEntry[]): void {
  for (const { target, intersectionRatio } of sightings) {
    const clip = target as Clip
    if (intersectionRatio < 0.6) clip.pause()
    else if (!document.hidden && !stopped.has(clip) && !prefersStill()) {
      // Nobody has asked for its sound beside a call.
      if (isTalking()) setSound(clip, false)
      play(clip)
    }
  }
}

function fetchClip(clip: Clip): void {
  if (clip.src) return
  clip.preload = 'metadata'
  clip.src = clip.dataset.src!
}

function play(clip: Clip): void {
  for (const other of clips()) if (other !== clip) other.pause()
  fetchClip(clip)
  clip.play().catch(() => {})
}

function startOrStop(clip: Clip): void {
  if (clip.paused) {
    stopped.delete(clip)
    play(clip)
  } else {
    stopped.add(clip)
    clip.pause()
  }
}

/** At most one clip is heard. */
function turnSound(button: HTMLElement): void {
  const clip = button.closest('.clip')!.querySelector('video')!
  const on = clip.muted
  for (const other of clips()) setSound(other, false)
  setSound(clip, on)
  if (on && clip.paused) startOrStop(clip)
}

function setSound(clip: Clip, on: boolean): void {
  clip.muted = !on
  const button = clip.closest('.clip')!.querySelector('[data-bf-sound]')!
  button.textContent = on ? '🔊' : '🔇'
  button.setAttribute('aria-label', on ? 'Turn sound off' : 'Turn sound on')
}

/** The clip that was tapped, by finger or by key. */
const clipOf = (event: Event) => {
  const target = event.target as Element
  return target.matches(CLIPS) ? (target as Clip) : null
}

export function listenForClips(): void {
  document.addEventListener('click', (event) => {
    const sound = (event.target as Element).closest<HTMLElement>('[data-bf-sound]')
    const clip = clipOf(event)
    if (sound) turnSound(sound)
    else if (clip && !clip.controls) startOrStop(clip)
  })
  document.addEventListener('keydown', (event) => {
    const clip = event.key === 'Enter' || event.key === ' ' ? clipOf(event) : null
    if (!clip || clip.controls) return
    event.preventDefault()
    startOrStop(clip)
  })
  // These two do not travel up the page, but they do travel down to the clip.
  for (const name of ['play', 'pause']) {
    document.addEventListener(
      name,
      (event) =>
        clipOf(event)
          ?.closest('.clip')
          ?.classList.toggle('playing', name === 'play'),
      true,
    )
  }
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) for (const clip of clips()) clip.pause()
  })
}
