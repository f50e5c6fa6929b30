import type { Feature } from '../../core/features/feature'
import { renderPlace } from '../../core/page/frame'
import { areTaggedHere } from '../../core/posts/forum'
import { expose } from '../../ui/expose'
import { saveFile } from '../../ui/save-file'
import { closePostForm, openPostForm } from '../post-form'
import { FORMS, fields } from './form'
import { newEntry, postOf, summaryOf, TAG, type Type } from './rules'
import { drawVoice, entries, searchFor, summary } from './view'
import '../community.css'
import './voice.css'

// What members need, what they could do together, and what they should know: a board of tagged Daily Updates.

declare global {
  interface Window {
    TavroVoice: typeof TavroVoice
  }
}
const TavroVoice = { sync: renderPlace }
expose('TavroVoice', TavroVoice)

const write = (type: string) =>
  openPostForm({
    name: `voice ${type}`,
    head: {
      title: FORMS[type as Type].title,
      closeLabel: 'Close form',
      closedBy: { 'data-voice-close': '' },
    },
    empty: newEntry(type as Type),
    fields: (typed) => fields(type as Type, typed),
    button: 'Review my post',
    write: (typed) => postOf(type as Type, typed),
    refused:
      'Your post could not be opened. Close this form and check your sign-in or finish any existing post, then return.',
  })

function askForSummary(): void {
  summary.isWanted = true
  renderPlace()
}

function saveSummary(): void {
  summary.isWanted = false
  const text = summaryOf(entries(), new Date())
  saveFile(new Blob([text], { type: 'text/csv;charset=utf-8' }), 'tavro-community-summary.csv')
}

export default {
  draw: {
    voice(section) {
      if (summary.isWanted && areTaggedHere(TAG, true)) saveSummary()
      drawVoice(section)
    },
  },
  leave: {
    voice() {
      summary.isWanted = false
    },
  },
  taps: {
    'data-voice-new': write,
    'data-voice-filter': (type) => searchFor({ type: type as Type }),
    'data-voice-export': askForSummary,
  },
  signedOut: closePostForm,
} satisfies Feature
