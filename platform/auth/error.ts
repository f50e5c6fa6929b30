/** A refusal in the words and codes that the client library tells apart. */
export class AuthError extends Error {
  constructor(
    readonly status: 400 | 401 | 403 | 404 | 422 | 429 | 500 | 503,
    readonly code: string,
    message: string,
  ) {
    super(message)
  }
}
