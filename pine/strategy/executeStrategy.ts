/*
 * Plays a strategy's bars as a dialogue between interpreter and broker. On each tick the broker
 * first takes in the prices, then the script runs, and its commands go back to the broker. Both
 * sides are joined through the run, which receives the broker's runtime and risk settings before
 * the first bar. A command that fills at once can make the same tick run again. After the last bar
 * the broker is finalized, and its report supplies the fill alerts.
 */
import type { PineAlertEvent, PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import type { PineStrategyCommand } from '#packages/core/scripts/PineStrategyCommand.ts'
import type { ReportedFill, StrategyExecutionReport } from '#packages/core/scripts/StrategyExecutionReport.ts'
import type { PineInterpreter } from '#pine/interpreter/PineInterpreter.ts'
import { buildBarExecutionState, type BarExecutionState } from '#pine/interpreter/run/BarExecutionState.ts'
import type { BarPrices, PineRun } from '#pine/interpreter/run/PineRun.ts'
import { BrokerEmulator } from './BrokerEmulator.ts'
import { barPricePath, flatCandleAt, pricesAt } from './orders/pricePath.ts'
import { parseStrategyDeclaration, type StrategyPolicy } from './StrategyPolicy.ts'

/**
 * Bounds the cycle of a fill that reruns the script, whose new commands fill in turn. The first
 * execution is not counted, so a script runs at most 9 times on one tick.
 */
const CALC_ON_ORDER_FILLS_REPLAY_LIMIT = 8

/** One step of a bar. History has one for each bar; a live bar that is played from its own prices has up to four. */
interface Tick {
  candle: BarPrices
  executionState: BarExecutionState
  /** When false, the broker works on the tick but the script doesn't run. */
  executeScript: boolean
}

/** Runs the script bar by bar beside a broker, and adds the broker's report and an alert for each fill to the result. */
export function executeStrategy(interpreter: PineInterpreter): PineScriptResult {
  const { run } = interpreter
  const { replayProvider, realtimeLastBarMode } = run.options
  interpreter.initForBarByBar()
  const policy = parseStrategyDeclaration(run, interpreter.declarationArguments)
  // Has to come before the next statement: the warning about unavailable lower-timeframe bars
  // depends on the mode still being 'replay'.
  logPolicy(run, policy)
  if (!replayProvider) policy.backtestMode = 'ohlc_approx'

  const broker = new BrokerEmulator(policy, (count) => {
    run.budgets.noteWork(count)
    run.budgets.checkTimeout()
  })
  run.setStrategyRuntime(broker.getRuntimeRef())
  run.riskSettings = broker.getRiskSettingsRef()
  // Only raises the flag; one that is already true stays true when the policy doesn't process
  // orders on close.
  run.mayFillAtClose ||= policy.processOrdersOnClose
  for (let barIndex = 0; barIndex < run.barCount; barIndex++) {
    // A tick is one price. The bar's sub-bars would show it the prices that come after it.
    const isPlayedAsTicks = realtimeLastBarMode === 'ohlc_simulate' && barIndex === run.barCount - 1
    const subBars =
      policy.backtestMode === 'replay' && !isPlayedAsTicks ? replayProvider?.getSubBars(barIndex) : undefined
    for (const tick of expandRealtimeLastBar(run, barIndex, policy)) {
      broker.beginBar(tick.candle, barIndex, subBars)
      const commands = tick.executeScript ? interpreter.executeSingleBarWithOptions(barIndex, tick) : []
      // Counted after beginBar, so fills made there don't cause a replay. Only those that come
      // from submitting this tick's commands do.
      const fillCount = broker.fills.length
      broker.submitCommands(commands, tick.candle, barIndex)
      if (policy.calcOnOrderFills && broker.fills.length > fillCount)
        replayTick(interpreter, broker, { tick, barIndex, commands })
    }
  }

  const result = interpreter.buildFinalResult()
  broker.finalize(run.candles)
  result.strategyRuntimeOutput = broker.buildExecutionReport()
  // Fill alerts follow the script's own as a block, so the combined list is not ordered by bar.
  result.alertEvents = [...result.alertEvents, ...buildFillAlertEvents(result.strategyRuntimeOutput)]
  return result
}

/** Executes the tick again for as long as that leads to fills. A command that the tick has given before is dropped. */
function replayTick(
  interpreter: PineInterpreter,
  broker: BrokerEmulator,
  { tick, barIndex, commands }: { tick: Tick; barIndex: number; commands: readonly PineStrategyCommand[] },
): void {
  const submitted = new Set(commands.map(commandKey))
  // Records the key while answering, so a command that one replay gives twice passes once, and
  // later replays drop it too.
  const isNew = (key: string) => !submitted.has(key) && submitted.add(key)
  for (let replay = 0; replay < CALC_ON_ORDER_FILLS_REPLAY_LIMIT; replay++) {
    const fillCount = broker.fills.length
    const fresh = interpreter
      .executeSingleBarWithOptions(barIndex, tick)
      .filter((command) => isNew(commandKey(command)))
    broker.submitCommands(fresh, tick.candle, barIndex)
    // New orders that merely wait don't justify another run; the count has to grow.
    if (broker.fills.length === fillCount) return
  }
  // Reached only when all 8 replays led to fills.
  const message = `bar ${barIndex} fill recalculation exceeded ${CALC_ON_ORDER_FILLS_REPLAY_LIMIT}; stopped replaying this tick`
  interpreter.run.events.addLog('warn', message)
}

/**
 * JSON.stringify leaves out undefined values, so commands that differ only in their call site
 * share a key. A changed quantity or price makes a new one.
 */
function commandKey(command: PineStrategyCommand): string {
  return JSON.stringify({ ...command, callSite: undefined })
}

function expandRealtimeLastBar({ candles, options }: PineRun, barIndex: number, policy: StrategyPolicy): Tick[] {
  const candle = pricesAt(candles, barIndex)
  const state = buildBarExecutionState(candles.length, barIndex, options.realtimeLastBarMode)
  if (state.isHistory || options.realtimeLastBarMode !== 'ohlc_simulate') {
    return [{ candle, executionState: state, executeScript: state.isHistory || policy.calcOnEveryTick }]
  }
  // Without calcOnEveryTick the simulated bar shrinks to one tick at its close, and the broker
  // sees no other price of it.
  const prices = policy.calcOnEveryTick ? barPricePath(candle) : [candle.close]
  return prices.map((price, index) => {
    // Four prices give the phases open, mid, mid and close. A single price is first and last at
    // once, and counts as confirmed, not as new.
    const isConfirmed = index === prices.length - 1
    const isNew = index === 0 && !isConfirmed
    const phase = isConfirmed ? 'realtime_close' : isNew ? 'realtime_open' : 'realtime_mid'
    const executionState = { ...state, phase, isConfirmed, isNew } as const
    return { candle: flatCandleAt(candle, price), executionState, executeScript: true }
  })
}

function logPolicy({ events, options }: PineRun, { backtestMode, calcOnEveryTick, calcOnOrderFills }: StrategyPolicy) {
  if (backtestMode === 'replay' && options.replayProvider) {
    events.addLog('info', 'use_bar_magnifier=true: using lower-timeframe bars for intrabar fills')
  } else if (backtestMode === 'replay') {
    events.addLog('warn', 'use_bar_magnifier=true: lower-timeframe bars are unavailable; falling back to the OHLC path')
  }
  if (calcOnEveryTick) {
    const mode = options.realtimeLastBarMode
    const live = mode === 'ohlc_simulate' ? 'realtime OHLC approximation' : 'realtime stream update'
    events.addLog('info', `calc_on_every_tick=true: using ${mode ? live : 'historical close-only execution'}`)
  }
  if (calcOnOrderFills) {
    events.addLog(
      'info',
      `calc_on_order_fills=true: replaying a filled tick up to ${CALC_ON_ORDER_FILLS_REPLAY_LIMIT} times`,
    )
  }
}

/** The liquidation on the last bar is only a way of counting, and raises no alert. */
function buildFillAlertEvents({ fills }: StrategyExecutionReport): PineAlertEvent[] {
  return fills.filter((fill) => fill.exitKind !== 'close_all').map(fillAlertEvent)
}

function fillAlertEvent({
  isExit,
  fromEntryId,
  signalId,
  barIndex,
  time,
  price,
  qty,
  direction,
}: ReportedFill): PineAlertEvent {
  // Where a fill names its entry, the alert carries that id, so its signalId can differ from the
  // fill's own.
  const label = fromEntryId ?? signalId
  const outcome = isExit ? '订单已成交出场' : `订单已成交（${direction === 'short' ? '做空' : '做多'}）`
  return {
    source: isExit ? 'strategy_exit' : 'strategy_entry',
    title: `${isExit ? '策略成交出场' : '策略成交入场'} ${label}`,
    message: `${outcome}，数量 ${qty}，成交价 ${price}`,
    barIndex,
    time,
    price,
    direction,
    signalId: label,
  }
}
