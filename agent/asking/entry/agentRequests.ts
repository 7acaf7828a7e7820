// The small part of the agent that the page always has. It keeps one request until the panel, which loads when it is
// first shown, takes it over.
import { create } from 'zustand'
import { notify } from '#app/kit/toast/notify.ts'
import { t } from '#app/i18n/i18n.ts'
import { isTrainingActive } from '#agent/asking/charts/agentChartState.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { Mention } from '#packages/core/agent/TurnRequest.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { AskEntry } from './AskAiOptions.ts'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** Shows the agent's panel. */
    'open-ai-panel': undefined
  }
}

/** What another screen asks of the panel. */
type AgentRequestInput =
  /** Ask at once. */
  | { kind: 'ask'; prompt: string; mentions: Mention[]; entry?: AskEntry }
  /** Put the question into the composer. */
  | {
      kind: 'prefill'
      prompt: string
      targetSymbol?: StockInfo
      targetChartIndex?: number
      mentions?: Mention[]
      entry?: AskEntry
    }
  /** Run the structure analysis. */
  | { kind: 'one-click'; target?: Mention; entry?: AskEntry }

export type AgentOpenRequest = AgentRequestInput & {
  requestedAt: number
  /** Null for a request that was made while nobody was signed in. */
  userId: string | null
}

/** Well within the question that a service accepts. In Unicode code points. */
const MAX_PROMPT_LENGTH = 2000
const MAX_MENTIONS = AGENT_SCHEMA_LIMITS.TurnRequest.mentions.maxItems

/** Whether a question waits until the user has accepted the service's documents. The panel says so. */
export const useIsConsentAwaited = create(() => false)

let waitingRequest: AgentOpenRequest | null = null
const changes = new Listeners<[]>('agent request', createLogger('AgentRequests'))
onStartFresh(() => {
  waitingRequest = null
  changes.clear()
  useIsConsentAwaited.setState(false)
})

/** Shows the agent's panel, and gives it something to do when there is a request. */
export function openChartAgent(request?: AgentRequestInput): void {
  if (request) queueAgentRequest(request)
  eventBus.emit('open-ai-panel')
}

/** Replaces the request that waits. An empty question is dropped. */
export function queueAgentRequest(input: AgentRequestInput, nowMs = Date.now()): void {
  if (input.kind === 'one-click') {
    const workspace = useAppStore.getState()
    if (isTrainingActive(workspace) || workspace.replayMode) {
      const reason = isTrainingActive(workspace) ? 'trainingPaused' : 'oneClickUnavailable'
      notify.info(t(`chartAgent.replay.${reason}`))
      return
    }
  }
  const request = limitRequest(input)
  if (request.kind !== 'one-click' && !request.prompt) return
  waitingRequest = { ...request, requestedAt: nowMs, userId: currentUserId() ?? null }
  changes.emit()
}

export function getAgentRequest(): AgentOpenRequest | null {
  return waitingRequest
}

export function subscribeAgentRequest(listener: () => void): Release {
  return changes.add(listener)
}

/** Empties the place, unless a newer request has taken it. Returns whether the request was still waiting. */
export function consumeAgentRequest(request: AgentOpenRequest): boolean {
  if (waitingRequest !== request) return false
  waitingRequest = null
  changes.emit()
  return true
}

/** The copies keep a screen that goes on using its records from changing the request. */
function limitRequest(input: AgentRequestInput): AgentRequestInput {
  const { entry } = input
  if (input.kind === 'one-click') {
    const target = input.target ?? entry?.presetTarget
    return withoutUndefined({ kind: input.kind, target: target && { ...target }, entry })
  }
  const prompt = cutText(input.prompt.trim(), MAX_PROMPT_LENGTH)
  const mentions = input.mentions?.slice(0, MAX_MENTIONS)
  if (input.kind === 'ask') return withoutUndefined({ kind: input.kind, prompt, mentions: mentions ?? [], entry })
  const { targetSymbol, targetChartIndex } = input
  return withoutUndefined({
    kind: input.kind,
    prompt,
    targetSymbol: targetSymbol && { ...targetSymbol },
    targetChartIndex,
    mentions,
    entry,
  })
}
