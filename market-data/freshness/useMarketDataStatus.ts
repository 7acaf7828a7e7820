import { useEffect, useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useIsResting } from '#app/kit/useIsResting.ts'
import { useStableValue } from '#app/kit/useStableValue.ts'
import { getKlineService } from '#market-data/bars/KlineService.ts'
import { isBackwardAdjusted } from '#market-data/charts/livePriceFactor.ts'
import { toMarketDataError } from '#market-data/facade/MarketDataError.ts'
import { fetchQuoteSnapshots, quoteMapKey, type FacadeQuote } from '#market-data/facade/quoteSnapshots.ts'
import { MarketInstrumentResolutionError } from '#market-data/instruments/resolveInstrument.ts'
import { isPollingFallbackSymbol, usePollingFallbackSet } from '#market-data/live/liveStatus.ts'
import { ingestSnapshotQuote } from '#market-data/quotes/quotesStore.ts'
import { startVisibilityAwarePoll } from '#market-data/quotes/startVisibilityAwarePoll.ts'
import { useQuote } from '#market-data/quotes/useQuote.ts'
import {
  fetchDailyBasicWithFallback,
  nextDailyBasicAtMs,
  hasDailyBasics,
  type DailyBasic,
} from '#market-data/reference/trading/dailyBasic.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { readThroughOutage, ReturnRetry } from '#services/http/readThroughOutage.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { selectActiveCandles, selectActiveTimeframe, selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { classifyQuoteSource, describeDataFreshness, freshnessTag, type FreshnessTag } from './describeDataFreshness.ts'

const TAG_INTERVAL_MS = { waiting: 1000, settled: 20_000 }
const QUOTE_POLL_MS = 15_000

/** What decides where a quote is read, and where the daily statistics are. */
const QUOTE_FIELDS = [
  'code',
  'type',
  'market',
  'instrumentId',
  'displaySymbol',
  'catalogSource',
  'quoteSource',
  'klineSource',
  'availabilityStatus',
] as const
const DAILY_FIELDS = ['code', 'type', 'market'] as const

const NO_CANDLES: readonly Candle[] = []

interface HttpQuote {
  /** The record that was read. The rest says nothing about another one. */
  symbol?: StockInfo
  item?: FacadeQuote
  updatedAt?: number
  error?: string
  /** The service has answered, and has no quote. */
  isMissing?: boolean
  /** The service has answered, and gives quotes to accounts alone. */
  asksToSignIn?: boolean
}

/** With `includeCandles`, the calling component renders again at every tick. */
export function useActiveChartSession({ includeCandles = true } = {}) {
  return {
    chartId: useAppStore((state) => chartIdOf(state.activeChartIndex)),
    currentSymbol: useAppStore(selectCurrentStock),
    timeframe: useAppStore(selectActiveTimeframe),
    candles: useAppStore((state) => (includeCandles ? selectActiveCandles(state) : NO_CANDLES)),
    lastCandle: useAppStore((state) => (includeCandles ? selectActiveCandles(state).at(-1) : undefined)),
  }
}

/**
 * The active chart's quote and daily statistics, and the tag that says how current its data is.
 *
 * The quote is the one in `quotesStore.ts`. The stream keeps it moving, to which `subscribeChartsToStream` subscribes
 * every chart's instrument, and where the stream doesn't serve one, the polls of `charts/quotes/` and of this hook do.
 */
export function useMarketDataStatus({ enabled = true } = {}) {
  const { currentSymbol, timeframe, lastCandle } = useActiveChartSession({ includeCandles: enabled })
  const symbol = enabled ? currentSymbol : null
  const quote = useQuote(symbol)
  const asked = useIsResting(symbolCodeKey(symbol)) ? symbol : null
  const { item, error, isMissing, asksToSignIn = false, updatedAt } = useHttpQuote(asked)
  const dailyBasic = useDailyBasic(asked)
  const seriesTag = useSeriesTag(symbol, timeframe, lastCandle?.time)
  const isEmpty = useAppStore(hasLoadedWithoutBars)
  usePollingFallbackSet()

  const hasFailed = error !== undefined && !asksToSignIn
  const quoteDegraded = hasFailed && classifyQuoteSource(symbol) === 'poll'
  const isSameQuote = !!item && item.time === quote?.timestamp && item.price === quote?.price

  function tag(): FreshnessTag | null {
    if (!enabled) return freshnessTag('loading', 'panelExtras.marketData.loading')
    if (!symbol) return freshnessTag('loading', 'panelExtras.marketData.notSelected')
    // Without bars either, "loading" would never end.
    const hasNothing = hasFailed && seriesTag?.level === 'loading'
    if (quoteDegraded || hasNothing) {
      if (quoteDegraded ? item : quote)
        return freshnessTag('delayed', 'panelExtras.marketData.delayed', 'panelExtras.marketData.delayedDetail')
      return isMissing
        ? freshnessTag('loading', 'panelExtras.marketData.quoteMissing')
        : freshnessTag('loading', 'panelExtras.marketData.offline', 'panelExtras.marketData.offlineDetail')
    }
    // A new share has no bars before its first session, and a chart that says so is waiting for nothing.
    if (seriesTag?.level === 'loading' && isEmpty) return null
    const isPolled =
      isPollingFallbackSymbol(symbol) && (seriesTag?.level === 'realtime' || seriesTag?.level === 'delayed')
    return isPolled
      ? freshnessTag('delayed', 'rightPanel.row.staleQuote', 'rightPanel.row.pollingFallbackTooltip')
      : seriesTag
  }

  return {
    currentSymbol,
    // Panels show its prices while there is no quote.
    lastCandle: symbol && isBackwardAdjusted(symbol) ? undefined : lastCandle,
    dailyBasic,
    quoteSnapshot: quote && { ...(isSameQuote && item), ...quote, time: quote.timestamp },
    quoteError: error ?? null,
    quoteDegraded,
    quoteUpdatedAt: updatedAt ?? null,
    // A mainland future is measured against its previous settlement, which the stored quote has taken into account.
    change: quote?.change ?? null,
    changePercent: quote?.changePercent ?? null,
    freshnessTag: tag(),
  }
}

