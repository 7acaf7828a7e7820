import { countBefore } from '#market-data/bars/candleFacts.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import type { MarketState } from '#packages/core/wire/bars.ts'
import type { SliceAccess } from '#state/workspace/AppState.ts'
import { isExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import {
  assignChartSlotSymbols,
  chartCountOf,
  chartTimeframeOf,
  ownSymbolOf,
  withSlot,
} from '#state/workspace/symbols/chartSlots.ts'
import {
  chartIdOf,
  createEmptyChartSession,
  type ChartFreshness,
  type ChartSession,
  type KlineStatus,
  type MarketAuthority,
  type RealtimeTailUpdateKind,
} from './ChartSession.ts'
import {
  joiningHistory,
  mergeTail,
  nextRequestId,
  retarget,
  showsSymbol,
  showsTimeframe,
  withBars,
} from './sessionSeries.ts'

/** A write that names an older request, or another symbol or timeframe than the session's, stores nothing. */
export interface SessionWriteOptions {
  requestId?: number | null
  symbol?: StockInfo | null
  timeframe?: string
  marketAuthority?: MarketAuthority | null
  marketState?: MarketState | undefined
  freshness?: ChartFreshness
  klineStatus?: KlineStatus
}

export interface ReplaceCandlesOptions extends SessionWriteOptions {
  /** Keeps the pages that were loaded before the new bars, as long as they join them. */
  preserveEarlierHistory?: boolean
  /** The series begins with these bars. */
  noMoreHistory?: boolean
  emptyMessage?: string | null
}

export interface PatchTailOptions extends SessionWriteOptions {
  realtimeTailUpdateKind?: RealtimeTailUpdateKind | null
}

export interface PrependCandlesOptions extends SessionWriteOptions {
  noMoreHistory?: boolean
}

/** The actions that return a boolean return whether the write was accepted. Bars are passed oldest first. */
export interface SessionSlice {
  /** The sessions by chart id. `reconcileChartSessions` keeps one for each chart of the grid. */
  chartSessions: Record<string, ChartSession>
  /** The keys are `symbolCodeKey` values. A symbol that is not loading has no entry. */
  loadingSymbols: Record<string, boolean>
  /** The qualified code of a symbol whose bars are to be read again. */
  forceRefreshSymbol: string | null

  /** Returns an empty session for a chart that has none. */
  getChartSession: (chartId: string) => ChartSession
  reconcileChartSessions: () => void
  /** Returns the request's id. Bars of the same series stay while it runs. */
  beginChartSessionRequest: (chartId: string, symbol: StockInfo | null, timeframe: string) => number
  /** Also ends the loading. The same request may store bars again, as fresh ones after cached ones. */
  replaceChartSessionCandles: (chartId: string, bars: readonly Candle[], options?: ReplaceCandlesOptions) => boolean
  /** Merges by time; `mergeCandleFact` decides between two facts of a bar. It is refused until the series has loaded. */
  patchChartSessionTail: (chartId: string, bars: readonly Candle[], options?: PatchTailOptions) => boolean
  appendChartSessionCandle: (chartId: string, bar: Candle, options?: PatchTailOptions) => boolean
  prependChartSessionCandles: (chartId: string, bars: readonly Candle[], options?: PrependCandlesOptions) => boolean
  finishChartSessionRequest: (chartId: string, requestId: number, options?: ReplaceCandlesOptions) => boolean
  /** A message also ends the loading, and the bars that are there stay. Null clears the error. */
  setChartSessionError: (chartId: string, message: string | null, options?: SessionWriteOptions) => boolean
  setChartSessionNoMoreHistory: (chartId: string, noMoreHistory: boolean) => void
  setSymbolLoading: (symbolKey: string, isLoading: boolean) => void
  /** Without a code it asks for the main chart's symbol. */
  triggerForceRefresh: (qualifiedCode?: string) => void
  clearForceRefresh: () => void
}

/** A selector may call `getChartSession`, so it must return the same empty session each time. */
const emptySessions = new Map<string, ChartSession>()

export function createSessionSlice({ get, set, save }: SliceAccess): SessionSlice {
  const put = (session: ChartSession) => set({ chartSessions: { ...get().chartSessions, [session.chartId]: session } })

  /** `change` returns null to refuse the write. */
  function write(
    chartId: string,
    options: SessionWriteOptions,
    change: (session: ChartSession) => ChartSession | null,
  ) {
    const session = get().chartSessions[chartId]
    const next = session && isMeantFor(session, options) ? change(session) : null
    if (next && next !== session) put(next)
    return next !== null
  }

  const writeTail = (
    mode: 'append' | 'patchTail',
    chartId: string,
    bars: readonly Candle[],
    options: PatchTailOptions,
  ) =>
    write(chartId, options, (session) => {
      if (session.seriesSymbolKey === null) return null
      const change = mergeTail(session, bars, mode)
      if (!change) return withStatus(session, options)
      const patched = withBars(session, change, options.realtimeTailUpdateKind)
      const hadBars = change.mode !== 'replace' || session.candles.length > 0
      return withStatus(hadBars ? patched : { ...patched, ...loadedStatus(change.candles) }, options)
    })

  return {
    chartSessions: {},
    loadingSymbols: {},
    forceRefreshSymbol: null,

    getChartSession(chartId) {
      const session = get().chartSessions[chartId] ?? emptySessions.get(chartId)
      return session ?? emptySessions.set(chartId, createEmptyChartSession(chartId)).get(chartId)!
    },

    reconcileChartSessions() {
      const state = get()
      // A chart without a symbol of its own keeps the one it shows, so that opening a symbol moves no other chart.
      const preferredSymbols = state.chartBorrowedSymbols
      const symbols = assignChartSlotSymbols(state, chartCountOf(state.chartLayout), { preferredSymbols })
      const chartBorrowedSymbols = symbols.reduce(
        (borrowed, symbol, index) => (ownSymbolOf(state, index) ? borrowed : withSlot(borrowed, index, symbol)),
        preferredSymbols,
      )
      const sessions = symbols.map((symbol, index) => {
        const session = state.getChartSession(chartIdOf(index))
        if (isExternalFeedChart(session.chartId) && showsSymbol(session, symbol)) return session
        return retarget(session, symbol, chartTimeframeOf(state, index, symbol))
      })
      const changed = sessions.filter((session) => session !== state.chartSessions[session.chartId])
      const isSame = changed.length === 0 && sessions.length === Object.keys(state.chartSessions).length
      const chartSessions = Object.fromEntries(sessions.map((session) => [session.chartId, session]))
      save({ chartBorrowedSymbols }, { chartSessions: isSame ? state.chartSessions : chartSessions })
      for (const { chartId, symbol, timeframe } of changed) get().prepareReplaySeriesChange(chartId, symbol, timeframe)
    },

    beginChartSessionRequest(chartId, symbol, timeframe) {
      const current = get().getChartSession(chartId)
      // The session keeps the workspace's own record, which may know more than the loader's copy.
      const session = retarget(current, showsSymbol(current, symbol) ? current.symbol : symbol, timeframe)
      const requestId = nextRequestId()
      const freshness = session.candles.length > 0 ? 'refreshing' : session.freshness
      put({ ...session, requestId, freshness, loading: true, error: null, emptyMessage: null })
      return requestId
    },

    replaceChartSessionCandles: (chartId, bars, options = {}) =>
      write(chartId, options, (session) => {
        const earlier = options.preserveEarlierHistory ? joiningHistory(session.candles, bars) : []
        const candles = earlier.concat(bars)
        const beginsAlike = !!options.preserveEarlierHistory && candles[0]?.time === session.candles[0]?.time
        const replaced: ChartSession = {
          ...withBars(session, { candles, mode: 'replace' }),
          ...loadedStatus(bars),
          seriesSymbolKey: session.symbol && canonicalSymbolKey(session.symbol),
          seriesTimeframe: session.symbol && session.timeframe,
          loading: false,
          error: null,
          emptyMessage: options.emptyMessage ?? null,
          marketAuthority: null,
          noMoreHistory: options.noMoreHistory ?? (session.noMoreHistory && beginsAlike),
        }
        return withStatus(replaced, options)
      }),

    patchChartSessionTail: (chartId, bars, options = {}) => writeTail('patchTail', chartId, bars, options),
    appendChartSessionCandle: (chartId, bar, options = {}) => writeTail('append', chartId, [bar], options),

    prependChartSessionCandles: (chartId, bars, options = {}) =>
      write(chartId, options, (session) => {
        const first = session.candles[0]
        if (!first) return null
        const earlier = bars.slice(0, countBefore(bars, first.time))
        const change = { candles: earlier.concat(session.candles), mode: 'prepend' } as const
        const noMoreHistory = options.noMoreHistory ?? session.noMoreHistory
        return withStatus(patch(earlier.length > 0 ? withBars(session, change) : session, { noMoreHistory }), options)
      }),

    finishChartSessionRequest: (chartId, requestId, options = {}) =>
      write(chartId, { ...options, requestId }, (session) => {
        const emptyMessage = options.emptyMessage ?? session.emptyMessage
        return withStatus(patch(settled(session), { emptyMessage }), options)
      }),

    setChartSessionError: (chartId, error, options = {}) =>
      write(chartId, options, (session) => withStatus(patch(error ? settled(session) : session, { error }), options)),

    setChartSessionNoMoreHistory: (chartId, noMoreHistory) =>
      void write(chartId, {}, (session) => patch(session, { noMoreHistory })),

    setSymbolLoading(symbolKey, isLoading) {
      const { [symbolKey]: wasLoading = false, ...others } = get().loadingSymbols
      if (isLoading !== wasLoading) set({ loadingSymbols: isLoading ? { ...others, [symbolKey]: true } : others })
    },

    triggerForceRefresh(qualifiedCode) {
      const { currentSymbol } = get()
      set({ forceRefreshSymbol: qualifiedCode ?? (currentSymbol && toQualifiedCode(currentSymbol)) })
    },
    clearForceRefresh: () => set({ forceRefreshSymbol: null }),
  }
}

function isMeantFor(session: ChartSession, { requestId, symbol, timeframe }: SessionWriteOptions): boolean {
  return (
    (requestId ?? session.requestId) === session.requestId &&
    (symbol === undefined || showsSymbol(session, symbol)) &&
    (timeframe === undefined || showsTimeframe(session, timeframe))
  )
}

function loadedStatus(bars: readonly Candle[]): Pick<ChartSession, 'freshness' | 'klineStatus'> {
  return bars.length > 0 ? { freshness: 'fresh', klineStatus: 'ready' } : { freshness: 'empty', klineStatus: 'warming' }
}

/** Ends a request that brought no bars. Those from before were not confirmed, so they count as stale. */
function settled(session: ChartSession): ChartSession {
  const isWaiting = session.freshness === 'switching' || session.freshness === 'refreshing'
  const unconfirmed = session.candles.length > 0 ? 'stale' : 'empty'
  return patch(session, { loading: false, freshness: isWaiting ? unconfirmed : session.freshness })
}

function withStatus(session: ChartSession, options: SessionWriteOptions): ChartSession {
  return patch(session, {
    marketAuthority: options.marketAuthority ?? session.marketAuthority,
    marketState: options.marketState ?? session.marketState,
    freshness: options.freshness ?? session.freshness,
    klineStatus: options.klineStatus ?? session.klineStatus,
  })
}

/** Returns the same session when no field differs. */
function patch(session: ChartSession, fields: Partial<ChartSession>): ChartSession {
  const differs = Object.entries(fields).some(([field, value]) => value !== session[field as keyof ChartSession])
  return differs ? { ...session, ...fields } : session
}
