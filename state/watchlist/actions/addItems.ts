/*
 * Adds one instrument or a whole batch to the watchlist. The store changes at once, and the
 * service hears of it in work that `edit.finish` lets run on. Before a request goes out, pending
 * deletions of the symbol are cancelled, the account's list is filled if need be, and the item is
 * looked up again, because the user may have removed it meanwhile. A single new item that fails is
 * dropped from the list and reported. A batch instead records the outcome in its steps and settles
 * them all in one rewrite at the end.
 */
import { HttpError } from '#packages/core/http/HttpError.ts'
import { normalizeStockInfo, stockFromWatchlistItem } from '#packages/core/instruments/normalizeStockInfo.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { DEFAULT_GROUP_ID, MAX_WATCHLIST_ENTRIES, type WatchlistItem } from '#packages/core/wire/watchlist.ts'
import { creationTimeOf, watchlistApi, type WatchlistAddOptions } from '#state/watchlist/server/watchlistApi.ts'
import { cancelWatchlistDeletions } from '#state/watchlist/server/watchlistOutbox.ts'
import type { WatchedItem } from '#state/watchlist/server/WatchlistSyncMeta.ts'
import type { WatchlistCompletionTracker, WatchlistEdit } from '#state/watchlist/WatchlistEdit.ts'
import { isSameGroupSet, mergeWatchlistItemMetadata, watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'
import { forgetExplicitClear } from '#state/watchlist/watchlistRecovery.ts'
import { isExternalFeedSymbol } from '#state/workspace/externalFeeds.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import { ensureListFilled, placeOfShownItem } from './fillEmptyList.ts'
import { sendOrder, watchMoves } from './moveItem.ts'

/** "ok" says that the item is in the list. Its write to the service may still be running. */
export type WatchlistAddResult = 'ok' | 'duplicate' | 'no-data'

/**
 * The counts overlap and need not add up to the number of stocks given. A duplicate that joins the
 * group counts in `duplicate` and `grouped`, and one that fails counts in `duplicate` and
 * `failed`. A symbol repeated within the batch is counted once.
 */
export interface WatchlistBatchAddResult {
  success: number
  duplicate: number
  /** Duplicates that joined the requested group. */
  grouped: number
  noData: number
  failed: number
  /** Each error is written "<symbol>: <message>". */
  errors?: string[]
  /** Why the first item failed, in words for the user. */
  reason?: string
}

/** What a batch does to one item. A new item has no `before`. */
interface Step {
  before?: WatchedItem
  /**
   * The same object as `before` when the batch changes nothing. Later checks compare the two by
   * identity.
   */
  after: WatchedItem
  /**
   * Index in the list. New items are numbered on from its end.
   */
  order: number
  reply?: WatchlistItem
  hasFailed?: boolean
}

/** The service's own message says best why it refused these. */
const EXPLAINED_REFUSALS =
  /^(?:UNSUPPORTED_HYPERLIQUID_|(?:GLOBAL_INSTRUMENT_NOT_FOUND|(?:GLOBAL_CATALOG|HYPERLIQUID)_VALIDATION_UNAVAILABLE)$)/

const log = createLogger('Watchlist')

export function addItem(
  edit: WatchlistEdit,
  given: StockInfo,
  groupId: string | undefined,
  tracker: WatchlistCompletionTracker | undefined,
  options: WatchlistAddOptions = {},
): WatchlistAddResult {
  const stock = toWatchable(given)
  if (!stock) {
    tracker?.onComplete(Promise.resolve())
    return 'no-data'
  }
  const symbol = watchlistEntryKey(stock)
  const known = edit.state.watchlist.find((item) => watchlistEntryKey(item) === symbol)
  // A duplicate only has its metadata refreshed. The requested group is not applied here, whereas
  // a batch joins it.
  if (known) {
    edit.finish(refreshKnownItem(edit, known, stock), tracker)
    return 'duplicate'
  }
  const order = edit.state.watchlist.length
  const item = { symbol, stock, groupIds: groupsFor(groupId), addedAt: options.addedAt ?? Date.now(), order }
  edit.insert([item])
  // Must come before the sending: while the mark of an explicit clear stands, filling an empty
  // list at the service is skipped.
  forgetExplicitClear()
  recordFirstRunAction('add-watchlist')
  edit.finish(sendNewItem(edit, item, options), tracker)
  return 'ok'
}

export function addManyItems(
  edit: WatchlistEdit,
  stocks: readonly StockInfo[],
  groupId: string | undefined,
): Promise<WatchlistBatchAddResult> {
  const result: WatchlistBatchAddResult = { success: 0, duplicate: 0, grouped: 0, noData: 0, failed: 0 }
  const groupIds = groupsFor(groupId)
  // An unknown group fails the whole batch before anything has changed. The default group yields
  // no ids and so passes.
  if (groupIds.length > 0 && !edit.state.watchlistGroups.some(({ id }) => id === groupId)) {
    return Promise.resolve({ ...result, failed: stocks.length })
  }
  const items = edit.state.watchlist.map((stock) => edit.describe(stock))
  const steps = planSteps(items, stocks, groupIds, result)
  // Overwrites a duplicate in place and appends a new item. The new orders follow on from the
  // length without gaps, so the array gets no holes.
  for (const { after, order } of steps) items[order] = after
  edit.replace(items)
  if (items.length > 0) forgetExplicitClear()
  if (steps.some(({ before }) => !before)) recordFirstRunAction('add-watchlist')

  // Unchanged duplicates are not noted as unsent, but they stay in `steps`, so their pending
  // deletions are still cancelled.
  const changed = steps.filter(({ before, after }) => before !== after).map(({ after }) => after.stock)
  // `sendSteps` fills in `result` while it runs, so the counts are final only when this promise
  // resolves. Items that fail are counted there and don't reject it.
  const work = edit.whileUnsent(changed, () => sendSteps(edit, steps, result)).then(() => result)
  edit.finish(work)
  return work
}

/** Returns nothing for an instrument that has no market data of its own. */
function toWatchable(given: StockInfo): StockInfo | undefined {
  if (isExternalFeedSymbol(given)) return undefined
  const { market: _doubtful, ...withoutMarket } = given
  const preserve = { codeStyle: 'preserve' } as const
  // If the instrument can't be normalized with its market, it is tried without. If that fails too,
  // it is taken as given.
  const stock = normalizeStockInfo(given, preserve) ?? normalizeStockInfo(withoutMarket, preserve) ?? given
  return stock.availabilityStatus === 'unsupported' ? undefined : stock
}

function groupsFor(groupId: string | undefined): string[] {
  // Membership of the default group is expressed by an empty list, never by its id.
  return groupId && groupId !== DEFAULT_GROUP_ID ? [groupId] : []
}

async function refreshKnownItem(edit: WatchlistEdit, known: StockInfo, fresh: StockInfo): Promise<void> {
  const symbol = watchlistEntryKey(known)
  // Has to be read before the update below, which may put another object in the place of `known`.
  const order = edit.state.watchlist.indexOf(known)
  const stock = mergeWatchlistItemMetadata(known, fresh)
  edit.update(symbol, { stock })
  await cancelWatchlistDeletions([symbol]).catch((error) => {
    log.warn(`取消待删除标记失败（${symbol}）:`, messageOf(error))
    throw error
  })
  // The merge has brought nothing new, so no request is needed. The deletion was cancelled first
  // because that matters even for an unchanged item.
  if (stock === known) return
  try {
    if (edit.isSignedIn) await ensureListFilled(edit)
    if (edit.isSignedIn && edit.find(symbol)) await watchlistApi.add(stock, undefined, placeOfShownItem(edit, order))
  } catch (error) {
    log.warn(`重复自选股元数据修复同步失败（${symbol}）:`, messageOf(error))
    throw error
  }
}

async function sendNewItem(edit: WatchlistEdit, item: WatchedItem & { order: number }, options: WatchlistAddOptions) {
  const { symbol, stock, groupIds, order } = item
  // The callback keeps its error here instead of throwing, since a throw would keep `whileUnsent`
  // from clearing its notes. The wrapper object marks a failure whatever value was thrown.
  let failure: { error: unknown } | undefined
  await edit.whileUnsent([stock], async () => {
    try {
      await cancelWatchlistDeletions([symbol])
      if (edit.isSignedIn) await ensureListFilled(edit)
      // Signed out, the empty answer leaves the note in place for the next load. Signed in, it
      // lets the note of a removed item be cleared.
      if (!edit.isSignedIn || !edit.find(symbol)) return []
      const givenGroupIds = groupIds.length > 0 ? groupIds : undefined
      const reply = await watchlistApi.add(stock, givenGroupIds, placeOfNewItem(edit, order), options)
      edit.update(symbol, { addedAt: creationTimeOf(reply) ?? item.addedAt })
      return []
    } catch (error) {
      failure = { error }
      // Dropped before the symbol is returned, so that `whileUnsent` no longer finds the item and
      // doesn't note it again.
      edit.drop([symbol])
      reportFailedAdd(edit, item, error)
      return [symbol]
    }
  })
  if (failure) throw failure.error
}

/** New items follow the others. Before the account's list has come, this page can't tell how many those are. */
function placeOfNewItem({ state }: WatchlistEdit, order: number): number {
  return state.isWatchlistLoaded ? order : MAX_WATCHLIST_ENTRIES
}

function reportFailedAdd(edit: WatchlistEdit, { symbol, stock: { code, name } }: WatchedItem, error: unknown): void {
  const message = messageOf(error)
  // Signed out, no request is sent, so the failure is put down to cancelling the deletion.
  if (!edit.isSignedIn) {
    log.warn(`离线重新添加时取消待删除标记失败（${symbol}）:`, message)
    return edit.warn('stateUi.watchlist.resaveNotSaved', { name })
  }
  log.warn(`addToWatchlist API 失败（${code}），回滚内存:`, message)
  const refusal = error instanceof HttpError ? error : undefined
  if (refusal?.code === 'WATCHLIST_LIMIT_EXCEEDED' || message.includes('自选股数量已达上限')) {
    return edit.warn('stateUi.watchlist.tierLimit')
  }
  // A code that begins with UNSUPPORTED_HYPERLIQUID_ matches whatever follows, while the others
  // must match in full.
  if (refusal && EXPLAINED_REFUSALS.test(refusal.code)) return edit.toast('warning', message)
  if (refusal?.isNetworkError) return edit.warn('stateUi.watchlist.addNetworkFailed', { code })
  edit.warn('stateUi.watchlist.addFailed', { code, message })
}

/** Counts the duplicates and the instruments without data. A duplicate that nothing changes keeps its record. */
function planSteps(
  items: readonly WatchedItem[],
  stocks: readonly StockInfo[],
  groupIds: string[],
  result: WatchlistBatchAddResult,
): Step[] {
  const orders = new Map(items.map(({ symbol }, order) => [symbol, order]))
  const steps = new Map<string, Step>()
  let nextOrder = items.length
  for (const stock of stocks.map(toWatchable)) {
    if (!stock) {
      result.noData++
      continue
    }
    const symbol = watchlistEntryKey(stock)
    // The first mention of a symbol wins. With A and B in the list, a batch of B, C, C, D gives B
    // order 1, C order 2 and D order 3.
    if (steps.has(symbol)) continue
    const order = orders.get(symbol) ?? nextOrder++
    const before = items[order]
    if (before) result.duplicate++
    const after = before ? joinKnown(before, stock, groupIds) : { symbol, stock, groupIds, addedAt: Date.now() }
    steps.set(symbol, { before, after, order })
  }
  return [...steps.values()]
}

function joinKnown(known: WatchedItem, fresh: StockInfo, groupIds: string[]): WatchedItem {
  const stock = mergeWatchlistItemMetadata(known.stock, fresh)
  const joined = groupIds.filter((id) => !known.groupIds.includes(id))
  // A new array is made only when a group is added; `sendSteps` counts `grouped` by comparing the
  // arrays by identity.
  if (joined.length > 0) return { ...known, stock, groupIds: [...known.groupIds, ...joined] }
  return stock === known.stock ? known : { ...known, stock }
}

/** The replies reach the list in one update at the end, so that an import of hundreds renders it only twice. */
async function sendSteps(edit: WatchlistEdit, steps: Step[], result: WatchlistBatchAddResult): Promise<string[]> {
  /**
   * A service that has let one request time out, or whose list could not be read, would do so with each of hundreds, while
   * the user waits.
   */
  let outage: unknown
  // Starts before the first wait, so that moves made during the sending are noticed.
  const hasMoved = watchMoves()
  const symbols = steps.map(({ after }) => after.symbol)
  // One cancellation covers all symbols. Its failure is kept and thrown within each step, so that
  // it is reported for each item still in the list.
  const [cancelled] = await Promise.allSettled([cancelWatchlistDeletions(symbols)])
  for (const step of steps) {
    const { before, after, order } = step
    try {
      if (edit.isSignedIn && before !== after && !outage) {
        await ensureListFilled(edit).catch((error) => {
          outage = error
          throw error
        })
      }
      // Once the user has changed, this throws for every remaining step, and nothing more is sent.
      edit.assertCurrent()
      // The user may have removed the item while those before it were sent.
      if (!edit.find(after.symbol)) continue
      if (cancelled.status === 'rejected') throw cancelled.reason
      // An unchanged duplicate needs no request, but has failed above if its deletion could not be
      // cancelled.
      if (before === after) continue
      if (outage) throw outage
      if (edit.isSignedIn) {
        const place = before ? placeOfShownItem(edit, order) : placeOfNewItem(edit, order)
        step.reply = await watchlistApi.add(after.stock, after.groupIds, place)
      }
      // Signed-out steps get here without a request and count as well.
      if (!before) result.success++
      else if (after.groupIds !== before.groupIds) result.grouped++
    } catch (error) {
      // Other refusals concern the one item, and the next is still tried.
      if (error instanceof HttpError && error.code === 'REQUEST_TIMEOUT') outage = error
      if (error instanceof HttpError) result.reason ??= error.message
      step.hasFailed = true
      result.failed++
      ;(result.errors ??= []).push(`${after.symbol}: ${messageOf(error)}`)
      log.warn(`批量加入自选失败（${after.symbol}）:`, messageOf(error))
    }
  }
  const stepOf = new Map(steps.map((step) => [step.after.symbol, step]))
  edit.rewrite((item) => settleStep(item, stepOf.get(item.symbol)))
  // An order that named an entry before the service had it has said nothing about it.
  if (hasMoved()) await sendOrder(edit, edit.state.watchlist).catch(() => {})
  return steps.filter(({ hasFailed }) => hasFailed).map(({ after }) => after.symbol)
}

/** Whatever the user has changed in the item since the step stays. */
function settleStep(item: WatchedItem, step: Step | undefined): WatchedItem | undefined {
  if (!step) return item
  const { before, after, reply, hasFailed } = step
  // By identity: another stock object means that something has changed the item since the batch
  // put it there.
  const isUntouched = item.stock === after.stock
  if (reply && isUntouched) {
    const stock = { ...item.stock, ...stockFromWatchlistItem(reply) }
    return { ...item, stock, addedAt: creationTimeOf(reply) ?? item.addedAt }
  }
  if (!hasFailed) return item
  // A new item that failed leaves the list, unless it has been changed since.
  if (!before) return isUntouched ? undefined : item
  // If the step turned groups a into a and b, a failure restores a. If the user has added c
  // meanwhile, all three stay.
  const groupIds = isSameGroupSet(item.groupIds, after.groupIds) ? before.groupIds : item.groupIds
  return { ...item, stock: isUntouched ? before.stock : item.stock, groupIds }
}
