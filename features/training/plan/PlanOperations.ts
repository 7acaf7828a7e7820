import { createStore } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { isDrillQueueBusy, waitDrillQueueIdle } from '#features/training/session/drillQueue.ts'
import { drillViewStore } from '#features/training/session/drillViewStore.ts'
import {
  loadTrainingTradePrefs,
  saveTrainingTradePrefs,
  type TradeStyle,
} from '#features/training/start/trainingSettings.ts'
import { reportPlan } from '#features/training/dock/roundRecords.ts'
import type { TrainingDock } from '#features/training/dock/TrainingDock.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { averageEntryCents, isQuickRun, referenceCents } from '#packages/core/training/position.ts'
import type { TrainingMessage } from '#packages/core/training/TrainingMessage.ts'
import type { TrainingPlan, TrainingRun, TrainingSide } from '#packages/core/training/TrainingRun.ts'
import { isSize } from '#packages/core/training/validateTrainingPlan.ts'
import type { DrillSessionView } from '#packages/core/wire/drills.ts'
import {
  clampToWall,
  isSamePlan,
  lineBounds,
  lineConflicts,
  nextMissingKind,
  NO_PRICES,
  planOf,
  sideOfPrices,
  type LineKind,
  type LineRule,
  type PlanEntryMode,
  type PlanInputs,
  type PlanPrices,
  type PriceBounds,
} from './planRules.ts'

export interface PlanState extends PlanInputs {
  style: TradeStyle
  /** The price that the next click on the chart sets. */
  pickMode: LineKind | null
  /** What is being dragged of a plan in force. It becomes an order when the drag ends. */
  exitDraft: Partial<Record<LineKind, number>> | null
  planDragging: boolean
}

/** The plan as the chart and the panel show it: the open trade, the waiting order or what the user is choosing. */
export interface ShownPlan {
  side: TrainingSide | null
  prices: PlanPrices
  entryMode: PlanEntryMode
  /** The entry has filled, and its line shows what the position has cost. */
  entryIsCost: boolean
  conflicts: Partial<Record<LineKind, LineRule>>
  /** Which lines can be moved. */
  editable: Record<LineKind, boolean>
}

/**
 * What the user does with the plan of a round. Prices are collected here until the plan is whole, which then goes to the
 * run. Once a bar has passed, a moved line is an order that changes the plan in force.
 */
export class PlanOperations extends Owner {
  readonly view = createStore<PlanState>(() => {
    const { style, openSize } = loadTrainingTradePrefs()
    return { style, openSize, ...NOTHING_CHOSEN }
  })
  /** The last plan that was sent, and the run's state that it was made for: a refused one is not sent again. */
  private lastSent = ''
  /** The run gives its plan back before the inputs know, and would be sent the same one again. */
  private isWithdrawing = false
  private roundStartMs = Date.now()

  constructor(private readonly dock: TrainingDock) {
    super()
    this.own(
      dock.view.subscribe(({ activeRun, hasEnded }, before) => {
        if (activeRun && activeRun !== before.activeRun) this.followRun(activeRun, before.activeRun)
        // The last round of a question that the page plays may still be open. The chart would go on asking for prices.
        else if (hasEnded && !before.hasEnded) this.view.setState(NOTHING_CHOSEN)
      }),
    )
    this.own(this.view.subscribe(() => void this.sendPlan()))
    this.own(drillViewStore.subscribe(({ view }, { view: before }) => this.followService(view, before)))
  }

  /** The style belongs to a trade from its plan to its end. */
  get isStyleLocked(): boolean {
    const { run } = this.dock
    return run?.status === 'active' && (run.plan !== null || run.position !== null)
  }

  chooseTradeStyle(style: TradeStyle): void {
    if (this.isStyleLocked) return
    saveTrainingTradePrefs({ style })
    this.view.setState({ ...NOTHING_CHOSEN, style, pickMode: style === 'plan' ? 'entry' : null })
    this.dock.say(null)
  }

