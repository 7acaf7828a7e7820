import { create } from 'zustand'
import { chartOnlyQuery } from '#app/platform/chartOnlyQuery.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { InstrumentId, StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { fieldsOf, isOneOf, listOf } from '#packages/core/records/readFields.ts'
import { HABIT_KEYS } from '#packages/core/storage/storeKeys.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { readStoredStock } from '#state/watchlist/watchlistItems.ts'

const STORE_KEY = HABIT_KEYS.comparisons
/** Indices in the chart theme's palette. */
const COLORS: readonly number[] = [0, 1, 2, 3]
export const MAX_COMPARE_SYMBOLS = COLORS.length

export interface CompareEntry {
  id: string
  symbol: StockInfo
  /** The colour's index in the palette of `useChartTheme`, so that it follows the theme. */
  color: number
  hidden: boolean
}

export type CompareStatus = 'loading' | 'ready' | 'error'
type Statuses = Record<string, CompareStatus>

interface CompareState {
  /** Both by chart index. A chart has statuses only while its loader runs. */
  entries: Record<number, readonly CompareEntry[]>
  statuses: Record<number, Statuses | undefined>
  add: (chartIndex: number, symbol: StockInfo, maxSymbols?: number) => 'added' | 'duplicate' | 'full'
  remove: (chartIndex: number, id: string) => void
  toggleHidden: (chartIndex: number, id: string) => void
  /** Notes the identity of an instrument that was added without one, as by its typed code. */
  identify: (chartIndex: number, id: string, instrumentId: InstrumentId) => void
  clear: (chartIndex: number) => void
  setStatuses: (chartIndex: number, statuses: Statuses | undefined) => void
}

const NONE: readonly CompareEntry[] = []

/**
 * The instruments that are drawn over each chart. Each user has their own, which stay on the device. Those of a page with a
 * single chart last until it closes, since that chart has the same index as the first one of the workbench.
 */
export const compareSymbolsStore = create<CompareState>()((set, get) => {
  const write = (chartIndex: number, list: readonly CompareEntry[]) => {
    set({ entries: { ...get().entries, [chartIndex]: list } })
    if (!chartOnlyQuery.isChartOnly) writeStoredJson(STORE_KEY, get().entries)
  }
  return {
    entries: readEntries(),
    statuses: {},
    add(chartIndex, symbol, maxSymbols = MAX_COMPARE_SYMBOLS) {
      const list = compareSymbolsOf(chartIndex)
      if (list.some((entry) => isSameInstrument(entry.symbol, symbol))) return 'duplicate'
      if (list.length >= Math.min(maxSymbols, MAX_COMPARE_SYMBOLS)) return 'full'
      write(chartIndex, [...list, { id: canonicalSymbolKey(symbol), symbol, color: freeColor(list), hidden: false }])
      return 'added'
    },
    remove: (chartIndex, id) =>
      write(
        chartIndex,
        compareSymbolsOf(chartIndex).filter((entry) => entry.id !== id),
      ),
    toggleHidden: (chartIndex, id) =>
      write(
        chartIndex,
        compareSymbolsOf(chartIndex).map((entry) => (entry.id === id ? { ...entry, hidden: !entry.hidden } : entry)),
      ),
    identify: (chartIndex, id, instrumentId) =>
      write(
        chartIndex,
        compareSymbolsOf(chartIndex).map((entry) =>
          entry.id === id ? { ...entry, symbol: { ...entry.symbol, instrumentId } } : entry,
        ),
      ),
    clear: (chartIndex) => write(chartIndex, NONE),
    setStatuses(chartIndex, statuses) {
      if (!isSameStoredValue(statuses, get().statuses[chartIndex]))
        set({ statuses: { ...get().statuses, [chartIndex]: statuses } })
    },
  }
})

const show = (entries: CompareState['entries']) => compareSymbolsStore.setState({ entries, statuses: {} })
onStartFresh(() => show({}))
persistenceManager.onNamespaceChange(() => {
  show({})
  // A guest's are still on their way to the account. Read before they arrive, "none" would become this tab's choice.
  const context = persistenceManager.captureNamespaceContext()
  const showStored = () => persistenceManager.isCurrent(context) && show(readEntries())
  context.ready.then(showStored, showStored)
})

export function compareSymbolsOf(chartIndex: number): readonly CompareEntry[] {
  return compareSymbolsStore.getState().entries[chartIndex] ?? NONE
}

export function useCompareSymbols(chartIndex: number): readonly CompareEntry[] {
  return compareSymbolsStore((state) => state.entries[chartIndex] ?? NONE)
}

/** Those that are drawn. Once the chart has changed to one of its comparisons, that one is left out, and only waits. */
export function useDrawnComparisons(chartIndex: number, mainSymbol: StockInfo | null): readonly CompareEntry[] {
  return useCompareSymbols(chartIndex).filter(({ symbol }) => !isSameInstrument(symbol, mainSymbol))
}

function readEntries(): CompareState['entries'] {
  if (chartOnlyQuery.isChartOnly) return {}
  const charts = Object.entries(fieldsOf(readStoredJson(STORE_KEY)))
  return Object.fromEntries(charts.map(([chartIndex, list]) => [chartIndex, listOf(list).flatMap(readEntry)]))
}

function readEntry(stored: unknown): CompareEntry[] {
  const { symbol: storedSymbol, color, hidden } = fieldsOf(stored)
  const symbol = readStoredStock(storedSymbol)
  if (!symbol || !isOneOf(color, COLORS)) return []
  return [{ id: canonicalSymbolKey(symbol), symbol, color, hidden: hidden === true }]
}

function freeColor(list: readonly CompareEntry[]): number {
  return COLORS.find((color) => !list.some((entry) => entry.color === color))!
}
