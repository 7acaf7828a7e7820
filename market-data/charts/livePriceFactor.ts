// Quotes and streamed bars carry unadjusted prices. On a backward-adjusted chart they must be scaled, or the live bar
// would fall off a cliff. The factor is the adjusted close of the trading day before the quote's, divided by the
// quote's previous close. The exchange lowers that close on the day of a dividend, so the factor is right then too.
import { seriesOf } from '#market-data/bars/Series.ts'
import { fetchCandlesFirstPage } from '#market-data/facade/candleReads.ts'
import { selectQuote } from '#market-data/quotes/quotesStore.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'

const DAILY_BARS_READ = 10
const RETRY_AFTER_MS = 5000
const MAX_REMEMBERED = 50

type QuoteBasis = Pick<Quote, 'preClose' | 'timestamp'>

interface PreviousClose {
  /** "none" on a share's first day, when adjusted prices are still those of the market. */
  price?: number | 'none' | undefined
  read: Promise<void>
  /** Set when the read has ended without a price. */
  retryAt?: number
}

const log = createLogger('ChartDataRuntime')

const previousCloses = new LruMap<string, PreviousClose>(MAX_REMEMBERED)

onStartFresh(() => previousCloses.clear())

/**
 * Returns what live prices of the instrument must be multiplied by, which is 1 unless its charts are backward-adjusted.
 * While the factor is not known yet, it returns undefined and starts the read; the live price must then be left out.
 */
export function livePriceFactor(symbol: StockInfo, quote?: QuoteBasis | null): number | undefined {
  if (!isBackwardAdjusted(symbol)) return 1
  const basis = quote ?? selectQuote(symbol)
  if (!basis?.preClose) return undefined
  const { price } = previousCloseOf(symbol, basis)
  return price === 'none' ? 1 : price && price / basis.preClose
}

/** Like `livePriceFactor`, but it waits for the read. */
export async function loadLivePriceFactor(symbol: StockInfo, quote: QuoteBasis): Promise<number | undefined> {
  if (isBackwardAdjusted(symbol) && quote.preClose) await previousCloseOf(symbol, quote).read
  return livePriceFactor(symbol, quote)
}

export function scaleCandle(bar: Candle, factor: number): Candle {
  if (factor === 1) return bar
  return {
    ...bar,
    open: bar.open * factor,
    high: bar.high * factor,
    low: bar.low * factor,
    close: bar.close * factor,
    ...(bar.prevClose !== undefined && { prevClose: bar.prevClose * factor }),
    adjustmentFactor: factor,
  }
}

/** The prices of such a chart's bars are not those of the market. */
export function isBackwardAdjusted(symbol: StockInfo): boolean {
  return useChartPreferencesStore.getState().klineAdjust === 'hfq' && seriesOf(symbol, '1d').dimensions.adjust === 'hfq'
}

function previousCloseOf(symbol: StockInfo, { timestamp }: QuoteBasis): PreviousClose {
  const day = tradingScheduleOf(symbol).tradingDayOf(timestamp || Date.now())
  const key = `${canonicalSymbolKey(symbol)}|${day}`
  const known = previousCloses.get(key)
  if (known && Date.now() < (known.retryAt ?? Infinity)) return known
  const entry: PreviousClose = {
    read: readCloseBefore(symbol, day).then((price) => {
      entry.price = price
      if (!price) entry.retryAt = Date.now() + RETRY_AFTER_MS
    }),
  }
  previousCloses.set(key, entry)
  return entry
}

/** The chart's own bars would not do: those of a week or a month do not show yesterday's close. */
async function readCloseBefore(symbol: StockInfo, day: Day): Promise<PreviousClose['price']> {
  const dayStartMs = tradingScheduleOf(symbol).dailyBarTime(day)
  try {
    const options = { adjust: 'hfq', countBack: DAILY_BARS_READ } as const
    const { candles } = await fetchCandlesFirstPage(symbol, '1d', undefined, options)
    return candles.findLast(({ time }) => time < dayStartMs)?.close ?? 'none'
  } catch (error) {
    log.warn(`The adjusted previous close of ${symbol.code} could not be read`, error)
    return undefined
  }
}
