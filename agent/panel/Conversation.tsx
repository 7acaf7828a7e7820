/*
 * Renders the turns of the conversation in the controller's store: the completed ones, the one
 * under way, and a welcome, placeholder or locked panel when there is nothing to list. State comes
 * down from that store, and questions go back through `controller.submitTurn`. Cards inside the
 * turns reach their commands through `ActionRunnerContext`. Scroll offsets sit in a module-level
 * map by conversation key, which settles where a conversation opens and whether its older turns
 * wait for a second render. A store subscription tells the scroll logic when a question begins and
 * when a turn is added.
 */
import {
  startTransition,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  type RefObject,
} from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { useReceiptSyncRetry } from '#agent/actions/cards/useReceiptSyncRetry.ts'
import { ActionRunnerContext, type ActionRunning } from '#agent/actions/running/ActionRunnerContext.ts'
import { findLevelMarks } from '#agent/actions/running/levelMarks.ts'
import { CompletedTurn, TurnErrorBoundary } from '#agent/answers/turns/CompletedTurn.tsx'
import { LiveTurn } from '#agent/answers/turns/LiveTurn.tsx'
import { isTurnUsableUnderReplay } from '#agent/asking/charts/agentChartState.ts'
import { useTurnScrollFollow } from '#agent/composer/useTurnScrollFollow.ts'
import { selectedModelOf } from '#agent/models/agentPreferences.ts'
import { hasFeature, useAgentPolicy } from '#agent/service/agentPolicy.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnMode, TurnOrigin } from '#packages/core/agent/TurnRequest.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { letKeysScroll } from '#app/kit/focus/letKeysScroll.ts'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import { useStateOf } from '#app/kit/useStateOf.ts'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import type { useLocalScreenRecords } from '#agent/screener/results/useLocalScreenRecords.tsx'
import { requestLogin } from '#features/account/requestLogin.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { AgentEmptyState } from './AgentEmptyState.tsx'
import { hasBegunHere } from './ConversationModel.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import { LockedPanel } from './LockedPanel.tsx'
import type { PanelState } from './PanelState.ts'
import { scriptRequestsOf } from './scriptRequests.ts'
import type { TurnController } from './TurnController.ts'

const TURNS_AT_ONCE = 10
/**
 * One shared array, because a literal `[]` in the selector would be a new value at each call and
 * would rebuild the memo in `useActionRunning` that depends on `modes`.
 */
const NO_MODES: readonly TurnMode[] = []

/** Where the reader has scrolled to, by conversation. A conversation opens at its end, and a new one at its welcome. */
const positions = new Map<string, number>()
/**
 * A conversation begun in this page keeps its `new:` key after it gets an id, so without a saved
 * offset it still opens at 0. For the others the huge number stands for the end, whatever the
 * height of the list.
 */
const readPosition = (conversationKey: string) =>
  positions.get(conversationKey) ?? (hasBegunHere(conversationKey) ? 0 : Number.MAX_SAFE_INTEGER)
const savePosition = (conversationKey: string, offset: number) => void positions.set(conversationKey, offset)

interface ConversationProps {
  controller: TurnController
  /** No question can be asked now. */
  isBlocked: boolean
}

interface ConversationWithScreens extends ConversationProps {
  focusInput: () => void
  /** Absent where the panel never covers the chart. */
  onOpenChart?: (() => void) | undefined
  /**
   * `after(null)` is placed before the first turn and `after(id)` below that turn. `strays` waits
   * until no conversation is loading, and `hasAny` keeps the welcome away.
   */
  screens: Pick<ReturnType<typeof useLocalScreenRecords>, 'hasAny' | 'after' | 'strays'>
}

