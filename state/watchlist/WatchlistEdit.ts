import { t } from '#app/i18n/i18n.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { currentUserId, isSignedIn } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import type { AppState, SliceAccess } from '#state/workspace/AppState.ts'
import { clearWatchlistDirty, listUnsentItems, markWatchlistDirty } from './server/watchlistOutbox.ts'
import type { WatchedItem } from './server/WatchlistSyncMeta.ts'
import { findWatchlistItem, watchlistEntryKey, watchlistGroupIdsOf } from './watchlistItems.ts'

export type WatchlistFields = Pick<AppState, 'watchlist' | 'watchlistGroupAssign' | 'watchlistAddedAt'>

/** Tells its owner when an action has finished at the service and in storage, or why it has not. */
export interface WatchlistCompletionTracker {
  onComplete(completion: Promise<void>): void
}

const CONFIRMED_KEYS = ['watchlist', 'watchlistGroupAssign'] as const

const log = createLogger('Watchlist')

const runningEdits = new Set<Promise<unknown>>()
let editCount = 0

onStartFresh(() => runningEdits.clear())

/**
 * One action on the watchlist, from its change in the store until the service has answered.
 *
 * The action belongs to the user for whom it began. Once that user has left, every method that changes or tells
 * something does nothing, so a late answer or roll-back cannot reach the next user's list.
 */
export class WatchlistEdit {
  private readonly context = persistenceManager.captureNamespaceContext()

  constructor(
    private readonly store: SliceAccess,
    /** A further condition for `isCurrent`. */
    private readonly isWanted = () => true,
  ) {}

  get state(): AppState {
    return this.store.get()
  }

  get isCurrent(): boolean {
    return persistenceManager.isCurrent(this.context) && this.isWanted()
  }

  /** During a sign-in the session and the namespace change one after the other, so both are asked. */
  get isSignedIn(): boolean {
    return isSignedIn() && currentUserId() === this.context.namespace
  }

  assertCurrent(): void {
    persistenceManager.assertNamespaceContext(this.context)
    if (!this.isWanted()) throw new Error('The watchlist is no longer wanted.')
  }

  /** Takes a bare or a qualified code. */
  find(symbol: string): StockInfo | undefined {
    return findWatchlistItem(this.state.watchlist, symbol)
  }

  describe(stock: StockInfo): WatchedItem {
    return describeItem(this.state, stock)
  }

  /** Changes the store, and stores what has changed. */
  commit(fields: Partial<WatchlistFields & Pick<AppState, 'watchlistGroups'>>): void {
    if (!this.isCurrent) return
    const before = this.state.watchlist
    this.store.save(fields)
    if (this.state.watchlist !== before) this.state.reconcileChartSessions()
  }

  /** Inserts the items that the list lacks, each at its order. */
  insert(items: readonly (WatchedItem & { order: number })[]): void {
    const watchlist = [...this.state.watchlist]
    const known = new Set(watchlist.map(watchlistEntryKey))
    const missing = items.filter(({ symbol }) => !known.has(symbol)).sort((a, b) => a.order - b.order)
    if (missing.length === 0) return
    for (const { stock, order } of missing) watchlist.splice(order, 0, stock)
    const added = fieldsOf(missing)
    this.commit({
      watchlist,
      watchlistGroupAssign: { ...this.state.watchlistGroupAssign, ...added.watchlistGroupAssign },
      watchlistAddedAt: { ...this.state.watchlistAddedAt, ...added.watchlistAddedAt },
    })
  }

  drop(symbols: readonly string[]): void {
    const dropped = new Set(symbols)
    this.rewrite((item) => (dropped.has(item.symbol) ? undefined : item))
  }

  /** Changes the named item, if the list still has it. */
  update(symbol: string, change: Partial<WatchedItem>): void {
    this.rewrite((item) => (item.symbol === symbol ? { ...item, ...change } : item))
  }

  /** Passes every item through `change`, which drops one by returning nothing. */
  rewrite(change: (item: WatchedItem) => WatchedItem | undefined): void {
    const { state } = this
    this.replace(state.watchlist.flatMap((stock) => change(describeItem(state, stock)) ?? []))
  }

