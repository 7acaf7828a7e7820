import { createContext, useContext } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { getKlineService, type KlineService } from '#market-data/bars/KlineService.ts'
import type { RequestPriority } from '#market-data/bars/RequestThrottler.ts'
import type { CandleQualityMeta } from '#market-data/facade/candleQuality.ts'
import { asKnownMarketDataError, describeMarketDataError } from '#market-data/facade/MarketDataError.ts'
import { buildSymbolInfo, parseSymbolText, type ChartSymbolInfo } from '#market-data/instruments/chartSymbolInfo.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { DAY_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isExternalFeedSymbol } from '#state/workspace/externalFeeds.ts'
import type { KlineStatus } from '#state/workspace/sessions/ChartSession.ts'
import { DATAFEED_CONFIGURATION } from './datafeedConfiguration.ts'
import { resolvePresentationState } from './seriesStatus.ts'

/** A period that ended longer ago is not answered with the newest bars. */
const RECENT_PERIOD_MS = 2 * DAY_MS
const ABORTED = 'AbortError'

export interface PeriodParams {
  /** Both `from` and `to` are in seconds. */
  from: number
  to: number
  /** Takes the place of `to` for an earlier page. */
  toMs?: number
  countBack: number
  /** True asks for the newest bars, and false for the page before `to`. */
  firstDataRequest: boolean
  signal?: AbortSignal | undefined
  forceRefresh?: boolean | undefined
  bypassLocalCache?: boolean | undefined
  requestPriority?: RequestPriority | undefined
}

/** An earlier page has only `noData`, `nextTime` and `reason`. */
interface BarsMeta extends Partial<CandleQualityMeta> {
  noData: boolean
  reason?: string | undefined
  nextTime?: number | undefined
  presentationState?: KlineStatus
}

export interface BarsAnswer {
  /** The bars, oldest first. */
  bars: Candle[]
  meta: BarsMeta
}

interface Subscription {
  symbolKey: string
  resolution: string
  onBars: (bars: Candle[]) => void
}

const log = createLogger('DefaultDatafeedAdapter')

/**
 * The bar service as the charts see it. It serves a chart's newest bars and its earlier pages, and passes on the bars
 * that the service finds in the background. The bar service has room for one such listener, so a page has one adapter:
 * get it from `useDatafeed`.
 */
export class DefaultDatafeedAdapter {
  private readonly subscriptions = new Map<string, Subscription>()
  private readonly seriesSubscriptions = new Map<string, Subscription>()
  private disposed = false

  constructor(readonly dataService: KlineService = getKlineService()) {}

  onReady(callback: (configuration: typeof DATAFEED_CONFIGURATION) => void): void {
    setTimeout(() => callback(DATAFEED_CONFIGURATION))
  }

  /** Finds nothing. Instruments are searched in the catalogue. */
  searchSymbols(_query: string, _exchange: string, _type: string, callback: (found: StockInfo[]) => void): void {
    setTimeout(() => callback([]))
  }

  resolveSymbol(name: string, onResolved: (info: ChartSymbolInfo) => void, onError: (text: string) => void): void {
    setTimeout(() => {
      const parsed = parseSymbolText(name)
      if (parsed) onResolved(buildSymbolInfo(parsed.code, parsed.market))
      else onError(t('dataUi.datafeed.unresolvedSymbol', { name }))
    })
  }

  /** `onError` gets "AbortError" for a cancelled read. Its second argument is the failure behind the text, if any. */
  getBars(
    symbolInfo: StockInfo,
    resolution: string,
    period: PeriodParams,
    onResult: (bars: Candle[], meta: BarsMeta) => void,
    onError: (text: string, failure?: unknown) => void,
  ): void {
    if (isExternalFeedSymbol(symbolInfo)) return onError('external-feed')
    const symbol = toStockInfo(symbolInfo)
    const read = period.firstDataRequest
      ? this.readNewest(symbol, resolution, period)
      : this.readEarlier(symbol, resolution, period)
    read.then(
      (answer) => (typeof answer === 'string' ? onError(answer) : onResult(answer.bars, answer.meta)),
      (failure: unknown) => onError(reportFailure(failure, seriesName(symbol, resolution), period), failure),
    )
  }

