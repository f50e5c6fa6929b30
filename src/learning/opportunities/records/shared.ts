/** No source gives the day on which it closes. */
export const CONFIRM_WINDOW = 'Open when last checked · confirm the closing date first'

export const CONFIRM_INTAKE = 'Listed · confirm the current intake and deadline with the provider'

/** What all programmes of the home state have in common. */
export const ONDO_STATE = {
  url: 'https://www.ondostate.gov.ng/',
  source: 'https://www.ondostate.gov.ng/',
  status: 'check',
  region: 'ondo',
  checked: '2026-11-13',
  date: CONFIRM_INTAKE,
} as const
