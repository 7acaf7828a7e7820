import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import { defaultScriptMeta, type PineScriptMeta } from '#packages/core/scripts/PineScriptResult.ts'
import type { StrategyRiskSettings } from '#packages/core/scripts/StrategyExecutionReport.ts'
import type { PineBarSeries, PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import { BarPositions } from '#pine/runtime/context/BarPositions.ts'
import {
  describeScriptSymbol,
  sessionInstrumentOf,
  setMintick,
  type ScriptSymbol,
} from '#pine/runtime/context/symbolInfo.ts'
import type { PineEnum } from '#pine/runtime/values/PineValue.ts'
import type { StrategyRuntime } from '#pine/strategy/StrategyRuntime.ts'
import type { Expression } from '#pine/syntax/PineAst.ts'
import { AuxiliaryData } from './AuxiliaryData.ts'
import { HISTORICAL_STATE, type BarExecutionState } from './BarExecutionState.ts'
import { DrawingRegistry } from './DrawingRegistry.ts'
import { PlotOutputs } from './PlotOutputs.ts'
import { RunBudgets, type Clock } from './RunBudgets.ts'
import { RunEvents } from './RunEvents.ts'
import { RunInputs } from './RunInputs.ts'
import { describeScriptTimeframe, type ScriptTimeframe } from './ScriptTimeframe.ts'
import { SeriesStore } from './SeriesStore.ts'

const PRICE_FIELDS = ['time', 'open', 'high', 'low', 'close', 'volume'] as const

export type BarPrices = Pick<Candle, (typeof PRICE_FIELDS)[number]>

let nextInstanceId = 1

/**
 * Everything that one run of a script shares between the interpreter, the built-in functions and the driver: where
 * the run stands, what it runs on, and what it has put out so far. Only the interpreter moves it from bar to bar.
 * Nothing writes to the caller's bars.
 */
export class PineRun {
  /** Counts the runs of this thread. It is part of the id of every plot. */
  readonly instanceId = nextInstanceId++

  readonly barCount: number
  /** The chart's bars with the timeframe and instrument that the caller named. */
  readonly chart: PineBarSeries
  readonly positions: BarPositions
  readonly timeframe: ScriptTimeframe
  /** A strategy's account may change the tick and the point value, so read them on the bar. */
  readonly symbol: ScriptSymbol
  readonly meta: PineScriptMeta = defaultScriptMeta('')
  readonly enums = new Map<string, PineEnum>()

  barIndex = 0
  /** Counts the executions of bars. A live bar is executed several times. */
  executionCount = 0
  /** The prices that the script sees: the stored bar's, or those of the tick being played. A missing one is NaN. */
  readonly bar: BarPrices = { time: NaN, open: NaN, high: NaN, low: NaN, close: NaN, volume: NaN }
  barState: BarExecutionState = HISTORICAL_STATE
  /** The broker's account, in a strategy run. */
  strategyRuntime: StrategyRuntime | undefined = undefined
  /** The broker's record, into which `strategy.risk.*` write. */
  riskSettings: StrategyRiskSettings | undefined = undefined
  /** A strategy has orders that may fill at the close of the bar on which the script gives them. */
  mayFillAtClose = false

  /** The expressions of requests of which the log already says that they give na. */
  doubtfulRequests: ReadonlySet<Expression> = new Set()

  readonly budgets: RunBudgets
  readonly series: SeriesStore
  readonly auxiliary: AuxiliaryData
  readonly inputs: RunInputs
  readonly plots: PlotOutputs = new PlotOutputs(this)
  readonly drawings: DrawingRegistry
  readonly events: RunEvents = new RunEvents(this)

  constructor(
    readonly candles: BarColumns,
    readonly options: PineExecuteOptions,
    readonly scriptVersion: number,
    clock: Clock,
  ) {
    this.barCount = candles.length
    this.chart = { bars: candles, timeframe: options.timeframe, instrument: sessionInstrumentOf(options.symbolInfo) }
    this.positions = new BarPositions(this.chart)
    this.timeframe = describeScriptTimeframe(options.timeframe, candles, scriptVersion)
    this.symbol = describeScriptSymbol(options.symbolInfo)
    this.budgets = new RunBudgets(clock)
    this.series = new SeriesStore(this, this.budgets)
    this.auxiliary = new AuxiliaryData(options)
    this.inputs = new RunInputs(options.inputOverrides, this.enums)
    this.drawings = new DrawingRegistry(this.budgets)
  }

  setStrategyRuntime(runtime: StrategyRuntime): void {
    this.strategyRuntime = runtime
    this.symbol.pointvalue = positiveOr(runtime.pointValue, this.symbol.pointvalue)
    setMintick(this.symbol, runtime.tickSize)
  }

  /** Without `tick`, the script sees the stored prices of the bar. */
  enterBar(barIndex: number, barState: BarExecutionState, tick?: BarPrices): void {
    const { bar, candles } = this
    this.barIndex = barIndex
    this.barState = barState
    bar.time = candles.time[barIndex]!
    bar.open = candles.open[barIndex]!
    bar.high = candles.high[barIndex]!
    bar.low = candles.low[barIndex]!
    bar.close = candles.close[barIndex]!
    bar.volume = candles.volume[barIndex]!
    if (tick) for (const field of PRICE_FIELDS) bar[field] = tick[field]
  }
}
