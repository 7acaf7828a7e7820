/** What a detached chart window may ask the main window to do to the watchlist. */
export const CHART_WATCHLIST_ACTIONS = [
  'addToWatchlist',
  'removeFromWatchlist',
  'reorderWatchlist',
  'addWatchlistGroup',
  'removeWatchlistGroup',
  'renameWatchlistGroup',
  'setStockGroups',
  'toggleStockGroup',
  'reorderWatchlistGroups',
  'addManyToWatchlist',
  'batchAddStocks',
  'removeAllGlobalSymbols',
  'clearWatchlistGroup',
] as const

export interface ChartWindowSymbol {
  code: string
  name?: string
  market?: string
  type?: string
  instrumentId?: string
}

export interface ChartWindowView {
  symbol: ChartWindowSymbol | null
  timeframe: string | null
  /** Whether the window stays above all others. */
  pinned: boolean
  watchlistOpen: boolean
  indicators?: { type: string }[]
  /** Absent in what an earlier version has kept. The window then begins with the main window's value. */
  showVolume?: boolean
  /** The user's scripts that are on the chart. */
  scriptIds?: string[]
}

export interface ChartWatchlistEdit {
  action: (typeof CHART_WATCHLIST_ACTIONS)[number]
  args: unknown[]
}

/** The main window's watchlist, as the chart windows show it. */
export interface ChartWatchlistSnapshot {
  watchlist: { code: string }[]
  groups: { id: string }[]
  /** The groups of each stock. */
  assign: Record<string, readonly string[]>
}

export interface ChartWindowSlot {
  /** The window's place among the open chart windows, from 1. */
  index: number
  limit: number
}

/** What a chart window gets when it starts. */
export interface ChartWindowInit extends ChartWindowView, ChartWindowSlot {
  watchlist: ChartWatchlistSnapshot | null
}

export type ChartWindowOpenResult = { ok: true; windowId: number } | { ok: false; reason: 'unavailable' | 'limit' }

/** All changes that a chart window has made to drawings so far. A later report replaces the earlier one. */
export interface ChartWindowDrawingsReport {
  /** Whose drawings they are. It is absent while nobody is signed in. */
  userId?: string
  changes: { symbol: ChartWindowSymbol; upserts: { id: string }[]; deletedIds: string[] }[]
}

/** The report of a closed chart window, which the host keeps until the main window has merged it. */
export interface PendingDrawingBatch {
  id: string
  report: ChartWindowDrawingsReport
}
