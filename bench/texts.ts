/**
 * Texts that nobody has written, as varied as what members write: a machine that packs or searches them has as much
 * work as with real ones. They are the same at every run.
 */
export function textOf(length: number): string {
  const wanted = Math.max(8, -Math.log(1 - random()) * length)
  let text = ''
  while (text.length < wanted) {
    const sentence = Array.from({ length: 3 + pick(12) }, word).join(' ')
    text += `${sentence[0]!.toUpperCase()}${sentence.slice(1)}${'.!?'[pick(10)] ?? '.'} `
  }
  return text.slice(0, 4900).trim()
}

export const nameOf = () => {
  const name = `${syllable()}${syllable()}${random() < 0.5 ? syllable() : ''}`
  return `${name[0]!.toUpperCase()}${name.slice(1)}`
}

let seed = 1
function random(): number {
  seed = (seed * 48_271) % 2_147_483_647
  return seed / 2_147_483_647
}
const pick = (count: number) => Math.floor(random() * count)

const syllables =
  'a ba be bo da de du fe fu ga gbe ha i ja je ka ke ki la le lo lu ma me mi na ni no o pa pe ra ri ro sa se shi so ta te ti to tu wa we wo ya ye yo'.split(
    ' ',
  )
const syllable = () => syllables[pick(syllables.length)]!

/** A few words come all the time, most of them rarely, as in any language. */
const common =
  'the to and we of a in for you is on our it that will with this at be are all have from good morning today please market road water school meeting rain church thank hill new people come home family food money time light work god day children week north yam cocoa price festival old friend photo help town street sister brother tomorrow evening'.split(
    ' ',
  )
const words = [
  ...common,
  ...Array.from({ length: 8000 }, () => Array.from({ length: 2 + pick(4) }, syllable).join('')),
]
const word = () => words[Math.floor(words.length ** random()) - 1]!
