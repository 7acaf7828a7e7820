import type { Turns } from '#local-services/http/turns.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import type { BarPage, BarQuery } from '#local-services/market/readings/readBars.ts'
import type { MarketQuote } from '#local-services/market/readings/readQuote.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import type { BarRange } from '#packages/core/agent/AgentChartContext.ts'
import { barAt } from '#packages/core/markets/bar-grid/barGrid.ts'
import { intradayTimeframeMinutes } from '#packages/core/markets/bar-grid/intradayTimeframeMinutes.ts'
import type { SessionWindow } from '#packages/core/markets/sessions/SessionProfile.ts'
import { sourceIntervalOf } from '#packages/core/markets/timeframes/baseTimeframeOf.ts'
import { CUSTOM_TIMEFRAME_PREFIX } from '#packages/core/markets/timeframes/customTimeframe.ts'
import { isBarInterval, type Adjustment, type BarInterval } from '#packages/core/wire/bars.ts'
import { adjustPrice } from '#packages/core/wire/staticBars.ts'

const BARS_PER_PAGE = 500
/** More than any chart shows at once. */
const MAX_BARS = 20_000

/**
 * The markets as they stood at one moment: now, or the end of what a replay has shown. Whatever reads prices for an
 * answer reads them here, so that no tool can look ahead by mistake.
 */
export class MarketMoment {
  /** Every bar that ends by then is closed. */
  readonly endMs: number
  private readonly nowMs: number

  constructor(
    private readonly market: SimulatedMarket,
    private readonly clockMs: number,
    replayCutoffMs = Infinity,
  ) {
    this.endMs = Math.min(clockMs, replayCutoffMs)
    // The markets show a tick from its start on, and one may start just where the replay has stopped.
    this.nowMs = replayCutoffMs <= clockMs ? replayCutoffMs - 1 : clockMs
  }

  get catalogue(): Catalogue {
    return this.market.catalogueAt(this.nowMs)
  }

  /**
   * Asks one of the functions that serve the charts and panels, so that an answer has their figures. It must read the
   * markets as of the time that it is given.
   */
  read<Result>(ask: (market: SimulatedMarket, nowMs: number) => Result): Result {
    return ask(this.market, this.nowMs)
  }

  /** With this, a thread reads the same moment in markets of its own. */
  get coordinates(): { seed: number; nowMs: number; adjustedToMs: number } {
    return { seed: this.market.seed, nowMs: this.nowMs, adjustedToMs: this.clockMs }
  }

  /** In the prices of the time unless an adjustment is given. Whatever judges how a price has moved needs one. */
  newestBars(instrument: Instrument, interval: BarInterval, limit: number, adjustment?: Adjustment): MarketBar[] {
    return this.bars(instrument, { interval, limit, adjustment }).bars
  }

  /**
   * Returns the chart's bars that start within the range, at most some 20,000, and up to `lead` of those before them.
   * Undefined for a timeframe without bars.
   */
  async barsBetween(
    instrument: Instrument,
    timeframe: string,
    { fromMs, toMs }: BarRange,
    { adjustment, lead, turns }: { adjustment: Adjustment; lead: number; turns: Turns },
  ): Promise<{ leading: MarketBar[]; bars: MarketBar[] } | undefined> {
    const interval = sourceIntervalOf(timeframe)
    const isCustom = timeframe.startsWith(CUSTOM_TIMEFRAME_PREFIX)
    const minutes = isCustom ? intradayTimeframeMinutes(timeframe) : null
    if (!isBarInterval(interval) || (isCustom && !minutes)) return undefined
    const partsPerBar = minutes ? minutes / intradayTimeframeMinutes(interval)! : 1
    const untilMs = minutes ? barAt(instrument.schedule, toMs, minutes).endMs : toMs + 1

    let [read, first, hasMore] = [[] as MarketBar[], 0, true]
    while (first >= 0 && first < lead * partsPerBar && hasMore && read.length < MAX_BARS) {
      if (turns.isOver) await turns.next()
      const beforeMs = read[0]?.startMs ?? untilMs
      const page = this.bars(instrument, { interval, adjustment, limit: BARS_PER_PAGE, beforeMs })
      read = [...page.bars, ...read]
      hasMore = page.hasMore
      first = read.findIndex(({ startMs }) => startMs >= fromMs)
    }
    const bars = minutes ? joinBars(read, (bar) => barAt(instrument.schedule, bar.startMs, minutes)) : read
    const start = bars.findIndex(({ startMs }) => startMs >= fromMs)
    if (start < 0) return { leading: [], bars: [] }
    return { leading: bars.slice(Math.max(0, start - lead), start), bars: bars.slice(start) }
  }

