/*
 * Keeps resonance tags for the A-shares of the watchlist and lays the active chart's own vote over
 * them. Settings and shares form a query; while it has something to ask, an effect runs a refresh
 * loop whose partial updates are merged into the hook's state. A second hook compares the chart's
 * snapshot with the service's terms and, where they agree, replaces the tag of that one
 * instrument. Both sources meet under the canonical symbol key, so the keys must be built the same
 * way on either side.
 */
import { useEffect, useMemo, useState } from 'react'
import { useShallow } from 'zustand/shallow'
import { useStableValue } from '#app/kit/useStableValue.ts'
import {
  RESONANCE_DAILY_LOOKBACK_BARS,
  resonanceConfigSignature,
  type ResonanceSnapshot,
} from '#packages/core/analysis/resonance.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isAShareMarket } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'
import {
  ResonancePanelStore,
  useResonanceSnapshot,
  type ResonancePanelConfig,
} from '#state/analyses/ResonancePanelStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf, type MarketAuthority } from '#state/workspace/sessions/ChartSession.ts'
import { queryResonanceBatch, RESONANCE_TIMEFRAME, totalVotesOf, type ResonanceTag } from './queryResonanceBatch.ts'

const REFRESH_INTERVAL_MS = 300_000
/**
 * Measured from the start of the last load, whether or not it succeeded.
 */
const MIN_AGE_ON_RETURN_MS = 60_000

interface WatchlistResonanceState {
  /** The tags, by `canonicalSymbolKey`. */
  map: ReadonlyMap<string, ResonanceTag>
  status: 'idle' | 'loading' | 'loaded' | 'error'
  error: string | null
  aShareCount: number
  missingCount: number
  insufficientHistoryCount: number
}

interface ChartMeta {
  seriesSymbolKey: string | null
  timeframe: string
  seriesTimeframe: string | null
  candleCount: number
  lastCandleTime: number | undefined
  marketAuthority: Pick<MarketAuthority, 'requestedAdjustment'> | null
}

type Query = Pick<ResonancePanelConfig, 'mountedIndicators' | 'threshold'> & { shares: StockInfo[] }

const IDLE: WatchlistResonanceState = {
  map: new Map(),
  status: 'idle',
  error: null,
  aShareCount: 0,
  missingCount: 0,
  insufficientHistoryCount: 0,
}
/**
 * Differs from `IDLE` in its status: an enabled list with no shares or no enabled indicators
 * counts as loaded, not as waiting.
 */
const NOTHING_TO_ASK: WatchlistResonanceState = { ...IDLE, status: 'loaded' }

const log = createLogger('WatchlistResonance')

/** The tags of the watchlist's A-shares, kept fresh while it is enabled. */
export function useWatchlistResonance(enabled: boolean): WatchlistResonanceState {
  const { mountedIndicators, threshold } = ResonancePanelStore((state) => state.config)
  const watchlist = useAppStore((state) => state.watchlist)
  const shares = enabled ? watchlist.filter(({ market, type }) => type === 'stock' && isAShareMarket(market)) : []
  // The second argument identifies the query. The share keys are sorted in it, so moving a row of
  // the watchlist does not change it, while adding a share or changing the threshold does.
  const query = useStableValue(
    { shares, mountedIndicators, threshold },
    `${resonanceConfigSignature(threshold, mountedIndicators)}|${shares.map(canonicalSymbolKey).sort().join()}`,
  )
  const isAsked = shares.length > 0 && mountedIndicators.some((indicator) => indicator.enabled)
  const [state, setState] = useState(IDLE)
  // Setting state during render drops old tags before they can be shown. The comparison with the
  // one `IDLE` object ends the repetition: once it is set, the condition is false.
  if (!isAsked && state !== IDLE) setState(IDLE)

  // Updates are merged into the state before them, so a load can report its status without
  // clearing the tags on screen. The returned release runs when the query changes or the component
  // unmounts.
  useEffect(
    () => (isAsked ? keepFresh(query, (news) => setState((before) => ({ ...before, ...news }))) : undefined),
    [isAsked, query],
  )
  return enabled && !isAsked ? NOTHING_TO_ASK : state
}

/** The service's tags, with the chart's own vote for the instrument that it shows: that one follows every tick. */
export function useResonanceTags(enabled: boolean) {
  const settings = ResonancePanelStore((store) => store.config)
  const snapshot = useResonanceSnapshot(useAppStore(({ activeChartIndex }) => chartIdOf(activeChartIndex)))
  const isOn = enabled && settings.watchlistEnabled
  const state = useWatchlistResonance(isOn)
  // The selector builds a new object on each call. `useShallow` compares its fields and keeps the
  // old object when they are equal, so `tags` below is not rebuilt at each store update.
  const fromChart = useAppStore(
    useShallow(({ chartSessions, activeChartIndex, watchlist }) => {
      const session = chartSessions[chartIdOf(activeChartIndex)]
      if (!isOn || !session) return undefined
      const { symbol, candles } = session
      const meta = { ...session, candleCount: candles.length, lastCandleTime: candles.at(-1)?.time }
      const enabledCount = settings.mountedIndicators.filter((indicator) => indicator.enabled).length
      const tag = chartResonanceTagFor(symbol, meta, snapshot, settings.threshold, enabledCount)
      // The key is taken from the watchlist's own row for the instrument, because the service's
      // tags are keyed by those rows.
      return tag && { ...tag, key: canonicalSymbolKey(watchlist.find((row) => isSameInstrument(row, symbol))) }
    }),
  )
  // The chart's vote replaces an existing tag and never adds one. The map is copied because it
  // belongs to the React state.
  const tags = useMemo(
    () => (fromChart && state.map.has(fromChart.key) ? new Map(state.map).set(fromChart.key, fromChart) : state.map),
    [state.map, fromChart],
  )
  return {
    isOn,
    tags,
    sortActive: isOn && !!settings.uiState.watchlistSortActive && tags.size > 0,
    hasIssues: state.status === 'error' || state.missingCount + state.insufficientHistoryCount > 0,
  }
}

