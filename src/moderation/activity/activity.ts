import type { Feature } from '../../core/features/feature'
import { award, change, choosePeriod, forget, load, page, refresh } from './page'
import type { Period } from './rules'
import { drawActivity } from './view'
import './activity.css'

/** How the town is doing, for its moderators. */
export default {
  draw: { activity: drawActivity },
  enter: {
    activity() {
      page.read.clear()
      return load()
    },
  },
  taps: {
    'act-period': (_, { dataset }) => choosePeriod(Number(dataset.p) as Period),
    'act-day': (_, { dataset }) => {
      const day = Number(dataset.i)
      change({ day: day === page.day ? null : day })
    },
    'act-mod': (_, { dataset }) => change({ moderator: dataset.k ?? '', shownActs: 25 }),
    'act-mod-more': () => change({ shownActs: page.shownActs + 25 }),
    'act-filter': (_, { dataset }) => change({ filter: dataset.f!, shown: 40 }),
    'act-more': () => change({ shown: page.shown + 40 }),
    'act-refresh': refresh,
    'act-award': award,
  },
  signedOut: forget,
} satisfies Feature
