// What the agent's failures mean to the user: a short text, and at most one thing to do about it.
import { t } from '#app/i18n/i18n.ts'
import type { OperationsErrorCode } from '#packages/core/accounts/errorCodes.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { isText, recordOf, type Guarded } from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'

export type AgentErrorAction = 'retry' | 'newChat' | 'reload' | 'resync' | 'login' | 'copyCode'

export interface DescribedError {
  text: string
  action?: AgentErrorAction
  /** The service's code, or one that the page has made. */
  code?: string
}

/** A failure that stays on the screen. Its text is made when it is shown, since the language may have changed by then. */
export interface LastingError extends Omit<DescribedError, 'text'> {
  text: () => string
}

interface ErrorRow {
  text: string
  action?: AgentErrorAction
}

/** The agent's own codes among those of the operations service. */
type ServiceCode = Extract<OperationsErrorCode, `CHART_AGENT_${string}`>

/** The key of each failure's text, and the remedy that goes with it. */
export const CHART_AGENT_ERRORS = {
  CHART_AGENT_DISABLED: { text: 'agentCards.error.disabled' },
  CHART_AGENT_UNAVAILABLE: { text: 'agentCards.error.unavailable', action: 'retry' },
  CHART_AGENT_RATE_LIMITED: { text: 'agentCards.error.rateLimited' },
  CHART_AGENT_TOO_MANY_ACTIVE_TURNS: { text: 'agentCards.error.tooManyActiveTurns' },
  CHART_AGENT_MODEL_UNAVAILABLE: { text: 'agentCards.error.modelUnavailable', action: 'retry' },
  CHART_AGENT_MODEL_INPUT_BUDGET: { text: 'agentCards.error.modelInputBudget', action: 'newChat' },
  CHART_AGENT_IMAGE_UNSUPPORTED: { text: 'agentCards.error.imageUnsupported' },
  CHART_AGENT_IMAGE_INVALID: { text: 'agentCards.error.imageInvalid' },
  CHART_AGENT_CONSENT_REQUIRED: { text: 'agentCards.error.consentRequired', action: 'reload' },
  CHART_AGENT_INVALID_REQUEST: { text: 'agentCards.error.invalidRequest', action: 'reload' },
  CHART_AGENT_REQUEST_TOO_LARGE: { text: 'chartAgent.errors.requestTooLarge' },
  CHART_AGENT_CLIENT_RESEARCH_INVALID: { text: 'agentCards.error.clientResearchInvalid', action: 'retry' },
  CHART_AGENT_ENTRY_INVALID: { text: 'chartAgent.entry.invalid' },
  CHART_AGENT_STRUCTURE_UNAVAILABLE: { text: 'chartAgent.errors.structureUnavailable', action: 'retry' },
  CHART_AGENT_INVALID_SCREEN_SPEC: { text: 'chartAgentScreen.errors.invalidSpec' },
  CHART_AGENT_BLOCK_UNSAVABLE: { text: 'aiCanvasHome.saveAs.unsavable' },
  CHART_AGENT_VOICE_INVALID: { text: 'chartAgentVoice.errors.failed' },
  CHART_AGENT_VOICE_EMPTY: { text: 'chartAgentVoice.errors.empty' },

  CHART_AGENT_CONVERSATION_NOT_FOUND: { text: 'chartAgent.errors.conversationGone', action: 'newChat' },
  CHART_AGENT_CONVERSATION_DELETED: { text: 'chartAgent.errors.conversationGone', action: 'newChat' },
  CHART_AGENT_CONVERSATION_BUSY: { text: 'agentCards.error.conversationBusy' },
  CHART_AGENT_PROJECT_NOT_FOUND: { text: 'agentCards.error.projectNotFound' },
  CHART_AGENT_PROJECT_LIMIT: { text: 'agentCards.error.projectLimit' },
  CHART_AGENT_INVALID_TITLE: { text: 'agentCards.error.invalidTitle' },
  CHART_AGENT_INVALID_PROJECT: { text: 'agentCards.error.invalidProject', action: 'reload' },
  CHART_AGENT_INVALID_FILTER: { text: 'agentCards.error.listChanged', action: 'retry' },
  CHART_AGENT_INVALID_CURSOR: { text: 'agentCards.error.listChanged', action: 'retry' },

  CHART_AGENT_IN_PROGRESS: { text: 'agentCards.error.inProgress' },
  CHART_AGENT_TURN_STOPPED: { text: 'agentCards.error.turnStopped' },
  CHART_AGENT_TURN_RECLAIMED: { text: 'agentCards.error.turnReclaimed' },
  CHART_AGENT_TURN_NOT_FOUND: { text: 'agentCards.error.turnNotFound' },
  CHART_AGENT_TURN_UNKNOWN: { text: 'agentCards.error.turnUnknown', action: 'retry' },
  CHART_AGENT_TURN_NOT_COMMITTED: { text: 'agentCards.error.turnUnknown', action: 'retry' },
  CHART_AGENT_TURN_EVENTS_UNAVAILABLE: { text: 'agentCards.error.streamInterrupted', action: 'retry' },
  CHART_AGENT_STREAM_INTERRUPTED: { text: 'agentCards.error.streamInterrupted', action: 'retry' },
  CHART_AGENT_RETRY_NEW_KEY: { text: 'agentCards.error.retryNewKey', action: 'retry' },
  CHART_AGENT_IDEMPOTENCY_CONFLICT: { text: 'agentCards.error.idempotencyConflict' },

  CHART_AGENT_ACTION_CONFLICT: { text: 'agentCards.error.actionConflict' },
  CHART_AGENT_ACTION_REJECTED: { text: 'agentCards.error.actionRejected' },
  CHART_AGENT_ACTION_UNKNOWN: { text: 'chartAgent.errors.actionUnknown', action: 'resync' },
  CHART_AGENT_ACTION_RETRY: { text: 'chartAgent.errors.actionRetry', action: 'retry' },
  CHART_AGENT_ACTION_NOT_FOUND: { text: 'chartAgent.errors.actionNotFound', action: 'reload' },
  CHART_AGENT_ALERT_CHANGED: { text: 'chartAgent.errors.alertChanged' },
  CHART_AGENT_DIRECT_ACTION_INVALID: { text: 'chartAgent.errors.directActionInvalid' },
  CHART_AGENT_INVALID_RECEIPT: { text: 'agentCards.error.invalidReceipt', action: 'resync' },
  CHART_AGENT_LEVEL_REQUEST: { text: 'agentCards.error.levelRequest' },
  CHART_AGENT_ALERT_REQUEST: { text: 'agentCards.error.alertRequest' },
  CHART_AGENT_DRAFT_NOT_FOUND: { text: 'agentCards.error.draftNotFound' },
  CHART_AGENT_UNSUPPORTED_PINE_DRAFT: { text: 'agentCards.error.unsupportedPineDraft' },
  CHART_AGENT_UNSUPPORTED_TARGET: { text: 'agentCards.error.unsupportedTarget' },

  UNAUTHORIZED: { text: 'agentCards.error.loginFirst', action: 'login' },
  // Nothing of the question has been stored.
  DISK_FULL: { text: 'stateUi.persistence.diskFull' },
  STORAGE_LIMIT_REACHED: { text: 'residualUi.http.accountFull' },
  NETWORK_ERROR: { text: 'agentCards.error.network', action: 'retry' },
  REQUEST_TIMEOUT: { text: 'agentCards.error.network', action: 'retry' },
} as const satisfies Record<string, ErrorRow> & Record<ServiceCode, ErrorRow>

