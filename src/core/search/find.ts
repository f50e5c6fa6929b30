import { fold } from '../../lib/text'

export interface Found {
  icon: string
  title: string
  /** The text that is searched, as its fields in one. */
  text: string
}

export const wordsOf = (query: string) => fold(query).split(' ').filter(Boolean)

const folded = new WeakMap<object, string>()

/** Every word must occur somewhere in the record's text, accents aside. A record is folded once, not at every key. */
export function matches(record: { text: string }, words: string[]): boolean {
  let text = folded.get(record)
  if (text === undefined) {
    text = fold(record.text)
    folded.set(record, text)
  }
  return words.every((word) => text.includes(word))
}

/** The part of a body around the first word found. */
export function snippet(body: string, words: string[]): string {
  const line = body.replace(/\s+/g, ' ').trim()
  const plain = fold(line)
  const found = words.map((word) => plain.indexOf(word)).find((position) => position >= 0) ?? 0
  const start = Math.max(0, found - 40)
  const end = start + 140
  return `${start > 0 ? '…' : ''}${line.slice(start, end)}${line.length > end ? '…' : ''}`
}

/** The shown text in pieces, those to be marked among them. One letter finds, but marks nothing. */
export function marked(text: string, words: string[]): { text: string; hit: boolean }[] {
  const long = words.filter((word) => word.length > 1).sort((a, b) => b.length - a.length)
  if (!long.length) return [{ text, hit: false }]
  const any = new RegExp(
    `(${long.map((word) => word.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')).join('|')})`,
    'gi',
  )
  return text
    .split(any)
    .map((piece, index) => ({ text: piece, hit: index % 2 === 1 }))
    .filter((piece) => piece.text)
}