  async handleSideChange(side: TrainingSide): Promise<void> {
    const { side: before } = this.view.getState()
    const isOther = before !== null && before !== side
    this.dock.playback.setPlaying(false)
    const choose = () => {
      const { entryMode } = this.view.getState()
      const prices = isOther ? NO_PRICES : pricesOf(this.view.getState())
      return { side, ...prices, pickMode: nextMissingKind(prices, entryMode) }
    }
    if (!isOther) this.view.setState(choose())
    else if (!(await this.withdrawPlan(choose))) return
    this.dock.say(null)
  }

  async handleEntryModeChange(entryMode: PlanEntryMode): Promise<void> {
    if (entryMode === this.view.getState().entryMode) return
    this.dock.playback.setPlaying(false)
    const choose = () => {
      const prices = { ...pricesOf(this.view.getState()), entry: null }
      return { entryMode, ...prices, pickMode: nextMissingKind(prices, entryMode) }
    }
    if (await this.withdrawPlan(choose)) this.dock.say(null)
  }

  /** Asks for a price on the chart. */
  startPick(pickMode: LineKind): void {
    this.view.setState({ pickMode })
  }

  lineBounds(kind: LineKind): PriceBounds {
    const { side, prices } = this.shown()
    return lineBounds(this.dock.run, side, prices, kind)
  }

  /** A price beyond what its line may have is refused with the reason. */
  applyPick(kind: LineKind, cents: number, { silent = false } = {}): void {
    const allowed = clampToWall(cents, this.lineBounds(kind))
    if (!silent && allowed !== cents) return this.dock.say(this.refusalOf(kind, cents > allowed ? 'below' : 'above'))
    const state = this.view.getState()
    const prices = { ...pricesOf(state), [kind]: cents }
    const side = state.side ?? sideOfPrices(this.withEntry(prices, state.entryMode))
    // Moving one line leaves the question for another one open. Typing the price that is asked for answers it.
    const isAnswered = !silent || state.pickMode === kind
    const pickMode = isAnswered ? nextMissingKind(prices, state.entryMode) : state.pickMode
    this.view.setState({ ...prices, side, pickMode })
    if (!silent) this.dock.say(null)
  }

  handlePickCancel(): void {
    this.view.setState({ pickMode: null })
    this.dock.say(null)
  }

  async clearPlan(): Promise<void> {
    this.dock.playback.setPlaying(false)
    await this.withdrawPlan(() => NOTHING_CHOSEN)
  }

  stableOpenSizeChange(percent: number): void {
    const openSize = percent / 100
    if (!isSize(openSize)) return
    saveTrainingTradePrefs({ openSize })
    this.view.setState({ openSize })
  }

  /** Checks the target as a click on the chart would. */
  stableApplyTarget(cents: number): void {
    if (this.isInForce()) this.setPrice('target', cents)
    else this.applyPick('target', cents)
  }

  /** Moves a line to a typed price. */
  setPrice(kind: LineKind, cents: number): void {
    this.handlePlanDragStart()
    this.handleLineDrag(kind, cents)
    this.handleDragEnd()
  }

  handlePlanDragStart(): void {
    this.view.setState({ planDragging: true })
    this.dock.playback.hold('line')
  }

  handleLineDrag(kind: LineKind, cents: number): void {
    const allowed = clampToWall(cents, this.lineBounds(kind))
    const { exitDraft, entryMode } = this.view.getState()
    if (this.isInForce()) return this.view.setState({ exitDraft: { ...exitDraft, [kind]: allowed } })
    if (kind === 'entry' && entryMode === 'next_open') this.view.setState({ entryMode: 'price' })
    this.applyPick(kind, allowed, { silent: true })
  }

  handleDragEnd(): void {
    this.view.setState({ planDragging: false })
    void this.amend().then((hasSucceeded) => this.dock.playback.release('line', { resume: hasSucceeded }))
  }

  shown(): ShownPlan {
    return shownPlan(this.dock.run, this.view.getState(), this.dock.playback.isPlaying)
  }

  /** Whether a moved line changes an order that the market can already meet. */
  private isInForce(): boolean {
    const { run } = this.dock
    return run?.status === 'active' && (run.position !== null || (run.plan !== null && run.cursor > run.startIndex))
  }

