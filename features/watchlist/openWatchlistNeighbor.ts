/*
 * Rebuilds the panel's row order from stored settings and the store, then steps from the open
 * instrument to its neighbour. Pins are applied first, then the market sections and their folding,
 * so that the keys agree with what the panel would show. The resulting rows and a starting index
 * go to openNextStock, which does the opening.
 */
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import { asStringList } from '#packages/core/records/readFields.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { ALL_GROUPS } from '#state/watchlist/watchlistSlice.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { openingSymbolOf } from '#state/workspace/symbols/openSymbol.ts'
import {
  buildSections,
  completeSectionOrder,
  flattenSections,
  followersOf,
  indexBeside,
  readCollapsedSections,
  toStockItem,
} from './list/marketSections.ts'
import { applyPinnedOrder } from './list/usePinnedStocks.ts'
import { openNextStock } from './openNextStock.ts'
import { activeGroupOf, stocksOfGroup } from './useWatchlistController.ts'

/** Opens the row above or below the active chart's instrument, in the order that the panel would show. */
export async function openWatchlistNeighbor(key: 'ArrowUp' | 'ArrowDown'): Promise<void> {
  const { watchlistPinnedSymbols, watchlistMarketSectionOrder } = await persistenceManager.loadMany([
    'watchlistPinnedSymbols',
    'watchlistMarketSectionOrder',
  ])
  // Read after the await, so that a change made during the load counts.
  const state = useAppStore.getState()
  const group = activeGroupOf(state)
  const stocks = applyPinnedOrder(stocksOfGroup(state, group), asStringList(watchlistPinnedSymbols))
  const sections = buildSections(stocks, completeSectionOrder(asStringList(watchlistMarketSectionOrder)))
  // Sections and folding apply to the view of all groups alone. A single group is one flat list.
  const items = group === ALL_GROUPS ? flattenSections(sections, readCollapsedSections()) : stocks.map(toStockItem)
  const rows = items.filter((item) => item.type === 'stock')
  // An instrument that is still opening comes first, so that quick presses move on from it.
  const current = openingSymbolOf(state.activeChartIndex) ?? selectCurrentStock(state)
  const shown = rows.findIndex(({ stock }) => isSameInstrument(stock, current))
  // Its market may be folded.
  const arrangedStocks = group === ALL_GROUPS ? sections.flatMap((section) => section.stocks) : stocks
  const index = shown < 0 ? indexBeside(rows, followersOf(current, arrangedStocks), key) : shown
  await openNextStock(
    rows.map(({ stock }) => stock),
    index,
    key,
  )
}