export type AgentErrorCode = keyof typeof CHART_AGENT_ERRORS

/** What a reason says more exactly than its code. */
const REASONS: Record<string, ErrorRow> = {
  content_filtered: { text: 'agentCards.error.contentFiltered' },
  short_context: { text: 'agentCards.error.shortContext' },
  busy: { text: 'agentCards.error.modelBusy', action: 'retry' },
}

/**
 * After any other failure that the agent names, no turn runs for the request's key, and the question may be asked anew.
 * After these its turn may still run, or the same request is worth sending again.
 */
const KEEPS_REQUEST: readonly AgentErrorCode[] = [
  'CHART_AGENT_UNAVAILABLE',
  'CHART_AGENT_IN_PROGRESS',
  'CHART_AGENT_TURN_UNKNOWN',
  'CHART_AGENT_TURN_NOT_COMMITTED',
  'CHART_AGENT_TURN_EVENTS_UNAVAILABLE',
  'CHART_AGENT_STREAM_INTERRUPTED',
  'UNAUTHORIZED',
  'NETWORK_ERROR',
  'REQUEST_TIMEOUT',
]
/** With these the request itself was refused, by whatever stands before the agent. Sending it again can't help. */
const REFUSING_STATUSES = [400, 413, 422]

/** Without `localMessages`, the message of a fault in the page itself is not shown. */
export function describeAgentError(
  error: unknown,
  fallbackText?: string,
  { localMessages = true }: { localMessages?: boolean } = {},
): DescribedError {
  if (isAbortError(error)) return { text: t('agentCards.error.cancelled') }
  const fallback = fallbackText ?? t('agentCards.error.generic')
  if (!(error instanceof HttpError)) {
    // A subclass is a mistake in the code, and its message is nothing for users.
    const isPlain = error instanceof Error && Object.getPrototypeOf(error) === Error.prototype
    return { text: isPlain && localMessages && error.message.trim() ? error.message : fallback }
  }
  const { code, retryAfterMs, isNetworkError, status } = error
  if (code === 'CHART_AGENT_RATE_LIMITED' && retryAfterMs > 0) {
    return { text: t('agentCards.error.rateLimitedSeconds', { seconds: Math.ceil(retryAfterMs / 1000) }), code }
  }
  const row = describeReason(error) ?? (isKnownCode(code) ? (CHART_AGENT_ERRORS[code] as ErrorRow) : undefined)
  if (row) return { text: t(row.text), ...(row.action && { action: row.action }), code }
  const isUnnamed = code === 'HTTP_ERROR'
  if (isNetworkError) {
    return { text: t('agentCards.error.network'), action: 'retry', code: isUnnamed ? 'NETWORK_ERROR' : code }
  }
  return { text: fallback, action: 'copyCode', code: isUnnamed ? `HTTP_${status}` : code }
}