export function Conversation({ controller, isBlocked, screens, focusInput, onOpenChart }: ConversationWithScreens) {
  const { t } = useI18n()
  // A key typed into the composer changes none of these.
  const { conversation, loadingConversationId, live, answerText, isPending, isUnresolvedHere, showsLive } = useStore(
    controller.store,
    useShallow((state) => ({
      conversation: state.conversation,
      loadingConversationId: state.loadingConversationId,
      live: state.live,
      answerText: state.answerText,
      isPending: state.isPending,
      isUnresolvedHere: state.isUnresolvedHere,
      showsLive: (state.live !== null && !state.isAnswered) || state.isUnresolvedHere || state.stoppedDraft !== null,
    })),
  )
  // The key is used for scrolling and not the id, because the id changes from null with the first
  // answer while the key stays the same.
  const { turns, key: conversationKey } = conversation
  // An answer about today would tell a replay's end.
  const usable = useAppStore(
    useShallow((workspace) => turns.map(({ context }) => isTurnUsableUnderReplay(context, workspace))),
  )
  const { listRef, onScroll, followTurn, markCompleted } = useTurnScrollFollow({
    conversationKey,
    readPosition,
    savePosition,
    content: [turns, showsLive, live, answerText],
  })
  // Both refs need the same element: the scroll logic and `useLastTurnsFirst` read it through
  // `listRef`.
  const scrollerRef = useMergedRef(letKeysScroll, listRef)
  const [askedIn, setAskedIn] = useState<string>()
  useEffect(
    () =>
      // The list must know before it renders which question has come or ended.
      controller.store.subscribe((next, previous) => {
        // Only the change from idle to pending counts, so later updates during the same question
        // don't call `followTurn` again.
        if (next.isPending && !previous.isPending) {
          followTurn()
          // Keeps the key and not a flag: `data-asked` then disappears by itself when another
          // conversation is shown, with nothing to reset.
          setAskedIn(next.conversation.key)
        }
        // The keys must match, or moving from a conversation with 2 turns to one with 7 would pass
        // for an answer. A turn that is replaced or amended leaves the length as it was and isn't
        // reported.
        const [shown, before] = [next.conversation, previous.conversation]
        // Stopped turns and those that were found again count too.
        if (shown.key === before.key && shown.turns.length > before.turns.length) {
          markCompleted(shown.turns.at(-1)!.id)
          recordFirstRunAction('try-ai')
          eventBus.emit('onboarding:agent-read-shown')
        }
      }),
    [controller, followTurn, markCompleted],
  )
  const followUp = useCallback(
    (question: string, origin: TurnOrigin = 'follow_up') =>
      controller.submitTurn({ followUp: question, followUpSource: { origin } }),
    [controller],
  )
  const actions = useMemo(() => ({ followUp }), [followUp])
  const running = useActionRunning(controller, turns, { disabled: isBlocked, focusInput, showChart: onOpenChart })
  // Only the last answer offers questions. The others need not render again with each that is asked.
  const lastIndex = showsLive ? -1 : turns.length - 1
  // Only the last turn's follow-ups heed all three. The cards' commands get `isBlocked` alone,
  // through `useActionRunning`.
  const isBusy = isBlocked || isPending || isUnresolvedHere
  // Turns before this index render as null but stay in the mapping, so `usable[index]` and
  // `lastIndex` still point at the right turn.
  const firstShown = useLastTurnsFirst(listRef, conversationKey, turns.length)
  return (
    <ActionRunnerContext value={running}>
      <div
        ref={scrollerRef}
        className="agent-panel__turns"
        data-asked={askedIn === conversationKey || undefined}
        onScroll={onScroll}
      >
        {screens.after(null)}
        {turns.map((turn, index) =>
          index < firstShown ? null : usable[index] ? (
            <TurnErrorBoundary key={turn.id} turnId={turn.id}>
              <CompletedTurn
                turn={turn}
                actions={actions}
                last={index === lastIndex}
                followUpsDisabled={index === lastIndex && isBusy}
              />
              {screens.after(turn.id)}
            </TurnErrorBoundary>
          ) : (
            <article key={turn.id} className="turn">
              <p className="turn__question">{turn.question}</p>
              <p className="turn__note">{t('chartAgent.replay.answerHidden')}</p>
            </article>
          ),
        )}
        {!loadingConversationId && screens.strays()}
        {showsLive && <CurrentTurn controller={controller} />}
        {turns.length === 0 &&
          !showsLive &&
          !screens.hasAny &&
          (loadingConversationId ? <SkeletonRows /> : <Welcome controller={controller} isBlocked={isBlocked} />)}
        <span className="sr-only" aria-live="polite">
          {isPending && t('chartAgent.progress.summary.busy')}
        </span>
      </div>
    </ActionRunnerContext>
  )
}