  /** Sends what was dragged of a plan in force. Whatever happened to the trade meanwhile is decided by the run. */
  private async amend(): Promise<boolean> {
    if (!this.view.getState().exitDraft) return true
    await this.dock.orderDone
    const hasSucceeded = await this.dock.act(async (run) => {
      const { exitDraft } = this.view.getState()
      const levels = run.position ?? run.plan
      if (!exitDraft || !levels) return
      const { entry = run.plan!.entryCents, stop = levels.stopCents, target = levels.targetCents } = exitDraft
      const exits = { stopCents: stop, targetCents: target }
      this.dock.runTrainingCommand(
        run.position ? { type: 'amend_exit', ...exits } : { type: 'amend_order', entryCents: entry, ...exits },
      )
    })
    this.view.setState({ exitDraft: null })
    return hasSucceeded
  }

  /**
   * Takes a plan back that has not filled yet, and leaves the user with what `choose` returns. Returns false when the
   * run has refused that.
   */
  private async withdrawPlan(choose: () => Partial<PlanState>): Promise<boolean> {
    // The plan itself may still be on its way to the service.
    while (this.dock.isServerRun && isDrillQueueBusy()) await waitDrillQueueIdle()
    const { run } = this.dock
    if (this.isDisposed) return false
    const isInRun = run?.status === 'active' && run.plan !== null && run.position === null
    this.isWithdrawing = true
    const hasSucceeded = !isInRun || this.dock.tryTrainingCommand({ type: 'clear_plan' })
    this.isWithdrawing = false
    if (hasSucceeded) this.view.setState(choose())
    return hasSucceeded
  }

  private followRun(run: TrainingRun, before: TrainingRun | null): void {
    const isNewRound = before?.status !== 'active' && run.status === 'active'
    if (isNewRound) this.roundStartMs = Date.now()
    // An order may wait until the end of a question that the page plays. A new try begins without it.
    const isNewTry = before?.status === 'active' && before.plan !== null && run.cursor < before.cursor
    if (run.status === 'finished') {
      // What is chosen after the end of a round is meant for the next one, which may be slow to arrive.
      if (before?.status !== 'finished' || this.dock.isOver) this.view.setState(NOTHING_CHOSEN)
    } else if (run.plan && !isSamePlan(run.plan, before?.plan ?? null)) this.adopt(run.plan)
    else if (!run.plan && (this.dock.isOver || isNewTry)) this.view.setState(NOTHING_CHOSEN)
    if (run.position === null && before?.position) this.view.setState({ exitDraft: null })
    // The dock is still about to announce a new round, and a plan that was chosen before it comes after that.
    if (isNewRound) queueMicrotask(() => this.isDisposed || void this.sendPlan())
    else void this.sendPlan()
  }

  /**
   * A plan that the service had and has no more, while this page still believes in it, was withdrawn in another tab.
   * Its inputs would place it again. One that the service has never had was lost on its way, and is sent anew.
   */
  private followService(view: DrillSessionView | null, before: DrillSessionView | null): void {
    const isWithdrawn = view?.id === before?.id && before?.run.plan && !view?.run.plan
    const { run } = this.dock
    // A round that has ended keeps its plan, and the inputs are the next one's by then.
    if (!isWithdrawn || !this.dock.isServerRun || !run?.plan || run.status === 'finished') return
    this.view.setState(NOTHING_CHOSEN)
    const isSameRound = view?.rounds.length === before.rounds.length && before.run.status === 'active'
    if (isSameRound) queuedToast.info(t('drillSessionUi.planWithdrawn'))
  }

  /** The plan may come from the service, after a reload or another tab's order. */
  private adopt({ side, entryCents, stopCents, targetCents, entryMode, size = 1 }: TrainingPlan): void {
    if (entryMode === 'market') return this.view.setState({ ...NOTHING_CHOSEN, style: 'quick' })
    const entry = entryMode ? null : entryCents
    const prices = { entry, stop: stopCents, target: targetCents }
    this.view.setState({ style: 'plan', side, ...prices, entryMode: entryMode ?? 'price', openSize: size })
  }