  /** `onTick` gets the last of the new bars. */
  subscribeBars(symbolInfo: StockInfo, resolution: string, onTick: (bar: Candle) => void, subscriberId: string): void {
    if (this.disposed || isExternalFeedSymbol(symbolInfo)) return
    this.subscriptions.set(
      subscriberId,
      subscriptionOf(symbolInfo, resolution, (bars) => onTick(bars.at(-1)!)),
    )
    this.ensureIncrementalBridge()
    log.info(`[subscribeBars] ${seriesName(symbolInfo, resolution)} guid=${subscriberId}`)
  }

  unsubscribeBars(subscriberId: string): void {
    if (!this.subscriptions.delete(subscriberId)) return
    this.ensureIncrementalBridge()
    log.info(`[unsubscribeBars] guid=${subscriberId}`)
  }

  subscribeSeriesUpdates(
    symbolInfo: StockInfo,
    resolution: string,
    onSeriesUpdate: (bars: Candle[]) => void,
    subscriberId: string,
  ): void {
    if (this.disposed) return
    this.seriesSubscriptions.set(subscriberId, subscriptionOf(symbolInfo, resolution, onSeriesUpdate))
    this.ensureIncrementalBridge()
    log.info(`[subscribeSeriesUpdates] ${seriesName(symbolInfo, resolution)} guid=${subscriberId}`)
  }

  unsubscribeSeriesUpdates(subscriberId: string): void {
    if (!this.seriesSubscriptions.delete(subscriberId)) return
    this.ensureIncrementalBridge()
    log.info(`[unsubscribeSeriesUpdates] guid=${subscriberId}`)
  }

  /** Ends the subscriptions. `getBars` goes on working. */
  dispose(): void {
    this.disposed = true
    this.subscriptions.clear()
    this.seriesSubscriptions.clear()
    this.ensureIncrementalBridge()
  }

  private async readNewest(symbol: StockInfo, resolution: string, period: PeriodParams): Promise<BarsAnswer> {
    const { signal, forceRefresh, bypassLocalCache, requestPriority, countBack } = period
    const requestReason = forceRefresh ? 'forced-refresh' : 'first-paint'
    const options = { forceRefresh, bypassLocalCache, requestPriority, countBack, requestReason }
    const { candles, meta } = await this.dataService.getCandlesWithMeta(symbol, resolution, signal, options)
    const name = { symbol: toQualifiedCode(symbol), resolution }
    const bars = countBack > 0 ? candles.slice(-countBack) : recoverInitialBarsIfRangeEmpty(candles, period, name)
    const noData = bars.length === 0
    const reason = meta.degradedReason ?? (noData ? 'no_data' : undefined)
    return { bars, meta: { ...meta, noData, reason, presentationState: resolvePresentationState(meta, !noData) } }
  }

  /** Returns a text when the page could not be had. */
  private async readEarlier(symbol: StockInfo, resolution: string, period: PeriodParams): Promise<BarsAnswer | string> {
    const { toMs, to, countBack, signal, requestPriority } = period
    const beforeMs = Math.max(0, isFiniteNumber(toMs) ? toMs : to * SECOND_MS)
    const page = await this.dataService.getEarlierCandles(symbol, resolution, beforeMs, countBack, signal, {
      requestPriority,
    })
    const { candles: bars, nextTime, reason } = page
    switch (page.status) {
      case 'ok':
        return { bars, meta: { noData: false, nextTime } }
      case 'boundary':
        return { bars, meta: { noData: true, nextTime, reason } }
      case 'aborted':
        return ABORTED
      case 'error':
        log.warn(`[getBars] 数据源返回错误: ${reason || '未知'}`)
        return reason || t('dataUi.datafeed.earlierFailed')
    }
  }