  /**
   * Returns the latest quote, or that of an earlier time, in the terms of bars with this adjustment. Only such a price
   * can stand beside them, their levels and what is drawn on them. Holdings and alerts know prices as they were traded.
   */
  quoteIn(instrument: Instrument, adjustment: Adjustment, atMs = this.nowMs): MarketQuote {
    const quote = this.market.quote(instrument, atMs)
    const scale = this.scaleTo(instrument, adjustment, atMs)
    const scaled = <Price extends number | null>(price: Price) => {
      return (price === null ? null : adjustPrice(price, scale)) as Price
    }
    const { last, open, high, low, previousClose } = quote
    return {
      ...quote,
      last: scaled(last),
      open: scaled(open),
      high: scaled(high),
      low: scaled(low),
      previousClose: scaled(previousClose),
    }
  }

  /** What a price as it was traded at a time is multiplied by to stand beside bars with this adjustment. */
  scaleTo(instrument: Instrument, adjustment: Adjustment, atMs = this.nowMs): number {
    if (adjustment === 'raw') return 1
    return this.factorAt(instrument, atMs) / (adjustment === 'qfq' ? this.factorAt(instrument, this.clockMs) : 1)
  }

  /**
   * What a price that stands beside bars with this adjustment is in the trading of today, for which alerts wait: also from
   * a replay of the time before a payout.
   */
  tradedPrice(instrument: Instrument, price: number, adjustment: Adjustment): number {
    return (price * this.scaleTo(instrument, 'qfq')) / this.scaleTo(instrument, adjustment)
  }

  /** What a price of one time is multiplied by to be compared with one of a later time: each payout lowers it. */
  loweredBetween(instrument: Instrument, fromMs: number, toMs = this.nowMs): number {
    const [before, after] = [fromMs, toMs].map((ms) => this.factorAt(instrument, Math.min(ms, this.nowMs)))
    return before! / after!
  }

  isClosed(bar: MarketBar): boolean {
    return bar.endMs <= this.endMs
  }

  private factorAt(instrument: Instrument, timeMs: number): number {
    return this.market.exDates(instrument, timeMs).at(-1)?.factor ?? 1
  }

  /** A replay too shows its bars in the prices of today. */
  private bars(instrument: Instrument, query: Omit<BarQuery, 'nowMs' | 'adjustedToMs'>): BarPage {
    return this.market.bars(instrument, { ...query, nowMs: this.nowMs, adjustedToMs: this.clockMs })
  }
}

/** Adds bars up to longer ones, as the page does for a timeframe of the user's own. */
function joinBars(parts: MarketBar[], wholeOf: (part: MarketBar) => SessionWindow): MarketBar[] {
  const bars: MarketBar[] = []
  for (const part of parts) {
    const { startMs, endMs } = wholeOf(part)
    const last = bars.at(-1)
    if (last?.startMs !== startMs) bars.push({ ...part, startMs, endMs })
    else {
      last.high = Math.max(last.high, part.high)
      last.low = Math.min(last.low, part.low)
      last.close = part.close
      last.volume += part.volume
      last.turnover += part.turnover
    }
  }
  return bars
}
