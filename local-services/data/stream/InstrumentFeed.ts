import { readSeries, stateOf, type Series, type ServedBar } from '#local-services/data/bars/Series.ts'
import { isOfSeries } from '#local-services/data/faults/Fault.ts'
import { quoteOf } from '#local-services/data/quotes.ts'
import { BAR_ORIGIN, type Sources } from '#local-services/data/Sources.ts'
import type { ExDate } from '#local-services/market/readings/readExDates.ts'
import type { MarketEvent } from '#packages/core/wire/stream.ts'
import { STREAM_OPTIONS } from './options.ts'
import type { Interest } from './planSubscription.ts'
import { TradeFeed } from './TradeFeed.ts'

/** Nearly every tick needs the last bar or two. The longest read also holds the forming bar and one from before. */
const READ_LENGTHS = [1, 2, 30, STREAM_OPTIONS.maxReplayedBars + 2]

interface News {
  events: MarketEvent[]
  /** Closed bars were left out because there were too many. */
  isTooFarBehind: boolean
}

/**
 * Produces the stream's events for one instrument of one subscription. It remembers what it has already sent, so that a
 * closed market produces no events.
 */
export class InstrumentFeed {
  readonly series: Series[]
  private readonly toldForming = new Map<Series, ServedBar>()
  private toldQuoteRevision: number | undefined
  private readonly trades: TradeFeed | undefined
  private hasBegun = false

  constructor(
    private readonly sources: Sources,
    readonly interest: Interest,
  ) {
    const { instrument, instrumentId, intervals } = interest
    if (interest.scopedChannels.length > 0) this.trades = new TradeFeed(sources, interest)
    this.series = intervals.map((interval) => ({ instrument, instrumentId, interval }))
  }

  /**
   * For each series the bars closed since then (the first time, at least one) and the forming bar; then the quote, and
   * the trades with what follows from them.
   * Each is worked out when it is asked for, so that the caller can pause between them.
   */
  *newsSince(sinceMs: number, nowMs: number): Iterable<News> {
    const exDateMs = this.lastExDate(nowMs)?.startMs ?? -Infinity
    for (const series of this.series) yield this.tellBars(series, sinceMs, nowMs, exDateMs)
    if (this.interest.wantsQuotes) yield { events: this.tellQuote(nowMs), isTooFarBehind: false }
    if (this.trades) yield { events: this.trades.newsSince(sinceMs, nowMs), isTooFarBehind: false }
    this.hasBegun = true
  }

  /** An ex-date has opened since then, so every adjusted price that a client holds of earlier days has changed. */
  hasPaidOutSince(sinceMs: number, nowMs: number): boolean {
    return (this.lastExDate(nowMs)?.openingMs ?? -Infinity) > sinceMs
  }

  private lastExDate(nowMs: number): ExDate | undefined {
    return this.sources.market.exDates(this.interest.instrument, nowMs).at(-1)
  }

  /**
   * Streamed prices are those that were traded. From the last ex-date on, forward-adjusted ones are the same; a bar that
   * began before it would spoil an adjusted chart, so clients read that one over HTTP.
   */
  private tellBars(series: Series, sinceMs: number, nowMs: number, exDateMs: number): News {
    const bars = this.readBack(series, sinceMs, nowMs)
    const closed = bars.filter(({ isFinal }) => isFinal)
    let told = closed.filter(({ endMs }) => endMs > sinceMs)
    const isTooFarBehind = told.length > STREAM_OPTIONS.maxReplayedBars
    if (isTooFarBehind || (told.length === 0 && !this.hasBegun)) told = closed.slice(-1)

    const [last, before] = [bars.at(-1), this.toldForming.get(series)]
    if (last && !last.isFinal && (last.startMs !== before?.startMs || last.revision !== before.revision)) {
      told.push(last)
      this.toldForming.set(series, last)
    }
    const missing = this.sources.faults.all('missingFromStream', isOfSeries(series)).flatMap((fault) => fault.startsMs)
    const events = told
      .filter(({ startMs }) => startMs >= exDateMs && !missing.includes(startMs))
      .map((bar) => toBarEvent(series, bar))
    return { events, isTooFarBehind }
  }

  private readBack(series: Series, sinceMs: number, nowMs: number): ServedBar[] {
    let bars: ServedBar[] = []
    for (const limit of this.hasBegun ? READ_LENGTHS : READ_LENGTHS.slice(1)) {
      const page = readSeries(this.sources, series, { nowMs, limit })
      bars = page.bars
      if (!page.hasMore || bars[0]!.startMs <= sinceMs) break
    }
    return bars
  }

  private tellQuote(nowMs: number): MarketEvent[] {
    const quote = quoteOf(this.sources.market, this.interest, nowMs)
    if (quote.revision === this.toldQuoteRevision) return []
    this.toldQuoteRevision = quote.revision
    return [{ type: 'quote.upsert', data: quote }]
  }
}

export function toBarEvent({ instrumentId, interval }: Series, bar: ServedBar): MarketEvent {
  const fact = {
    bucketStartMs: bar.startMs,
    bucketEndMs: bar.endMs,
    open: bar.open,
    high: bar.high,
    low: bar.low,
    close: bar.close,
    volume: bar.volume,
    turnover: bar.turnover,
    openInterest: bar.openInterest ?? undefined,
    settle: bar.settle ?? undefined,
    previousClose: bar.previousClose,
    previousSettlement: bar.previousSettlement,
    finality: stateOf(bar),
    revision: bar.revision,
    source: BAR_ORIGIN,
    quality: 'complete' as const,
  }
  return { type: 'bar.upsert', data: { instrumentId, interval, start: bar.startMs, fact } }
}
