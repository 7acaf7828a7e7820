// What a screen says about figures that could not be read.
import type { Translate } from '#app/i18n/i18n.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import type { ReviewDataState } from './useReviewData.ts'

const REASONS = ['loginExpired', 'marketUnavailable', 'serviceRetry', 'partialRetry'] as const

/** A source that gave nothing, and why. */
export interface ReviewFailure {
  source: string
  reason: 'loginNeeded' | (typeof REASONS)[number]
}

/** The sources that a reader knows by a name. */
const NAMED_SOURCES = [
  'limitList',
  'indexQuotes',
  'northFlow',
  'marketDailyAggregate',
  'marketDaily',
  'marketSample',
  'fundFlow',
  'sectorNews',
]

const LOGIN_STATUSES = [401, 403]
const NOT_OFFERED_STATUSES = [404, 501]

const log = createLogger('Review')

export function toReviewFailure(source: string, error: unknown): ReviewFailure {
  log.debug(`"${source}" could not be read.`, error)
  if (!(error instanceof HttpError)) return { source, reason: 'partialRetry' }
  const { status } = error
  if (LOGIN_STATUSES.includes(status)) return { source, reason: isVisitor() ? 'loginNeeded' : 'loginExpired' }
  return { source, reason: NOT_OFFERED_STATUSES.includes(status) ? 'marketUnavailable' : 'serviceRetry' }
}

/**
 * Whether an account is missing, so that asking again would not help. Some readers answer a refusal with an empty list, and
 * then only the others tell it.
 */
export function needsLogin(failures: readonly ReviewFailure[]): boolean {
  return failures.some(({ reason }) => reason === 'loginNeeded')
}

function isVisitor(): boolean {
  return !useAuthStore.getState().isLoggedIn
}

/** Reads several sources side by side. One that fails counts as absent, and is noted. */
export class SourceReads {
  readonly failures: ReviewFailure[] = []
  private openCount = 0

  /** Whether a source has neither answered nor failed yet. */
  get isWaiting(): boolean {
    return this.openCount > 0
  }

  async read<Value>(source: string, load: () => Promise<Value>): Promise<Value | undefined> {
    this.openCount++
    try {
      return await load()
    } catch (error) {
      this.failures.push(toReviewFailure(source, error))
      return undefined
    } finally {
      this.openCount--
    }
  }
}

/** One line about figures that are missing or old. Undefined when there is nothing to say. */
export function reviewDataMessage({ status, failures }: ReviewDataState, t: Translate): string | undefined {
  if (status === 'ready' || status === 'warming') return undefined
  const base = t(
    `reviewFlow.dataMessage.base${status === 'error' ? 'Error' : status === 'stale' ? 'Stale' : 'Partial'}`,
  )
  const reason = REASONS.find((known) => failures.some((failure) => failure.reason === known))
  return reason ? t(`reviewFlow.dataMessage.${reason}`, { base }) : base
}

/** Which of the sources gave nothing. */
export function failedSourceTexts({ failures }: ReviewDataState, t: Translate): string[] {
  return NAMED_SOURCES.filter((source) => failures.some((failure) => failure.source === source)).map((source) =>
    t('reviewDomain.failure.unavailable', { source: t(`reviewFlow.failureLabel.${source}`) }),
  )
}