  /** Fields that come out equal keep their objects, so nothing renders or is stored for them. */
  replace(items: readonly WatchedItem[]): void {
    const { watchlist, watchlistGroupAssign, watchlistAddedAt } = this.state
    const next = fieldsOf(items)
    this.commit({
      watchlist: keepIfEqual(watchlist, next.watchlist),
      watchlistGroupAssign: keepIfEqual(watchlistGroupAssign, next.watchlistGroupAssign),
      watchlistAddedAt: keepIfEqual(watchlistAddedAt, next.watchlistAddedAt),
    })
  }

  /**
   * Notes the items as unsent while `send` runs, so that the next load sends them if the page closes or the user
   * changes first. `leftGroupsOf` gives the groups that an item has just left. `send` returns the symbols that the
   * service didn't take. Signed out, the notes simply stay.
   */
  async whileUnsent(
    stocks: readonly StockInfo[],
    send: () => Promise<readonly string[]>,
    leftGroupsOf: (symbol: string) => readonly string[] = () => [],
  ): Promise<void> {
    const unsentBefore = new Set(listUnsentItems().map(({ symbol }) => symbol))
    const notes = markWatchlistDirty(
      stocks.map((stock) => {
        const item = this.describe(stock)
        return { ...item, leftGroupIds: leftGroupsOf(item.symbol) }
      }),
    )
    const notTaken = await send()
    if (!this.isCurrent) return
    const settled = this.isSignedIn ? notes : notes.filter(({ symbol }) => notTaken.includes(symbol))
    // An item that waited for the service before this action still does.
    const waiting = notTaken.filter((symbol) => unsentBefore.has(symbol)).flatMap((symbol) => this.find(symbol) ?? [])
    if (waiting.length > 0) markWatchlistDirty(waiting.map((stock) => this.describe(stock)))
    await clearWatchlistDirty(settled).catch((error) =>
      log.warn(`添加自选股后清理同步标记失败（${notes.map(({ symbol }) => symbol).join()}）:`, messageOf(error)),
    )
  }

  warn(messageKey: string, params?: Record<string, string>): void {
    this.toast('warning', t(messageKey, params))
  }

  toast(type: 'warning' | 'error', message: string): void {
    if (this.isCurrent) eventBus.emit('store:toast', { type, message })
  }

  /** Lets the action's work go on in the background. The work has told the user of a failure; a tracker gets it too. */
  finish(work: Promise<unknown>, tracker?: WatchlistCompletionTracker): void {
    editCount++
    const settled = work.catch(() => {}).finally(() => runningEdits.delete(settled))
    runningEdits.add(settled)
    tracker?.onComplete(work.then(() => this.confirmStored()))
  }

  private async confirmStored(): Promise<void> {
    const options = { context: this.context, throwOnError: true }
    for (const key of CONFIRMED_KEYS) await persistenceManager.persist(key, this.state[key], options)
  }
}

/** Waits for the running actions. The function that it resolves to tells whether another has begun since. */
export async function whenEditsSettled(): Promise<() => boolean> {
  while (runningEdits.size > 0) await Promise.all(runningEdits)
  const seen = editCount
  return () => editCount !== seen
}

export function describeItem(fields: WatchlistFields, stock: StockInfo): WatchedItem {
  const symbol = watchlistEntryKey(stock)
  const addedAt = Object.hasOwn(fields.watchlistAddedAt, symbol) ? fields.watchlistAddedAt[symbol] : undefined
  return { symbol, stock, groupIds: watchlistGroupIdsOf(fields.watchlistGroupAssign, stock), addedAt }
}

function fieldsOf(items: readonly WatchedItem[]): WatchlistFields {
  return {
    watchlist: items.map(({ stock }) => stock),
    watchlistGroupAssign: Object.fromEntries(
      items.flatMap(({ symbol, groupIds }) => (groupIds.length > 0 ? [[symbol, groupIds]] : [])),
    ),
    watchlistAddedAt: Object.fromEntries(items.flatMap(({ symbol, addedAt }) => (addedAt ? [[symbol, addedAt]] : []))),
  }
}

/** Compares the members by identity. */
function keepIfEqual<Value extends object>(current: Value, next: Value): Value {
  const entries = Object.entries(next)
  const isEqual =
    entries.length === Object.keys(current).length &&
    entries.every(([key, value]) => current[key as keyof Value] === value)
  return isEqual ? current : next
}
