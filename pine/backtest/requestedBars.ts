// Which other bars a script needs beside its own, for its requests and for the bar magnifier, which fills orders through
// the bars inside a bar. Whoever runs a script fetches them before the run.
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { parsePineTimeframe, type PineTimeframeInfo } from '#pine/engine/pineTimeframe.ts'
import type { PineBarSeries } from '#pine/PineExecuteOptions.ts'
import { treeOf } from '#pine/reading/requests/scriptTrees.ts'
import { mapBarsByTime } from '#pine/runtime/requests/barMapping.ts'
import { isCoarserTimeframe, normalizeRequestTimeframe, withCloseTimes } from '#pine/runtime/requests/barTimes.ts'
import type { ReplayProvider } from '#pine/strategy/StrategyRunConfig.ts'

/** Shortest first. */
export const BACKTEST_TIMEFRAMES = ['1m', '5m', '15m', '30m', '1h', '4h', '1d', '1w', '1M']

/** The bars before a backtest's window, on which its indicators settle. */
export const MAX_WARMUP_BARS = 500

/** The first row that reaches the run's timeframe applies. */
const REPLAY_TIMEFRAMES: [upToMinutes: number, timeframe: string | undefined][] = [
  [1, undefined],
  [5, '1m'],
  [60, '5m'],
  [1440, '30m'],
  [Infinity, '1d'],
]

/** Adjusted prices of two timeframes may differ in their last digits. */
const PRICE_TOLERANCE = 1e-9

const DAY = parsePineTimeframe('D')!

export function usesBarMagnifier(code: string): boolean {
  if (!code.includes('use_bar_magnifier')) return false
  try {
    const args = treeOf(code).body.flatMap((node) => (node.type === 'DeclarationStatement' ? node.args : []))
    return args.some(
      ({ name, value }) => name === 'use_bar_magnifier' && (value.type !== 'BooleanLiteral' || value.value),
    )
  } catch {
    // The run itself reports the syntax error.
    return false
  }
}

export function replayTimeframeOf(timeframe: string): string | undefined {
  const minutes = (parsePineTimeframe(timeframe)?.seconds ?? 0) / 60
  return REPLAY_TIMEFRAMES.find(([upToMinutes]) => minutes <= upToMinutes)![1]
}

/** Those of the texts that the engine can read as a timeframe. */
export function parseRequestTimeframes(texts: Iterable<string> = []): PineTimeframeInfo[] {
  return [...texts].flatMap((text) => parsePineTimeframe(normalizeRequestTimeframe(text) ?? '') ?? [])
}

/** The timeframes to fetch for those requests of the run's own symbol that its bars are too coarse for. */
export function lowerTimeframesOf(requested: readonly PineTimeframeInfo[], runTimeframe: string): string[] {
  const own = parsePineTimeframe(runTimeframe)
  return requested
    .filter((period) => own && isCoarserTimeframe(period, own))
    .map(({ period }) => BACKTEST_TIMEFRAMES.find((id) => parsePineTimeframe(id)?.period === period) ?? `${period}m`)
}

/** The longest timeframe on offer, up to a day, from which the engine can build all that are requested. */
export function sourceTimeframeOf(periods: readonly PineTimeframeInfo[], isOffered: (id: string) => boolean): string {
  const buildsAll = (id: string) => {
    const source = parsePineTimeframe(id)!
    const builds = (period: PineTimeframeInfo) =>
      !isCoarserTimeframe(period, source) && period.seconds % source.seconds === 0
    return source.seconds <= DAY.seconds && periods.every(builds)
  }
  return BACKTEST_TIMEFRAMES.findLast((id) => isOffered(id) && buildsAll(id)) ?? '1d'
}

/**
 * A bar is replayed only when its lower bars reach its high and its low. With some of them missing, a stop that the bar
 * has hit would stay unfilled.
 */
export function createReplayProvider(
  { candles, symbol, timeframe }: { candles: BarColumns; symbol: SessionInstrument; timeframe: string },
  lower: PineBarSeries,
): ReplayProvider {
  const starts = mapBarsByTime(
    withCloseTimes({ bars: candles, timeframe, instrument: symbol }),
    withCloseTimes({ ...lower, instrument: symbol }),
  )
  const subBars = Array.from({ length: candles.length }, (_, index) => {
    const inner = sliceBars(lower.bars, starts[index]!, starts[index + 1]!)
    return reaches(inner, candles.high[index]!, candles.low[index]!) ? inner : undefined
  })
  return { getSubBars: (barIndex) => subBars[barIndex] }
}

function reaches(bars: BarColumns, high: number, low: number): boolean {
  return (
    bars.high.some((price) => price >= high * (1 - PRICE_TOLERANCE)) &&
    bars.low.some((price) => price <= low * (1 + PRICE_TOLERANCE))
  )
}
