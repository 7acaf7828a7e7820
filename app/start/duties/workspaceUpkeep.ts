// What every workspace needs once it has loaded: an instrument, a timeframe that the instrument has, and no indicators
// left over from early versions. The stores are watched directly, because a render may miss a quick change of user.
import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { chartOnlyQuery, type ChartOnlyQuery } from '#app/platform/chartOnlyQuery.ts'
import { importUntilLoaded } from '#app/platform/importWithRecovery.ts'
import { beginWaitForFirstBars } from '#chart/host/firstBars.ts'
import { catalogInstrumentToStockInfo } from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import { inferInstrumentType, parseSymbolText } from '#market-data/instruments/chartSymbolInfo.ts'
import { instrumentLookupOf } from '#market-data/instruments/instrumentLookup.ts'
import { resolveInstrumentStatus } from '#market-data/instruments/resolveInstrument.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { DEFAULT_SYMBOL } from '#state/watchlist/watchlistItems.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isLegacyDefaultIndicatorSet } from '#state/workspace/charts/indicatorLists.ts'
import { persistAppStoreKey } from '#state/workspace/persistAppStoreKey.ts'
import { DEFAULT_TIMEFRAME } from '#state/workspace/sessions/ChartSession.ts'
import { coerceWorkspaceTimeframes } from '#state/workspace/symbols/coerceWorkspaceTimeframes.ts'
import { selectChartSymbol, setChartOnlySymbol, showSingleChart } from '#state/workspace/symbols/openSymbol.ts'

const EMBED_SYMBOL = { text: '600519.SH', name: '贵州茅台' }
/** Longer than any instrument's identifier. The rest would only fill the title and the requests. */
const MAX_SYMBOL_TEXT_LENGTH = 64
/** The page waits on its boot screen for the catalogue's answer. After this long, it goes by the text's spelling. */
const CATALOGUE_WAIT_MS = 3000
/** Only the catalogue knows the market of a text such as AAPL, so a slow answer is worth more time. */
const MARKET_WAIT_MS = 10_000
/** Shares of the mainland and of Hong Kong have numbers for codes. */
const US_TICKER = /^[a-z]{1,5}(?:[.-][a-z])?$/i

const log = createLogger('FirstSymbol')

/** `isDone` says that the current user's workspace has loaded and shows its first instrument. */
export const useFirstSymbolStore = create(() => ({ isDone: false }))
storeStartsFresh(useFirstSymbolStore)

export function startWorkspaceUpkeep(query = chartOnlyQuery): Release {
  let opening: AbortController | undefined

  function follow(): void {
    const isReady = isWorkspaceReady(query)
    if (isReady === (opening !== undefined)) return
    opening?.abort()
    opening = isReady ? new AbortController() : undefined
    if (opening) return void prepareWorkspace(query, opening.signal)
    // The next user's workbench, too, begins with its charts. All at once would hold up the page.
    beginWaitForFirstBars()
    useFirstSymbolStore.setState({ isDone: false })
  }

  follow()
  return releaseAll(
    useAuthStore.subscribe(follow),
    useAppStore.subscribe(follow),
    useAppStore.subscribe((state, before) => {
      if (useFirstSymbolStore.getState().isDone && showsOtherSeries(state, before)) coerceWorkspaceTimeframes()
    }),
    () => opening?.abort(),
  )
}

/** The main chart's session changes only after its instrument, which is too late: the old timeframe would load. */
function showsOtherSeries(state: AppState, before: AppState): boolean {
  if (state.timeframe !== before.timeframe || state.currentSymbol !== before.currentSymbol) return true
  if (state.chartSessions === before.chartSessions) return false
  return Object.values(state.chartSessions).some(({ chartId, symbol, timeframe }) => {
    const old = before.chartSessions[chartId]
    return symbol !== old?.symbol || timeframe !== old.timeframe
  })
}

