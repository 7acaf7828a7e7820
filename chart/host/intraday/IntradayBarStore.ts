/*
 * Gathers one instrument's minutes from three sources and merges them only when they are read.
 * Each writer fills its own map under the same kind of bar key. A reader sorts the union of the
 * keys, picks history or stream for each with `isNewer`, and lays the quote's price over the
 * result if that is at least as recent. Times of all three sources are compared with each other,
 * so they must be milliseconds of comparable clocks.
 */
import type { Candle, CandleFactState } from '#packages/core/bars/Candle.ts'
import { barBefore } from '#packages/core/markets/bar-grid/barGrid.ts'
import { dayOfDateKey, SECOND_MS, type Day } from '#packages/core/markets/zones/days.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import {
  dayOfTime,
  intradayScheduleOf,
  minuteOfDay,
  priceOrNull,
  tradingDateOf,
  type IntradayMarket,
  type IntradayPlotBar,
  type SessionOpens,
} from './intraDayUtils.ts'

/** The times are in minutes since midnight. */
const CN_CLOCK = {
  auctionWatch: 9 * 60 + 15,
  open: 9 * 60 + 30,
  openingBar: 9 * 60 + 31,
  middayClose: 11 * 60 + 30,
  afternoonOpen: 13 * 60,
}
/** A smaller timestamp counts seconds. */
const LEAST_TIMESTAMP_MS = 1e12

type Figures = Omit<IntradayPlotBar, 'time' | 'quantityKnown'>

interface IntradayBarEntry {
  bar: Figures
  updatedAt: number
  revision: number
  origin: string
  state: CandleFactState | undefined
}

export interface LiveMinuteBar extends Figures {
  interval: string
  start: number
  end: number
  revision: number
  origin: string
  state?: CandleFactState
}

type MinuteQuote = Pick<Quote, 'price' | 'timestamp' | 'revision' | 'priceOnly'> & Partial<Pick<Quote, 'open'>>

export interface IntradayPlot {
  bars: IntradayPlotBar[]
  sessionOpens: SessionOpens
}

/**
 * The minutes of one instrument. They come from history pages, from the stream's bars and from quotes, which disagree
 * in timing and completeness. The three are kept apart, and `plotData` decides for each minute which is the newest.
 */
export class IntradayBarStore {
  /** These three maps are keyed by bar key. */
  private readonly history = new Map<number, IntradayBarEntry>()
  private readonly live = new Map<number, IntradayBarEntry>()
  /**
   * Only the last quote of a minute is held, so a peak between two quotes does not reach the bar's
   * high.
   */
  private readonly quotes = new Map<number, { price: number; timestamp: number; revision: number }>()
  private readonly sessionOpenQuotes = new Map<string, { price: number; timestamp: number }>()

  constructor(private readonly market: IntradayMarket) {}

  /**
   * Whatever the new page lacks is gone from the history, while streamed bars and quotes stay and
   * can still win on reading. A key that occurs twice keeps its last candle.
   */
  replaceHistory(candles: readonly Candle[], receivedAt: number): void {
    this.history.clear()
    for (const candle of candles) {
      const { time, endTime = time, open, high, low, close, volume, turnover = 0 } = candle
      this.history.set(this.keyOf(time, endTime), {
        bar: { open, high, low, close, volume, turnover },
        updatedAt: candle._factUpdatedAt ?? receivedAt,
        revision: candle._factRevision ?? 0,
        origin: candle._factOrigin ?? '',
        state: candle._factState,
      })
    }
  }

  /** Returns whether the bar was stored. */
  upsertBar(given: LiveMinuteBar, receivedAt: number): boolean {
    const { interval, start, end, revision, origin, state, open, high, low, close, volume, turnover } = given
    const key = this.keyOf(start, end)
    const bar = { open, high, low, close, volume, turnover }
    if (interval !== '1m' || !priceOrNull(receivedAt) || !priceOrNull(key) || !isSound(bar)) return false
    const entry = { bar, updatedAt: receivedAt, revision, origin, state }
    if (!isNewer(entry, this.live.get(key))) return false
    this.live.set(key, entry)
    return true
  }