/** Returns the chart's vote only if it is the vote that the service would give for the same bars and settings. */
export function chartResonanceTagFor(
  currentSymbol: StockInfo | null,
  chart: ChartMeta,
  snapshot: ResonanceSnapshot | null | undefined,
  threshold: number,
  totalEnabledIndicators: number,
): (ResonanceTag & Pick<ResonanceSnapshot, 'votes'>) | undefined {
  if (!currentSymbol || !snapshot) return undefined
  // Both the loaded series and the vote must belong to the symbol. While a chart changes its
  // symbol, either may still be that of the previous one.
  const isOfSymbol = [chart.seriesSymbolKey, snapshot.productIdentityKey].every(
    (key) => key === canonicalSymbolKey(currentSymbol),
  )
  const isDaily = [chart.timeframe, chart.seriesTimeframe, snapshot.timeframe].every(
    (timeframe) => timeframe === RESONANCE_TIMEFRAME,
  )
  // The sample must be as long as the service's would be. With a lookback of 300, a chart of 900
  // candles needs a sample of 300, and one of 120 candles needs 120. The equal end time rules out
  // a vote from before the latest candle.
  const isOfBars =
    chart.candleCount > 0 &&
    // The service votes on forward-adjusted bars.
    chart.marketAuthority?.requestedAdjustment === 'qfq' &&
    chart.lastCandleTime === snapshot.dataEnd &&
    snapshot.sampleSize === Math.min(RESONANCE_DAILY_LOOKBACK_BARS, chart.candleCount)
  // The declared number of indicators and the sum of the votes must both equal the enabled count.
  // With three enabled, 2 long and 1 neutral pass, but 2 long alone do not.
  const isOfSettings =
    snapshot.threshold === threshold &&
    [snapshot.totalEnabledIndicators, totalVotesOf(snapshot)].every((count) => count === totalEnabledIndicators)
  const { state, longVotes, shortVotes, neutralVotes, votes } = snapshot
  return isOfSymbol && isDaily && isOfBars && isOfSettings
    ? { state, longVotes, shortVotes, neutralVotes, votes }
    : undefined
}

/**
 * Loads at once, then at each interval, on a late enough return to the page, and when
 * `returnRetry` asks for it. A new load aborts the one before, so at most one may report. The
 * release stops the triggers and aborts the open request.
 */
function keepFresh({ shares, ...settings }: Query, show: (news: Partial<WatchlistResonanceState>) => void): Release {
  const items = shares.map((share) => ({ ...share, key: canonicalSymbolKey(share) }))
  let request: AbortController | undefined
  let startedAt = 0
  const returnRetry = new ReturnRetry(() => void load())

  async function load(): Promise<void> {
    request?.abort()
    // Each load holds its own signal. Checking the shared `request` after the wait would test the
    // newest load instead.
    const { signal } = (request = new AbortController())
    startedAt = Date.now()
    show({ status: 'loading', aShareCount: items.length })
    try {
      const { results, errors } = await queryResonanceBatch(items, { ...settings, signal })
      // An answer can still arrive after the abort. It must neither overwrite a newer load's tags
      // nor reset the retry.
      if (signal.aborted) return
      returnRetry.reset()
      const map = new Map(Object.entries(results))
      const insufficientHistoryCount = Object.values(errors).filter((error) => error === 'insufficient_history').length
      // Whatever is neither tagged nor short of history counts as missing: of 10 shares with 7
      // tags and 2 short histories, 1 is missing.
      show({
        map,
        status: 'loaded',
        error: null,
        insufficientHistoryCount,
        missingCount: items.length - map.size - insufficientHistoryCount,
      })
    } catch (failure) {
      if (signal.aborted) return
      log.warn('fetchResonance failed', failure)
      returnRetry.after(failure)
      // The map is left out, so the tags of the last successful load stay visible beside the
      // error.
      show({ status: 'error', error: messageOf(failure) })
    }
  }

  void load()
  const interval = setInterval(() => void load(), REFRESH_INTERVAL_MS)
  return releaseAll(
    pageVisibility.onChange(() => {
      // A return 20 seconds after the last start loads nothing; one after 90 seconds does.
      if (!pageVisibility.isPageHidden() && Date.now() - startedAt >= MIN_AGE_ON_RETURN_MS) void load()
    }),
    () => clearInterval(interval),
    returnRetry,
    () => request?.abort(),
  )
}
