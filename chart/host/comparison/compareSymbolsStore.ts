import { create } from 'zustand'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'

/** One for each colour of the chart theme's palette. */
export const MAX_COMPARE_SYMBOLS = 4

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
  clear: (chartIndex: number) => void
  setStatuses: (chartIndex: number, statuses: Statuses | undefined) => void
}

const NONE: readonly CompareEntry[] = []

/** The instruments that are drawn over each chart. They are kept for the visit, and dropped with the user. */
export const compareSymbolsStore = create<CompareState>()((set, get) => {
  const write = (chartIndex: number, list: readonly CompareEntry[]) =>
    set({ entries: { ...get().entries, [chartIndex]: list } })
  return {
    entries: {},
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
    clear: (chartIndex) => write(chartIndex, NONE),
    setStatuses(chartIndex, statuses) {
      if (!isSameStoredValue(statuses, get().statuses[chartIndex]))
        set({ statuses: { ...get().statuses, [chartIndex]: statuses } })
    },
  }
})

const reset = () => compareSymbolsStore.setState({ entries: {}, statuses: {} })
onStartFresh(reset)
useAuthStore.subscribe(({ user }, before) => user?.id !== before.user?.id && reset())

export function compareSymbolsOf(chartIndex: number): readonly CompareEntry[] {
  return compareSymbolsStore.getState().entries[chartIndex] ?? NONE
}

export function useCompareSymbols(chartIndex: number): readonly CompareEntry[] {
  return compareSymbolsStore((state) => state.entries[chartIndex] ?? NONE)
}

function freeColor(list: readonly CompareEntry[]): number {
  const taken = new Set(list.map(({ color }) => color))
  let color = 0
  while (taken.has(color)) color++
  return color
}