  /** Returns false for a quote that is unusable, or older than its minute's. One from outside the hours draws nothing. */
  upsertQuote(quote: MinuteQuote): boolean {
    const { price, priceOnly, timestamp: stamp = 0, revision = 0 } = quote
    if (priceOnly || !priceOrNull(price) || !priceOrNull(stamp)) return false
    const timestamp = stamp < LEAST_TIMESTAMP_MS ? stamp * SECOND_MS : stamp
    const schedule = intradayScheduleOf(this.market)
    if (this.market === 'CN' && schedule.isTradingDay(dayOfTime(timestamp))) {
      this.rememberSessionOpen(quote, timestamp)
      const minute = minuteOfDay(timestamp)
      // 11:30 itself passes and counts for the morning's last minute. A quote at 12:10 makes no
      // bar, but its opening price has been remembered above.
      if (minute > CN_CLOCK.middayClose && minute < CN_CLOCK.afternoonOpen) return true
    }
    const { startMs, endMs } = barBefore(schedule, timestamp + 1, 1)
    // A minute on another day means that the quote's own day has none yet. Storing the price there
    // would change a past day's bar.
    if (dayOfTime(startMs) !== dayOfTime(timestamp)) return true

    const key = this.keyOf(startMs, endMs)
    const held = this.quotes.get(key)
    // The later time wins, and at equal times the higher revision: 3 held against 2 gives 1, and
    // the quote is refused. An exact repeat gives 0 and is stored again.
    if (held && (held.timestamp - timestamp || held.revision - revision) > 0) return false
    this.quotes.set(key, { price, timestamp, revision })
    return true
  }

  /** Returns the minutes of the last `dayCount` days. A day counts as soon as its opening price is known. */
  plotData(dayCount: number): IntradayPlot {
    const keys = this.sortedKeys()
    // At 09:26 with a `dayCount` of 1, today's auction price alone pushes yesterday's minutes out,
    // and the list of bars is empty. With fewer days than asked for, everything is kept.
    const firstDay = this.daysOf(keys).at(-dayCount) ?? -Infinity
    const sessionOpens = new Map<string, number>()
    for (const [date, { price }] of this.sessionOpenQuotes)
      if (dayOfDateKey(date) >= firstDay) sessionOpens.set(date, price)

    const bars: IntradayPlotBar[] = []
    for (const key of keys) {
      if (dayOfTime(key) < firstDay) continue
      const entry = this.entryAt(key)
      bars.push(this.plotBarAt(key, entry))
      // The first minute's open only fills in where no quote has told one. A minute known from a
      // quote alone has no entry, and so gives none.
      const open = this.market === 'CN' && minuteOfDay(key) === CN_CLOCK.openingBar && priceOrNull(entry?.bar.open)
      if (open && !sessionOpens.has(tradingDateOf(key))) sessionOpens.set(tradingDateOf(key), open)
    }
    return { bars, sessionOpens }
  }

  values(dayCount: number): IntradayPlotBar[] {
    return this.plotData(dayCount).bars
  }

  /** Returns the close of the last minute before the day. */
  closeBefore(day: Day): number | undefined {
    const key = this.sortedKeys().findLast((time) => dayOfTime(time) < day)
    return key === undefined ? undefined : this.plotBarAt(key, this.entryAt(key)).close
  }

  /**
   * Forgets what the stream and the quotes have said of earlier days. The history holds those, adjusted for payouts since,
   * and a long visit stays small.
   */
  dropBefore(day: Day): void {
    for (const map of [this.live, this.quotes]) for (const key of map.keys()) if (dayOfTime(key) < day) map.delete(key)
    for (const date of this.sessionOpenQuotes.keys()) if (dayOfDateKey(date) < day) this.sessionOpenQuotes.delete(date)
  }

