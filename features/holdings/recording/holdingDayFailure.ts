/*
 * Reduces whatever was thrown, by the image handling or by a request, to one of a fixed set of
 * reasons, each with a text key. Callers keep the reason and look up the text when they show it.
 */
import { parseReviewApiError } from '#state/review/model/reviewErrors.ts'
import { ImageFailure } from './imageSegments.ts'

/** The text of each way in which a screenshot or an answer can fail. */
export const HOLDING_DAY_ERROR_KEYS = {
  badInput: 'holdingDay.error.badInput',
  badCode: 'holdingDay.error.badCode',
  unavailable: 'holdingDay.error.unavailable',
  rateLimited: 'holdingDay.error.rateLimited',
  inProgress: 'holdingDay.error.inProgress',
  conflict: 'holdingDay.error.conflict',
  ledgerCleared: 'holdingDay.error.ledgerCleared',
  tooBig: 'holdingDay.error.tooBig',
  badType: 'holdingDay.error.badType',
  readFailed: 'holdingDay.error.readFailed',
  failed: 'holdingDay.error.failed',
}

export type HoldingDayFailureReason = keyof typeof HOLDING_DAY_ERROR_KEYS

/**
 * Codes of the service that have a text of their own. Any other code ends as "failed".
 */
const REASONS = new Map<string, HoldingDayFailureReason>([
  ['REVIEW_WORKFLOW_BAD_INPUT', 'badInput'],
  ['REVIEW_WORKFLOW_UNAVAILABLE', 'unavailable'],
  ['REVIEW_AI_RATE_LIMITED', 'rateLimited'],
  ['REVIEW_AI_IN_PROGRESS', 'inProgress'],
  ['REVIEW_WORKFLOW_CONFLICT', 'conflict'],
  ['REVIEW_LEDGER_CLEARED', 'ledgerCleared'],
])

export function holdingDayFailureReason(failure: unknown): HoldingDayFailureReason {
  // Tested first, since an image failure carries its own reason and no service code. Anything but
  // "size" and "mime" counts as "readFailed".
  if (failure instanceof ImageFailure) {
    return failure.reason === 'size' ? 'tooBig' : failure.reason === 'mime' ? 'badType' : 'readFailed'
  }
  return REASONS.get(parseReviewApiError(failure).code) ?? 'failed'
}
