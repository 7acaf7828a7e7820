// What the agent thinks of a finished question. It is a turn like any other, so the service keeps it, and the newest one
// is found again by the session's entry key.
import { create } from 'zustand'
import { getLocale, t } from '#app/i18n/i18n.ts'
import { findEntryConversation } from '#agent/history/entryConversations.ts'
import { trainingObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { AnswerStream } from '#agent/sending/answerStream.ts'
import { classifyTurnFailure } from '#agent/sending/turnFailure.ts'
import { describeAgentError, isReplaceableFailure } from '#agent/service/agentErrors.ts'
import { clientUpgradeNeed, hasFeature, refreshPolicy, useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { loadDrillReviewWithRetry } from '#features/training/session/drillFetch.ts'
import type { AgentCapabilities } from '#packages/core/agent/AgentCapabilities.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { captureAccountScope, isAccountScopeCurrent, type AccountScope } from '#services/auth/accountScope.ts'
import { env } from '#services/config/env.ts'
import { buildAiEvalQuestion } from './buildAiEvalQuestion.ts'

const SCENE = 'training.evaluation'
/** These can't succeed by asking again. */
const FINAL_CODES = ['CHART_AGENT_ENTRY_INVALID', 'CHART_AGENT_DISABLED', 'UNAUTHORIZED', 'CHART_AGENT_INVALID_REQUEST']

export interface DrillAiEvaluation {
  text: string
  conversationId: string
  createdAt: string
}

export interface DrillAiEvalView {
  phase: 'idle' | 'running' | 'done' | 'error'
  /** What is shown: the growing answer, or the last whole one. */
  text: string
  evaluation: DrillAiEvaluation | null
  error: { text: string; retry: boolean } | null
  /** Why a new evaluation has failed, while the old one stays. */
  notice: string | null
  /** What the user has to accept first. */
  consent: AgentCapabilities['consent'] | null
  /** Earlier evaluations have been looked for. */
  checked: boolean
}

const IDLE: DrillAiEvalView = {
  phase: 'idle',
  text: '',
  evaluation: null,
  error: null,
  notice: null,
  consent: null,
  checked: false,
}

/** By user and session, since one page may serve several accounts. */
export const useDrillAiEvalStore = create<{ views: Readonly<Record<string, DrillAiEvalView>> }>(() => ({ views: {} }))

/** Searches for earlier evaluations that are under way. */
const checks = new Map<string, Promise<void>>()
const running = new Set<string>()
/** What was asked last, for a failure after which the service may still have the answer. */
const asked = new Map<string, TurnRequest>()

onStartFresh(() => {
  checks.clear()
  running.clear()
  asked.clear()
  useDrillAiEvalStore.setState({ views: {} })
})

export function useDrillAiEvalView(sessionId: string): DrillAiEvalView {
  const account = captureAccountScope()
  return useDrillAiEvalStore(({ views }) => (account && views[keyOf(account, sessionId)]) || IDLE)
}

/** Looks once for an evaluation that was made before, on this device or another. */
export async function checkDrillAiEvaluation(sessionId: string): Promise<void> {
  const account = captureAccountScope()
  if (account && !viewOf(account, sessionId).checked) await lookUp(account, sessionId)
}

function lookUp(account: AccountScope, sessionId: string): Promise<void> {
  const key = keyOf(account, sessionId)
  const check = checks.get(key) ?? findNewest(account, sessionId).finally(() => checks.delete(key))
  checks.set(key, check)
  return check
}

async function findNewest(account: AccountScope, sessionId: string): Promise<void> {
  const found = await findEntryConversation(trainingObjectKey(sessionId), { signal: account.signal })
  const conversation =
    found && (await chartAgentApi.conversation(found.conversationId, account.signal).catch(() => undefined))
  const newest = conversation?.turns.findLast((turn) => evaluationOf(turn) !== null)
  const evaluation = newest ? evaluationOf(newest) : null
  const { phase } = viewOf(account, sessionId)
  const isShown = evaluation !== null && (phase === 'idle' || phase === 'done')
  // The service lists a turn from its beginning, and tells it with the conversation once it has an answer.
  const isWriting = found && conversation && conversation.turns.length < found.turnCount
  patch(account, sessionId, {
    // While the service can't say, or an evaluation is being written, the next screen asks again.
    checked: conversation !== undefined && !isWriting,
    ...(evaluation && { evaluation }),
    ...(isShown && { phase: 'done', text: evaluation.text }),
  })
}

interface RunOptions {
  /** Asks although there is an evaluation. */
  again?: boolean
  /** Asks for the answer to the last request, which may have been written meanwhile. */
  replay?: boolean
}

/** An old evaluation stays until there is a new one. */
export async function runDrillAiEvaluation(sessionId: string, { again, replay }: RunOptions = {}): Promise<void> {
  const account = captureAccountScope()
  if (!account) return
  const key = keyOf(account, sessionId)
  if (running.has(key)) return
  running.add(key)
  patch(account, sessionId, { phase: 'running', text: '', error: null, notice: null, consent: null })
  let isAdmitted = false
  try {
    // Another tab or device may have asked since this page has looked.
    if (!again && !replay) await lookUp(account, sessionId)
    if (viewOf(account, sessionId).evaluation && !again && !replay) return settle(account, sessionId)

    const policy = await refreshPolicy(account.signal)
    const refusal = refusalOf(policy)
    if (refusal) return settle(account, sessionId, refusal)
    const request = (replay && asked.get(key)) || (await prepare(account, sessionId))
    if (!request) return settle(account, sessionId, failureOf(t('drillSessionUi.aiEvalNoData'), false))
    asked.set(key, request)
    const stream = new AnswerStream((text) => patch(account, sessionId, { text }))
    const turn = await chartAgentApi.createTurn(
      request,
      account.signal,
      (event) => {
        isAdmitted = true
        stream.push(event)
      },
      { answerBlocks: hasFeature(policy, 'answerBlocks') },
    )
    asked.delete(key)
    const evaluation = evaluationOf(turn)
    if (evaluation) patch(account, sessionId, { evaluation })
    settle(account, sessionId, evaluation ? {} : failureOf(t('drillSessionUi.aiEvalNoAnswer'), true))
  } catch (failure) {
    // The service refuses this request from now on, so the next attempt is a new one.
    if (isReplaceableFailure(failure)) asked.delete(key)
    settle(account, sessionId, isAbortError(failure) ? {} : classifyDrillAiEvalFailure(failure, isAdmitted))
  } finally {
    running.delete(key)
  }
}

export function forgetConsent(sessionId: string): void {
  const account = captureAccountScope()
  if (account) patch(account, sessionId, { consent: null })
}

async function prepare(account: AccountScope, sessionId: string): Promise<TurnRequest | null> {
  const data = buildAiEvalQuestion(await loadDrillReviewWithRetry(sessionId, account.signal))
  if (!data) return null
  return {
    idempotencyKey: crypto.randomUUID(),
    mode: 'auto',
    question: t('drillSessionUi.aiEvalPrompt', { n: data.question.questionNo }),
    context: null,
    thinking: 'off',
    clientVersion: env.APP_VERSION,
    origin: 'prefill',
    responseLanguage: getLocale(),
    entry: { scene: SCENE, intent: 'review', dispatch: 'direct', key: trainingObjectKey(sessionId), data },
  }
}

/** Why a run has brought no evaluation. */
type Outcome = Partial<Pick<DrillAiEvalView, 'error' | 'consent'>>

/** Ends a run. The last evaluation shows again, with what has kept a new one from being made. */
function settle(account: AccountScope, sessionId: string, { error = null, consent = null }: Outcome = {}): void {
  const { evaluation } = viewOf(account, sessionId)
  const outcome = evaluation
    ? { phase: 'done' as const, text: evaluation.text, error: null, notice: error?.text ?? null }
    : { phase: error ? ('error' as const) : ('idle' as const), text: '', error, notice: null }
  patch(account, sessionId, { ...outcome, consent })
}

function refusalOf(policy: AgentCapabilities | undefined): Outcome | null {
  // What could not be read refuses nothing for good.
  if (!policy) return failureOf(t('drillSessionUi.aiEvalUnavailable'), true)
  if (clientUpgradeNeed(policy) === 'required') return failureOf(t('chartAgent.clientUpgrade.title'), false)
  if (!policy.enabled) return failureOf(t('drillSessionUi.aiEvalUnavailable'), false)
  return policy.consent?.required ? { consent: policy.consent } : null
}

export function classifyDrillAiEvalFailure(failure: unknown, admitted: boolean): Outcome {
  const { consent, special } = classifyTurnFailure(failure, {
    admitted,
    stopped: false,
    oneClick: false,
    composerTurn: false,
    modelsEnabled: false,
  })
  const documents = useAgentPolicy.getState().policy?.consent
  if (consent && documents) return { consent: documents }
  const { text, code = '' } = describeAgentError(failure, t('drillSessionUi.aiEvalFailed'), { localMessages: false })
  return failureOf(special?.() ?? text, !special && !FINAL_CODES.includes(code))
}

function failureOf(text: string, retry: boolean): Outcome {
  return { error: { text, retry } }
}

function evaluationOf({ answer, conversationId, createdAt, status }: Turn): DrillAiEvaluation | null {
  const text = answer.interpretation.trim()
  return text && status === 'completed' ? { text, conversationId, createdAt } : null
}

function viewOf(account: AccountScope, sessionId: string): DrillAiEvalView {
  return useDrillAiEvalStore.getState().views[keyOf(account, sessionId)] ?? IDLE
}

/** What arrives for an account that has gone is dropped. */
function patch(account: AccountScope, sessionId: string, changes: Partial<DrillAiEvalView>): void {
  if (!isAccountScopeCurrent(account)) return
  const view = { ...viewOf(account, sessionId), ...changes }
  useDrillAiEvalStore.setState(({ views }) => ({ views: { ...views, [keyOf(account, sessionId)]: view } }))
}

function keyOf({ userId }: AccountScope, sessionId: string): string {
  return `${userId}:${sessionId}`
}
