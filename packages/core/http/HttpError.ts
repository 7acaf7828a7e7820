interface HttpErrorOptions {
  status?: number | null
  code?: string | null
  isNetworkError?: boolean | null
  retryAfterMs?: number | null
  body?: unknown
}

/** How every client of a service reports a failure, in pages and Node processes alike. */
export class HttpError extends Error {
  override readonly name = 'HttpError'
  /** 0 when no response arrived. */
  readonly status: number
  /** The server's code where it gave one, else one chosen by the client. */
  readonly code: string
  readonly isNetworkError: boolean
  /** The delay that the server asked for; 0 for none. */
  readonly retryAfterMs: number
  /** The response's body, when it was JSON. */
  readonly body: unknown

  constructor(message: string, options: HttpErrorOptions = {}) {
    super(message)
    this.status = options.status ?? 500
    this.code = options.code ?? 'HTTP_ERROR'
    this.isNetworkError = options.isNetworkError ?? false
    this.retryAfterMs = options.retryAfterMs ?? 0
    this.body = options.body ?? undefined
  }
}
