import { z } from 'zod'
import { isAdjustable } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { tellFacts } from '#local-services/operations/agent/wording/tellFacts.ts'
import type { BarRange } from '#packages/core/agent/AgentChartContext.ts'
import type { MarketDataEvidence, ResearchTarget } from '#packages/core/agent/Turn.ts'
import { dateKeyOfDay, DAY_MS, dayOfDateKey, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { BarInterval } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { defineTool, ToolRefusal, type Reading } from './AgentTool.ts'
import type { MarketMoment } from './MarketMoment.ts'
import { chooseSeries, intervalArg, isDailyOrLonger, lastTradedUntil } from './chosenSeries.ts'

/** Those of the chart's moving averages, unless the user has chosen others. */
export const AVERAGE_PERIODS = [5, 10, 20, 60]
const LONGEST_PERIOD = Math.max(...AVERAGE_PERIODS)
/** About a quarter of daily bars. */
const RECENT_BARS = 60
const MAX_RECENT_BARS = 500

export interface BarSummary {
  instrument: Instrument
  target: ResearchTarget
  evidence: MarketDataEvidence
  barCount: number
  /** Each with its change from the close before it, and a future's from the settlement, as the chart's legend tells it. */
  bars: (MarketBar & { changePercent: number })[]
  /** Of the first bar. */
  open: number
  close: number
  /** From the close before the first bar, or from the first open when there is none. That of a single bar is its own. */
  changePercent: number
  /** Of the last bar alone. */
  lastChangePercent: number
  high: number
  low: number
  /** Of all bars, in the unit of the market's own bars. */
  volume: number
  /** In the instrument's currency. */
  turnover: number
  /** Of the closed bars alone, since one that is still forming has traded for a part of its time. */
  closedVolumes: number[]
  closedTurnovers: number[]
  /** Of the closes up to the last bar. A period that the history doesn't fill is left out. */
  averages: { period: number; price: number }[]
}

/** The series that is summed up, and the part of it that was asked about. */
interface Subject extends Pick<ResearchTarget, 'instrumentId' | 'interval' | 'adjustment' | 'source' | 'rangeKind'> {
  instrument: Instrument
  range: BarRange
  /** The change counts from the last price before this moment. */
  sinceMs?: number
}

/** The bars since a moment, as fine as a few thousand of them allow. */
const INTERVALS_SINCE: [maxDays: number, interval: BarInterval][] = [
  [10, '1m'],
  [400, '1h'],
  [Infinity, '1d'],
]

const args = z.object({
  instrumentId: z.string().max(191).optional().describe("An instrument's id. Without it: the bars of the chart."),
  interval: intervalArg,
  bars: z.int().min(1).max(MAX_RECENT_BARS).optional().describe('How many recent bars.'),
  fromDate: z.iso.date().optional().describe('The daily bars from this day on, as 2026-03-05.'),
  toDate: z.iso.date().optional(),
  sinceMs: z.int().optional().describe('The bars after this moment, with the change from the last price before it.'),
})

export const calculateSummary = defineTool({
  purpose:
    'Close, change, high, low, volume and moving averages of the bars that the chart shows or the user has selected, ' +
    'or of the recent bars of another instrument.',
  args,
  gives: 'researchResults',
  hasOthersWords: false,
  async run(wanted: z.output<typeof args>, reading) {
    const summary = await summarize(chooseSubject(wanted, reading), reading)
    const { target, evidence } = summary
    const facts = tellFacts(summary, reading.language)
    return {
      data: summary,
      evidence: [{ toolName: 'calculate_summary', state: 'succeeded', target, facts, unknowns: [], evidence }],
    }
  },
})

function chooseSubject(
  {
    instrumentId: wantedId,
    interval: wantedInterval,
    bars,
    fromDate,
    toDate: lastDate,
    sinceMs,
  }: z.output<typeof args>,
  reading: Reading,
): Subject {
  const { request, markets } = reading
  const { context } = request
  const wanted = wantedId ?? context?.instrumentId
  const instrument = wanted === undefined ? undefined : markets.catalogue.find(wanted)
  if (!instrument) throw new ToolRefusal('unknown_instrument')
  const { instrumentId, schedule } = instrument
  if (sinceMs !== undefined) {
    const ageDays = (markets.endMs - sinceMs) / DAY_MS
    const [, interval] = INTERVALS_SINCE.find(([maxDays]) => ageDays <= maxDays)!
    const adjustment = isAdjustable(instrument) ? 'qfq' : 'raw'
    // With the minute in which it lies. Right after the moment, there is no other bar.
    const range = { fromMs: sinceMs - (sinceMs % MINUTE_MS), toMs: markets.endMs }
    return { instrument, instrumentId, interval, adjustment, source: 'named', rangeKind: 'dates', range, sinceMs }
  }
  if (lastDate !== undefined && fromDate === undefined) {
    throw new ToolRefusal('invalid_arguments', '"fromDate" is missing.')
  }
  if (fromDate !== undefined) {
    if (wantedInterval !== undefined && wantedInterval !== '1d') {
      throw new ToolRefusal('invalid_arguments', 'Dates have daily bars. Give "bars" for those of another interval.')
    }
    const toDate = lastDate ?? dateKeyOfDay(schedule.tradingDayOf(markets.endMs))
    const [fromMs, toMs] = [fromDate, toDate].map((date) => schedule.dailyBarTime(dayOfDateKey(date))) as [
      number,
      number,
    ]
    const { adjustment } = chooseSeries({ instrumentId }, reading)
    return {
      instrument,
      instrumentId,
      interval: '1d',
      adjustment,
      source: 'named',
      rangeKind: 'dates',
      range: { fromMs, toMs },
    }
  }
  const isOnChart = context !== null && markets.catalogue.find(context.instrumentId) === instrument
  if (isOnChart && bars === undefined && (wantedInterval === undefined || wantedInterval === context.interval)) {
    const { selectedRange, visibleFromMs, visibleToMs } = context
    return {
      ...context,
      instrument,
      source: 'current_chart',
      rangeKind: selectedRange ? 'selected' : 'visible',
      range: selectedRange ?? { fromMs: visibleFromMs, toMs: visibleToMs },
    }
  }
  const { interval, adjustment } = chooseSeries(
    { instrumentId, interval: wantedInterval ?? (isOnChart ? undefined : '1d') },
    reading,
  )
  const recent = markets.newestBars(instrument, interval, bars ?? RECENT_BARS)
  if (recent.length === 0) throw new ToolRefusal('no_bars')
  const range = { fromMs: recent[0]!.startMs, toMs: recent.at(-1)!.startMs }
  return { instrument, instrumentId, interval, adjustment, source: 'named', rangeKind: 'recent', range }
}

async function summarize(subject: Subject, reading: Reading): Promise<BarSummary> {
  const { instrument, interval, adjustment, range, sinceMs } = subject
  const { markets, turns } = reading
  const read = await markets.barsBetween(instrument, interval, range, { adjustment, lead: LONGEST_PERIOD, turns })
  if (!read) throw new ToolRefusal('unsupported_timeframe')
  const { leading, bars } = read
  if (bars.length === 0) throw new ToolRefusal('no_bars')

  const last = bars.at(-1)!
  const before =
    sinceMs === undefined
      ? closeComparedWith(bars, leading.at(-1), { ...subject, markets })
      : markets.quoteIn(instrument, adjustment, sinceMs - 1).last
  const closes = [...leading, ...bars].map(({ close }) => close)
  // Shorter bars bring the close that a payout has lowered.
  const isLong = interval !== '1d' && isDailyOrLonger(interval)
  const changed = bars.map((bar, i) => {
    const previous = bars[i - 1] ?? leading.at(-1)
    const close = previous && isLong ? closeComparedWith([bar], previous, { ...subject, markets }) : previous?.close
    const basis = bar.previousSettlement ?? previous?.settle ?? bar.previousClose ?? close ?? before
    return { ...bar, changePercent: (bar.close / basis - 1) * 100 }
  })
  const lastChangePercent = changed.at(-1)!.changePercent
  const closed = bars.filter((bar) => markets.isClosed(bar))
  return {
    instrument,
    target: describeTarget(subject, bars, reading),
    evidence: describeEvidence(subject, bars, reading),
    barCount: bars.length,
    bars: changed,
    open: bars[0]!.open,
    close: last.close,
    changePercent: bars.length > 1 || sinceMs !== undefined ? (last.close / before - 1) * 100 : lastChangePercent,
    lastChangePercent,
    high: bars.reduce((high, bar) => Math.max(high, bar.high), -Infinity),
    low: bars.reduce((low, bar) => Math.min(low, bar.low), Infinity),
    volume: sumOf(bars.map(({ volume }) => volume)),
    turnover: sumOf(bars.map(({ turnover }) => turnover)),
    closedVolumes: closed.map(({ volume }) => volume),
    closedTurnovers: closed.map(({ turnover }) => turnover),
    averages: AVERAGE_PERIODS.filter((period) => period <= closes.length).map((period) => ({
      period,
      price: sumOf(closes.slice(-period)) / period,
    })),
  }
}

/**
 * The close that the change of the bars counts from. Unadjusted prices step down at each payout, which costs nobody
 * anything, so that the close is lowered by what has been paid out since.
 */
function closeComparedWith(
  bars: readonly MarketBar[],
  before: MarketBar | undefined,
  { instrument, adjustment, markets }: Subject & { markets: MarketMoment },
): number {
  const [first, last] = [bars[0]!, bars.at(-1)!]
  const close = before?.close ?? closeBefore(first, instrument, markets)
  if (adjustment !== 'raw') return close
  return close * markets.loweredBetween(instrument, (before ?? first).endMs - 1, last.endMs - 1)
}

/** Before its first bar, an instrument has the price at which it was issued. Its quote knows that, unadjusted. */
export function closeBefore({ endMs, close }: MarketBar, instrument: Instrument, markets: MarketMoment): number {
  const { last, previousClose } = markets.read((market, nowMs) => market.quote(instrument, Math.min(nowMs, endMs - 1)))
  return (close / last) * previousClose
}

function describeTarget(subject: Subject, bars: MarketBar[], { language }: Reading): ResearchTarget {
  const { instrument, instrumentId, interval, adjustment, source, rangeKind } = subject
  const [first, last] = [bars[0]!, bars.at(-1)!]
  return {
    instrumentId,
    interval,
    adjustment,
    source,
    rangeKind,
    name: nameIn(instrument, language),
    displaySymbol: instrument.displaySymbol,
    exchange: instrument.exchange,
    currency: instrument.currency,
    timezone: instrument.schedule.profile.timezone,
    fromMs: first.startMs,
    toMs: first === last ? last.endMs : last.startMs,
  }
}

function describeEvidence(subject: Subject, bars: MarketBar[], reading: Reading): MarketDataEvidence {
  const { instrument, instrumentId, interval, adjustment } = subject
  return {
    id: reading.newEvidenceId(),
    source: DATA_ROUTES.bars,
    retrievedAt: reading.retrievedAt,
    instrumentId,
    interval,
    adjustment,
    barCount: bars.length,
    visibleBarCount: bars.length,
    latestBarMs: lastTradedUntil(reading.markets, instrument, interval, bars.at(-1)!),
    readiness: 'ready',
    quality: 'complete',
  }
}

function sumOf(values: number[]): number {
  return values.reduce((sum, value) => sum + value, 0)
}