function hasLoadedWithoutBars(state: AppState): boolean {
  const { candles, error, loading, freshness } = state.getChartSession(chartIdOf(state.activeChartIndex))
  return candles.length === 0 && !error && !loading && freshness !== 'switching' && freshness !== 'refreshing'
}

/** The bar service announces no change of a series' age, so it is asked at intervals, and after each load and new bar. */
function useSeriesTag(
  symbol: StockInfo | null,
  timeframe: string,
  lastBarTime: number | undefined,
): FreshnessTag | null {
  const { locale } = useI18n()
  const isLoading = useAppStore((state) => !!state.loadingSymbols[symbolCodeKey(symbol)])
  const [tag, setTag] = useState<FreshnessTag | null>(null)
  useEffect(() => {
    if (!symbol) return undefined
    const timer = new Timer()
    const hasBars = lastBarTime !== undefined && !isLoading
    const read = () => {
      const status = getKlineService().getFreshnessStatus(symbol, timeframe)
      // The service forgets a series that nobody has asked for in a while, though the chart still shows it.
      const isForgotten = status.state === 'empty' && hasBars
      const next = describeDataFreshness(symbol, timeframe, isForgotten ? { ...status, state: 'stale' } : status)
      setTag(next)
      const isWaiting = next?.level === 'updating' || next?.level === 'loading'
      timer.start(isWaiting ? TAG_INTERVAL_MS.waiting : TAG_INTERVAL_MS.settled, read)
    }
    read()
    return () => timer.clear()
  }, [symbol, timeframe, lastBarTime, isLoading, locale])
  // The intraday view reads its own minutes, of which the service keeps no age.
  return timeframe === 'intraday' ? null : tag
}

/** An instrument's record is replaced by a fuller one soon after it was opened, which is no reason to read again. */
function readFieldsOf(symbol: StockInfo | null, fields: readonly (keyof StockInfo)[]): string {
  return JSON.stringify(symbol && fields.map((field) => symbol[field]))
}

function useHttpQuote(given: StockInfo | null): HttpQuote {
  const symbol = useStableValue(given, readFieldsOf(given, QUOTE_FIELDS))
  const [known, setKnown] = useState<HttpQuote>({})
  useEffect(() => {
    const sourceClass = classifyQuoteSource(symbol)
    if (!symbol || sourceClass === 'none') return undefined
    let latest: HttpQuote = { symbol }
    let isReading = false
    let isCurrent = true
    const returnRetry = new ReturnRetry(() => void read())
    const read = async () => {
      if (isReading) return
      isReading = true
      const { item, failure, ...missing } = await readQuote(symbol)
      isReading = false
      if (!isCurrent) return
      if (item) returnRetry.reset()
      else returnRetry.after(failure)
      if (item) ingestSnapshotQuote(symbol, item, 'http')
      setKnown((latest = item ? { symbol, item, updatedAt: Date.now() } : { ...latest, ...missing }))
    }
    void read()
    const poll = sourceClass === 'poll' ? startVisibilityAwarePoll(read, QUOTE_POLL_MS) : () => {}
    return releaseAll(returnRetry, poll, () => (isCurrent = false))
  }, [symbol])
  return known.symbol === symbol ? known : {}
}

/** The latest daily statistics, or null for an instrument without them, for a guest, and when they can't be read. */
function useDailyBasic(given: StockInfo | null): DailyBasic | null {
  const symbol = useStableValue(given, readFieldsOf(given, DAILY_FIELDS))
  const isLoggedIn = useAuthStore((auth) => auth.isLoggedIn)
  const [known, setKnown] = useState<{ symbol: StockInfo; dailyBasic: DailyBasic | null }>()
  const [renewals, setRenewals] = useState(0)
  useEffect(() => {
    if (!symbol || !isLoggedIn || !hasDailyBasics(symbol)) return undefined
    const renewal = new Timer()
    const read = readThroughOutage(
      () => fetchDailyBasicWithFallback(symbol),
      (dailyBasic) => {
        setKnown({ symbol, dailyBasic })
        renewal.startAt(nextDailyBasicAtMs(dailyBasic?.tradeDate, Date.now()), () => setRenewals((count) => count + 1))
      },
    )
    return releaseAll(read, () => renewal.clear())
  }, [symbol, isLoggedIn, renewals])
  return isLoggedIn && known?.symbol === symbol ? (known?.dailyBasic ?? null) : null
}

async function readQuote(symbol: StockInfo): Promise<Omit<HttpQuote, 'symbol'> & { failure?: unknown }> {
  try {
    const item = (await fetchQuoteSnapshots([symbol]))[quoteMapKey(symbol)]
    return item ? { item } : { error: t('panelExtras.marketData.quoteMissing'), isMissing: true }
  } catch (failure) {
    const isMissing = failure instanceof MarketInstrumentResolutionError
    const error = messageOf(failure) || t('panelExtras.marketData.quoteUnavailable')
    const asksToSignIn = toMarketDataError(failure, error).code === 'AUTH_REQUIRED'
    return { error, isMissing, asksToSignIn, failure }
  }
}
