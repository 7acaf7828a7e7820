// Candles straight from the data service, past the caches of the bar service. These reads decide when a thin or
// degraded page is a failure. They fail only with a `MarketDataError` or an abort.
import { t } from '#app/i18n/i18n.ts'
import { countBefore, normalizeCandleSeries } from '#market-data/bars/candleFacts.ts'
import { CooldownGate } from '#market-data/bars/CooldownGate.ts'
import { isSparse } from '#market-data/bars/options.ts'
import type { BarsPage, CandlePageMeta, PageMode } from '#market-data/bars/pages/BarsPage.ts'
import { buildCandleRequest, type CandleRequest, type PageOptions } from '#market-data/bars/pages/CandleRequest.ts'
import { createKlinePageLoader } from '#market-data/bars/pages/createKlinePageLoader.ts'
import { staticSnapshot } from '#market-data/bars/pages/staticSnapshot.ts'
import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import { resolveInstrumentId } from '#market-data/instruments/resolveInstrument.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isAbortError, throwIfAborted } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { getDataKlineJson } from '#services/data/dataKlineClient.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import {
  announceSeriesQuality,
  normalizeCandleQualityMeta,
  seriesWarningKey,
  type CandleQualityMeta,
} from './candleQuality.ts'
import { createMarketDataError, MarketDataError, toMarketDataError } from './MarketDataError.ts'

const DEFAULT_COUNT = 250
/** The reload that a stale notice causes may find the same stale answer, and must not cause the next. */
const STALE_NOTICE_COOLDOWN_MS = 30_000
const MAX_STALE_SERIES = 200
const DIAGNOSED_TIMEFRAMES = ['1m', '5m', '15m', '30m', '1h']
const DIAGNOSED_BELOW_BARS = 10

export interface CandlePage {
  /** Oldest first, ending with the live candle when there is one. */
  candles: Candle[]
  meta: CandleQualityMeta
  liveCandle?: Candle | null
  hasMore?: boolean
  nextCursor?: null
  /** The next older page holds the bars before this time. */
  nextTime?: number
}

export interface EarlierPageResult {
  bars: Candle[]
  noData: boolean
  hasMore: boolean
  degraded: boolean
  adjustDegraded: boolean
  nextTime?: number | undefined
  nextCursor: null
  /** "boundary" is the end of history. */
  reason?: 'boundary' | 'degraded'
}

interface FirstPageOptions extends PageOptions {
  countBack?: number | undefined
  /** The caller is reloading already, so a stale answer is not announced. */
  forceRefresh?: boolean
}

const log = createLogger('MarketDataFacade')

const pageLoader = createKlinePageLoader({
  resolveInstrumentId,
  getJson: getDataKlineJson,
  isAnonymousViewer: () => !isSignedIn(),
  staticSnapshot,
  staticMissFallsThrough: true,
})
const staleNotices = new CooldownGate(STALE_NOTICE_COOLDOWN_MS, MAX_STALE_SERIES)

onStartFresh(() => staleNotices.clear())

/** The newest bars of a series, with its live bar. */
export async function fetchCandlesFirstPage(
  symbol: StockInfo,
  timeframe: string,
  signal?: AbortSignal,
  options: FirstPageOptions = {},
): Promise<CandlePage> {
  const stock = checkedInstrument(symbol, signal)
  demandTimeframe(stock, timeframe)
  const request = buildCandleRequest(stock, timeframe, options.countBack ?? DEFAULT_COUNT, signal, options)
  const name = `${request.symbol}/${timeframe}`
  const page = await readPage(request, 'first_page', `[首屏] ${name} 失败:`, t('dataUi.market.requestFailed'))
  const { meta } = page
  const received = page.liveCandle ? [...page.bars, page.liveCandle] : page.bars
  const candles = normalizeCandleSeries(received, request)
  checkSeriesStatus(meta, candles.length)
  if (isStillLoading(meta, timeframe, candles.length)) {
    throw createMarketDataError('KLINE_WARMING', t('dataUi.market.klineWarming'))
  }
  const [oldest, newest] = [candles[0], candles.at(-1)]
  if (!oldest) return emptyPage(name, meta)

  if (meta.stale && !options.forceRefresh && staleNotices.admit(seriesWarningKey(stock, timeframe))) {
    eventBus.emit('data:backend-stale', { symbol: symbolCodeKey(stock), timeframe, generatedAt: meta.generatedAt })
  }
  announceSeriesQuality(stock, timeframe, meta)
  if (candles.length < DIAGNOSED_BELOW_BARS && DIAGNOSED_TIMEFRAMES.includes(normalizeTimeframe(timeframe))) {
    logThinPage(name, received.length, candles, meta)
  }
  return {
    candles,
    liveCandle: newest === page.liveCandle ? newest : null,
    meta: normalizeCandleQualityMeta(meta),
    hasMore: page.hasMore,
    nextCursor: null,
    nextTime: page.nextTime ?? oldest.time,
  }
}

