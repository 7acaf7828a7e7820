// Which symbol and timeframe each chart of the grid shows. Chart 0 is the main chart.
import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { isExternalFeedSymbol } from '#state/workspace/externalFeeds.ts'
import { blindQuestionOf } from '#state/workspace/replay/useTrainingBlindStore.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { chartIdOf, DEFAULT_TIMEFRAME } from '#state/workspace/sessions/ChartSession.ts'

const MAX_GRID_SIDE = 3

export interface ChartLayout {
  rows: number
  cols: number
}

/** One value for each chart, by its index. */
export type BySlot<Value> = Record<number, Value>

type SlotState = Pick<AppState, 'currentSymbol' | 'chartOverrides' | 'chartTransientOverrides' | 'watchlist'>

interface SlotOptions {
  /** Treats a chart whose own symbol is the main chart's as if it had none. */
  ignoreMainDuplicateOverrides?: boolean
  preferredSymbols?: BySlot<StockInfo | null | undefined>
}

export function normalizeChartLayout(raw: unknown): ChartLayout | undefined {
  if (!isRecord(raw) || !isFiniteNumber(raw['rows']) || !isFiniteNumber(raw['cols'])) return undefined
  const side = (count: number) => clamp(Math.floor(count), 1, MAX_GRID_SIDE)
  return { rows: side(raw['rows']), cols: side(raw['cols']) }
}

export function chartCountOf({ rows, cols }: ChartLayout): number {
  return Math.max(1, rows * cols)
}

/** How many charts the user sees. A narrow window leaves the layout out. */
export function shownChartCount({ chartLayout, showsOneChart }: Pick<AppState, 'chartLayout' | 'showsOneChart'>) {
  return showsOneChart ? 1 : chartCountOf(chartLayout)
}

/** A chart without a symbol of its own takes its preferred one, or else a watchlist item that no other chart shows. */
export function assignChartSlotSymbols(
  state: SlotState,
  count: number,
  options: SlotOptions = {},
): (StockInfo | null)[] {
  const { currentSymbol, watchlist } = state
  const own = Array.from({ length: Math.max(1, count) }, (_, slot) => {
    const symbol = ownSymbolOf(state, slot)
    const isIgnored = slot > 0 && options.ignoreMainDuplicateOverrides && isSameInstrument(symbol, currentSymbol)
    return isIgnored ? null : symbol
  })
  const used = [currentSymbol, ...own]
  const take = (candidates: readonly (StockInfo | null | undefined)[]) => {
    const chosen = candidates.find((symbol) => symbol && !used.some((other) => isSameInstrument(other, symbol))) ?? null
    used.push(chosen)
    return chosen
  }
  // All charts keep what they prefer before one of them looks for another symbol, which would else be its neighbour's.
  const kept = own.map((symbol, slot) => symbol ?? (slot === 0 ? null : take([options.preferredSymbols?.[slot]])))
  return kept.map((symbol, slot) => {
    if (symbol || slot === 0) return symbol
    const start = (slot - 1) % watchlist.length
    return take([...watchlist.slice(start), ...watchlist.slice(0, start)])
  })
}

/** Null removes the entry. The main chart never has one. Returns the same record when nothing changes. */
export function withSlot<Value>(bySlot: BySlot<Value>, chartIndex: number, value: Value | null): BySlot<Value> {
  const { [chartIndex]: previous = null, ...others } = bySlot
  if (!(chartIndex >= 1) || isSameStoredValue(previous, value)) return bySlot
  return value === null ? others : { ...others, [chartIndex]: value }
}

/** Returns the symbol that a chart shows. */
export function chartCellSymbol(state: AppState, chartIndex: number): StockInfo | null {
  if (chartIndex === 0) return state.currentSymbol
  return ownSymbolOf(state, chartIndex) ?? state.chartSessions[chartIdOf(chartIndex)]?.symbol ?? null
}

/** Returns the symbol that was opened on a chart, and null for a chart that only borrows one from the watchlist. */
export function ownSymbolOf(state: SlotState, chartIndex: number): StockInfo | null {
  if (chartIndex === 0) return state.currentSymbol
  return state.chartTransientOverrides[chartIndex] ?? state.chartOverrides[chartIndex] ?? null
}

/**
 * The intraday view holds for all charts. A further chart whose instrument lacks it keeps its own timeframe, or shows
 * daily candles.
 */
export function chartTimeframeOf(
  state: AppState,
  chartIndex: number,
  symbol = chartCellSymbol(state, chartIndex),
): string {
  const own = state.chartTimeframeOverrides[chartIndex]
  if (state.timeframe !== 'intraday') return own ?? state.timeframe
  return chartIndex === 0 || isTimeframeSupported(symbol, 'intraday') ? 'intraday' : (own ?? DEFAULT_TIMEFRAME)
}

/** What the active chart shows. It may be a question, which only the chart's own controls may ask about. */
export function selectShownStock(state: AppState): StockInfo | null {
  return chartCellSymbol(state, state.activeChartIndex)
}

/** The instrument of a chart, for everything that follows it. None while a question is on the chart. */
export function followedStock(state: AppState, chartIndex: number): StockInfo | null {
  const shown = chartCellSymbol(state, chartIndex)
  return blindQuestionOf(chartIndex) || isExternalFeedSymbol(shown) ? null : shown
}

export function selectCurrentStock(state: AppState): StockInfo | null {
  return followedStock(state, state.activeChartIndex)
}

export function selectActiveTimeframe(state: AppState): string {
  return chartTimeframeOf(state, state.activeChartIndex)
}

/** The list can change in place: see `ChartSession`. */
export function selectActiveCandles(state: AppState): readonly Candle[] {
  return state.getChartSession(chartIdOf(state.activeChartIndex)).candles
}
