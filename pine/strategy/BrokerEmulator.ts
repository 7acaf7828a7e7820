import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { decimalSum } from '#packages/core/math/Decimal.ts'
import { ALL_ENTRIES, type PineStrategyCommand } from '#packages/core/scripts/PineStrategyCommand.ts'
import type {
  BarSnapshot,
  ReportedFill,
  StrategyExecutionReport,
  StrategyRiskSettings,
} from '#packages/core/scripts/StrategyExecutionReport.ts'
import type { BarPrices } from '#pine/interpreter/run/PineRun.ts'
import { tradingDayKey } from './account/marketSimModels.ts'
import type { StrategyFill } from './account/PositionLedger.ts'
import { OrderNormalizer } from './orders/OrderNormalizer.ts'
import { barPricePath, pricesAt, subBarsPricePath } from './orders/pricePath.ts'
import type { StrategyOrder } from './orders/StrategyOrder.ts'
import { StrategyAccount, type FillMoment, type ForcedExit } from './StrategyAccount.ts'
import { defaultStrategyPolicy, type StrategyPolicy } from './StrategyPolicy.ts'
import type { StrategyRuntime } from './StrategyRuntime.ts'
import { attemptCloseTickFills, attemptFills } from './walkPricePath.ts'

/**
 * The broker of one strategy run. For every bar the driver calls `beginBar`, which fills what was waiting along the
 * bar's price path; then the script runs and sees the account; then `submitCommands` takes its new orders, fills those
 * that are due at the close, and applies margin calls and risk halts. After the last bar come `finalize` and
 * `buildExecutionReport`. The broker never throws over an order: each refusal becomes a rejection in the report.
 */
export class BrokerEmulator {
  private readonly policy: StrategyPolicy
  private readonly account: StrategyAccount
  private readonly normalizer: OrderNormalizer
  private readonly barSnapshots: BarSnapshot[] = []
  private readonly marginCallBars: number[] = []
  private warmupDroppedCommands = 0
  private pendingOrdersAtEnd: number | undefined
  private liquidatedAtEnd = false
  private currentBarIndex = -1

  /** `noteWork` is told how many orders or brackets are about to be gone through, and may throw to end the run. */
  constructor(policy: Partial<StrategyPolicy>, noteWork: (count: number) => void = () => {}) {
    this.policy = { ...defaultStrategyPolicy, ...policy }
    this.account = new StrategyAccount(this.policy, noteWork)
    this.normalizer = new OrderNormalizer(this.policy, this.account.ledger, this.account.book, noteWork)
  }

  get fills(): readonly StrategyFill[] {
    return this.account.fills
  }

  getRuntimeRef(): Readonly<StrategyRuntime> {
    return this.account.ledger.getRuntimeRef()
  }

  getRiskSettingsRef(): StrategyRiskSettings {
    return this.account.rules.riskSettings
  }

  /** With sub-bars, their paths are walked in place of the bar's own. */
  beginBar(candle: BarPrices, barIndex: number, subBars?: BarColumns): void {
    const { rules, book, ledger } = this.account
    rules.checkIntradayReset(tradingDayKey(candle.time))
    const isNewBar = barIndex !== this.currentBarIndex
    this.currentBarIndex = barIndex
    // Only now have all executions of the last bar given their commands: a script may write an exit above its entry.
    if (isNewBar) book.endIdleExitGroups()
    if (book.pendingOrders.length > 0 || (book.exitGroups.length > 0 && ledger.positionSize !== 0)) {
      const path = subBars?.length ? subBarsPricePath(subBars) : barPricePath(candle)
      attemptFills(this.account, { candle, barIndex }, path)
      // An entry refused on this bar takes its brackets along, before the script can place the next one of that name.
      if (isNewBar) book.endIdleExitGroups()
    }
    this.markBar(candle, barIndex)
  }

  /** Takes the commands of one execution of the script. It is called for every bar, also without commands. */
  submitCommands(commands: readonly PineStrategyCommand[], candle: BarPrices, barIndex: number): void {
    const moment = { candle, barIndex }
    if (barIndex < this.policy.warmupBars) {
      this.warmupDroppedCommands += commands.filter((command) => command.kind !== 'cancel').length
    } else if (commands.length > 0) {
      this.placeOrders(commands, moment)
    }
    this.checkMarginCall(moment)
    if (this.account.rules.evaluateRiskHalt(barIndex)) this.forceCloseForRisk(moment)
    this.recordBarSnapshot(candle, barIndex)
    this.account.marketSim.noteBarClose(candle.close, tradingDayKey(candle.time))
  }

  finalize(candles: BarColumns): void {
    const { book, ledger } = this.account
    this.pendingOrdersAtEnd = book.pendingOrders.length
    if (!this.policy.liquidateAtEnd || ledger.positionSize === 0) return
    const barIndex = candles.length - 1
    const candle = pricesAt(candles, barIndex)
    this.closeEverything(
      { orderId: 'close_all_end', signalId: '__close_all__', exitKind: 'close_all' },
      { candle, barIndex },
    )
    this.liquidatedAtEnd = ledger.positionSize === 0
    this.recordBarSnapshot(candle, barIndex)
  }