/** One page of the bars that start before `beforeMs`. */
export async function fetchEarlierCandlePage(
  symbol: StockInfo,
  timeframe: string,
  beforeMs: number,
  signal?: AbortSignal,
  options: Omit<FirstPageOptions, 'to' | 'forceRefresh'> = {},
): Promise<EarlierPageResult> {
  const stock = checkedInstrument(symbol, signal)
  demandTimeframe(stock, timeframe)
  const { countBack = DEFAULT_COUNT } = options
  const request = buildCandleRequest(stock, timeframe, countBack, signal, { ...options, to: beforeMs })
  const failureLine = `[翻页] ${request.symbol}/${timeframe} 失败:`
  const page = await readPage(request, 'history_page', failureLine, t('dataUi.market.earlierFailed'))
  const { meta, hasMore, noData, nextTime } = page
  const bars = closedBarsOf(page, request)
  const { degraded, adjustDegraded } = meta
  const result = { bars, noData, hasMore, degraded, adjustDegraded, nextTime, nextCursor: null }
  if (bars.length === 0 && !hasMore && meta.seriesQuality !== 'rejected' && meta.klineStatus !== 'warming') {
    return { ...result, noData: true, degraded: false, reason: 'boundary' }
  }
  checkSeriesStatus(meta, bars.length)
  return degraded ? { ...result, reason: 'degraded' } : result
}

/** The start of every read. Returns the instrument's normalised record. */
export function checkedInstrument(symbol: StockInfo, signal: AbortSignal | undefined): StockInfo {
  throwIfAborted(signal)
  const stock = normalizeStockInfo(symbol)
  if (!stock) throw createMarketDataError('SYMBOL_NOT_FOUND', t('dataUi.market.notInCatalog'))
  if (stock.availabilityStatus !== 'unsupported') return stock
  throw createMarketDataError('UNSUPPORTED_SYMBOL', t('dataUi.market.delistedOrUnsupported'))
}

/** A failure is logged after `failureLine`, and shown as `fallbackMessage` unless more is known of it. */
export async function readPage(
  request: CandleRequest,
  mode: PageMode,
  failureLine: string,
  fallbackMessage: string,
): Promise<BarsPage> {
  try {
    return await pageLoader.fetchPage(request, mode)
  } catch (error) {
    if (isAbortError(error) || error instanceof MarketDataError) throw error
    log.warn(failureLine, error)
    throw toMarketDataError(error, fallbackMessage)
  }
}

/** The page's usable closed bars that start before the request's time. */
export function closedBarsOf(page: BarsPage, request: CandleRequest): Candle[] {
  const bars = normalizeCandleSeries(page.bars, request)
  return bars.slice(0, countBefore(bars, request.to ?? Infinity))
}

/** A page without bars is no answer while the service says that it could not give one. */
export function checkSeriesStatus({ klineStatus }: CandlePageMeta, candleCount: number): void {
  if (candleCount > 0 || klineStatus === 'ok') return
  throw klineStatus === 'warming'
    ? createMarketDataError('KLINE_WARMING', t('dataUi.market.klineWarming'))
    : createMarketDataError('SOURCE_DEGRADED', t('dataUi.market.degradedNoData'))
}

function demandTimeframe(stock: StockInfo, timeframe: string): void {
  if (isTimeframeSupported(stock, timeframe)) return
  throw createMarketDataError('UNSUPPORTED_TIMEFRAME', t('dataUi.market.timeframeUnsupportedShort'))
}

/** A young listing has few bars too, but its history is "complete". */
function isStillLoading(meta: CandlePageMeta, timeframe: string, candleCount: number): boolean {
  if (!isSparse(timeframe, candleCount)) return false
  if (meta.historyState !== 'complete') return true
  return candleCount > 0 && (meta.seriesQuality === 'partial' || meta.klineStatus === 'warming')
}

function emptyPage(name: string, { degraded, source, mode }: CandlePageMeta): CandlePage {
  if (!degraded) return { candles: [], meta: { degraded: false, stale: false } }
  log.warn(`[首屏] ${name} 降级: bars=0`, { source, mode })
  throw createMarketDataError('SOURCE_DEGRADED', t('dataUi.market.degradedNoData'))
}

function logThinPage(name: string, receivedCount: number, candles: Candle[], { source }: CandlePageMeta): void {
  const dayCount = new Set(candles.map(({ time }) => Math.floor(time / DAY_MS))).size
  const firstTimes = candles.slice(0, 5).map(({ time }) => new Date(time).toISOString())
  log.warn(`[首屏诊断] ${name}`, { receivedCount, validCount: candles.length, dayCount, source, firstTimes })
}