/** A chart tab waits for the session too, since the catalogue answers only users. An embedded chart waits for nobody. */
function isWorkspaceReady({ isChartOnly, isMarketingEmbed }: ChartOnlyQuery): boolean {
  const { isHydrated, isRestoring, isLoggedIn } = useAuthStore.getState()
  const { isStoreLoaded, isCloudSyncDone } = useAppStore.getState()
  const hasSession = isMarketingEmbed || (isHydrated && !isRestoring)
  return isStoreLoaded && hasSession && (isChartOnly || !isLoggedIn || isCloudSyncDone)
}

async function prepareWorkspace(query: ChartOnlyQuery, signal: AbortSignal): Promise<void> {
  if (query.isChartOnly) showSingleChart()
  if (isDetachedChartWindow()) {
    const { restoreChartWindowView } = await importUntilLoaded(
      () => import('#features/chart-windows/chartWindowView.ts'),
    )
    await restoreChartWindowView()
  }
  // Even without a text this waits a moment, so that the change which made the workspace ready is finished first.
  const asked = await findSymbol(symbolTextOf(query))
  if (signal.aborted) return
  const { currentSymbol, watchlist, setTimeframe } = useAppStore.getState()
  if (asked) {
    setChartOnlySymbol(asked)
    setTimeframe(query.initialTimeframe ?? DEFAULT_TIMEFRAME)
  } else if (!currentSymbol?.code) {
    // The built-in list and the service's spell a code differently, and either may have arrived by now.
    const first = normalizeStockInfo(watchlist[0], { codeStyle: 'compact' }) ?? DEFAULT_SYMBOL
    void selectChartSymbol(first, { chartIndex: 0, trusted: 'startup' })
  }
  coerceWorkspaceTimeframes()
  removeLegacyIndicators()
  useFirstSymbolStore.setState({ isDone: true })
}

/** The address of a detached chart window may still name what a user who has signed out was looking at. */
function symbolTextOf({ isChartOnly, isMarketingEmbed, initialSymbol }: ChartOnlyQuery): string {
  if (isDetachedChartWindow()) return ''
  const text = isChartOnly ? initialSymbol?.trim().slice(0, MAX_SYMBOL_TEXT_LENGTH) : ''
  return text || (isMarketingEmbed ? EMBED_SYMBOL.text : '')
}

/**
 * Returns the instrument that a text names: a watched one, else the catalogue's, else a guess from its spelling. `market`
 * is where the guess looks when the text shows no market.
 */
export async function findSymbol(text: string, market?: MarketCode): Promise<StockInfo | undefined> {
  if (!text) return undefined
  const watched = useAppStore.getState().watchlist.find((item) => item.code === text || toQualifiedCode(item) === text)
  if (watched) return watched
  const spelled = parseSymbolText(instrumentLookupOf({ code: text })) ?? (market && { code: text, market })
  const found = await askCatalogue(text, AbortSignal.timeout(spelled ? CATALOGUE_WAIT_MS : MARKET_WAIT_MS))
  const unknown = US_TICKER.test(text)
    ? { code: text.toUpperCase(), market: 'US' as const }
    : { code: text, market: 'SH' as const }
  return found ?? guessSymbol(text, spelled ?? unknown)
}

async function askCatalogue(code: string, signal: AbortSignal): Promise<StockInfo | null> {
  try {
    const { instrument } = await resolveInstrumentStatus({ code }, undefined, signal)
    return instrument ? catalogInstrumentToStockInfo(instrument) : null
  } catch (error) {
    log.info('The catalogue did not name the instrument of the address.', error)
    return null
  }
}

function guessSymbol(text: string, { code, market }: { code: string; market: MarketCode }): StockInfo {
  const name = text === EMBED_SYMBOL.text ? EMBED_SYMBOL.name : ''
  return { code, market, name, type: inferInstrumentType(code, market) }
}

function removeLegacyIndicators(): void {
  if (!isLegacyDefaultIndicatorSet(useAppStore.getState().indicators)) return
  const indicators = useAppStore.getState().indicators.filter(({ type }) => type !== 'MA')
  useAppStore.setState({ indicators })
  persistAppStoreKey('indicators', indicators)
}