/** What the cards of this conversation need to carry out their commands. */
function useActionRunning(
  controller: TurnController,
  turns: readonly Turn[],
  { disabled, focusInput, showChart }: Pick<ActionRunning, 'disabled' | 'showChart'> & { focusInput: () => void },
): ActionRunning {
  const { t } = useI18n()
  const { actions: runner } = controller
  const enabled = useAuthStore((state) => state.isLoggedIn)
  const syncing = useReceiptSyncRetry({
    turns,
    enabled,
    // Reads the store at the moment of the call. A value taken while rendering could be out of
    // date by the time a retry is due.
    isBusy: () => runner.store.getState().actionBusy !== null,
    resume: (turn) => runner.syncReceipt(turn),
  })
  // Marking needs both the feature and the mode. The comparison with true makes a policy that
  // hasn't come yet count as no.
  const canMark = useAgentPolicy(({ policy }) => {
    return hasFeature(policy, 'chartDisplay') && policy?.allowedModes.includes('mark_key_levels') === true
  })
  const modes = useAgentPolicy(({ policy }) => policy?.allowedModes ?? NO_MODES)
  // This object is the context value, so a new one renders every card that reads it again. It is
  // rebuilt only when a dependency changes, `turns` among them, since marks are looked up in the
  // whole conversation.
  return useMemo(() => {
    const marksOf = (turn: Turn) => findLevelMarks(turns, turn)
    const levels = canMark && {
      marksOf,
      mark: (turn: Turn) => controller.markKeyLevels(turn),
      // The undo runs on the turn that drew the marks, not on the answer they belong to.
      unmark: (marks: Turn) => void runner.runRegisteredAction(marks, 'undo'),
    }
    const scripts = scriptRequestsOf(controller, turns, { disabled, modes, focusInput })
    const readResearch = (source: Turn, tools: string[]) =>
      controller.submitTurn({ followUp: t('chartAgent.research.readQuestion'), research: { source, tools } })
    const alertAtLevel: ActionRunning['alertAtLevel'] = (source, level, label) =>
      controller.submitTurn({ card: { label, source, action: { kind: 'price_alert', turnId: source.id, ...level } } })
    // Only an empty composer receives the lead, and spaces alone count as empty. A question
    // already begun stays as it is, and the focus moves there in both cases.
    const askFurther = (name: string) => {
      const isEmpty = !controller.store.getState().question.trim()
      if (isEmpty) controller.setQuestion(t('chartAgentStructure.actions.followUpLead', { name }))
      focusInput()
    }
    // Bound because it is handed on as a bare function and would otherwise lose its `this`.
    const keepFeedback = controller.keepFeedback.bind(controller)
    const requests = { scripts, keepFeedback, readResearch, alertAtLevel, askFurther, showChart }
    // Without permission to mark, `levels` is false and the spread adds no such property, so cards
    // can tell by its absence.
    return { runner, disabled, syncing, ...requests, ...(levels && { levels }) }
  }, [controller, runner, turns, disabled, syncing, canMark, modes, focusInput, showChart, t])
}

/**
 * A long conversation opens at its end, so its last answers come first and the others a moment later. Returns the index
 * of the first turn to show.
 */
