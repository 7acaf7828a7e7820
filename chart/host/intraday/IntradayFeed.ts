import { addChartFeedListener } from '#market-data/charts/quotes/freePollingStore.ts'
import { fetchCandlesFirstPage } from '#market-data/facade/candleReads.ts'
import { getErrorDetail } from '#market-data/facade/MarketDataError.ts'
import {
  REALTIME_BAR_EVENT,
  REALTIME_BAR_INVALIDATED_EVENT,
  type RealtimeBarDetail,
  type RealtimeBarInvalidation,
} from '#market-data/live/liveEvents.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { isSuspendedAt } from '#market-data/quotes/isSuspendedAt.ts'
import { quoteKeyOf, selectQuote, subscribeToQuotes } from '#market-data/quotes/quotesStore.ts'
import { canonicalSymbolKey, symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { onNetworkBack } from '#services/live/pageSignals.ts'
import { mergeHeaderOhlc, quoteToHeaderOhlc, type HeaderOhlc } from './headerOhlc.ts'
import { IntradayBarStore, type IntradayPlot } from './IntradayBarStore.ts'
import { dayOfTime, priceOrNull, tradingDateOf, type IntradayMarket, type IntradayPlotBar } from './intraDayUtils.ts'

const MINUTES_PER_DAY: Record<IntradayMarket, number> = { CN: 240, HK: 331 }
const RETRY_DELAY_MS = 5000

/** What the view shows at one moment. */
export interface IntradayPicture extends IntradayPlot {
  /** The minutes of the day before the first one shown, by which the indicators know where they stood at its opening. */
  earlierBars: IntradayPlotBar[]
  dayCount: number
  /** The close before the first day shown, or 0 when there is none, as on the first day of a listing. */
  prevClose: number
  /** The last day shown. Both are absent without any minute. */
  date: string | undefined
  header: HeaderOhlc | undefined
}

export type IntradayState = { ok: true; picture: IntradayPicture } | { ok: false; message: string }

export function intradayMarketOf({ market }: StockInfo): IntradayMarket {
  return market === 'HK' ? 'HK' : 'CN'
}

/**
 * Reads an instrument's minutes and follows them live. They are forward-adjusted, which leaves the newest day as it was
 * traded, like the quotes. It reports at most once in a frame, and nothing before the first read has ended. After that a
 * failed read leaves the minutes as they are, and is repeated.
 */
export class IntradayFeed extends Owner {
  private readonly store: IntradayBarStore
  private readonly retry = new Timer()
  private request: AbortController | undefined
  private hasHistory = false
  private frame = 0

  constructor(
    private readonly symbol: StockInfo,
    private readonly dayCount: number,
    private readonly report: (state: IntradayState) => void,
  ) {
    super()
    this.store = new IntradayBarStore(intradayMarketOf(symbol))
    const read = () => void this.read()
    this.own(() => {
      this.request?.abort()
      this.retry.clear()
      cancelAnimationFrame(this.frame)
    })
    realtimeDataManager.subscribe(symbol, '1m')
    this.own(() => realtimeDataManager.unsubscribe(symbol, '1m'))
    this.own(subscribeToQuotes([quoteKeyOf(symbol)], () => this.takeQuote()))
    this.own(listen(window, REALTIME_BAR_EVENT, ({ detail }: CustomEvent<RealtimeBarDetail>) => this.takeBar(detail)))
    this.own(
      listen(window, REALTIME_BAR_INVALIDATED_EVENT, ({ detail }: CustomEvent<RealtimeBarInvalidation>) => {
        if (this.concerns(detail)) read()
      }),
    )
    this.own(eventBus.on('realtime:reconnected', read))
    this.own(eventBus.on('market:v2-resync-required', read))
    this.own(eventBus.on('app:ws-visibility-resume', read))
    this.own(onNetworkBack(read))
    // Without a stream, the quotes are asked for once a minute, and the minutes with them.
    this.own(addChartFeedListener((symbolKey) => symbolKey === canonicalSymbolKey(symbol) && read()))
    this.takeQuote()
    read()
  }

  private async read(): Promise<void> {
    this.retry.clear()
    this.request?.abort()
    const { signal } = (this.request = new AbortController())
    // One minute more than the days hold is the close before them.
    const countBack = (this.dayCount + 1) * MINUTES_PER_DAY[intradayMarketOf(this.symbol)] + 1
    try {
      const options = { countBack, adjust: 'qfq', forceRefresh: true } as const
      const { candles } = await fetchCandlesFirstPage(this.symbol, '1m', signal, options)
      if (signal.aborted) return
      this.store.replaceHistory(candles, Date.now())
      this.store.dropBefore(dayOfTime(Date.now()))
      this.hasHistory = true
      this.reportSoon()
    } catch (error) {
      if (signal.aborted) return
      const { message, isRetryable } = getErrorDetail(error)
      if (!this.hasHistory) this.report({ ok: false, message })
      if (isRetryable || this.hasHistory) this.retry.start(RETRY_DELAY_MS, () => void this.read())
    }
  }

  private concerns({ timeframe, symbol }: RealtimeBarDetail | RealtimeBarInvalidation): boolean {
    return timeframe === '1m' && symbol === symbolCodeKey(this.symbol)
  }

  private takeBar(event: RealtimeBarDetail): void {
    if (!this.concerns(event)) return
    const { bar, serverTime } = event
    const minute = { ...bar, interval: event.timeframe, start: bar.startTime, end: bar.endTime }
    if (this.store.upsertBar(minute, serverTime)) this.reportSoon()
  }

  private takeQuote(): void {
    const quote = selectQuote(this.symbol)
    // A suspended share is quoted too, but its day has no minute.
    if (!quote || quote.quality === 'rejected' || isSuspendedAt(this.symbol, quote, Date.now())) return
    this.store.upsertQuote(quote)
    this.reportSoon()
  }

  private reportSoon(): void {
    if (!this.hasHistory) return
    this.frame ||= requestAnimationFrame(() => {
      this.frame = 0
      this.report({ ok: true, picture: this.picture() })
    })
  }

  private picture(): IntradayPicture {
    const { store, dayCount } = this
    const { bars, sessionOpens } = store.plotData(dayCount)
    const edges = [bars[0], bars.at(-1)].flatMap((bar) => (bar ? tradingDateOf(bar.time) : []))
    const dates = [...edges, ...sessionOpens.keys()].sort()
    const [firstDate, date] = [dates[0], dates.at(-1)]
    if (!firstDate || !date) {
      return { earlierBars: [], bars, sessionOpens, dayCount, prevClose: 0, date, header: undefined }
    }
    const earlierBars = store.values(dayCount + 1).filter(({ time }) => dayOfTime(time) < dayOfDateKey(firstDate))

    // The quote knows the previous close after a dividend, but it may already be that of the next morning.
    const quote = selectQuote(this.symbol)
    const quoted = quote?.timestamp && tradingDateOf(quote.timestamp) === date ? quoteToHeaderOhlc(quote) : undefined
    const day = dayOfDateKey(date)
    const preClose = priceOrNull(quoted?.preClose) ?? store.closeBefore(day)
    const minutes = bars.filter(({ time }) => dayOfTime(time) === day)
    const prevClose = (firstDate === date ? preClose : store.closeBefore(dayOfDateKey(firstDate))) ?? 0
    const header = mergeHeaderOhlc(minutes, { ...quoted, preClose })
    return { earlierBars, bars, sessionOpens, dayCount, prevClose, date, header }
  }
}
