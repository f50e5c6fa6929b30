// What the member hears. One thing plays at a time: whatever begins says how it is stopped, and what played before makes
// way. A call, a class or a show goes on until it ends by itself, and nothing else begins beside it without a tap.

interface Sound {
  stop: () => void
  talks?: true
  media?: HTMLMediaElement
}
const sounds = new Set<Sound>()

/**
 * A melody, a greeting or a player of one's own begins. Gives what to call when it has ended. Players that stand in the
 * page need none of this: they are heard by themselves.
 */
export const nowPlays = (stop: () => void): (() => void) => begin({ stop })

/** People are heard: a phone that rings, a call, a class, a show. Gives what to call when that is over. */
export const nowTalks = (): (() => void) => begin({ stop() {}, talks: true })

/** Calls back each time that people begin to be heard: a game waits then, whether or not it has sound. */
export const whenTalkBegins = (heard: () => void): void => void talkHeard.push(heard)
const talkHeard: (() => void)[] = []

export const isTalking = () => [...sounds].some(({ talks }) => talks)

/** Something is heard that a reload would cut off. A player that has left the page is paused without a word. */
export const isPlaying = () => [...sounds].some(({ media }) => !media?.paused)

/** What plays in a part of the page that is no longer shown stops. */
export function silence(part: Element): void {
  for (const one of sounds) if (one.media && part.contains(one.media)) end(one)
}

function begin(sound: Sound): () => void {
  const isUnasked = !sound.talks && isTalking() && navigator.userActivation?.isActive === false
  for (const one of sounds) if (!one.talks) end(one)
  if (isUnasked) sound.stop()
  else sounds.add(sound)
  if (sound.talks) for (const heard of talkHeard) heard()
  return () => void sounds.delete(sound)
}

function end(sound: Sound): void {
  sounds.delete(sound)
  sound.stop()
}

/**
 * Follows the players of the page. A muted one does not count, nor one with `data-unheard`, whose sound goes into a
 * recording.
 */
export function followPlayers(): void {
  // These events do not travel up the page, but they do travel down to the player.
  for (const name of ['play', 'volumechange', 'pause', 'ended', 'emptied']) {
    document.addEventListener(name, ({ target }) => follow(target as HTMLMediaElement), true)
  }
}

function follow(media: HTMLMediaElement): void {
  const known = [...sounds].find((one) => one.media === media)
  const isHeard = !media.paused && !media.ended && !media.muted && !('unheard' in media.dataset)
  if (isHeard && !known) begin({ stop: () => media.pause(), media })
  if (!isHeard && known) sounds.delete(known)
}
