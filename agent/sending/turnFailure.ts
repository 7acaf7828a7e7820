import { t } from '#app/i18n/i18n.ts'
import { agentErrorCodeOf, describeReason, isReplaceableFailure } from '#agent/service/agentErrors.ts'

/** What is known of a request after its answer has failed to come. */
export type PendingRequestState = 'unknown' | 'replaceable' | 'processing' | 'failed_unconfirmed'

export function pendingRequestState(failure: unknown): PendingRequestState {
  if (isReplaceableFailure(failure)) return 'replaceable'
  const code = agentErrorCodeOf(failure)
  if (code === 'CHART_AGENT_IN_PROGRESS') return 'processing'
  return code === 'CHART_AGENT_UNAVAILABLE' ? 'failed_unconfirmed' : 'unknown'
}

interface FailureContext {
  /** The service had begun the turn. */
  admitted: boolean
  /** The user had asked to stop it. */
  stopped: boolean
  oneClick: boolean
  /** The question came from the composer. */
  composerTurn: boolean
  /** The user can choose a model. */
  modelsEnabled: boolean
  selectedModel?: { displayName: string }
}

/** What the panel does about a failed turn. */
export interface TurnFailureFlags {
  stoppedBeforeStart: boolean
  /** The next question goes without the results of the page's analyses. */
  skipNextSnapshot: boolean
  /** Another model has to be chosen. */
  modelFallback?: 'unavailable' | 'unavailable_one_click'
  /** No turn runs for the request, and its question may be asked anew. */
  replaceable: boolean
  consent: boolean
  endedOnServer: boolean
  /** The panel already shows what is the matter. */
  quiet: boolean
  /** The turn may still be finished, and its answer can be read. */
  readBack: boolean
  /** A text that says more than the failure's own. */
  special?: () => string
  /** Whether the same request is sent again, or the composer's question anew. */
  retry?: 'replay' | 'resend'
}

export function classifyTurnFailure(failure: unknown, context: FailureContext): TurnFailureFlags {
  const { admitted, stopped, oneClick, composerTurn, modelsEnabled } = context
  const code = agentErrorCodeOf(failure)
  const replaceable = isReplaceableFailure(failure)
  const hasNoModel = modelsEnabled && code === 'CHART_AGENT_MODEL_UNAVAILABLE'
  const consent = code === 'CHART_AGENT_CONSENT_REQUIRED'
  const special = specialText(failure, code, context)
  const retry = replaceable ? (composerTurn ? 'resend' : undefined) : 'replay'
  return {
    stoppedBeforeStart: code === 'CHART_AGENT_TURN_STOPPED' && !admitted && stopped,
    skipNextSnapshot: code === 'CHART_AGENT_CLIENT_RESEARCH_INVALID',
    ...(hasNoModel && { modelFallback: oneClick ? 'unavailable_one_click' : 'unavailable' }),
    replaceable,
    consent,
    endedOnServer: code === 'CHART_AGENT_TURN_STOPPED' || code === 'CHART_AGENT_TURN_RECLAIMED',
    quiet: consent || hasNoModel,
    readBack: (admitted || code === 'CHART_AGENT_IN_PROGRESS') && !replaceable,
    ...(special && { special }),
    ...(retry && code !== 'CHART_AGENT_STRUCTURE_UNAVAILABLE' && { retry }),
  }
}

function specialText(failure: unknown, code: string | undefined, context: FailureContext): (() => string) | undefined {
  if (code === 'CHART_AGENT_CLIENT_RESEARCH_INVALID') return () => t('agentCards.error.clientResearchInvalid')
  const reason = describeReason(failure)
  // Where the same question may be answered later, the button to ask it again stands beside the text.
  if (reason && !reason.action) return () => t(reason.text)
  const { modelsEnabled, selectedModel } = context
  return code === 'CHART_AGENT_IMAGE_UNSUPPORTED' && modelsEnabled && selectedModel
    ? () => t('chartAgent.model.imageUnsupported', { name: selectedModel.displayName })
    : undefined
}
