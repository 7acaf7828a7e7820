// How instruments have moved against one another, over the last days that they share or over a span of time.
import { formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import { TRADING_DAYS_PER_YEAR } from '#packages/core/chart/marketConstants.ts'
import { barsOfDay } from '#packages/core/markets/bar-grid/barGrid.ts'
import { resolveBarDisplayTime } from '#packages/core/markets/bar-grid/resolveBarDisplayTime.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { dateKeyOfDay, type Day } from '#packages/core/markets/zones/days.ts'
import { ToolRefusal, type Reading } from './AgentTool.ts'
import { closeBefore } from './calculateSummary.ts'
import { isDailyOrLonger } from './chosenSeries.ts'

/** Between markets with different holidays, some days drop out. */
const SPARE_DAYS = 30
/** The deviation of fewer changes says nothing. */
const LEAST_CHANGES = 5
const DAYS_PER_YEAR = 365

export interface ComparedInstrument {
  instrument: Instrument
  /** The price from which the change counts, and each close after it. Null when it has no bars there. */
  closes: number[] | null
  returnPct: number | null
  /** Of a year, from the deviation of the returns. */
  volatilityPct: number | null
  drawdownPct: number | null
  /** The name of its first bar, if the others have traded before it was listed. */
  listedSince?: string
}

export interface Comparison {
  compared: ComparedInstrument[]
  /** The growth at the times that all of them share. */
  line: { kind: 'date' | 'time'; labels: string[]; growthPct: Map<Instrument, number[]> }
  /** The first and the last bar. */
  fromMs: number
  toMs: number
  /** Their names: 2026-03-05, or 2026-03-05 10:30. Undefined for the last days that all of them share. */
  span?: { from: string; to: string }
}

export interface ComparedSpan {
  /** The times of bars as the first instrument has them. */
  fromMs: number
  toMs: number
  interval: string
  countsFrom: 'firstClose' | 'closeBefore'
}

/** An instrument that did not trade lately has no common days with the others, and must not leave them without any. */
export function compareCommonDays(
  instruments: Instrument[],
  { count, lastDay }: { count: number; lastDay: Day },
  { markets }: Reading,
): Comparison {
  const laterDays = Math.max(0, markets.catalogue.day - lastDay)
  const closesOf = (instrument: Instrument) => {
    const bars = markets
      .newestBars(instrument, '1d', count + SPARE_DAYS + laterDays, 'qfq')
      .filter((bar) => markets.isClosed(bar))
    const days = bars.map(({ startMs, close }) => [instrument.schedule.dayOfDailyBar(startMs), close] as const)
    return new Map(days.filter(([day]) => day <= lastDay))
  }
  const all = instruments.map((instrument) => ({ instrument, closes: closesOf(instrument) }))
  const newest = Math.max(...all.map(({ closes }) => lastDayOf(closes)))
  const active = all.filter(({ closes }) => lastDayOf(closes) > newest - SPARE_DAYS)
  const [first, ...others] = active
  const commonDays = [...first!.closes.keys()]
    .filter((day) => others.every(({ closes }) => closes.has(day)))
    .slice(-count)
  if (commonDays.length < 2 || active.length < 2) throw new ToolRefusal('no_bars')
  const compared = all.map(({ instrument, closes }): ComparedInstrument => {
    const isActive = active.some((one) => one.instrument === instrument)
    return measure(instrument, isActive ? commonDays.map((day) => closes.get(day)!) : null, TRADING_DAYS_PER_YEAR)
  })
  const { schedule } = first!.instrument
  return {
    compared,
    line: {
      kind: 'date',
      labels: commonDays.map(dateKeyOfDay),
      growthPct: new Map(
        compared.flatMap(({ instrument, closes }) => (closes ? [[instrument, growthOf(closes)]] : [])),
      ),
    },
    fromMs: schedule.dailyBarTime(commonDays[0]!),
    toMs: schedule.dailyBarTime(commonDays.at(-1)!),
  }
}

/** Each instrument counts with all its own bars of the span. A bar that still forms counts with its present price. */
export async function compareSpan(
  instruments: Instrument[],
  { fromMs, toMs, interval, countsFrom }: ComparedSpan,
  reading: Reading,
): Promise<Comparison> {
  const { markets, request, turns } = reading
  const [{ schedule }] = instruments as [Instrument]
  const isDated = isDailyOrLonger(interval)
  // The same day begins at another time in each market.
  const timeIn = (instrument: Instrument, ms: number) =>
    isDated ? instrument.schedule.dailyBarTime(schedule.dayOfDailyBar(ms)) : ms
  const adjustment = countsFrom === 'firstClose' ? (request.context?.adjustment ?? 'qfq') : 'qfq'
  const read: { instrument: Instrument; bars: MarketBar[]; base: number; isNew: boolean }[] = []
  for (const instrument of instruments) {
    const range = { fromMs: timeIn(instrument, fromMs), toMs: timeIn(instrument, toMs) }
    const found = await markets.barsBetween(instrument, interval, range, { adjustment, lead: 1, turns })
    if (!found) throw new ToolRefusal('unsupported_timeframe')
    const [first] = found.bars
    if (!first) continue
    const before = found.leading.at(-1)
    // A future's day counts from the settlement, as its quote does.
    const settled = found.bars.length === 1 ? (first.previousSettlement ?? before?.settle) : undefined
    const base =
      countsFrom === 'firstClose' ? first.close : (settled ?? before?.close ?? closeBefore(first, instrument, markets))
    read.push({ instrument, bars: found.bars, base, isNew: !before })
  }
  if (read.length === 0) throw new ToolRefusal('no_bars')

  const labelOf = (instrument: Instrument, { startMs }: MarketBar) =>
    isDated
      ? dateKeyOfDay(instrument.schedule.dayOfDailyBar(startMs))
      : formatDateTimeInZone(
          resolveBarDisplayTime(startMs, { market: instrument.market, code: instrument.displaySymbol }, interval),
          schedule.profile.timezone,
        )
  const growth = read.map(({ instrument, bars, base }) => ({
    instrument,
    byLabel: new Map(bars.map((bar) => [labelOf(instrument, bar), 100 * (bar.close / base - 1)])),
  }))
  const shared = [...growth[0]!.byLabel.keys()].filter((label) => growth.every(({ byLabel }) => byLabel.has(label)))
  const labels = growth.flatMap(({ byLabel }) => [...byLabel.keys()]).toSorted()
  return {
    compared: instruments.map((instrument) => {
      const own = read.find((one) => one.instrument === instrument)
      const closes = own && [own.base, ...own.bars.slice(countsFrom === 'firstClose' ? 1 : 0).map(({ close }) => close)]
      const first = own && labelOf(instrument, own.bars[0]!)
      return {
        ...measure(instrument, closes ?? null, barsPerYear(instrument, interval, fromMs)),
        ...(own?.isNew && first! > labels[0]! && { listedSince: first! }),
      }
    }),
    line: {
      kind: isDated ? 'date' : 'time',
      labels: shared,
      growthPct: new Map(growth.map(({ instrument, byLabel }) => [instrument, shared.map((at) => byLabel.get(at)!)])),
    },
    fromMs: Math.min(...read.map(({ bars }) => bars[0]!.startMs)),
    toMs: Math.max(...read.map(({ bars }) => bars.at(-1)!.startMs)),
    span: { from: labels[0]!, to: labels.at(-1)! },
  }
}

function lastDayOf(closes: ReadonlyMap<Day, number>): Day {
  return [...closes.keys()].at(-1) ?? -Infinity
}

function growthOf(closes: number[]): number[] {
  return closes.map((close) => 100 * (close / closes[0]! - 1))
}

function barsPerYear({ schedule }: Instrument, interval: string, atMs: number): number {
  const minutes = getMinutes(interval)
  if (minutes === MINUTES_PER_DAY) return TRADING_DAYS_PER_YEAR
  if (minutes > MINUTES_PER_DAY) return (DAYS_PER_YEAR * MINUTES_PER_DAY) / minutes
  const day = schedule.previousTradingDay(schedule.tradingDayOf(atMs) + 1)
  return TRADING_DAYS_PER_YEAR * barsOfDay(schedule, day, minutes).starts.length
}

function measure(instrument: Instrument, closes: number[] | null, changesPerYear: number): ComparedInstrument {
  if (!closes) return { instrument, closes, returnPct: null, volatilityPct: null, drawdownPct: null }
  const returns = closes.slice(1).map((close, i) => close / closes[i]! - 1)
  const mean = returns.reduce((sum, value) => sum + value, 0) / returns.length
  const variance = returns.reduce((sum, value) => sum + (value - mean) ** 2, 0) / (returns.length - 1)
  let [peak, drawdown] = [closes[0]!, 0]
  for (const close of closes) {
    peak = Math.max(peak, close)
    drawdown = Math.max(drawdown, 1 - close / peak)
  }
  return {
    instrument,
    closes,
    returnPct: 100 * (closes.at(-1)! / closes[0]! - 1),
    volatilityPct: returns.length < LEAST_CHANGES ? null : 100 * Math.sqrt(variance * changesPerYear),
    drawdownPct: 100 * drawdown,
  }
}
