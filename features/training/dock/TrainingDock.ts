import { createStore } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { dialogStack } from '#app/kit/dialog/dialogStack.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { setSettleSummaryProvider } from '#chart/host/replay/confirmTrainingExit.ts'
import { restoreTrainedChartSymbol } from '#chart/host/replay/trainedCharts.ts'
import { useDrillHubStore } from '#features/training-hub/useDrillHubStore.ts'
import { nameArchivedRounds, trainingArchiveOwner } from '#features/training/archive/trainingArchiveStore.ts'
import { detachDrillFeed } from '#features/training/feed/externalChartFeed.ts'
import { feedDrillBarsToChart } from '#features/training/feed/drillViews.ts'
import type { TradedRun } from '#features/training/plan/groupTradeMarks.ts'
import { PlanOperations } from '#features/training/plan/PlanOperations.ts'
import { classifyQuickMove, sideOf, type Direction } from '#features/training/quick/quickMoves.ts'
import { trainingSettleSummary } from '#features/training/results/trainingSettleSummary.ts'
import { drillApi } from '#features/training/session/drillApi.ts'
import { lastLockedAttempt, parseOfficialAttempts } from '#features/training/session/attempts.ts'
import { loadDrillReviewWithRetry, loadOfficialToday } from '#features/training/session/drillFetch.ts'
import {
  applyDrillStepResult,
  drillErrorCode,
  finishLeftQuestion,
  isDrillQueueBusy,
  queueDrillCommand,
  resyncDrillSession,
  retryWhileBusy,
  sendDrillCommands,
  setDrillBusyHandler,
  setDrillSyncErrorHandler,
  waitDrillQueueIdle,
  waitForLeftQuestion,
} from '#features/training/session/drillQueue.ts'
import {
  clearDrillView,
  currentDrillRun,
  drillProgress,
  drillViewStore,
  isServerDrillRun,
} from '#features/training/session/drillViewStore.ts'
import { setReplaySnapshotFromTraining } from '#features/training/start/setReplaySnapshotFromTraining.ts'
import { clearTrainingFuture, useTrainingFutureStore } from '#market-data/charts/research/useTrainingFutureStore.ts'
import { Owner, releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { applyTrainingCommand } from '#packages/core/training/applyTrainingCommand.ts'
import { continueTrainingRun, createTrainingRun } from '#packages/core/training/createTrainingRun.ts'
import type { DrillCommand } from '#packages/core/training/DrillCommand.ts'
import { isQuickRun, lastReachableIndex, rebaseFloorTime, referenceCents } from '#packages/core/training/position.ts'
import { rebaseTrainingRun, sampleEndTime } from '#packages/core/training/rebaseTrainingRun.ts'
import { TrainingRefusal, type TrainingMessage } from '#packages/core/training/TrainingMessage.ts'
import { summarizeTrainingRound } from '#packages/core/training/trainingRunMetrics.ts'
import type { TrainingRoundSummary, TrainingRun, TrainingSide } from '#packages/core/training/TrainingRun.ts'
import { subscribeAuthIdentityChange } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { isUnanswered, readThroughOutage } from '#services/http/readThroughOutage.ts'
import { unsavedContentRegistry } from '#services/updates/unsavedContentRegistry.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { getActiveDrillReview } from '#state/workspace/replay/useDrillReviewStore.ts'
import { barEndTime } from '#state/workspace/replay/replayBars.ts'
import { replayReachedTime } from '#state/workspace/replay/replaySlice.ts'
import { useTrainingBlindStore } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { createLocalRun } from './localRun.ts'
import { revealDrillFuture } from './questionEnd.ts'
import { archiveRound, reportRoundEnd, reportRoundStart, withLastRound } from './roundRecords.ts'
import { ScaleOperations } from './ScaleOperations.ts'
import { TrainingPlayback } from './TrainingPlayback.ts'

const MAX_ROUNDS = 100
const MAIN_CHART = 0
const DAYS_WITHOUT_ORDER = 5
const UNSAVED_REASON = 'training'

interface DockState {
  activeRun: TrainingRun | null
  /** The earlier rounds of the question, the newest last. */
  roundHistory: readonly TrainingRoundSummary[]
  /** Those that this page has seen end, with all their trades. After the question, they come from its review. */
  pastRuns: readonly TradedRun[]
  /** The last trade that has ended, until the next one begins. */
  lastSettledRun: TrainingRun | null
  message: TrainingMessage | null
  /** An order or the next round is under way, and no other may begin. */
  isActing: boolean
  /** The service's run may be another than the page's. Until it has been read, there is no further bar and no order. */
  isOutOfSync: boolean
  /** The user has ended a question that the page plays. */
  hasEnded: boolean
  /** The question's other bars are being read, to be shown or traded on. */
  isReading: boolean
  /** When the last bar ended that was seen before the question. Unknown while the service plays it. */
  startTime: number | null
  /** After a question of the service: the time of the last bar that it lets the user see. */
  lastKnownTime: number | undefined
}

interface LocalRoundOptions {
  goesOn?: boolean
  endTime?: number
}

/** How the commands of quick trades are called. */
const QUICK_ORDERS: Partial<Record<DrillCommand['type'], string>> = {
  set_plan: 'quick',
  add: 'quick-add',
  reduce: 'quick-reduce',
}

type Action = DrillCommand extends infer Command
  ? Command extends DrillCommand
    ? Omit<Command, 'id' | 'expectedSequence'>
    : never
  : never

const log = createLogger('trainingDock')
const workspace = useAppStore.getState

/**
 * One question while somebody trades on it. It lives from the moment the question stands on the chart until training
 * ends there, whichever of its screens is shown meanwhile.
 *
 * The page plays a visitor's question by itself. One of the drill service is played there: orders that depend on no
 * later bar are applied here at once and sent after, and the service's run replaces the page's with every answer.
 */
export class TrainingDock extends Owner {
  readonly chartId = chartIdOf(MAIN_CHART)
  readonly playback: TrainingPlayback
  readonly plan: PlanOperations
  readonly scale: ScaleOperations
  /** When a question that the page plays ends, even while its chart has longer bars, which may end earlier. */
  questionEndTime = Infinity
  /** When the rounds that the page plays end. Whoever goes on after a question trades on beyond its end. */
  private localEndTime = Infinity
  /** Longer bars blur when something was traded. A run that nobody has changed on them returns to what it was before. */
  private readonly runsBeforeRebase = new WeakMap<TrainingRun, TrainingRun>()
  private readonly resync = this.own(new Slot())
  private wasReminded = false
  /** While the service is asked to end the present round. */
  private isSettling = false
  /** The archived rounds that have no name before the question has ended. */
  private readonly hiddenRounds = new Set<string>()
  /** The end of a session closes a round when its player is no longer signed in. */
  private readonly player = trainingArchiveOwner()
  private localMode: TrainingRun['mode'] = 'manual'
  /** Up to where the reveal of the page's own question shows what followed. */
  revealEndTime = Infinity
  /** Resolves when the running order ends, to whether it has succeeded. */
  orderDone = Promise.resolve(true)
  readonly view = createStore<DockState>(() => ({
    activeRun: null,
    roundHistory: [],
    pastRuns: [],
    lastSettledRun: null,
    message: null,
    isActing: false,
    isOutOfSync: false,
    hasEnded: false,
    isReading: false,
    startTime: null,
    lastKnownTime: undefined,
  }))

  /** `mode` is "random" for a question whose instrument is hidden. */
  constructor(readonly mode: 'manual' | 'random') {
    super()
    this.playback = this.own(new TrainingPlayback(this))
    this.plan = this.own(new PlanOperations(this))
    this.scale = this.own(new ScaleOperations(this))
    this.own(this.view.subscribe(() => this.isOver && this.nameRounds()))
    this.own(eventBus.on('training:settle-request', () => this.settleNow('leave')))
    this.own(subscribeAuthIdentityChange(() => this.leaveWithAccount()))
    this.own(
      useAppStore.subscribe(({ replayMode, replayTrainingMode }) => {
        if (!replayMode || !replayTrainingMode) this.dispose()
      }),
    )
    this.own(
      useAppStore.subscribe(
        ({ replaySnapshot }, before) => replaySnapshot !== before.replaySnapshot && this.followTimeframe(),
      ),
    )
    this.own(
      drillViewStore.subscribe(({ view }, before) => {
        if (view?.status === 'finished' && before.view?.status === 'active') void this.redatePastRuns(view.id)
      }),
    )
    this.own(dialogStack.subscribe(({ stack }) => stack.length > 0 && this.playback.setPlaying(false)))
    this.own(useDrillHubStore.subscribe(({ hubOpen }) => hubOpen && this.playback.setPlaying(false)))
    setSettleSummaryProvider(() => {
      const { isOfficialRun: isKept, run } = this
      return { isKept, rows: run ? trainingSettleSummary(run, t, isKept ? 'keep' : 'settle') : [] }
    })
    setDrillSyncErrorHandler((code) => void this.recover(code).then(() => this.beginMissingRound()))
    setDrillBusyHandler((code) => this.say(syncMessageOf(code)))
    this.own(() => this.leave())
    this.begin()
  }

  get run(): TrainingRun | null {
    return this.view.getState().activeRun
  }

  /** Whether the drill service plays this round. */
  get isServerRun(): boolean {
    return isServerDrillRun(this.run)
  }

  /** Whether it is the day's question, which can be gone on with until the day closes. */
  private get isOfficialRun(): boolean {
    return this.isServerRun && drillViewStore.getState().kind === 'official'
  }

  /** Whether the question can go on. */
  get hasNextBar(): boolean {
    return !!this.run && !this.isOver && !this.isOutOfSync && this.run.cursor < lastReachableIndex(this.run)
  }

  private get isOutOfSync(): boolean {
    return this.view.getState().isOutOfSync
  }

  /** The question has been ended, or is one of the page's own and has no bar left. */
  get isOver(): boolean {
    const { run } = this
    if (!run || this.view.getState().hasEnded) return true
    if (this.isServerRun) return drillViewStore.getState().view?.status === 'finished'
    return !run.position && run.cursor >= lastReachableIndex(run)
  }

  commitRun(activeRun: TrainingRun): void {
    this.view.setState({ activeRun })
    const active = this.hasProgressNow()
    workspace().setReplayTrainingGuard({ active, hasPosition: activeRun.position !== null })
    // What was traded is kept either way, so both answers do the same.
    const steps = { save: () => this.leaveBeforeExit(), discard: () => this.leaveBeforeExit() }
    if (active) unsavedContentRegistry.register(UNSAVED_REASON, t('drillSessionUi.underWay'), steps)
    else unsavedContentRegistry.unregister(UNSAVED_REASON)
    workspace().setReplayRebaseFloorTime(rebaseFloorTime(activeRun))
  }

  /** A text without values is named by its key alone. */
  say(given: TrainingMessage | string | null): void {
    const message = typeof given === 'string' ? { key: given } : given
    if (message !== this.view.getState().message) this.view.setState({ message })
  }

  /** Whether leaving now would lose something, or leave a trade behind. */
  hasProgressNow(): boolean {
    const { run } = this
    if (run?.status !== 'active' || this.isOver) return false
    if (run.plan || run.position) return true
    const { view } = drillViewStore.getState()
    return this.isServerRun && !this.isOfficialRun && view?.status === 'active' && run.cursor > view.startIndex
  }

  /** Applies an order that needs no later bar. Throws a `TrainingRefusal`. */
  runTrainingCommand(action: Action): TrainingRun {
    if (this.isOutOfSync) throw new TrainingRefusal({ key: 'drillSessionUi.syncOffline' })
    if (this.isServerRun && isDrillQueueBusy()) throw new TrainingRefusal({ key: 'drillSessionUi.syncWaiting' })
    const before = this.run!
    const command = this.commandOf(action)
    const { run } = applyTrainingCommand(before, command)
    if (this.isServerRun && run !== before) queueDrillCommand(command)
    if (action.type === 'set_plan') this.view.setState({ lastSettledRun: null })
    this.commitRun(run)
    return run
  }

  /** Says why when the run refuses the order. Returns whether it has taken it. */
  tryTrainingCommand(action: Action): boolean {
    try {
      this.runTrainingCommand(action)
      this.say(null)
      return true
    } catch (failure) {
      if (!(failure instanceof TrainingRefusal)) throw failure
      this.say(failure.reason)
      return false
    }
  }

  /** Takes over what the service has answered. */
  adoptDrillResult(heldBars: number, reason: string): TrainingRun | null {
    const run = currentDrillRun()
    if (!run) return null
    this.commitRun(run)
    void feedDrillBarsToChart(this.chartId, heldBars)
    this.reportLastEvent()
    this.remindOfOrder(run)
    if (run.status === 'finished') this.finalizeRound(run, reason)
    return run
  }

  /** An attempt at the day's question that nobody trades in is soon used up. */
  private remindOfOrder(run: TrainingRun): void {
    const { view, bars } = drillViewStore.getState()
    const isIdle = !run.plan && !run.position && view!.rounds.every((round) => round.accountReturnRate === null)
    if (this.wasReminded || !this.isOfficialRun || !isIdle || this.isOver) return
    const { done, unit } = drillProgress(view!, run, bars)
    // The last of the days has only begun.
    if (unit !== 'days' || done <= DAYS_WITHOUT_ORDER) return
    this.wasReminded = true
    this.playback.setPlaying(false)
    this.say('drillSessionUi.noOrderYet')
  }

  reportLastEvent(): void {
    const event = this.run?.events.at(-1)
    this.say(event?.kind === 'constraint' || event?.kind === 'unfilled' ? event.message : null)
  }

  finalizeRound(run: TrainingRun, exitReason: string): void {
    if (run.plan) this.view.setState({ lastSettledRun: run })
    if (!isServerDrillRun(run)) {
      const blind = this.mode === 'random'
      const isHidden = blind && !this.isOver
      const id = archiveRound(run, this.view.getState().roundHistory, { blind, isHidden, owner: this.player })
      if (isHidden) this.hiddenRounds.add(id)
    }
    reportRoundEnd(run, exitReason, this.playback.takeSteps())
  }

  /** Another tab may play a hidden question too, whose rounds stay as they are. */
  private nameRounds(): void {
    if (this.hiddenRounds.size === 0) return
    nameArchivedRounds(this.hiddenRounds, this.player)
    this.hiddenRounds.clear()
  }

  /**
   * Brings the position to a share of the account: positive for a long, negative for a short. It opens, adds, reduces,
   * closes or reverses, whichever it takes.
   */
  async stableQuickTarget(direction: Direction): Promise<void> {
    const side = sideOf(direction)
    const size = Math.abs(direction) / 100
    await this.act(async (run) => {
      const move = classifyQuickMove(run, side, Math.abs(direction))
      if (move.kind === 'add' || move.kind === 'reduce') {
        this.runTrainingCommand({ type: move.kind, fraction: move.fraction })
      } else if (move.kind === 'close' || move.kind === 'reverse') {
        if (await this.closeAndContinue()) if (side) this.openQuick(side, size)
      } else if (side && (run.status === 'active' || (await this.restartRound()))) {
        this.openQuick(side, size)
      }
    })
  }

  quickClose(): Promise<void> {
    return this.stableQuickTarget(0)
  }

  /** Gives a waiting order up. That ends its round, and the next one begins. */
  async abandonTrade(): Promise<void> {
    this.playback.setPlaying(false)
    await this.act(() => this.closeAndContinue())
  }

  /** Once its levels have ended a trade, the user sees how it went, and can plan the next one. */
  async goOnAfterRound(): Promise<void> {
    this.playback.setPlaying(false)
    await this.act(() => this.restartRound())
  }

  /** Begins the next round at the bar at which the last one ended. Returns false when there is none. */
  async restartRound(): Promise<boolean> {
    const { run } = this
    if (run?.status !== 'finished') return false
    const next = isServerDrillRun(run) ? await this.requestNextRound() : this.continueLocally(run)
    if (!next) return false
    this.view.setState(({ pastRuns }) => ({ pastRuns: [...pastRuns, run].slice(-MAX_ROUNDS) }))
    this.commitRun(next)
    this.say(null)
    reportRoundStart(next)
    return true
  }

  /**
   * Whether the last trade can be made again, on bars that the page plays. A question that has ended is traded again as a
   * whole instead.
   */
  get canRedoLastTrade(): boolean {
    const { run, isOver } = this
    const isFresh = run?.status === 'active' && !run.plan && !run.position && run.events.length === 0
    const isBetweenTrades = isOver ? this.mode === 'manual' && (isFresh || run?.status === 'finished') : isFresh
    return isBetweenTrades && !this.isServerRun && this.view.getState().lastSettledRun !== null
  }

  /** Goes back to where the last trade began. Its bars are known by now, so the round is practice. */
  redoLastTrade(): void {
    const { lastSettledRun, pastRuns, roundHistory } = this.view.getState()
    if (!this.canRedoLastTrade || !lastSettledRun) return
    const { id, owner, source, rules } = this.run!
    // At the end of training, no other round has followed the trade.
    const isLast = this.run!.status === 'finished'
    // The chart may have longer bars by now, and one that holds that moment also shows what came after it.
    const startedAt = barEndTime(lastSettledRun.source, lastSettledRun.source.candles[lastSettledRun.startIndex]!)
    const startIndex = Math.max(
      0,
      source.candles.findLastIndex((bar) => barEndTime(source, bar) <= startedAt),
    )
    this.playback.setPlaying(false)
    const run = createTrainingRun(id, owner, source, startIndex, { mode: 'practice', rules })
    // Its marks would tell where it was traded the first time.
    this.view.setState({
      lastSettledRun: null,
      hasEnded: false,
      pastRuns: isLast ? pastRuns : pastRuns.slice(0, -1),
      roundHistory: withLastRound(this.run!, roundHistory).slice(-MAX_ROUNDS),
    })
    this.commitRun(run)
    this.alignReplay()
    reportRoundStart(run)
    this.say('miscUi.training.dock.redoStarted')
  }

  /** Forgets the rounds so far, after asking, and begins anew at the present bar. Only the page's own questions can. */
  async resetTraining(): Promise<void> {
    this.playback.setPlaying(false)
    const text = (name: string) => t(`miscUi.training.dock.${name}`)
    const texts = { title: text('clearConfirm'), message: text('clearConfirmMsg'), confirmText: text('clearAction') }
    if (this.isServerRun || !(await confirmDialog(texts)) || this.isDisposed) return
    this.settleNow('leave')
    this.alignReplay()
    this.beginLocalRound(this.localMode, { endTime: this.localEndTime })
    this.say(null)
  }

  /** Ends the whole question, after asking. Returns whether it has ended. */
  async endDrillQuestion(): Promise<boolean> {
    if (this.isOver) return true
    this.playback.setPlaying(false)
    const title = t('drillSessionUi.endQuestion')
    const isMeant = await confirmDialog({ title, message: t(await this.endWarning()), confirmText: title })
    if (!isMeant || this.isDisposed) return false
    if (this.isServerRun) return this.endAtService()
    this.settleNow('leave')
    // A trade that was locked at the daily limit has been closed on a later bar.
    this.alignReplay()
    this.view.setState({ hasEnded: true })
    return true
  }

  /**
   * Without a trade, an attempt at the day's question counts too, and replaces the one that counted. On its first bar it is
   * void.
   */
  private async endWarning(): Promise<string> {
    const { run } = this
    const { view } = drillViewStore.getState()
    const hasTraded = run?.position || view?.rounds.some(({ accountReturnRate }) => accountReturnRate !== null)
    if (!this.isOfficialRun || hasTraded) return 'drillSessionUi.endQuestionConfirm'
    const replaces =
      view?.attempt && view.attempt.no > 1 && view.run.cursor > view.startIndex && (await hasResultToday())
    return `drillSessionUi.endQuestionConfirmNoTrade${replaces ? 'Replace' : ''}`
  }

  /** With its end, a question gets its true dates, and what this page has noted lies on other bars. */
  private async redatePastRuns(sessionId: string): Promise<void> {
    const review = await loadDrillReviewWithRetry(sessionId).catch(() => null)
    if (!review || this.isDisposed || drillViewStore.getState().view?.id !== sessionId) return
    const { items: candles } = review.bars
    const source = { ...this.run!.source, candles }
    const pastRuns = review.records.map(({ id, events }) => ({ id, events, source, cursor: candles.length - 1 }))
    if (review.finishReason === 'day_closed') this.say('drillSessionUi.dayClosed')
    if (review.finishReason === 'replaced') this.say('drillSessionUi.startedElsewhere')
    this.view.setState({ pastRuns, lastKnownTime: (review.futureBars.at(-1) ?? candles.at(-1))?.time })
  }

  private async endAtService(): Promise<boolean> {
    const view = drillViewStore.getState().view!
    await waitDrillQueueIdle()
    const isCurrent = () => drillViewStore.getState().view?.id === view.id
    if (!isCurrent()) return false
    const finish = () => drillApi.finish(view.id, 'manual')
    const wasActive = this.run?.status === 'active'
    await retryWhileBusy(finish, { onBusy: () => this.say('drillSessionUi.serverBusy'), isCurrent }).catch((failure) =>
      log.warn('The question could not be ended.', failure),
    )
    const run = await resyncDrillSession().catch(() => null)
    const hasEnded = run !== null && drillViewStore.getState().view?.status === 'finished'
    if (!hasEnded) {
      this.say('drillSessionUi.endFailed')
      return false
    }
    this.commitRun(run)
    this.say(null)
    if (wasActive) this.finalizeRound(run, 'finished')
    await feedDrillBarsToChart(this.chartId, Infinity)
    return true
  }

  /**
   * A round that the page plays by itself, from the replay's present bar on. It is the first one, unless it `goesOn` after
   * those of the question. `endTime` is when the question ends, if its chart's last bar ends earlier.
   */
  beginLocalRound(mode: TrainingRun['mode'], { goesOn = false, endTime }: LocalRoundOptions = {}): void {
    const run = createLocalRun({ mode })
    if (!run) return
    this.localMode = mode
    this.localEndTime = endTime ?? sampleEndTime(run.source)
    const { startTime } = this.view.getState()
    this.view.setState({
      ...(goesOn ? this.roundsSoFar() : { roundHistory: [], pastRuns: [] }),
      // Whatever is practised on a question, it began where it was asked.
      startTime: (this.mode === 'random' ? startTime : null) ?? replayReachedTime(workspace()) ?? null,
      lastSettledRun: null,
      hasEnded: false,
    })
    this.commitRun(run)
    reportRoundStart(run)
  }

  private roundsSoFar(): Pick<DockState, 'roundHistory' | 'pastRuns'> {
    const { activeRun: last, roundHistory, pastRuns } = this.view.getState()
    return {
      roundHistory: withLastRound(last!, roundHistory).slice(-MAX_ROUNDS),
      // The review of a question has told them all.
      pastRuns: this.isServerRun ? pastRuns : [...pastRuns, last!].slice(-MAX_ROUNDS),
    }
  }

  /** Moves the chart to the run's bar. Its bars may have others before them, so the time decides. */
  alignReplay(): void {
    const { replaySnapshot, replayIndex, setReplayIndex } = workspace()
    const { source, cursor } = this.run!
    const { time } = source.candles[cursor]!
    const index = replaySnapshot?.candles.findLastIndex((bar) => bar.time <= time) ?? -1
    // Staying where it is, the chart still knows that the user has seen more than its longer bars tell.
    if (index >= 0 && index !== replayIndex) setReplayIndex(index)
  }

  commandOf(action: Action): DrillCommand {
    const run = this.run!
    const { id, sequence } = run
    const isQuick = isQuickRun(action.type === 'set_plan' ? action : run)
    const name = (isQuick && QUICK_ORDERS[action.type]) || action.type
    return { ...action, id: `${name}-${id}-${sequence}`, expectedSequence: sequence } as DrillCommand
  }

  private begin(): void {
    const run = currentDrillRun()
    if (!run) {
      const { future } = useTrainingFutureStore.getState()
      const lastRevealed = future?.candles[future.revealCount - 1]
      const { replaySnapshot } = workspace()
      if (lastRevealed && replaySnapshot) this.revealEndTime = barEndTime(replaySnapshot, lastRevealed)
      this.beginLocalRound(this.mode)
      this.questionEndTime = this.localEndTime
      return
    }
    this.adoptPastRounds(run)
    this.commitRun(run)
    reportRoundStart(run)
    void this.beginMissingRound()
  }

  /** Takes over the rounds that have ended in an earlier page, or in another one. */
  private adoptPastRounds({ id, source, cursor }: TrainingRun): void {
    const { rounds, pastFills = [] } = drillViewStore.getState().view!
    const pastRuns = pastFills.length > 0 ? [{ id, source, cursor, events: pastFills }] : []
    this.view.setState({ roundHistory: rounds, pastRuns })
  }

  /** The page was closed, or an answer was lost, between the end of a round and the next. */
  private async beginMissingRound(): Promise<void> {
    await this.orderDone
    const isMissing = !this.isDisposed && this.isServerRun && !this.isOver && this.run!.status === 'finished'
    if (isMissing) await this.act(() => this.restartRound())
  }

  /**
   * One order at a time. The bars stand still meanwhile, and go on only after one that succeeded. Returns whether it did.
   */
  async act(order: (run: TrainingRun) => unknown): Promise<boolean> {
    if (!this.run || this.view.getState().isActing) return false
    let reportEnd!: (hasSucceeded: boolean) => void
    let hasSucceeded = false
    this.orderDone = new Promise((resolve) => (reportEnd = resolve))
    this.view.setState({ isActing: true })
    this.playback.hold('order')
    try {
      // A step that has waited too is sent first, and the order is made on the bar that it shows.
      while (this.isServerRun && isDrillQueueBusy()) await waitDrillQueueIdle()
      if (this.isDisposed) return false
      // What it has waited for may have been lost.
      if (this.isOutOfSync) throw new TrainingRefusal({ key: 'drillSessionUi.syncOffline' })
      this.say(null)
      await order(this.run)
      hasSucceeded = true
    } catch (failure) {
      if (!(failure instanceof TrainingRefusal)) throw failure
      this.say(failure.reason)
    } finally {
      this.view.setState({ isActing: false })
      this.playback.release('order', { resume: hasSucceeded && !this.isDisposed })
      reportEnd(hasSucceeded)
    }
    return hasSucceeded
  }

  private openQuick(side: TrainingSide, size: number): void {
    const entryCents = referenceCents(this.run!)
    const plan = { side, entryCents, stopCents: 0, targetCents: 0, entryMode: 'market', size } as const
    this.runTrainingCommand({ type: 'set_plan', plan })
  }

  /** Returns whether another round has begun. */
  private async closeAndContinue(): Promise<boolean> {
    const settled = await this.settle()
    return settled?.status === 'finished' && this.restartRound()
  }

  private async settle(): Promise<TrainingRun | null> {
    if (!this.isServerRun) return this.settleNow('finished')
    const heldBars = drillViewStore.getState().bars.length
    this.isSettling = true
    const result = await sendDrillCommands([this.commandOf({ type: 'finish' })])
    this.isSettling = false
    return result && !this.isDisposed ? this.adoptDrillResult(heldBars, 'finished') : null
  }

  /** Ends a round that the page plays. The service settles its own when the question ends. */
  private settleNow(reason: 'finished' | 'leave'): TrainingRun | null {
    const { run } = this
    if (run?.status !== 'active' || !run.plan || this.isServerRun) return run
    const finish = this.commandOf(reason === 'leave' ? { type: 'finish', passive: true } : { type: 'finish' })
    const settled = applyTrainingCommand(run, finish).run
    this.commitRun(settled)
    this.finalizeRound(settled, reason)
    return settled
  }

  private async requestNextRound(): Promise<TrainingRun | null> {
    const { view, bars } = drillViewStore.getState()
    if (view?.status !== 'active') return null
    const isCurrent = () => !this.isDisposed && drillViewStore.getState().view?.id === view.id
    const request = () => drillApi.next(view.id, bars.length, view.rounds.length)
    try {
      const result = await retryWhileBusy(request, { onBusy: () => this.say('drillSessionUi.serverBusy'), isCurrent })
      if (!isCurrent()) return null
      const next = applyDrillStepResult(this.chartId, result)
      this.view.setState({ roundHistory: result.rounds })
      return next
    } catch (failure) {
      if (isCurrent()) await this.recover(drillErrorCode(failure))
      // What the service has sent instead may still be the round that has ended.
      return this.run?.status === 'active' ? this.run : null
    }
  }

  private continueLocally(run: TrainingRun): TrainingRun | null {
    const { roundHistory } = this.view.getState()
    const rounds = [...roundHistory, summarizeTrainingRound(run, roundHistory)].slice(-MAX_ROUNDS)
    // After practice on bars that were known, the rounds count again.
    const next = continueTrainingRun(run, run.source, { mode: this.localMode, rounds: roundHistory })
    if (next) this.view.setState({ roundHistory: rounds })
    return next
  }

  /**
   * After a change of the timeframe, the chart has other bars. What was revealed has to be built from them, and a round
   * that the page plays goes on with them, up to its own last one.
   */
  private followTimeframe(): void {
    const { revealed } = useTrainingFutureStore.getState()
    this.rebaseLocalRound()
    const { replaySnapshot } = workspace()
    if (revealed && replaySnapshot && revealed.timeframe !== replaySnapshot.timeframe) void revealDrillFuture(this)
  }

  private rebaseLocalRound(): void {
    const { run } = this
    const { replaySnapshot, replayRebaseCutoffTime: reachedTime } = workspace()
    const isSame = !run || this.isServerRun || replaySnapshot?.timeframe === run.source.timeframe
    if (isSame || !replaySnapshot?.symbol) return
    const target = createLocalRun({ mode: run.mode })
    const origin = this.runsBeforeRebase.get(run) ?? run
    const rebased = target && rebaseTrainingRun(origin, target, this.localEndTime)
    if (!rebased) {
      this.beginLocalRound(run.mode)
      if (run.position) this.say('miscUi.training.dock.resetByDataChange')
      return
    }
    const { chartId, symbol, timeframe, marketAuthority: authority, noMoreHistory } = replaySnapshot
    const { candles } = rebased.source
    const endTime = candles.at(-1)!.time
    const future = replaySnapshot.candles.filter(({ time }) => time > endTime)
    const revealCount = future.filter((bar) => barEndTime(replaySnapshot, bar) <= this.revealEndTime).length
    useTrainingFutureStore.getState().setTrainingFuture({ chartId, endTime, candles: future, revealCount })
    this.runsBeforeRebase.set(rebased, origin)
    this.commitRun(rebased)
    setReplaySnapshotFromTraining({
      chartId,
      symbol,
      timeframe,
      candles,
      authority,
      noMoreHistory,
      cursorIndex: rebased.cursor,
      reachedTime,
    })
  }

  /** Orders were lost. The service's run wins over what the page believed, and is read as soon as the service answers. */
  private async recover(code: string): Promise<void> {
    const { run: believed, isSettling } = this
    this.playback.setPlaying(false)
    this.say(syncMessageOf(code))
    this.view.setState({ isOutOfSync: true })
    let reading: Release | undefined
    const run = await new Promise<TrainingRun | null>((resolve) => {
      const read = readThroughOutage(resyncDrillSession, resolve, (failure) => isUnanswered(failure) || resolve(null))
      this.resync.set((reading = releaseAll(read, () => resolve(null))))
    })
    // The dock is gone, or more orders were lost meanwhile and a later reading goes on.
    if (this.resync.current !== reading) return
    this.view.setState({ isOutOfSync: false })
    if (!run) return
    this.commitRun(run)
    this.adoptPastRounds(run)
    // The page has not closed the position itself, as it makes the other orders.
    const expectedSequence = believed ? believed.sequence + Number(isSettling) : 0
    if (run.id === believed?.id && run.sequence < expectedSequence) this.say('drillSessionUi.orderLost')
    else if (code === 'network') this.say(null)
    await feedDrillBarsToChart(this.chartId, 0)
  }

  /** The question belongs to the account that has gone. */
  private leaveWithAccount(): void {
    if (this.hasProgressNow()) queuedToast.warning(t('drillSessionUi.accountLeftNotice'))
    clearDrillView()
    workspace().setReplayMode(false)
  }

  /** The service can be told of the last orders and of the end only while their account is signed in. */
  private async leaveBeforeExit(): Promise<void> {
    await waitDrillQueueIdle()
    workspace().setReplayMode(false)
    await waitForLeftQuestion()
  }

  private leave(): void {
    // Whatever has ended training, what was traded is kept in the archive.
    this.settleNow('leave')
    this.nameRounds()
    setSettleSummaryProvider(null)
    setDrillSyncErrorHandler(null)
    setDrillBusyHandler(null)
    const { view, kind } = drillViewStore.getState()
    if (view?.status === 'active' && kind === 'normal') finishLeftQuestion(view.id)
    clearDrillView()
    clearTrainingFuture()
    workspace().setReplayTrainingGuard({ active: false })
    unsavedContentRegistry.unregister(UNSAVED_REASON)
    workspace().setReplayRebaseFloorTime(null)
    // The chart belongs to the review by now, with its bars and its name.
    if (getActiveDrillReview()) return
    useTrainingBlindStore.getState().clearTrainingBlind()
    detachDrillFeed(this.chartId)
    if (!workspace().replayMode) restoreTrainedChartSymbol(MAIN_CHART)
  }
}

/** What the user is told when the service did not take something. */
function syncMessageOf(code: string): string | null {
  switch (code) {
    case 'drill_finished':
      return null
    case 'network':
      return 'drillSessionUi.syncOffline'
    case 'drill_rate_limited':
      return 'drillSessionUi.syncRateLimited'
    case 'drill_runtime_busy':
      return 'drillSessionUi.serverBusy'
    default:
      return 'drillSessionUi.syncFailed'
  }
}

/** Whether one of the day's earlier attempts counts. As long as nobody can tell, it may. */
async function hasResultToday(): Promise<boolean> {
  const today = await loadOfficialToday().catch(() => null)
  return today === null || lastLockedAttempt(parseOfficialAttempts(today)) !== null
}
