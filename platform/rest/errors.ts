/** A refusal as the page reads it. */
export class RestError extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    readonly details: unknown = null,
    readonly hint: string | null = null,
  ) {
    super(message)
  }

  get body() {
    return { code: this.code, details: this.details, hint: this.hint, message: this.message }
  }
}

export const badQuery = (message: string) => new RestError(400, 'PGRST100', message)

export const notOneRow = (rows: number) =>
  new RestError(
    406,
    'PGRST116',
    'Cannot coerce the result to a single JSON object',
    `The result contains ${rows} rows`,
  )

interface DatabaseError {
  code: string
  message: string
  detail?: string
  hint?: string
}

const isDatabaseError = (error: unknown): error is DatabaseError =>
  error instanceof Error && /^[0-9A-Z]{5}$/.test((error as Partial<DatabaseError>).code ?? '')

/** What went wrong, in the status and the words that the page tells apart. Anything unforeseen stays an error. */
export function asRestError(error: unknown, visitor: boolean): RestError | undefined {
  if (error instanceof RestError) return error
  if (!isDatabaseError(error)) return undefined
  const { code, message, detail = null, hint = null } = error
  return new RestError(statusOf(code, visitor), code, message, detail, hint)
}

/** Neither the question nor the one who asks is at fault: the same may go well in a moment. */
export const isAway = (error: unknown) => isDatabaseError(error) && statusOf(error.code, false) === 503

const exact: Record<string, number> = {
  '21000': 400,
  '23503': 409,
  '23505': 409,
  '25006': 405,
  '42883': 404,
  '42P01': 404,
  '42P17': 500,
  '57P01': 503,
  '57P03': 503,
  P0001: 400,
}

// By the first two characters: connection, triggers, sessions and the server's own faults are not the caller's.
const classes: Record<string, number> = {
  '08': 503,
  '09': 500,
  '0L': 403,
  '0P': 403,
  '25': 500,
  '28': 403,
  '2D': 500,
  '38': 500,
  '39': 500,
  '3B': 500,
  '40': 500,
  '53': 503,
  '54': 413,
  '55': 500,
  '57': 500,
  '58': 500,
  F0: 500,
  HV: 500,
  P0: 500,
  XX: 500,
}

function statusOf(code: string, visitor: boolean): number {
  if (code === '42501') return visitor ? 401 : 403
  // A function may choose its status: `using errcode = 'PT402'`.
  if (/^PT[2-5]\d\d$/.test(code)) return Number(code.slice(2))
  return exact[code] ?? classes[code.slice(0, 2)] ?? 400
}

/** Errors that a catalogue read before the last change of the schema may cause. */
export const mayBeOutdated = (error: unknown) =>
  error instanceof RestError
    ? /^PGRST20/.test(error.code)
    : isDatabaseError(error) && /^42/.test(error.code) && error.code !== '42501'
