/*
 * Turns whatever a contest request threw into one record that a screen can act on: which text to
 * show, whether to offer another try, and whether to wait or log in. The service's own codes are
 * looked up first, then connection failures, then the HTTP status, and the first match decides.
 * Each result is spread over shared defaults, so a branch names only what differs from them.
 */
import { HttpError } from '#packages/core/http/HttpError.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'

/** The most instruments that a player of a contest may hold. */
const CONTEST_MAX_HOLDINGS = 10
/**
 * Stands in when the failure carries no positive retryAfterMs.
 */
const DEFAULT_RETRY_SECONDS = 5

/** What a screen does after a failed request of a contest. */
export interface ContestError {
  /**
   * The code of the failure itself, except where the classifier sets UNKNOWN, REQUEST_TIMEOUT,
   * NETWORK_ERROR or UNAUTHORIZED.
   */
  code: string
  /** 0 for a failure that is none of the service's. */
  status: number
  messageKey: string
  /**
   * Numbers to fill into the text, such as seconds or max. Left out when the text needs none.
   */
  params?: Record<string, number>
  retryable: boolean
  ui: 'none' | 'login' | 'wait'
  /** What is shown is out of date. */
  stale: boolean
  /** There is no such contest, or none at all. */
  unavailable: boolean
  /**
   * Only what the response told. It stays null even where params.seconds falls back to 5.
   */
  retryAfterSeconds: number | null
  details: Record<string, unknown> | null
  cause: unknown
}

/**
 * Flags that a row leaves out keep their defaults, and retryable is then false, unlike for
 * failures outside the table.
 */
type CodeRow = Pick<ContestError, 'messageKey'> &
  Partial<Pick<ContestError, 'retryable' | 'ui' | 'stale' | 'unavailable'>> & {
    /** Finer texts by the reason that the service gives. */
    reasons?: Record<string, string>
  }

const text = (name: string) => `contestUi.error.${name}`

const CODES: Record<string, CodeRow> = {
  contest_invalid: {
    messageKey: text('invalid'),
    reasons: { closed: text('closed'), not_started: text('notStarted') },
  },
  contest_symbol_not_allowed: {
    messageKey: text('symbol'),
    reasons: { suspended: text('suspended'), market: text('market') },
  },
  contest_max_holdings: { messageKey: text('maxHoldings') },
  contest_rate_limited: { messageKey: text('rateLimited'), retryable: true, ui: 'wait' },
  contest_disabled: { messageKey: text('disabled'), unavailable: true },
}

export function classifyContestError(failure: unknown): ContestError {
  const base = {
    status: 0,
    retryable: true,
    ui: 'none' as const,
    stale: false,
    unavailable: false,
    retryAfterSeconds: null,
    details: null,
    cause: failure,
  }
  if (!(failure instanceof HttpError)) return { ...base, code: 'UNKNOWN', messageKey: text('failed') }
  const { status, code, isNetworkError, retryAfterMs } = failure
  const details = detailsOf(failure)
  // Rounded up, so that nobody is told to come back too early: 1200 ms becomes 2 seconds.
  const retryAfterSeconds = retryAfterMs > 0 ? Math.ceil(retryAfterMs / SECOND_MS) : null
  const known = { ...base, status, code, details, retryAfterSeconds }
  const row = CODES[code]
  // A known code wins over the status, so contest_rate_limited gets its row even if it comes with
  // a 500.
  if (row) return { ...known, ...readRow(row, code, details, retryAfterSeconds) }
  if (isNetworkError) {
    // A 408 counts as a timeout only within this branch. Without isNetworkError it falls through
    // to the last return.
    const isTimeout = code === 'REQUEST_TIMEOUT' || status === 408
    return isTimeout
      ? { ...known, code: 'REQUEST_TIMEOUT', messageKey: text('timeout') }
      : { ...known, code: 'NETWORK_ERROR', messageKey: text('network') }
  }
  if (status === 401) {
    return { ...known, code: 'UNAUTHORIZED', messageKey: text('needLogin'), retryable: false, ui: 'login' }
  }
  // Unlike a 401, this keeps the code that came with the failure.
  if (status === 404) {
    return { ...known, messageKey: text('disabled'), retryable: false, unavailable: true }
  }
  if (status === 429) {
    const seconds = retryAfterSeconds ?? DEFAULT_RETRY_SECONDS
    return { ...known, messageKey: text('rateLimited'), params: { seconds }, ui: 'wait' }
  }
  return { ...known, messageKey: text(status >= 500 ? 'busy' : 'failed') }
}

function readRow(
  { reasons, messageKey, ...flags }: CodeRow,
  code: string,
  details: Record<string, unknown> | null,
  retryAfterSeconds: number | null,
) {
  // The details come from the response body, so the reason may be missing or no string. It is
  // checked before the lookup below, and a reason that the row doesn't list falls back to the
  // row's own text.
  const reason = details?.['reason']
  const params: Record<string, number> | null =
    code === 'contest_max_holdings'
      ? { max: CONTEST_MAX_HOLDINGS }
      : code === 'contest_rate_limited'
        ? { seconds: retryAfterSeconds ?? DEFAULT_RETRY_SECONDS }
        : null
  return {
    retryable: false,
    ...flags,
    messageKey: (typeof reason === 'string' && reasons?.[reason]) || messageKey,
    ...(params && { params }),
  }
}

/**
 * Details inside the error object win over those at the top of the body. Empty ones become null,
 * so a caller needs only one check.
 */
function detailsOf({ body }: HttpError): Record<string, unknown> | null {
  const error = fieldsOf(fieldsOf(body)['error'])
  const details = fieldsOf(error['details'] ?? fieldsOf(body)['details'])
  return Object.keys(details).length > 0 ? details : null
}
