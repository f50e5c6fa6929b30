import { nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import type { About, Entry, Feature, OwnerButton, Spots } from './feature'

/** A feature: its facts, and what its code has handed over so far. */
export interface Known {
  folder: string
  about: About
  records: Feature[]
  /** Its code is on its way, or here. */
  code?: Promise<void>
  /** The last attempt to fetch it failed: no drawing asks for it again before the line is back. */
  failed?: boolean
}

const abouts = import.meta.glob<About>('../../**/about.ts', { eager: true, import: 'default' })

export const features: Known[] = Object.entries(abouts).map(([path, about]) => ({
  folder: path.slice('../../'.length, -'/about.ts'.length),
  about,
  records: [],
}))

/** What the features say under one heading, by name. */
export function collected<Facts extends Entry | OwnerButton = Entry>(kind: 'places' | 'entries' | 'owner') {
  const all = new Map<string, { feature: Known; facts: Facts }>()
  for (const feature of features) {
    for (const [name, facts] of Object.entries(feature.about[kind] ?? {})) {
      all.set(name, { feature, facts: facts as Facts })
    }
  }
  return all
}

/** Every record that has come, in the order of the features' folders. */
export const records = () => features.flatMap((feature) => feature.records)

// ---- Code

type Listener = (record: Feature, feature: Known) => void
const listeners: Listener[] = []
/** Called for every record that comes from now on. */
export const onArrival = (listener: Listener) => void listeners.push(listener)

export function handOver(feature: Known, record: Feature): void {
  feature.records.push(record)
  additions.clear()
  markAdditions()
  for (const listener of listeners) listener(record, feature)
}

/** Fetches the feature's code, once. After a failure the next call tries again. */
export function codeOf(feature: Known): Promise<void> {
  feature.code ??= bring(feature, feature.about.load).catch((error) => {
    Object.assign(feature, { code: undefined, failed: true })
    throw error
  })
  return feature.code
}

const watched = new Set<Known>()
/** Fetches what is awake on every page. It is tried again with the next occasion. */
export function watch(feature: Known): void {
  if (watched.has(feature)) return
  watched.add(feature)
  bring(feature, feature.about.watch).catch(() => watched.delete(feature))
}

async function bring(feature: Known, load: About['load']): Promise<void> {
  if (load) handOver(feature, (await load()).default)
  feature.failed = false
}

// ---- Spots

let marks = 0
/** Another number whenever features may add something else: for what is drawn anew only when it changed. */
export const additionsMark = () => marks
export const markAdditions = () => void marks++

const additions = new Map<keyof Spots, ((...args: never[]) => unknown)[]>()

function additionsTo(spot: keyof Spots) {
  const known = additions.get(spot)
  if (known) return known
  const found = records().flatMap(({ adds }) => {
    const addition = adds?.[spot]
    if (!addition) return []
    const [order, show] = Array.isArray(addition) ? addition : [Number.POSITIVE_INFINITY, addition]
    return [{ order, show: show as (...args: never[]) => unknown }]
  })
  const shows = found.sort((a, b) => a.order - b.order || 0).map(({ show }) => show)
  additions.set(spot, shows)
  return shows
}

/** Fetches the code behind a spot. Looking at the spot does so too; this is for one that will show in a moment. */
export function fetchAdditions(spot: keyof Spots): void {
  for (const feature of features) {
    const isAwaited = feature.about.adds?.includes(spot) && !feature.code && !feature.failed
    if (isAwaited) codeOf(feature).catch(() => {})
  }
}

function shownAt<Spot extends keyof Spots>(spot: Spot, args: Parameters<Spots[Spot]>) {
  fetchAdditions(spot)
  return additionsTo(spot)
    .map((show) => ({ show, what: show(...(args as never[])) }))
    .filter(({ what }) => what !== nothing && what !== null && what !== undefined)
}

/** What features add to a spot: markup to stand there, or whatever else the spot takes. */
export const added = <Spot extends keyof Spots>(spot: Spot, ...args: Parameters<Spots[Spot]>) =>
  shownAt(spot, args).map(({ what }) => what) as NonNullable<ReturnType<Spots[Spot]>>[]

/** The same where members open things and write: each piece keeps that when another comes to stand before it. */
export const keptAdded = <Spot extends keyof Spots>(spot: Spot, ...args: Parameters<Spots[Spot]>) =>
  repeat(
    shownAt(spot, args),
    ({ show }) => show,
    ({ what }) => what,
  )