  private async sendPlan(): Promise<void> {
    const plan = this.planToSend()
    if (!plan) return
    if (this.dock.isServerRun && isDrillQueueBusy()) {
      await waitDrillQueueIdle()
      return this.isDisposed ? undefined : this.sendPlan()
    }
    this.lastSent = this.keyOf(plan)
    const isFirst = this.dock.run!.plan === null
    const hasSucceeded = this.dock.tryTrainingCommand({ type: 'set_plan', plan })
    if (hasSucceeded && isFirst) reportPlan(this.dock.run!, this.roundStartMs)
  }

  private planToSend(): TrainingPlan | null {
    const { run } = this.dock
    const state = this.view.getState()
    if (this.isWithdrawing || state.planDragging || state.style === 'quick') return null
    if (run?.status !== 'active' || run.position || this.isInForce()) return null
    const plan = planOf({ ...state, ...this.withEntry(state, state.entryMode) })
    const hasConflict = Object.keys(lineConflicts(state.side, this.withEntry(state, state.entryMode))).length > 0
    if (!plan || hasConflict || isSamePlan(plan, run.plan)) return null
    return this.keyOf(plan) === this.lastSent ? null : plan
  }

  private keyOf(plan: TrainingPlan): string {
    return JSON.stringify([this.dock.run?.sequence, this.dock.run?.startIndex, plan])
  }

  private withEntry(prices: PlanPrices, entryMode: PlanEntryMode): PlanPrices {
    return { ...pricesOf(prices), entry: entryOf(this.dock.run, prices, entryMode) }
  }

  private refusalOf(kind: LineKind, rule: LineRule): TrainingMessage {
    const { side } = this.shown()
    if (kind === 'entry') return { key: `miscUi.training.err.${side === 'short' ? 'short' : 'long'}PlanRule` }
    return lineErrorOf(kind, rule)
  }
}

const NOTHING_CHOSEN = {
  side: null,
  ...NO_PRICES,
  entryMode: 'price',
  pickMode: null,
  exitDraft: null,
  planDragging: false,
} as const

function lineErrorOf(kind: LineKind, rule: LineRule): TrainingMessage {
  const values = {
    kind: { key: `miscUi.training.kind.${kind}` },
    rule: { key: `miscUi.training.lineErr.${rule}` },
  }
  return { key: 'miscUi.training.lineErr.card', values }
}

export function shownPlan(run: TrainingRun | null, state: PlanState, isPlaying: boolean): ShownPlan {
  const isActive = run?.status === 'active'
  const position = isActive ? run.position : null
  if (position) {
    const { side, stopCents, targetCents, pendingExit } = position
    const [stop, target] = [state.exitDraft?.stop ?? stopCents, state.exitDraft?.target ?? targetCents]
    const isEditable = !isQuickRun(run!) && !pendingExit
    return {
      side,
      prices: { entry: Math.round(averageEntryCents(position)), stop: stop || null, target: target || null },
      entryMode: 'price',
      entryIsCost: true,
      conflicts: {},
      editable: { entry: false, stop: isEditable, target: isEditable },
    }
  }
  const { side, entryMode, exitDraft } = state
  const isWaiting = isActive && run.plan !== null && run.cursor > run.startIndex
  const prices = { ...pricesOf(state), entry: entryOf(run, state, entryMode), ...exitDraft }
  const isEditable = isActive && (isWaiting ? entryMode === 'price' : !isPlaying || run.plan !== null)
  return {
    side,
    prices,
    entryMode,
    entryIsCost: false,
    conflicts: lineConflicts(side, prices),
    editable: { entry: isEditable, stop: isEditable, target: isEditable },
  }
}

/** An entry at the next open is measured from the last price until it fills. */
function entryOf(run: TrainingRun | null, { entry }: PlanPrices, entryMode: PlanEntryMode): number | null {
  if (entryMode === 'price') return entry
  if (run?.plan?.entryMode === 'next_open') return run.plan.entryCents
  return run && run.cursor < run.source.candles.length ? referenceCents(run) : null
}

function pricesOf({ entry, stop, target }: PlanPrices): PlanPrices {
  return { entry, stop, target }
}
