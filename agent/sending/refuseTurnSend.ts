// When a question is not sent. The checks stand in their order, and the first that applies gives the reason.
import { t } from '#app/i18n/i18n.ts'
import { hasSameScale, sameChartContext } from '#agent/asking/charts/agentChartContext.ts'
import { hasFeature } from '#agent/service/agentPolicy.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import type { TurnMode } from '#packages/core/agent/TurnRequest.ts'
import { isWithinLength } from '#packages/core/records/guards.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { isPresetKind, originOf, type ClassifiedSend } from './classifyTurnSend.ts'
import type { TurnRefusal, TurnSendRequest, TurnSendState } from './TurnSendRequest.ts'

interface Asked {
  send: ClassifiedSend
  request: TurnSendRequest
  state: TurnSendState
}

/** The text to show, or "silent" when the panel already shows why. */
type Reason = TurnRefusal | string | false | undefined
const SILENT = 'silent'

/** What can be decided before anything is read from the chart. */
const EARLY_CHECKS: ((asked: Asked) => Reason)[] = [
  ({ request }) => request.direct?.signal?.aborted && SILENT,
  refuseWhileBusy,
  ({ send, request, state }) =>
    send.kind === 'recovery' &&
    (request.recovery!.attachments?.length ?? 0) > 0 &&
    !state.policy?.imageInput &&
    'chartAgent.errors.imageCapabilityPending',
  ({ send, state: { policy, policyReady } }) => {
    if (send.kind === 'recovery' || (policy?.enabled && policyReady)) return undefined
    if (!isButton(send)) return SILENT
    return policy?.enabled === false ? 'chartAgent.composer.notOpen' : 'chartAgent.errors.directNotReady'
  },
  ({ send, state }) =>
    send.kind !== 'recovery' && state.outdated && (isButton(send) ? 'chartAgent.clientUpgrade.title' : SILENT),
  ({ send, state }) =>
    send.kind !== 'recovery' &&
    // The service answers the buttons of an answer without a model, so nothing leaves its machine.
    send.turnMode !== 'mark_key_levels' &&
    send.turnMode !== 'pine_run' &&
    send.kind !== 'card' &&
    state.policy?.consent?.required &&
    ({ kind: 'refused', consent: true } as const),
  ({ send, state }) => send.kind === 'composed' && state.hasUploads && 'chartAgent.errors.imagesUploading',
  ({ send, state }) => {
    if (send.kind !== 'composed' || whyImagesAreRefused(state) === undefined) return undefined
    return { kind: 'refused', error: () => whyImagesAreRefused(state)! }
  },
  ({ send, state }) => send.kind === 'one_click' && !hasFeature(state.policy, 'structureAnalysis') && SILENT,
  refuseDuringReplay,
]

/** The user reads it as soon as it holds, so that a choice of another model can follow before the question is sent. */
export function whyImagesAreRefused({
  additions: { attachments },
  policy,
  model,
}: Pick<TurnSendState, 'additions' | 'policy' | 'model'>): string | undefined {
  if (attachments.length === 0) return undefined
  const { enabled = false, reason, maxImages = 0 } = policy?.imageInput ?? {}
  if (!enabled) return reason || t('chartAgent.errors.imagesUnsupported')
  if (model && !model.vision) return t('chartAgent.model.imageUnsupported', { name: model.displayName })
  return attachments.length > maxImages ? t('chartAgent.imagesLogic.tooMany', { max: maxImages }) : undefined
}

export function refuseEarly(asked: Asked): TurnRefusal | undefined {
  return firstRefusal(EARLY_CHECKS, asked)
}

interface AskedOfChart extends Asked {
  /** As `AskedCharts.captureContext` returns it. */
  context: AgentChartContext | null | undefined
  question: string
}