function useLastTurnsFirst(listRef: RefObject<HTMLElement | null>, conversationKey: string, count: number): number {
  // A conversation with a saved offset is shown whole at once, because that offset may lie among
  // the earlier turns.
  const isShort = count <= TURNS_AT_ONCE || positions.has(conversationKey)
  const [isWhole, setWhole] = useStateOf(conversationKey, isShort)
  // As a transition, rendering the earlier turns can be interrupted by more urgent updates such as
  // typing or scrolling.
  const showAll = useEffectEvent(() => startTransition(() => setWhole(true)))
  const oldest = useRef<{ turn: HTMLElement; top: number }>(undefined)
  // Runs before the browser paints, so the correction isn't seen as a jump. If the first shown
  // turn moves from 40 to 2440 pixels as earlier ones come above it, `scrollTop` grows by 2400. A
  // turn no longer in the document is ignored.
  useLayoutEffect(() => {
    const [list, before] = [listRef.current, oldest.current]
    // What the reader sees stays where it is when the earlier turns come above it.
    if (list && before?.turn.isConnected) list.scrollTop += before.turn.offsetTop - before.top
    // Measured only while turns are held back. Once the list is whole the note is cleared, so a
    // later run shifts nothing.
    const turn = isWhole ? null : list?.querySelector<HTMLElement>('[data-turn-id]')
    oldest.current = turn ? { turn, top: turn.offsetTop } : undefined
  }, [listRef, conversationKey, isWhole])
  useEffect(() => {
    if (!isWhole) showAll()
  }, [conversationKey, isWhole])
  // With 25 turns the first one shown is index 15, which leaves the last ten.
  return isWhole ? 0 : count - TURNS_AT_ONCE
}

/**
 * Subscribes to the whole state and so renders with every change, a typed key included. As a
 * component of its own it keeps that away from the list of turns.
 */
function CurrentTurn({ controller }: { controller: TurnController }) {
  const { t } = useI18n()
  const state = useStore(controller.store)
  const { live, unresolved, isPending, isAnswered, isUnresolvedHere, answerText, stoppedDraft, recovery } = state
  const modelSwitch = useAgentPolicy(({ policy }) => {
    // The page's own choice differs from the stored one when another has taken over from a model that can't be reached.
    const isSwitched = unresolved?.modelId !== undefined && unresolved.modelId !== policy?.selectedModelId
    // Names the model of the unresolved request, not the selected one. Without a switch it is
    // undefined, and no notice is passed on.
    return isSwitched ? selectedModelOf(policy, unresolved.modelId)?.displayName : undefined
  })
  // Until the search begins, the line above the composer says what can be done.
  const isSearched = isUnresolvedHere && !isPending && recovery.phase !== 'idle'
  // `stoppedText` and `recoveryText` exclude each other through `isSearched`. A stopped draft also
  // ends the pending look, even while the request is still pending.
  return (
    <LiveTurn
      live={live}
      request={unresolved}
      pending={isPending && !stoppedDraft}
      unresolved={isUnresolvedHere}
      answered={isAnswered}
      modelSwitch={modelSwitch === undefined ? undefined : { displayName: modelSwitch }}
      answerText={answerText}
      stoppedText={stoppedDraft && !isSearched ? t(stopKeyOf(stoppedDraft)) : undefined}
      stoppedDraftText={stoppedDraft?.text}
      recoveryText={isSearched ? t(`chartAgent.panel.recovery.${recovery.phase}`) : undefined}
      recoveryPhase={recovery.phase}
      onView={() => controller.lookForAnswer()}
      onStopWaiting={() => controller.stopWaiting()}
    />
  )
}

/**
 * Confirming wins when both flags are set; the plain marker remains when neither is.
 */
function stopKeyOf({ settling, confirming }: NonNullable<PanelState['stoppedDraft']>): string {
  if (confirming) return 'chartAgent.stop.confirming'
  return settling ? 'chartAgent.stop.settling' : 'chartAgent.stop.marker'
}

function Welcome({ controller, isBlocked }: ConversationProps) {
  const isSignedIn = useAuthStore((state) => state.isLoggedIn)
  // Only an explicit false closes the panel. A policy that is missing, as it may be after an
  // error, counts as open.
  const isOpen = useAgentPolicy(({ policy }) => policy?.enabled !== false)
  // An error counts as known too, or a signed-in user would face an empty panel for as long as the
  // policy can't be loaded.
  const isKnown = useAgentPolicy(({ policyState }) => policyState === 'ready' || policyState === 'error')
  // What it offers depends on what the service can do, and would change under the reader's eyes.
  if (isSignedIn && !isKnown) return null
  if (isSignedIn && isOpen) return <AgentEmptyState controller={controller} disabled={isBlocked} />
  return (
    <LockedPanel kind={isSignedIn ? 'notOpen' : 'login'} onAction={() => requestLogin('account', { thenBack: true })} />
  )
}
