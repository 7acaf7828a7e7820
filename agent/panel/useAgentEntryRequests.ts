import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react'
import { useStore } from 'zustand'
import { resumeEntryConversation } from '#agent/history/entryConversations.ts'
import { provideAskUnavailability } from '#agent/asking/entry/askAi.ts'
import {
  consumeAgentRequest,
  getAgentRequest,
  subscribeAgentRequest,
  type AgentOpenRequest,
} from '#agent/asking/entry/agentRequests.ts'
import { clientUpgradeNeed, useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { whenConversationIsOpen } from './ConversationModel.ts'
import type { TurnController } from './TurnController.ts'

/** Nobody remembers having asked. */
const LONGEST_WAIT_MS = 10 * MINUTE_MS
const NOTICE_MS = 6000

interface Panel {
  controller: TurnController
  isBlocked: boolean
  focusInput: () => void
}

/**
 * Takes over what other screens have asked, once the panel can: in the conversation that is about the same object, or in
 * a new one. Returns what the user should know about the question that was put into the composer.
 */
export function useAgentEntryRequests({ controller, isBlocked, focusInput }: Panel): string | undefined {
  const request = useSyncExternalStore(subscribeAgentRequest, getAgentRequest)
  const userId = useAuthStore(({ user, isLoggedIn, isRestoring }) =>
    isLoggedIn && !isRestoring ? user?.id : undefined,
  )
  const isRestoring = useAuthStore((state) => state.isRestoring)
  const policyState = useAgentPolicy((state) => state.policyState)
  const isAnswering = useStore(controller.store, (state) => state.isPending)
  const isUnresolved = useStore(controller.store, (state) => state.isUnresolvedHere)
  const [notice, setNotice] = useState<string>()

  const isSettled = !isRestoring && policyState !== 'idle' && policyState !== 'loading'
  // A panel that opens for the question has its input only after this effect has begun.
  const focusComposer = useEffectEvent(focusInput)
  const isReady = request !== null && userId !== undefined && isSettled && !isAnswering && !isUnresolved && !isBlocked
  useEffect(() => {
    if (!request) return undefined
    const isOthers = userId !== undefined && request.userId !== null && request.userId !== userId
    // What a guest asked waits for the sign-in, but an analysis runs only for whoever has asked for it.
    const isGuestsAnalysis = userId !== undefined && request.userId === null && request.kind === 'one-click'
    // After the answer, the chart may be another one than the user has asked about.
    const isLateAnalysis = isAnswering && request.kind === 'one-click' && !request.target && !request.entry
    if (isOthers || isGuestsAnalysis || isLateAnalysis || Date.now() - request.requestedAt > LONGEST_WAIT_MS) {
      consumeAgentRequest(request)
      return undefined
    }
    if (!isReady) return undefined
    const routing = new AbortController()
    void route(controller, request, routing.signal).then(() => {
      if (routing.signal.aborted || !consumeAgentRequest(request)) return
      setNotice(take(controller, request))
      focusComposer()
    })
    return () => routing.abort()
    // The way to the conversation changes the panel's state, and must not begin anew for that.
    // eslint-disable-next-line react-hooks/exhaustive-deps
  }, [request, isReady, userId])

  useEffect(() => {
    const timer = notice ? setTimeout(() => setNotice(undefined), NOTICE_MS) : undefined
    return () => clearTimeout(timer)
  }, [notice])
  return request?.kind === 'prefill' && isAnswering ? t('askAi.entry.afterAnswer') : notice
}

/** Tells the other screens why no question can be asked, for as long as the panel is there. */
export function useEntryAskBridge(): void {
  useEffect(() => provideAskUnavailability(describeClosedAgent), [])
}

function describeClosedAgent(): string | undefined {
  const { policy, policyState } = useAgentPolicy.getState()
  if (policy?.enabled === false) return t('chartAgent.composer.notOpen')
  const isOutdated = policyState === 'ready' && clientUpgradeNeed(policy) === 'required'
  return isOutdated ? t('chartAgent.clientUpgrade.title') : undefined
}

/** Shows the conversation that the question belongs to. One that can't be opened gives way to a new one. */
async function route(controller: TurnController, { entry }: AgentOpenRequest, signal: AbortSignal): Promise<void> {
  // As one is after a reload.
  await whenConversationIsOpen(controller.store)
  if (!entry || signal.aborted) return
  const wanted =
    entry.conversation ?? (await resumeEntryConversation({ scene: entry.scene, key: entry.key }, { signal }))
  const { id, turns } = controller.store.getState().conversation
  if (signal.aborted || (wanted ? id === wanted : turns.length === 0)) return
  if (!wanted || !(await controller.loadConversation(wanted))) {
    if (!signal.aborted) controller.newConversation()
  }
}

function take(controller: TurnController, request: AgentOpenRequest): string | undefined {
  const { entry } = request
  if (request.kind === 'one-click') {
    controller.submitTurn({ oneClick: true, oneClickEntry: { target: request.target, entry } })
    return undefined
  }
  const { question, additions } = controller.store.getState()
  const typed = question.trim()
  const { prompt, mentions = [] } = request
  if (request.kind === 'ask') {
    if (typed && typed !== prompt) {
      notify.info(t('askAi.entry.draftKept'))
      return undefined
    }
    controller.compose({ question: prompt, mentions, entry })
    controller.submitTurn()
    return undefined
  }
  const { targetSymbol, targetChartIndex: chartIndex } = request
  const prefill = { prompt, targetSymbol, chartIndex }
  if (controller.compose({ question: prompt, mentions, entry, prefill })) return t('askAi.entry.appended')
  return additions.attachments.length > 0 ? t('askAi.entry.attachments') : undefined
}
