// Which other bars a script needs beside its own, for its requests and for the bar magnifier, which fills orders through
// the bars inside a bar. Whoever runs a script fetches them before the run.
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { barBefore } from '#packages/core/markets/bar-grid/barGrid.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { parsePineTimeframe, type PineTimeframeInfo } from '#pine/engine/pineTimeframe.ts'
import type { PineBarSeries } from '#pine/PineExecuteOptions.ts'
import { treeOf } from '#pine/reading/requests/scriptTrees.ts'
import { mapBarsByTime } from '#pine/runtime/requests/barMapping.ts'
import {
  firstDayOfPeriod,
  isCoarserTimeframe,
  isIntraday,
  normalizeRequestTimeframe,
  withCloseTimes,
} from '#pine/runtime/requests/barTimes.ts'
import type { ReplayProvider } from '#pine/strategy/StrategyRunConfig.ts'

/** Shortest first. */
export const BACKTEST_TIMEFRAMES = ['1m', '5m', '15m', '30m', '1h', '4h', '1d', '1w', '1M']

/** The bars before a backtest's window, and before the first bar of a request, on which indicators settle. */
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

const MOST_DAYS: Partial<Record<PineTimeframeInfo['unit'], number>> = { weeks: 7, months: 31 }

/** The bars on which a script runs. */
interface Run {
  candles: BarColumns
  symbol: SessionInstrument
  timeframe: string
}

type IsOffered = (timeframe: string) => boolean

/**
 * A series to read for a script's requests. Scripts read the same on every chart, because it begins at least
 * `MAX_WARMUP_BARS` of the requested timeframe before the run's first bar.
 */
export interface RequestedSeries {
  timeframe: string
  /** The requested Pine periods that the engine builds from it. */
  periods: string[]
  /** An instrument that is younger has fewer bars. */
  startTime: number
}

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

/**
 * The series that a run's requests for its own instrument need, and the bar magnifier. The `lower` ones must be had. In
 * place of the `longer` ones, the engine can do with the run's own bars.
 */
export function ownSeriesFor(
  requested: readonly PineTimeframeInfo[],
  run: Run,
  isOffered: IsOffered,
): Record<'lower' | 'longer', RequestedSeries[]> {
  const own = parsePineTimeframe(run.timeframe)
  if (!own) return { lower: [], longer: [] }
  const lower = requested.filter((period) => isCoarserTimeframe(period, own))
  const longer = requested.filter((period) => isCoarserTimeframe(own, period))
  return {
    lower: groupBySource(lower, run.symbol, run, (period) => idOf(period) ?? sourceTimeframeOf(period, isOffered)),
    longer: groupBySource(longer, run.symbol, run, (period) => sourceTimeframeOf(period, isOffered)),
  }
}

/** The series that a run's requests for another instrument need. */
export function foreignSeriesFor(
  requested: readonly PineTimeframeInfo[],
  instrument: SessionInstrument,
  run: Run,
  isOffered: IsOffered,
): RequestedSeries[] {
  return groupBySource(requested, instrument, run, (period) => sourceTimeframeOf(period, isOffered) ?? '1d')
}

function groupBySource(
  requested: readonly PineTimeframeInfo[],
  instrument: SessionInstrument,
  run: Run,
  sourceOf: (period: PineTimeframeInfo) => string | undefined,
): RequestedSeries[] {
  const found = new Map<string, RequestedSeries>()
  for (const period of requested) {
    const timeframe = sourceOf(period)
    if (!timeframe) continue
    const { periods, startTime } = found.get(timeframe) ?? { periods: [], startTime: Infinity }
    found.set(timeframe, {
      timeframe,
      periods: [...periods, period.period],
      startTime: Math.min(startTime, warmupStart(period, instrument, run.candles.time[0]!)),
    })
  }
  return [...found.values()]
}

function idOf({ period }: PineTimeframeInfo): string | undefined {
  return BACKTEST_TIMEFRAMES.find((id) => parsePineTimeframe(id)?.period === period)
}

/** The longest timeframe on offer, up to a day, from which the engine can build the requested one. */
function sourceTimeframeOf(period: PineTimeframeInfo, isOffered: IsOffered): string | undefined {
  return BACKTEST_TIMEFRAMES.findLast((id) => {
    const source = parsePineTimeframe(id)!
    const builds = !isCoarserTimeframe(period, source) && period.seconds % source.seconds === 0
    return source.seconds <= DAY.seconds && builds && isOffered(id)
  })
}

/** The start of a day, `MAX_WARMUP_BARS` of the period before the time. */
function warmupStart(period: PineTimeframeInfo, instrument: SessionInstrument, time: number): number {
  const schedule = tradingScheduleOf(instrument)
  let day = schedule.tradingDayOf(time)
  const calendarDays = MOST_DAYS[period.unit]
  if (calendarDays) {
    day = firstDayOfPeriod(day - MAX_WARMUP_BARS * period.multiplier * calendarDays, period)
  } else {
    // No market has a day before 1970, and an instrument without trading days none at all.
    for (let count = 0; count < MAX_WARMUP_BARS && day > 0;) {
      day = schedule.previousTradingDay(day)
      // A day has at least as many bars as fit into its hours. To cut it into them took 10 ms for 500 days.
      const openMs = schedule.windowsOf(day).reduce((sumMs, { startMs, endMs }) => sumMs + endMs - startMs, 0)
      count += isIntraday(period) ? Math.max(1, openMs / (period.seconds * SECOND_MS)) : 1 / period.multiplier
    }
  }
  // A future's day begins the evening before, and its daily bar carries midnight.
  return Math.min(schedule.dailyBarTime(day), schedule.windowsOf(day)[0]?.startMs ?? Infinity)
}

/**
 * The closed bars of a longer timeframe reach up to `closedUntil`, and the run's own come after them. Returns whether
 * some are missing in between, because the forming bar had begun before the run's first.
 */
export function lacksBarsSince(closedUntil: number, { candles, symbol, timeframe }: Run): boolean {
  const own = parsePineTimeframe(timeframe)
  if (!own || !isIntraday(own)) return false
  return barBefore(tradingScheduleOf(symbol), candles.time[0]!, own.seconds / 60).startMs >= closedUntil
}

/**
 * A bar is replayed only when its lower bars reach its high and its low. With some of them missing, a stop that the bar
 * has hit would stay unfilled.
 */
export function createReplayProvider({ candles, symbol, timeframe }: Run, lower: PineBarSeries): ReplayProvider {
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
