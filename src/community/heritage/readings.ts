import { expose } from '../../ui/expose'
import { FIRST_ENTRIES } from './first-entries'

export interface Reading {
  /** The reading holds only while this is what is stored. */
  originalBody: string
  body: string
  source_name: string
  photo?: 1 | 2
}

/** Longer texts for the entries with which the archive began, by their ids. */
export const TavroHistoryReading: Record<string, Reading | undefined> = Object.fromEntries(
  Object.entries(FIRST_ENTRIES).map(([id, { body, reading }]) => [id, { originalBody: body, ...reading }]),
)

declare global {
  interface Window {
    TavroHistoryReading: typeof TavroHistoryReading
  }
}
expose('TavroHistoryReading', TavroHistoryReading)