export function describeLastingError(error: unknown, fallbackKey = 'agentCards.error.generic'): LastingError {
  const describe = () => describeAgentError(error, t(fallbackKey))
  return { ...describe(), text: () => describe().text }
}

export type AgentErrorIssue = Guarded<typeof isIssue>
const isIssue = recordOf({ path: isText, code: isText, message: isText })

/** Which fields of a request the service refused, and the reason that it gave for the whole. */
export function readAgentErrorIssues(error: unknown): { issues: AgentErrorIssue[]; reason: string } {
  const body = error instanceof HttpError && isPlainRecord(error.body) ? error.body : {}
  const { issues, reason } = isPlainRecord(body['error']) ? body['error'] : {}
  return {
    issues: Array.isArray(issues) ? issues.filter(isIssue) : [],
    reason: isText(reason) ? reason : '',
  }
}

export function agentErrorCodeOf(error: unknown): string | undefined {
  return error instanceof HttpError ? error.code : undefined
}

/** The key of a text, and a remedy, for a failure whose reason tells more than its code. */
export function describeReason(error: unknown): ErrorRow | undefined {
  return rowOfReason(readAgentErrorIssues(error).reason)
}

export function rowOfReason(reason: string): ErrorRow | undefined {
  return Object.hasOwn(REASONS, reason) ? REASONS[reason] : undefined
}

/** Whether the question may be asked anew, because no turn runs for this request. */
export function isReplaceableFailure(error: unknown): boolean {
  if (!(error instanceof HttpError)) return false
  const { code, status } = error
  return isKnownCode(code) ? !KEEPS_REQUEST.includes(code) : REFUSING_STATUSES.includes(status)
}

function isKnownCode(code: string): code is AgentErrorCode {
  return Object.hasOwn(CHART_AGENT_ERRORS, code)
}