  /** Listens to the bar service exactly while somebody has subscribed. */
  private ensureIncrementalBridge(): void {
    const all = [...this.subscriptions.values(), ...this.seriesSubscriptions.values()]
    if (all.length === 0) return this.dataService.setOnIncrementalUpdate(null)
    this.dataService.setOnIncrementalUpdate((key, timeframe, bars) => {
      for (const { symbolKey, resolution, onBars } of all) {
        if (bars.length > 0 && symbolKey === key && resolution === timeframe) onBars(bars)
      }
    })
  }
}

let shared: DefaultDatafeedAdapter | undefined

onStartFresh(() => (shared = undefined))

export const DatafeedContext = createContext<DefaultDatafeedAdapter | null>(null)
DatafeedContext.displayName = 'DatafeedContext'

export function getDatafeed(): DefaultDatafeedAdapter {
  return (shared ??= new DefaultDatafeedAdapter())
}

export function useDatafeed(): DefaultDatafeedAdapter {
  return useContext(DatafeedContext) ?? getDatafeed()
}

/** `getBars` as a promise, for a period that ends now. It rejects with the error's text, and the failure as its cause. */
export function readBars(
  datafeed: DefaultDatafeedAdapter,
  { symbol, timeframe }: { symbol: StockInfo; timeframe: string },
  period: Omit<PeriodParams, 'from' | 'to'>,
): Promise<BarsAnswer> {
  return new Promise((resolve, reject) =>
    datafeed.getBars(
      symbol,
      timeframe,
      { from: 0, to: Math.floor(Date.now() / SECOND_MS) + 1, ...period },
      (bars, meta) => resolve({ bars, meta }),
      (text, cause) => reject(new Error(text, { cause })),
    ),
  )
}

/** Returns the record in the spelling under which the charts' series are cached. */
export function toStockInfo(symbolInfo: StockInfo): StockInfo {
  return normalizeStockInfo(symbolInfo, { codeStyle: 'compact' }) ?? symbolInfo
}

function subscriptionOf(symbolInfo: StockInfo, resolution: string, onBars: Subscription['onBars']): Subscription {
  return { symbolKey: canonicalSymbolKey(toStockInfo(symbolInfo)), resolution, onBars }
}

function seriesName(symbol: StockInfo, resolution: string): string {
  return `${toQualifiedCode(symbol)}/${resolution}`
}

/** A first request that names no count gets every bar, provided that its period is a recent one. */
function recoverInitialBarsIfRangeEmpty(bars: Candle[], { from, to }: PeriodParams, name: object): Candle[] {
  const [fromMs, toMs, nowMs] = [from * SECOND_MS, to * SECOND_MS, Date.now()]
  if (bars.length === 0 || toMs < nowMs - RECENT_PERIOD_MS || fromMs > nowMs) return []
  log.warn('[K线首屏时间窗过滤为空，回退最近数据]', {
    ...name,
    rawRowCount: bars.length,
    fromMs,
    toMs,
    firstBarTime: bars[0]!.time,
    lastBarTime: bars.at(-1)!.time,
    fallbackReason: 'initial_period_filter_empty',
  })
  return [...bars]
}

/** Logs the failure as loudly as it deserves, and returns its text. */
function reportFailure(failure: unknown, name: string, { firstDataRequest: isFirst }: PeriodParams): string {
  const known = asKnownMarketDataError(failure)
  if (known) {
    const text = describeMarketDataError(known.code, known.message)
    log.info(`[getBars] ${isFirst ? '命中预期数据问题' : '加载更早数据命中预期数据问题'}: ${name}`, text)
    return text
  }
  if (isAbortError(failure) || /operation was aborted/i.test(messageOf(failure))) return ABORTED
  log.warn(`[getBars] ${isFirst ? '首次请求失败' : '加载更早数据失败'}: ${name}`, failure)
  return messageOf(failure)
}
