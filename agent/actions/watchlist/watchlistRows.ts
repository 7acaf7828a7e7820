// What the actions on the watchlist have in common. They note how the rows are, do their work through the watchlist's own
// commands, and tell from the difference what they have done. So an interrupted action tells as much as a finished one.
import { resolveSwitchTarget } from '#agent/actions/symbol-switch/resolveSwitchTarget.ts'
import { t } from '#app/i18n/i18n.ts'
import type { ActionItemResult } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { WatchlistChangeItem } from '#packages/core/agent/actions/memberActions.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { asStringList } from '#packages/core/records/readFields.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { announceCloudWrite } from '#state/persistence/persistenceEvents.ts'
import type { WatchlistCompletionTracker } from '#state/watchlist/WatchlistEdit.ts'
import { findWatchlistItem, watchlistEntryKey, watchlistGroupIdsOf } from '#state/watchlist/watchlistItems.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** A row of the watchlist as it was. */
export interface WatchedRow {
  stock: StockInfo
  groupIds: readonly string[]
  order: number
  addedAt: number | undefined
  /** Its place among the pinned ones. */
  pinnedAt?: number
}

const PINS = 'watchlistPinnedSymbols'

export const workspace = useAppStore.getState

/** The built-in list names its instruments by their codes alone. */
export function findWatchlistRow(
  rows: readonly StockInfo[],
  { instrumentId, watchlistSymbol, displaySymbol }: WatchlistChangeItem,
): StockInfo | undefined {
  const id = lowerText(instrumentId)
  const named = findWatchlistItem(rows, watchlistSymbol ?? displaySymbol)
  return rows.find((row) => lowerText(row.instrumentId) === id) ?? (named?.instrumentId ? undefined : named)
}

export function watchedRow(item: WatchlistChangeItem): StockInfo | undefined {
  return findWatchlistRow(workspace().watchlist, item)
}

/** The keys of the pinned rows. The list on screen keeps them in storage, not in the workspace. */
export async function readPins(): Promise<string[]> {
  return asStringList(await persistenceManager.load(PINS))
}

export function describeRow(stock: StockInfo, pins: readonly string[]): WatchedRow {
  const { watchlist, watchlistAddedAt } = workspace()
  const pinnedAt = pins.indexOf(canonicalSymbolKey(stock))
  return {
    stock,
    groupIds: groupIdsOf(stock),
    order: watchlist.indexOf(stock),
    addedAt: watchlistAddedAt[watchlistEntryKey(stock)],
    ...(pinnedAt >= 0 && { pinnedAt }),
  }
}

/** Null for an item that isn't watched. */
export function describeItems(items: readonly WatchlistChangeItem[], pins: readonly string[]): (WatchedRow | null)[] {
  return items.map(watchedRow).map((row) => (row ? describeRow(row, pins) : null))
}

export function groupIdsOf(stock: StockInfo): readonly string[] {
  return watchlistGroupIdsOf(workspace().watchlistGroupAssign, stock)
}

/**
 * Runs a command of the watchlist, and waits until the service and the storage have it. When they refuse it, the watchlist
 * has taken it back and told the user why.
 */
export async function complete(command: (tracker: WatchlistCompletionTracker) => unknown): Promise<void> {
  await new Promise((resolve) => command({ onComplete: (completion) => resolve(completion.catch(() => {})) }))
}

/** The records of the items that aren't watched yet, one after the other. */
export async function resolveNewItems(
  items: readonly WatchlistChangeItem[],
  signal: AbortSignal | undefined,
): Promise<(StockInfo | undefined)[]> {
  const found: (StockInfo | undefined)[] = []
  for (const item of items) {
    const { instrumentId, displaySymbol, name } = item
    found.push(watchedRow(item) ? undefined : await resolveSwitchTarget(instrumentId, [displaySymbol, name], signal))
  }
  return found
}

/** Brings a removed row back to its groups, its place and its pin, with the time at which it was added. */
export async function restoreRow({ stock, groupIds, order, addedAt, pinnedAt }: WatchedRow): Promise<void> {
  const code = watchlistEntryKey(stock)
  if (findWatchlistItem(workspace().watchlist, code)) return
  await complete((tracker) => workspace().addToWatchlist(stock, undefined, tracker, addedAt ? { addedAt } : {}))
  const { watchlist, watchlistGroups } = workspace()
  const from = watchlist.findIndex((row) => watchlistEntryKey(row) === code)
  if (from < 0) throw new Error(t('chartAgent.memberActions.watchlist.undoFailed'))
  // A group may have gone since.
  const living = groupIds.filter((id) => watchlistGroups.some((group) => group.id === id))
  if (living.length > 0) await complete((tracker) => workspace().setStockGroups(code, living, tracker))
  const to = Math.min(order, watchlist.length - 1)
  if (from !== to) await complete((tracker) => workspace().reorderWatchlist(from, to, tracker))
  if (pinnedAt !== undefined) await pinAgain(canonicalSymbolKey(workspace().watchlist[to]!), pinnedAt)
}

async function pinAgain(key: string, place: number): Promise<void> {
  const context = persistenceManager.captureNamespaceContext()
  const pins = await readPins()
  if (pins.includes(key) || !persistenceManager.isCurrent(context)) return
  await persistenceManager.persist(PINS, pins.toSpliced(place, 0, key), { intent: 'user' })
  announceCloudWrite(PINS)
}

export function itemResult(
  index: number,
  status: 'applied' | 'skipped' | 'failed',
  errorCode?: string,
): ActionItemResult {
  return { index, status, ...(errorCode && { errorCode }) }
}

/** Until the service's list has come, an instrument seems to be missing that is only not shown yet. */
export function assertListKnown(): void {
  if (!workspace().isWatchlistLoaded) throw new Error(t('chartAgent.memberActions.watchlist.notLoaded'))
}
