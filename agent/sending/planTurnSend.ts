import { t } from '#app/i18n/i18n.ts'
import { fitEntryData } from '#agent/asking/data/fitEntryData.ts'
import type { AskEntry } from '#agent/asking/entry/AskAiOptions.ts'
import { hasFeature } from '#agent/service/agentPolicy.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import { TURN_PRESETS } from '#packages/core/agent/contract.ts'
import type { AgentEntry, Mention, TurnOrigin, TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { jsonBytes } from '#packages/core/records/jsonBytes.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { buildTurnRequest, type SettledTurn } from './buildTurnRequest.ts'
import { classifyTurnSend, isPresetKind, originOf, type ClassifiedSend } from './classifyTurnSend.ts'
import { clientResearchCovers, collectClientResearchForSend, collectIndicatorsForSend } from './clientResearch.ts'
import { fitRequestToBudget } from './fitRequestToBudget.ts'
import { pineFixFromEntry, writeFixRequest } from './pineFix.ts'
import { refuseEarly, refuseForChart, refuseQuestion, toRefusal } from './refuseTurnSend.ts'
import type { TurnSendPlan, TurnSendRequest, TurnSendState } from './TurnSendRequest.ts'

/** What is known of a question before the chart is read. */
interface Question {
  text: string
  origin: TurnOrigin
  /** The parts of the request that the user has switched off. */
  off: ReadonlySet<string>
  /** The object of another screen that goes with the question. */
  attached?: AskEntry
  route: EntryRoute
}

/** How a question about another screen's object is answered: as any other, by a structure analysis, or with a repair. */
type EntryRoute =
  | { kind: 'ask' }
  | { kind: 'structure'; target?: Mention }
  | { kind: 'pine_fix'; fix: NonNullable<ReturnType<typeof pineFixFromEntry>> }

const NOTHING_OFF: ReadonlySet<string> = new Set()

/**
 * Every question passes here, whatever the user has pressed. The result is either a refusal or the complete request,
 * small enough for the service. Nothing is changed or sent.
 */
export function planTurnSend(request: TurnSendRequest, state: TurnSendState): TurnSendPlan {
  const send = classifyTurnSend(request, state.additions.mode, state.policy)
  const asked = { send, request, state }
  const refusal = refuseEarly(asked)
  if (refusal) return refusal
  const { recovery } = request
  if (recovery) {
    const isOneClick = recovery.preset === TURN_PRESETS.structure
    const sent = { input: recovery, isOneClick, composerTurn: isComposerRequest(recovery), omitRejectedSnapshot: false }
    return refuseQuestion(recovery.question, recovery.mode, asked) ?? { kind: 'send', ...sent }
  }

  const question = readQuestion(send, request, state)
  const isPreset = isPresetKind(send.kind) || question.route.kind === 'structure'
  const takesChartAsItIs = isPreset || send.kind === 'direct' || request.research !== undefined
  const context = takesChartAsItIs ? state.charts.captureChartContext() : state.charts.captureContext()
  const chartRefusal = refuseForChart({ ...asked, context, question: question.text })
  if (chartRefusal || context === undefined) return chartRefusal ?? toRefusal('chartAgent.errors.selectionIncomplete')

  const settled = settle(send, request, state, question, context)
  const questionRefusal = refuseQuestion(settled.prompt, settled.mode, asked)
  if (questionRefusal) return questionRefusal

  const takesResearch = !isPreset && !question.off.has('research')
  const omitRejectedSnapshot = takesResearch && send.turnMode === 'auto' && state.skipClientResearch
  if (takesResearch && !omitRejectedSnapshot) {
    settled.clientResearch = collectClientResearchForSend(settled.mode, context, state.policy)
  }
  if (!isPreset) settled.indicators = collectIndicatorsForSend(settled.mode, context, state.policy)
  if (request.research && !clientResearchCovers(settled.clientResearch, request.research.tools)) {
    return toRefusal('chartAgent.research.resultsUnavailable')
  }

  const input = fit(buildTurnRequest(request, state, settled), request, state.inputLimits.maxRequestBytes)
  if (!input) return toRefusal('chartAgent.errors.requestTooLarge')
  return {
    kind: 'send',
    input,
    isOneClick: send.kind === 'one_click',
    composerTurn: send.kind === 'composed',
    omitRejectedSnapshot,
  }
}

/** What the user has asked, or what the button says that they have pressed. */
export function questionTextOf(request: TurnSendRequest, state: TurnSendState): string {
  return sendQuestionText(classifyTurnSend(request, state.additions.mode, state.policy), request, state)
}

/** Whether a request was made of what the composer held, so that its question may return there. */
export function isComposerRequest({ preset, directAction, mode, origin = 'typed' }: TurnRequest): boolean {
  const isOfComposer =
    origin === 'typed' || origin === 'prefill' || origin === 'edited_prefill' || origin === 'pine_fix'
  return isOfComposer && !preset && !directAction && mode !== 'pine_run' && mode !== 'mark_key_levels'
}

function readQuestion(send: ClassifiedSend, request: TurnSendRequest, state: TurnSendState): Question {
  const { additions } = state
  const isFreeQuestion = send.kind === 'composed' && send.turnMode === 'auto'
  const text = sendQuestionText(send, request, state)
  const origin = originOf(send.kind, text, additions, request)
  const attached = isFreeQuestion ? additions.entry : undefined
  return {
    text,
    origin,
    off: isFreeQuestion ? additions.off : NOTHING_OFF,
    attached,
    route: attached && send.isEntryRoutingOn ? entrySendRoute(attached, text, origin, state) : { kind: 'ask' },
  }
}

function sendQuestionText(send: ClassifiedSend, request: TurnSendRequest, state: TurnSendState): string {
  const { direct, card, checkup, followUp } = request
  if (direct) return t(direct.mode === 'pine_run' ? 'chartAgent.pineRun.runNow' : 'chartAgent.answer.markOnChart')
  if (card) return card.label
  if (typeof checkup === 'object') return t('agentCards.checkup.questionGroup', { name: checkup.name })
  if (checkup) return t('agentCards.checkup.question')
  if (send.target) return t('chartAgent.entry.targetQuestion', { name: send.target.name })
  if (send.kind === 'one_click') return t('chartAgentStructure.presetQuestion')
  return followUp ?? state.question
}

/** A structure analysis and a repair take neither pictures nor the state of a replay. */
function entrySendRoute(entry: AskEntry, text: string, origin: TurnOrigin, state: TurnSendState): EntryRoute {
  const { additions, policy, charts } = state
  const isReplaying = charts.chartState(hasFeature(policy, 'replayCutoff')).kind === 'replay'
  if (isReplaying || additions.attachments.length > 0) return { kind: 'ask' }
  const { presetTarget: target, route, intent, data } = entry
  const isAboutTarget = !target || (target.kind === 'instrument' && text.split(target.name).length === 2)
  if (route === 'structure' && hasFeature(policy, 'structureAnalysis') && text.trim() && isAboutTarget) {
    return { kind: 'structure', ...(target && { target }) }
  }
  const isFix = intent === 'fix' && origin === 'prefill' && !additions.off.has('entry')
  const fix = isFix ? pineFixFromEntry(data) : undefined
  return fix && policy?.allowedModes.includes(fix.mode) ? { kind: 'pine_fix', fix } : { kind: 'ask' }
}

/** Decides everything but the results of the page's analyses, which are collected for questions that are sent. */
function settle(
  send: ClassifiedSend,
  request: TurnSendRequest,
  state: TurnSendState,
  { text, origin, off, attached, route }: Question,
  context: AgentChartContext | null,
): SettledTurn {
  const { additions, inputLimits, policy } = state
  const { kind, isEntryRoutingOn } = send
  const fix = route.kind === 'pine_fix' ? route.fix : undefined
  const isStructure = kind === 'one_click' || route.kind === 'structure'
  const takesScreen = kind === 'composed' && send.turnMode === 'auto' && route.kind === 'ask'
  const target = send.target ?? (route.kind === 'structure' ? route.target : undefined)
  const entry = isEntryRoutingOn ? (attached ?? request.oneClickEntry?.entry) : undefined
  const hidesData = off.has('entry') || isStructure || context?.replayCutoffMs !== undefined
  const tellsFix = !isEntryRoutingOn && attached?.intent === 'fix' && origin === 'prefill' && !off.has('entry')
  const choice = isStructure
    ? typeof request.oneClick === 'object'
      ? request.oneClick
      : state.structureChoiceFor?.(target?.id ?? context?.instrumentId)
    : undefined
  return {
    kind,
    mode: fix?.mode ?? send.turnMode,
    prompt: tellsFix ? writeFixRequest(text, attached?.data, inputLimits.maxQuestionChars) : text,
    context,
    origin: fix ? 'pine_fix' : origin,
    attachments: kind === 'composed' && !isStructure ? additions.attachments : [],
    mentions: fix ? [] : mentionsOf(send, target, text, additions.mentions),
    off,
    isStructure,
    choice,
    target,
    entry: entry && buildEntry(entry, { isEdited: origin === 'edited_prefill' || origin === 'typed', hidesData }),
    pineFix: fix?.pineFix ?? (kind === 'follow_up' ? request.followUpSource?.pineFix : undefined),
    screenSpec: takesScreen && hasFeature(policy, 'stockScreen') ? additions.screenSpec : undefined,
    refineDraftId: fix ? undefined : (request.followUpSource?.pineFix?.draftTurnId ?? additions.refineDraftId),
  }
}

/** Of the names in the composer, those count that are still in the question. */
function mentionsOf(
  { kind, turnMode }: ClassifiedSend,
  target: Mention | undefined,
  prompt: string,
  composed: Mention[],
): Mention[] {
  if (kind !== 'composed') return target ? [target] : []
  if (turnMode !== 'auto') return []
  const others = composed.filter((mention) => mention.id !== target?.id)
  return [...others, ...(target ? [target] : [])].filter(({ name }) => prompt.includes(name))
}

/**
 * The data stays here during a replay, since another screen knows later prices. A question that the user has changed, or
 * typed in place of the preset one, is the user's own.
 */
function buildEntry(
  { scene, intent, dispatch, key, data }: AskEntry,
  { isEdited, hidesData }: { isEdited: boolean; hidesData: boolean },
): AgentEntry {
  const fitted = hidesData || !data ? undefined : fitEntryData(data)
  return withoutUndefined({ scene, intent: isEdited ? 'custom' : intent, dispatch, key, data: fitted })
}

/** A question about the page's own analyses is worth nothing without them. */
function fit(input: TurnRequest, { research }: TurnSendRequest, maxBytes: number): TurnRequest | undefined {
  if (research) return jsonBytes(input) <= maxBytes ? input : undefined
  return fitRequestToBudget(input, maxBytes)
}