  /**
   * The minute from 09:30 to 09:31 is 09:31 in `CN` and 09:30 in `HK`. `openingBar` relies on
   * this, and the sources meet in one minute only if all of them take their keys from here.
   */
  private keyOf(start: number, end: number): number {
    return this.market === 'CN' ? end : start
  }

  private sortedKeys(): number[] {
    // The set joins a minute that has both a streamed bar and a quote, which would otherwise be
    // drawn twice.
    const beyondHistory = new Set([...this.live.keys(), ...this.quotes.keys()].filter((key) => !this.history.has(key)))
    return [...this.history.keys(), ...beyondHistory].sort((a, b) => a - b)
  }

  private daysOf(keys: number[]): Day[] {
    const opened = Array.from(this.sessionOpenQuotes.keys(), dayOfDateKey)
    return [...new Set([...keys.map(dayOfTime), ...opened])].sort((a, b) => a - b)
  }

  /**
   * On equal times the stream wins, unless `isNewer` finds a lower revision or a missing turnover.
   */
  private entryAt(key: number): IntradayBarEntry | undefined {
    const [stored, streamed] = [this.history.get(key), this.live.get(key)]
    return streamed && isNewer(streamed, stored) ? streamed : stored
  }

  private plotBarAt(time: number, entry: IntradayBarEntry | undefined): IntradayPlotBar {
    const quote = this.quotes.get(time)
    if (!entry) {
      const { price } = quote!
      return { time, open: price, high: price, low: price, close: price, volume: 0, turnover: 0, quantityKnown: false }
    }
    const bar = { time, ...entry.bar, quantityKnown: true }
    if (!quote || quote.timestamp < entry.updatedAt) return bar
    // With a high of 10.05 and a low of 9.98, a quote of 10.08 moves the close and the high to
    // 10.08. The open, volume and turnover stay those of the bar.
    return { ...bar, close: quote.price, high: Math.max(bar.high, quote.price), low: Math.min(bar.low, quote.price) }
  }

  /** During the auction the quote has no open yet, and its price is the auction's. */
  private rememberSessionOpen(quote: MinuteQuote, timestamp: number): void {
    const minute = minuteOfDay(timestamp)
    // At 09:26 a quote of 10.20 without an open gives 10.20. From 09:30 on such a quote gives
    // nothing, for its price is then that of ordinary trading.
    const price = priceOrNull(quote.open) ?? (minute < CN_CLOCK.open ? quote.price : null)
    const date = tradingDateOf(timestamp)
    const isLatest = timestamp >= (this.sessionOpenQuotes.get(date)?.timestamp ?? 0)
    if (minute >= CN_CLOCK.auctionWatch && price && isLatest) this.sessionOpenQuotes.set(date, { price, timestamp })
  }
}

/**
 * A missing figure fails as not finite, while a volume of 0 passes, as in a minute without a
 * trade.
 */
function isSound(bar: Figures): boolean {
  const { open, high, low, close, volume, turnover } = bar
  const isInOrder = high >= Math.max(open, close) && low <= Math.min(open, close)
  return Object.values(bar).every(Number.isFinite) && isInOrder && close > 0 && volume >= 0 && turnover >= 0
}

function isNewer(candidate: IntradayBarEntry, existing: IntradayBarEntry | undefined): boolean {
  if (!existing) return true
  if (candidate.updatedAt < existing.updatedAt) return false
  // Revisions compare only within one named origin. There, 4 after 5 is stale even if it came
  // later.
  if (candidate.origin && candidate.origin === existing.origin && candidate.revision < existing.revision) return false
  // A copy that differs only in having no turnover would erase a known one, so it is refused
  // unless it is marked as a correction.
  return candidate.state === 'corrected' || !lacksOnlyTurnover(candidate.bar, existing.bar)
}

function lacksOnlyTurnover(copy: Figures, complete: Figures): boolean {
  const fields = ['open', 'high', 'low', 'close', 'volume'] as const
  return copy.turnover === 0 && complete.turnover > 0 && fields.every((field) => copy[field] === complete[field])
}
