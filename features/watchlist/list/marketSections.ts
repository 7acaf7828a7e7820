// The flat list that the panel shows: the rows, under the headers of their markets.
import { marketGroupOf, type WatchlistMarketGroup } from '#market-data/quotes/watchlist/watchlistMarketGroup.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { fieldsOf, isOneOf } from '#packages/core/records/readFields.ts'
import { HABIT_KEYS } from '#packages/core/storage/storeKeys.ts'
import { readStoredJson, useStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { ALL_GROUPS } from '#state/watchlist/watchlistSlice.ts'

const COLLAPSED_KEY = HABIT_KEYS.foldedMarkets

const DEFAULT_ORDER = Object.keys({
  INDEX: true,
  A_STOCK: true,
  ETF: true,
  BOND: true,
  HK: true,
  US_STOCK: true,
  KR: true,
  JP: true,
  IN: true,
  TW: true,
  FUTURES: true,
  PRECIOUS_METALS: true,
  ENERGY: true,
  INTL_FUTURES: true,
  CRYPTO: true,
  FX: true,
  OTHER: true,
} satisfies Record<WatchlistMarketGroup, true>) as WatchlistMarketGroup[]

interface MarketSection {
  key: WatchlistMarketGroup
  stocks: readonly StockInfo[]
}

export interface HeaderItem {
  type: 'header'
  /** The key under which the section is collapsed. */
  key: string
  sectionKey: WatchlistMarketGroup
  labelKey: string
  count: number
}

export interface StockItem {
  type: 'stock'
  key: string
  stock: StockInfo
  /** The row's index among the shown rows, not counting headers. */
  index: number
  /** Absent in a list without sections. */
  sectionKey?: WatchlistMarketGroup
}

type FlatItem = HeaderItem | StockItem

/** The user's order, followed by the markets that it does not name. */
export function completeSectionOrder(stored: readonly string[]): WatchlistMarketGroup[] {
  return [...new Set([...stored.filter((key) => isOneOf(key, DEFAULT_ORDER)), ...DEFAULT_ORDER])]
}

export function buildSections(stocks: readonly StockInfo[], order: readonly WatchlistMarketGroup[]): MarketSection[] {
  const byMarket = new Map(order.map((key) => [key, { key, stocks: [] as StockInfo[] }]))
  for (const stock of stocks) byMarket.get(marketGroupOf(stock))!.stocks.push(stock)
  return [...byMarket.values()].filter((section) => section.stocks.length > 0)
}

/** A single section has no header, and so can't be collapsed. */
export function flattenSections(
  sections: readonly MarketSection[],
  collapsed: Readonly<Record<string, unknown>>,
): FlatItem[] {
  if (sections.length === 1) return sections[0]!.stocks.map((stock, index) => toStockItem(stock, index))
  let index = 0
  return sections.flatMap(({ key: sectionKey, stocks }): FlatItem[] => {
    const key = collapseKeyOf(sectionKey)
    const header: HeaderItem = {
      type: 'header',
      key,
      sectionKey,
      labelKey: `rightPanel.markets.${sectionKey}`,
      count: stocks.length,
    }
    return collapsed[key]
      ? [header]
      : [header, ...stocks.map((stock) => ({ ...toStockItem(stock, index++), sectionKey }))]
  })
}

export function toStockItem(stock: StockInfo, index: number): StockItem {
  return { type: 'stock', key: canonicalSymbolKey(stock), stock, index }
}

/** Returns the keys of all stocks that come after this one, or undefined when it isn't among them. */
export function followersOf(
  stock: StockInfo | null | undefined,
  arrangedStocks: readonly StockInfo[],
): ReadonlySet<string> | undefined {
  const place = arrangedStocks.findIndex((other) => isSameInstrument(other, stock))
  return place < 0 ? undefined : new Set(arrangedStocks.slice(place + 1).map(canonicalSymbolKey))
}

/** Returns where a key begins when the rows don't show the chart's stock, or -1 if it has no place among them. */
export function indexBeside(
  rows: readonly StockItem[],
  followers: ReadonlySet<string> | undefined,
  key: 'ArrowUp' | 'ArrowDown',
): number {
  // Beside a single row there is only that one.
  if (!followers || rows.length === 1) return -1
  const next = rows.findIndex((row) => followers.has(row.key))
  const place = next < 0 ? rows.length : next
  return key === 'ArrowDown' ? place - 1 : place
}

export function useSectionCollapse(sections: readonly MarketSection[], activeGroup: string) {
  const collapsedSections = useStoredJson(COLLAPSED_KEY, fieldsOf)
  const hasHeaders = activeGroup === ALL_GROUPS && sections.length > 1
  const visibleSectionCollapseKeys = hasHeaders ? sections.map(({ key }) => collapseKeyOf(key)) : []
  const collapse = (keys: string[], isCollapsed: boolean) =>
    writeStoredJson(COLLAPSED_KEY, {
      ...collapsedSections,
      ...Object.fromEntries(keys.map((key) => [key, isCollapsed])),
    })
  return {
    collapsedSections,
    visibleSectionCollapseKeys,
    allSectionsCollapsed:
      visibleSectionCollapseKeys.length > 0 && visibleSectionCollapseKeys.every((key) => collapsedSections[key]),
    toggleSection: (key: string) => collapse([key], !collapsedSections[key]),
    setAllSectionsCollapsed: (isCollapsed: boolean) => collapse(visibleSectionCollapseKeys, isCollapsed),
  }
}

export function readCollapsedSections(): Readonly<Record<string, unknown>> {
  return fieldsOf(readStoredJson(COLLAPSED_KEY))
}

function collapseKeyOf(sectionKey: string): string {
  return `${ALL_GROUPS}:${sectionKey}`
}
