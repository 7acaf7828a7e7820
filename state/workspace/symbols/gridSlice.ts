import { t } from '#app/i18n/i18n.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { fromStoredForm } from '#packages/core/storage/storedForm.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { isAnonymousNamespace } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { readStoredStock } from '#state/watchlist/watchlistItems.ts'
import type { SliceAccess } from '#state/workspace/AppState.ts'
import { isExternalFeedSymbol, requestExternalFeedTimeframe } from '#state/workspace/externalFeeds.ts'
import { keepAppStoreKeyForTab, persistAppStoreKey } from '#state/workspace/persistAppStoreKey.ts'
import { chartIdOf, chartIndexOf, DEFAULT_TIMEFRAME } from '#state/workspace/sessions/ChartSession.ts'
import {
  chartCountOf,
  chartTimeframeOf,
  normalizeChartLayout,
  ownSymbolOf,
  withSlot,
  type BySlot,
  type ChartLayout,
} from './chartSlots.ts'

/**
 * A transient symbol is shown but not stored, so the next start returns to the one before it. "startup" is the symbol that
 * an empty workspace opens with: it isn't stored either, but the chart treats it as the user's own.
 */
export type Transience = boolean | 'startup'

interface SymbolOptions {
  transient?: Transience
  /** The chart shows this instrument already, and its record has gained details. */
  addsDetails?: boolean
}

export interface GridSlice {
  /** The main chart's symbol. */
  currentSymbol: StockInfo | null
  currentSymbolTransient: Transience
  /** The main chart's timeframe, which the other charts follow unless they have their own. */
  timeframe: string
  chartLayout: ChartLayout
  activeChartIndex: number
  /** The window has room for the active chart alone, whatever the layout is. */
  showsOneChart: boolean
  /** The chart that the user has left for the main one. Null while they are where they chose to be. */
  leftChartIndex: number | null
  /** Whether time axis and crosshair are linked across the charts. */
  chartSyncEnabled: boolean
  /** These four also keep the values of charts that the layout doesn't show at the moment. */
  chartOverrides: BySlot<StockInfo>
  /** What a chart without a symbol of its own has taken from the watchlist. It gives way to a chart that opens the same. */
  chartBorrowedSymbols: BySlot<StockInfo>
  /** Shown in place of a chart's symbol in `chartOverrides`, and never stored. */
  chartTransientOverrides: BySlot<StockInfo>
  chartTimeframeOverrides: BySlot<string>

  /** These three take a record as it is. What a user picks goes through `selectChartSymbol`. */
  setCurrentSymbol: (symbol: StockInfo, options?: SymbolOptions) => void
  setChartSymbolAt: (chartIndex: number, symbol: StockInfo, options?: SymbolOptions) => void
  /** With null the chart has no symbol of its own any more. */
  setChartOverride: (chartIndex: number, symbol: StockInfo | null) => void
  /** Replaces what a chart without a symbol of its own has taken from the watchlist. */
  lendChartSymbol: (chartIndex: number, symbol: StockInfo) => void
  setTimeframe: (timeframe: string) => void
  setChartSessionTimeframe: (chartId: string, timeframe: string) => void
  /** With null the chart follows the main chart's timeframe again. */
  setChartTimeframeOverride: (chartIndex: number, timeframe: string | null) => void
  setChartLayout: (layout: ChartLayout) => void
  setActiveChartIndex: (chartIndex: number) => void
  /** A window that shows one chart goes to this one, and stays there. Call it when the user opens something on the chart. */
  bringChartIntoView: (chartIndex: number) => void
  /** Brings the main chart to the front for a question or a review, until `leaveMainChart`. */
  visitMainChart: () => void
  leaveMainChart: () => void
  setChartSyncEnabled: (isEnabled: boolean) => void
}

