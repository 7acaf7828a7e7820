/*
 * Lets live quotes move the end of a one-minute series between the stream's bars. QuoteTail keeps
 * the newest quote together with the day's volume from before its minute, and passes both with the
 * loaded candles to deriveQuoteTailBar, which decides without side effects. The resulting bar is
 * patched into the chart's snapshot. A bar that would follow a finished one is first held back for
 * a moment and derived again, so that the stream's own bar can arrive before it.
 */
import { useChartFeed, type HostedChart } from '#chart/host/HostedChart.ts'
import type { ChartDataItem } from '#market-data/charts/chartEvents.ts'
import { isReplayChart, loadedSessionOf } from '#market-data/charts/chartItems.ts'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import { isOpenAt } from '#market-data/charts/marketHours.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { forEachLiveSeries, liveQuoteOf, onQuoteOf, type LiveQuote } from './liveQuote.ts'

const MAX_QUOTE_AGE_MS = 2 * MINUTE_MS
/**
 * A quote may be stamped slightly ahead of the local clock, as two clocks seldom agree.
 */
const MAX_QUOTE_LEAD_MS = 5000
/** After the stream has closed a bar, its next one usually follows within this time, with the true open. */
const CONFIRMATION_DELAY_MS = 1500
const QUOTE_TAIL_ORIGIN = 'quote-tail'

interface TailQuote extends LiveQuote {
  /** The day's volume at the last quote before this one's minute. */
  baselineVolume: number | null
}

/**
 * The clock and the market's hours are passed in, which keeps the derivation free of shared state.
 */
interface TailInput {
  candles: readonly Candle[]
  quote: TailQuote
  nowMs: number
  isOpenAt: (timeMs: number) => boolean
}

/** On a one-minute chart, quotes update the session's forming bar and open the next one once it has a trade. */
export function useQuoteTailBars(chart: HostedChart): void {
  useChartFeed(chart, startQuoteTail)
}

const startQuoteTail = (chart: HostedChart) =>
  forEachLiveSeries(chart, (series) => (series.timeframe === '1m' ? new QuoteTail(series) : undefined))

/**
 * Gives the bar to write, or null if the quote changes nothing. A quote of 11 at 10:00:30 on a
 * forming 10:00 bar that opened at 10 yields an update with close 11 and its high raised to 11 if
 * it was lower; at 10:01:01, with a trade, it yields a new bar for 10:01.
 */
export function deriveQuoteTailBar(input: TailInput): { kind: 'update' | 'create'; candle: Candle } | null {
  const { candles, quote, nowMs } = input
  const { price, timestamp, volume, baselineVolume } = quote
  const last = candles.at(-1)
  const isRecent = nowMs - timestamp <= MAX_QUOTE_AGE_MS && timestamp - nowMs <= MAX_QUOTE_LEAD_MS
  // The negated comparison also turns away NaN. Bars labelled by their close are left alone, since
  // the code below compares a bar's time with the start of the quote's minute.
  if (!(price > 0) || !isRecent || !last || last.timeLabel === 'close' || !input.isOpenAt(timestamp)) return null
  const startTime = minuteOf(timestamp)
  const stamps = { _factUpdatedAt: timestamp, _quoteTimestamp: timestamp }
  if (last.time > startTime) return null

  if (last.time === startTime) {
    // A finished bar is not touched by quotes, and a quote older than the one already in the bar
    // must not take it back. An equal timestamp is accepted.
    if (last._factState !== 'forming' || (last._quoteTimestamp ?? 0) > timestamp || last.close === price) return null
    const range = { high: Math.max(last.high, price), low: Math.min(last.low, price) }
    return { kind: 'update', candle: { ...last, ...range, close: price, ...stamps } }
  }

  // Volume is the day's running total, so a rise above the baseline means a trade within this
  // minute. If either figure is unknown, no bar is opened.
  const hasTraded = volume !== null && baselineVolume !== null && volume > baselineVolume
  if (timestamp < (last.endTime ?? last.time + MINUTE_MS) || !hasTraded) return null
  // The volume starts at 0 because the quote tells the day's total and not the minute's share.
  // Later quote updates copy it unchanged.
  const candle: Candle = {
    time: startTime,
    startTime,
    endTime: startTime + MINUTE_MS,
    timeLabel: 'open',
    open: price,
    high: price,
    low: price,
    close: price,
    volume: 0,
    prevClose: last.close,
    ...(last.adjustmentFactor && { adjustmentFactor: last.adjustmentFactor }),
    _factRevision: 0,
    _factState: 'forming',
    _factOrigin: QUOTE_TAIL_ORIGIN,
    _factPlane: 'hot',
    ...stamps,
  }
  return { kind: 'create', candle }
}

class QuoteTail extends Owner {
  private quote: TailQuote | undefined
  /**
   * The minute whose delay was started last; further quotes of that minute must not start it
   * again.
   */
  private waitingMinute: number | undefined
  /**
   * The minute whose delay has run out, for which a bar may now be opened from a quote.
   */
  private confirmedMinute: number | undefined
  private readonly confirmation = new Timer()

  constructor(private readonly series: ChartDataItem) {
    super()
    this.own(() => this.confirmation.clear())
    this.own(onQuoteOf(series.symbol, () => this.takeQuote()))
  }

  private takeQuote(): void {
    const quote = liveQuoteOf(this.series.symbol)
    const previous = this.quote
    // Quotes that arrive out of order are dropped, or an older one could replace the baseline.
    if (!quote || quote.timestamp < (previous?.timestamp ?? 0)) return
    const isSameMinute = previous && minuteOf(previous.timestamp) === minuteOf(quote.timestamp)
    // If 10:00:50 brings volume 100 and 10:01:05 brings 130, the baseline becomes 100 and stays so
    // for the rest of 10:01. The very first quote has no predecessor, so its baseline is null and
    // it cannot open a bar.
    this.quote = { ...quote, baselineVolume: (isSameMinute ? previous.baselineVolume : previous?.volume) ?? null }
    this.evaluate()
  }

  private evaluate(): void {
    const { chartId, symbol, timeframe } = this.series
    const { quote } = this
    const candles = loadedSessionOf(this.series)?.candles
    // The quote is already stored at this point, so one that comes during settling still provides
    // the baseline for the next.
    if (!quote || !candles || isReplayChart(chartId) || chartSnapshotStore.isSettling(chartId)) return
    const bar = deriveQuoteTailBar({ candles, quote, nowMs: Date.now(), isOpenAt: (time) => isOpenAt(symbol, time) })
    if (!bar) return
    const { time } = bar.candle
    // No delay is needed if the last bar is still forming. The last candle exists here, because an
    // empty list yields no bar.
    const isUnconfirmed =
      bar.kind === 'create' && candles.at(-1)!._factState !== 'forming' && time !== this.confirmedMinute
    if (isUnconfirmed) this.confirmLater(time)
    else chartSnapshotStore.patchTail(chartId, [bar.candle], { symbol, timeframe })
  }

  private confirmLater(minute: number): void {
    // Without this return, frequent quotes would keep restarting the delay and the bar might not
    // open until they paused.
    if (minute === this.waitingMinute) return
    this.waitingMinute = minute
    this.confirmation.start(CONFIRMATION_DELAY_MS, () => {
      this.confirmedMinute = minute
      // Derives again from the newest quote and candles instead of writing the bar computed
      // earlier. If the stream's bar for that minute has come meanwhile, the outcome is an update
      // or nothing.
      this.evaluate()
    })
  }
}

function minuteOf(timeMs: number): number {
  return Math.floor(timeMs / MINUTE_MS) * MINUTE_MS
}
