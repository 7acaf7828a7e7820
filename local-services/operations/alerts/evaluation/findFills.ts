import { createChanLunReplay } from '#analysis/chanlun/ChanLunReplay.ts'
import { toColumns } from '#local-services/data/bars/Series.ts'
import { tradedForm } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { STRATEGY_TRIGGER_SOURCES } from '#packages/core/alerts/Alert.ts'
import type { AlertTimeframe } from '#packages/core/alerts/alertIndicators.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import type { PineAlertEvent } from '#packages/core/scripts/PineScriptResult.ts'
import type { AlertFill } from '#packages/core/wire/alerts.ts'
import { stepsOf } from '#pine/backtest/runPolicy.ts'
import { resolveTradeRule } from '#pine/backtest/tradeRule.ts'
import { PineEngine } from '#pine/engine/PineEngine.ts'
import { RUN_TIME_BUDGET_MS } from '#pine/limits.ts'
import { resolveBuiltinLibrarySource } from '#pine/runtime/libraries.ts'
import type { StrategyRunConfig } from '#pine/strategy/StrategyRunConfig.ts'
import { barsWithin, HISTORY_BARS } from './Feed.ts'

export interface FillsRequest {
  seed: number
  instrumentId: string
  timeframe: AlertTimeframe
  code: string
  /** The run begins a fixed number of bars before this, so that its past trades never change. */
  storedAtMs: number
  /** A bar's first tick, at which the run ends. */
  atMs: number
  /** Fills on bars that begin earlier are left out. */
  sinceBarMs: number
}

/** `time` is the start of the fill's bar. */
export type Fill = Required<AlertFill> & Pick<PineAlertEvent, 'time' | 'price'>
export type FillsReply = { fills: Fill[] } | { error: string; wasTooSlow?: boolean }

/**
 * In any currency this pays for a unit of any instrument. An alert tells when a strategy trades and not how much, so it
 * must not stay silent because the strategy's own capital is too small for one share or contract.
 */
const AMPLE_CAPITAL = 1e12

const engine = new PineEngine({ createChanLunReplay })
let market: SimulatedMarket | undefined

/** Runs a strategy. It reads the bars itself, because an old rule has more than the services' thread may read at once. */
export function findFills(request: FillsRequest): FillsReply {
  const { seed, timeframe: interval, atMs, storedAtMs } = request
  if (market?.seed !== seed) market = new SimulatedMarket(seed)
  const instrument = market.catalogueAt(atMs).find(request.instrumentId)!
  const read = (nowMs: number, limit: number) =>
    market!.bars(instrument, { interval, nowMs, limit, adjustment: 'qfq' }).bars
  const firstMs = read(Math.min(storedAtMs, atMs), HISTORY_BARS)[0]?.startMs ?? -Infinity
  const bars = read(atMs, HISTORY_BARS + barsWithin(Math.max(0, atMs - storedAtMs), interval))

  const columns = toColumns(bars.filter(({ startMs }) => startMs >= firstMs))
  const run = (capital: Pick<StrategyRunConfig, 'initialCapital'>) =>
    engine.execute(request.code, columns, {
      timeframe: interval,
      symbolInfo: {
        ticker: instrument.displaySymbol,
        market: instrument.market,
        type: instrument.type,
        mintick: instrument.tickSize,
      },
      strategyConfig: { ...stepsOf(resolveTradeRule(tradedForm(instrument))), ...capital },
      resolveImport: resolveBuiltinLibrarySource,
      realtimeLastBarMode: 'stream_new_bar',
    })
  let result = run({})
  if (result.strategyRuntimeOutput?.rejections.some(({ reason }) => reason === 'qty_below_lot')) {
    result = run({ initialCapital: AMPLE_CAPITAL })
  }
  const { errors, alertEvents, executionTime } = result
  if (errors.length > 0) return { error: errors[0]!.message, wasTooSlow: executionTime >= RUN_TIME_BUDGET_MS }
  return { fills: alertEvents.filter(({ time }) => time >= request.sinceBarMs).flatMap(toFill) }
}

/** A script may also raise alerts of its own, which are no fills. */
function toFill({ source, direction, time, price }: PineAlertEvent): Fill[] {
  return direction && isOneOf(source, STRATEGY_TRIGGER_SOURCES) ? [{ source, direction, time, price }] : []
}