export function createGridSlice({ get, set, save }: SliceAccess): GridSlice {
  const rearrange: SliceAccess['save'] = (stored, passing) => {
    save(stored, passing)
    get().reconcileChartSessions()
  }

  return {
    currentSymbol: null,
    currentSymbolTransient: false,
    timeframe: DEFAULT_TIMEFRAME,
    chartLayout: { rows: 1, cols: 1 },
    activeChartIndex: 0,
    showsOneChart: false,
    leftChartIndex: null,
    chartSyncEnabled: false,
    chartOverrides: {},
    chartBorrowedSymbols: {},
    chartTransientOverrides: {},
    chartTimeframeOverrides: {},

    setCurrentSymbol(symbol, options = {}) {
      const transient = isExternalFeedSymbol(symbol) || (options.transient ?? false)
      const { currentSymbol, currentSymbolTransient, isCloudPulled } = get()
      const isSame = isSameStoredValue(symbol, currentSymbol)
      const isTabsOwn = options.addsDetails && !isShared(symbol, { isCloudPulled })
      const store = isTabsOwn ? keepAppStoreKeyForTab : persistAppStoreKey
      if (!transient && (!isSame || currentSymbolTransient)) store('currentSymbol', symbol)
      rearrange({}, { currentSymbol: isSame ? currentSymbol : symbol, currentSymbolTransient: transient })
    },

    setChartSymbolAt(chartIndex, symbol, options = {}) {
      if (chartIndex === 0) return get().setCurrentSymbol(symbol, options)
      if (!options.transient && !isExternalFeedSymbol(symbol)) {
        if (!options.addsDetails) return get().setChartOverride(chartIndex, symbol)
        // The record also has the instruments of the other charts, and those of another tab may be newer.
        const field = ownSymbolOf(get(), chartIndex) ? 'chartOverrides' : 'chartBorrowedSymbols'
        const symbols = withSlot(get()[field], chartIndex, symbol)
        keepAppStoreKeyForTab(field, symbols)
        return rearrange({}, { [field]: symbols })
      }
      rearrange({}, { chartTransientOverrides: withSlot(get().chartTransientOverrides, chartIndex, symbol) })
    },

    setChartOverride: (chartIndex, symbol) =>
      rearrange(
        { chartOverrides: withSlot(get().chartOverrides, chartIndex, symbol) },
        { chartTransientOverrides: withSlot(get().chartTransientOverrides, chartIndex, null) },
      ),

    lendChartSymbol: (chartIndex, symbol) =>
      rearrange({ chartBorrowedSymbols: withSlot(get().chartBorrowedSymbols, chartIndex, symbol) }),

    setTimeframe(requested) {
      const timeframe = normalizeTimeframe(requested)
      if (requestExternalFeedTimeframe(chartIdOf(0), timeframe)) return
      // The view has no replay, and the one that is on would be lost.
      if (timeframe === 'intraday' && get().replayMode) {
        return eventBus.emit('store:toast', { type: 'info', message: t('chartUi.intraday.noReplay') })
      }
      rearrange({ timeframe })
    },

    setChartSessionTimeframe(chartId, timeframe) {
      const chartIndex = chartIndexOf(chartId)
      // The intraday view is chosen and left for all charts that have it at once.
      const concernsAll = timeframe === 'intraday' || chartTimeframeOf(get(), chartIndex) === 'intraday'
      if (chartIndex > 0 && timeframe !== 'intraday')
        get().setChartTimeframeOverride(chartIndex, concernsAll ? null : timeframe)
      if (chartIndex === 0 || concernsAll) get().setTimeframe(timeframe)
    },

    setChartTimeframeOverride(chartIndex, requested) {
      const timeframe = requested === null ? null : normalizeTimeframe(requested)
      if (timeframe && requestExternalFeedTimeframe(chartIdOf(chartIndex), timeframe)) return
      rearrange({ chartTimeframeOverrides: withSlot(get().chartTimeframeOverrides, chartIndex, timeframe) })
    },

    setChartLayout(requested) {
      const state = get()
      const chartLayout = normalizeChartLayout(requested)
      if (!chartLayout || isSameStoredValue(chartLayout, state.chartLayout)) return
      const activeChartIndex = state.activeChartIndex < chartCountOf(chartLayout) ? state.activeChartIndex : 0
      rearrange({ chartLayout, activeChartIndex })
    },

    setActiveChartIndex(activeChartIndex) {
      const isInGrid = activeChartIndex >= 0 && activeChartIndex < chartCountOf(get().chartLayout)
      if (Number.isInteger(activeChartIndex) && isInGrid) save({ activeChartIndex })
    },

    bringChartIntoView(chartIndex) {
      if (!get().showsOneChart) return
      set({ leftChartIndex: null })
      get().setActiveChartIndex(chartIndex)
    },

    visitMainChart() {
      const { activeChartIndex: leftChartIndex } = get()
      if (leftChartIndex !== 0) set({ activeChartIndex: 0, leftChartIndex })
    },

    leaveMainChart() {
      const { leftChartIndex, chartLayout } = get()
      if (leftChartIndex === null) return
      const isInGrid = leftChartIndex < chartCountOf(chartLayout)
      set({ leftChartIndex: null, ...(isInGrid && { activeChartIndex: leftChartIndex }) })
    },

    setChartSyncEnabled: (chartSyncEnabled) => save({ chartSyncEnabled }),
  }
}

/**
 * Another tab or device may have chosen another instrument since, and only a choice replaces that. Until an account has been
 * read, this device may still have a guest's in its place.
 */
function isShared(symbol: StockInfo, { isCloudPulled }: { isCloudPulled: boolean }): boolean {
  if (!isCloudPulled && !isAnonymousNamespace(persistenceManager.captureNamespaceContext().namespace)) return false
  const stored = readStoredStock(fromStoredForm(persistenceManager.loadShadow('currentSymbol')))
  return !stored || isSameInstrument(stored, symbol)
}