const CHART_CHECKS: ((asked: AskedOfChart) => Reason)[] = [
  ({ send, context, state }) => {
    if (send.kind !== 'one_click' || context || send.target) return undefined
    // This also makes the chart look for its instrument, so that the next try succeeds.
    state.charts.isIdentityPending()
    return 'chartAgent.errors.chartNotReady'
  },
  ({ send, request, context, state }) => {
    const needsNoChart =
      ['recovery', 'direct', 'checkup'].includes(send.kind) ||
      request.research !== undefined ||
      send.target !== undefined
    return context === null && !needsNoChart && state.charts.isIdentityPending() && 'chartAgent.errors.chartNotReady'
  },
  ({ send, context }) => send.kind !== 'recovery' && context === undefined && 'chartAgent.errors.selectionIncomplete',
  refuseForeignPrefill,
  ({ request, context }) => {
    const source = (request.direct ?? request.card ?? request.research)?.source
    // An analysis is read where the action has opened it. Levels and alerts are prices, whatever the timeframe.
    const asked = request.research ? { ...source!.context!, ...source!.action?.chartTarget } : source?.context
    const isOfChart =
      asked &&
      context &&
      sameChartContext(context, asked, { withInterval: request.direct?.mode === 'pine_run' }) &&
      (request.direct?.mode !== 'mark_key_levels' || hasSameScale(context, asked))
    return source && !isOfChart && 'chartAgent.chartOps.err.chartChanged'
  },
]

/** What depends on the chart that the question is about. */
export function refuseForChart(asked: AskedOfChart): TurnRefusal | undefined {
  return firstRefusal(CHART_CHECKS, asked)
}

/** The question itself: too short, too long, or in a mode that the service lacks. */
export function refuseQuestion(prompt: string, mode: TurnMode, { state }: Asked): TurnRefusal | undefined {
  const { inputLimits, policy } = state
  if (!prompt.trim()) return toRefusal(SILENT)
  if (!isWithinLength(prompt, inputLimits.maxQuestionChars)) {
    const limit = inputLimits.maxQuestionChars
    return { kind: 'refused', error: () => t('chartAgent.errors.questionTooLong', { limit }) }
  }
  return policy && !policy.allowedModes.includes(mode) ? toRefusal('chartAgent.errors.modeUnavailable') : undefined
}

export function toRefusal(reason: string): TurnRefusal {
  return reason === SILENT ? { kind: 'refused' } : { kind: 'refused', error: () => t(reason) }
}

/** A button has no line above the composer that would tell why nothing happens. */
function isButton({ kind }: ClassifiedSend): boolean {
  return kind === 'direct' || kind === 'card'
}

function refuseWhileBusy({ send, state }: Asked): Reason {
  const isHeldUp = send.kind !== 'recovery' && (state.unresolvedHere || state.charts.isSelectionPending())
  if (!state.isMutationBusy && !isHeldUp) return undefined
  if (isButton(send)) return 'chartAgent.errors.directBusy'
  return state.unresolvedHere ? 'agentCards.recovery.lockedHere' : SILENT
}

function refuseDuringReplay({ send, request, state: { charts, policy } }: Asked): Reason {
  const chart = charts.chartState(hasFeature(policy, 'replayCutoff'))
  if (chart.kind === 'training') return 'chartAgent.replay.trainingPaused'
  if (chart.kind === 'replay_unsupported') return 'chartAgent.replay.serverUnsupported'
  if (chart.kind !== 'replay' || send.kind === 'recovery') return undefined
  if (charts.activeChartIndex() !== chart.chartIndex) return 'chartAgent.replay.otherChart'
  if (send.kind === 'one_click' || send.kind === 'target_ask') return 'chartAgent.replay.oneClickUnavailable'
  if (send.turnMode === 'pine_run' || send.kind === 'card') return 'chartAgent.replay.modeUnavailable'
  const source = (request.direct ?? request.research)?.source
  return source && !charts.isTurnUsable(source.context) && 'chartAgent.replay.actionIncompatible'
}

/** A question that names an instrument must not be answered about another one. */
function refuseForeignPrefill({ send, request, question, context, state }: AskedOfChart): Reason {
  const { additions, charts } = state
  const { targetSymbol, chartIndex } = additions.prefill ?? {}
  if (!targetSymbol || isPresetKind(send.kind)) return undefined
  if (send.kind !== 'composed' || originOf(send.kind, question, additions, request) !== 'prefill') return undefined
  const targetId = lowerText(targetSymbol.instrumentId)
  const isOnChart =
    charts.activeSymbol() === targetSymbol.code && (!targetId || !context || targetId === context.instrumentId)
  if (isOnChart) return undefined
  return {
    kind: 'refused',
    error: () => t('chartAgent.chartOps.err.chartChanged'),
    chartChanged: { targetSymbol, ...(chartIndex !== undefined && { chartIndex }) },
  }
}

function firstRefusal<Input>(checks: ((input: Input) => Reason)[], input: Input): TurnRefusal | undefined {
  for (const check of checks) {
    const reason = check(input)
    if (reason) return typeof reason === 'string' ? toRefusal(reason) : reason
  }
  return undefined
}