  buildExecutionReport(): StrategyExecutionReport {
    const { processOrdersOnClose, calcOnEveryTick, calcOnOrderFills, backtestMode, pointValueMissing, warmupBars } =
      this.policy
    const { ledger, rules, book, fills, rejections } = this.account
    return {
      processOrdersOnClose,
      calcOnEveryTick,
      calcOnOrderFills,
      backtestMode,
      fills: fills.map(reportFill),
      closedTrades: [...ledger.closedTrades],
      barSnapshots: [...this.barSnapshots],
      riskSettings: { ...rules.riskSettings },
      rejections: [...rejections],
      pendingOrdersAtEnd: this.pendingOrdersAtEnd ?? book.pendingOrders.length,
      liquidatedAtEnd: this.liquidatedAtEnd,
      marginCallBars: [...this.marginCallBars],
      riskHaltBars: [...rules.riskHaltBars],
      exitWithoutTriggersCount: rejections.filter(({ reason }) => reason === 'exit_without_triggers').length,
      ...(pointValueMissing && { pointValueMissing }),
      ...(warmupBars > 0 && { windowStartIndex: warmupBars, warmupDroppedCommandCount: this.warmupDroppedCommands }),
    }
  }

  private placeOrders(commands: readonly PineStrategyCommand[], moment: FillMoment): void {
    const { account } = this
    const { processOrdersOnClose } = this.policy
    const hadPosition = account.ledger.positionSize !== 0
    const { orders, exitGroups, cancels, rejections } = this.normalizer.normalize(commands)
    for (const rejection of rejections) account.rejections.push(rejection)
    account.book.applyCancels(cancels)
    account.book.mergeExitGroups(exitGroups)

    const accepted = orders.filter((order) => this.sizeOrder(order, moment))
    account.book.addOrders(accepted)
    const dueAtClose = accepted.filter((order) => processOrdersOnClose || order.immediately)
    if (dueAtClose.length > 0) attemptCloseTickFills(account, moment, { orders: new Set(dueAtClose) })
    // A bracket that is issued on the bar of its entry is first tried on the next bar.
    if (processOrdersOnClose && hadPosition) attemptCloseTickFills(account, moment, { groups: new Set(exitGroups) })
    this.markBar(moment.candle, moment.barIndex)
  }

  /** Returns whether the order has a size. One that can only close takes the position's, whatever its own is. */
  private sizeOrder(order: StrategyOrder, { candle, barIndex }: FillMoment): boolean {
    const reason = this.account.rules.initializeOrderQty(order, order.limitPrice ?? order.stopPrice ?? candle.close)
    if (!reason || order.isAgainstPolicy) return true
    this.account.rejectOrder(barIndex, order, reason)
    return false
  }

  private markBar(candle: BarPrices, barIndex: number): void {
    this.account.ledger.markTradeExcursions(candle, barIndex)
    this.account.ledger.updateMark(candle.close)
  }

  private checkMarginCall(moment: FillMoment): void {
    const { candle, barIndex } = moment
    const qty = this.account.rules.marginCallQty(candle.close)
    if (qty === 0) return
    const exit = {
      qty,
      orderId: `margin_call_${barIndex}`,
      signalId: '__margin_call__',
      exitKind: 'margin_call',
    } as const
    if (this.account.fillConstrainedExit(exit, moment)) this.marginCallBars.push(barIndex)
    this.account.ledger.updateMark(candle.close)
  }

  private forceCloseForRisk(moment: FillMoment): void {
    if (this.account.ledger.positionSize === 0) return
    this.closeEverything({ orderId: `risk_close_${moment.barIndex}`, signalId: 'risk', exitKind: 'risk_halt' }, moment)
  }

  /** Orders and brackets go even when the market refuses the sale. */
  private closeEverything(exit: Omit<ForcedExit, 'qty'>, moment: FillMoment): void {
    const { ledger, book } = this.account
    this.account.fillConstrainedExit({ ...exit, qty: ledger.getEntryQty() }, moment)
    book.applyCancels([ALL_ENTRIES])
    ledger.updateMark(moment.candle.close)
  }

  /** A later snapshot of the same bar replaces the earlier one. */
  private recordBarSnapshot({ time, open, high, low, close }: BarPrices, barIndex: number): void {
    const runtime = this.getRuntimeRef()
    const { riskSettings, riskHaltReason } = this.account.rules
    const last = this.barSnapshots.at(-1)
    if (last?.barIndex === barIndex) this.barSnapshots.pop()
    this.barSnapshots.push({
      barIndex,
      time,
      open,
      high,
      low,
      close,
      equity: runtime.equity,
      cash: runtime.cash,
      netprofit: runtime.netprofit,
      openprofit: runtime.openprofit,
      positionSize: runtime.position_size,
      positionAvgPrice: runtime.position_avg_price,
      closedTrades: runtime.closedtrades,
      riskSettings: last && haveSameLimits(last.riskSettings, riskSettings) ? last.riskSettings : { ...riskSettings },
      riskHalted: riskHaltReason !== undefined,
    })
  }
}

function haveSameLimits(a: StrategyRiskSettings, b: StrategyRiskSettings): boolean {
  return (
    a.allowedDirection === b.allowedDirection &&
    a.maxPositionSize === b.maxPositionSize &&
    a.maxDrawdownPct === b.maxDrawdownPct &&
    a.maxDrawdownCash === b.maxDrawdownCash &&
    a.maxIntradayLossPct === b.maxIntradayLossPct &&
    a.maxIntradayLossCash === b.maxIntradayLossCash
  )
}

function reportFill(fill: StrategyFill): ReportedFill {
  const { timing: _, reversalCloseCommission, ...reported } = fill
  reported.commission = decimalSum(fill.commission, reversalCloseCommission)
  return reported
}
