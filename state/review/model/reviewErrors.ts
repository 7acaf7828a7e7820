import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, isJsonObject } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

/** What a failure of the review's services says. */
export interface ReviewApiError {
  /** 0 when no answer came. */
  status: number
  code: string
  details: Record<string, unknown> | null
  /** The run that is in the way of a new one. */
  runId: string | null
  retryAfterMs: number
}

const TIME_OUT_STATUS = 408
const BUSY_STATUS = 429
const RUN_IN_PROGRESS = 'REVIEW_WORKFLOW_RUN_IN_PROGRESS'

/** Takes any thrown value. One that is no failure of a service counts as a failure of the network. */
export function parseReviewApiError(failure: unknown): ReviewApiError {
  const { status, code, body, retryAfterMs } = fieldsOf(failure)
  const { details } = fieldsOf(fieldsOf(body)['error'])
  const runId = code === RUN_IN_PROGRESS ? trimmedText(fieldsOf(details)['runId']) : ''
  return {
    status: isFiniteNumber(status) ? status : 0,
    code: typeof code === 'string' ? code : '',
    details: isJsonObject(details) ? details : null,
    runId: runId || null,
    retryAfterMs: isFiniteNumber(retryAfterMs) && retryAfterMs > 0 ? retryAfterMs : 0,
  }
}

/** Whether the same call may succeed later. */
export function isRetryableReviewError({ status }: Pick<ReviewApiError, 'status'>): boolean {
  return status === 0 || status === TIME_OUT_STATUS || status === BUSY_STATUS || status >= 500
}

const CANVAS_ERROR_KEYS: Record<string, string> = {
  REVIEW_WORKFLOW_DISABLED: 'aiCanvasShared.error.disabled',
  REVIEW_WORKFLOW_NOT_FOUND: 'aiCanvasShared.error.notFound',
  REVIEW_WORKFLOW_CONFLICT: 'aiCanvasShared.error.conflict',
  REVIEW_AI_RATE_LIMITED: 'aiCanvasShared.error.rateLimited',
  CHART_AGENT_RATE_LIMITED: 'aiCanvasShared.error.rateLimited',
  REVIEW_AI_IN_PROGRESS: 'aiCanvasShared.error.inProgress',
  CHART_AGENT_IN_PROGRESS: 'aiCanvasShared.error.inProgress',
  [RUN_IN_PROGRESS]: 'aiCanvasShared.error.inProgress',
  REVIEW_WORKFLOW_UNAVAILABLE: 'aiCanvasShared.error.unavailable',
  REVIEW_WORKFLOW_ACCOUNT_CLOSING: 'aiCanvasShared.error.closing',
  REVIEW_WORKFLOW_CANVAS_LIMIT: 'aiCanvasShared.error.canvasLimit',
  STORAGE_LIMIT_REACHED: 'residualUi.http.accountFull',
}

const SAVE_AS_ERROR_KEYS: Record<string, string> = {
  CHART_AGENT_IN_PROGRESS: 'aiCanvasHome.saveAs.inProgress',
  CHART_AGENT_TURN_NOT_FOUND: 'aiCanvasHome.saveAs.notFound',
  CHART_AGENT_DISABLED: 'aiCanvasHome.saveAs.disabled',
  REVIEW_WORKFLOW_DISABLED: 'aiCanvasHome.saveAs.disabled',
  REVIEW_WORKFLOW_BAD_INPUT: 'aiCanvasHome.saveAs.unsavable',
  CHART_AGENT_RATE_LIMITED: 'aiCanvasShared.error.rateLimited',
  REVIEW_AI_RATE_LIMITED: 'aiCanvasShared.error.rateLimited',
  REVIEW_WORKFLOW_ACCOUNT_CLOSING: 'aiCanvasShared.error.closing',
  STORAGE_LIMIT_REACHED: 'residualUi.http.accountFull',
  REVIEW_WORKFLOW_CANVAS_LIMIT: 'aiCanvasShared.error.canvasLimit',
}

/** The text of a failure of a review canvas. */
export function aiCanvasErrorKey(code: string): string {
  return keyIn(CANVAS_ERROR_KEYS, code) ?? 'aiCanvasShared.error.generic'
}

/** The text for an answer of the agent that could not be saved as a canvas. */
export function saveAsWorkflowErrorKey(code: string): string {
  return keyIn(SAVE_AS_ERROR_KEYS, code) ?? 'aiCanvasHome.saveAs.failed'
}

function keyIn(table: Record<string, string>, code: string): string | undefined {
  return Object.hasOwn(table, code) ? table[code] : undefined
}
