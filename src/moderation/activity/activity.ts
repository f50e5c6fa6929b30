import type { Feature } from '../../core/features/feature'
import { forget, load, page } from './page'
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
  signedOut: forget,
} satisfies Feature
