// Adds instruments to the watchlist, or removes them.
import { createJournaledActionKit, type KitOutcome } from '#agent/actions/journal/createJournaledActionKit.ts'
import type { WatchlistChange } from '#packages/core/agent/actions/memberActions.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { findWatchlistItem, watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'
import {
  assertListKnown,
  complete,
  describeItems,
  itemResult,
  resolveNewItems,
  readPins,
  restoreRow,
  watchedRow,
  workspace,
  type WatchedRow,
} from './watchlistRows.ts'

/**
 * Handed out by tell only when at least one item was applied.
 */
interface WatchlistChangeUndo {
  /** The codes of the rows that the action has added. */
  added: string[]
  /**
   * Whole rows rather than codes: undo needs the old groups, order, pin and time of adding, which
   * are gone from the watchlist after the removal.
   */
  removed: WatchedRow[]
}

/**
 * One entry for each item, at the item's own index, with null for one that wasn't watched. tell
 * relies on this alignment.
 */
type RowsBefore = (WatchedRow | null)[]

export const watchlistChangeKit = createJournaledActionKit<WatchlistChange, WatchlistChangeUndo, RowsBefore>({
  prefix: 'watchlist-change',
  type: 'watchlist_change',
  payload: ({ watchlistChange }) => watchlistChange,
  undoable: () => true,

  async run({ payload, signal, assertIdentity, begin }) {
    const { op, items } = payload
    const found = op === 'add' ? await resolveNewItems(items, signal) : []
    // Described after the lookups, which may take a while. A row that the user adds meanwhile thus
    // counts as there before, and undo leaves it alone.
    const before = describeItems(items, await readPins())
    await begin(before)
    for (const [index, item] of items.entries()) {
      // Read anew for each item, as earlier turns change the list: an instrument named twice is
      // added or removed once.
      const [row, stock] = [watchedRow(item), found[index]]
      if (op === 'remove' && row) {
        // complete swallows a refusal, so the loop goes on, and tell notices the failure by the
        // row that is still there.
        await complete((tracker) => workspace().removeFromWatchlist(watchlistEntryKey(row), tracker))
      } else if (op === 'add' && !row && stock) {
        // The user may have deleted the group since the answer.
        const group = workspace().watchlistGroups.find(({ id }) => id === payload.groupId)
        await complete((tracker) => workspace().addToWatchlist(stock, group?.id, tracker))
      }
      assertIdentity()
    }
    return tell(payload, before, found)
  },

  async undo({ local: { added, removed }, assertIdentity }) {
    for (const code of added) {
      if (findWatchlistItem(workspace().watchlist, code)) {
        await complete((tracker) => workspace().removeFromWatchlist(code, tracker))
      }
      assertIdentity()
    }
    // Each comes back to its old place, so those above it have to be there.
    for (const row of removed.toSorted((a, b) => a.order - b.order)) {
      // With A B C D E, of which B (1) and D (3) were removed, B goes back first, then D lands at
      // 3 between C and E. D first would end up behind E.
      await restoreRow(row)
      assertIdentity()
    }
    return {}
  },

  async judge({ payload, intent }) {
    assertListKnown()
    return tell(payload, intent ?? [])
  },
})

/**
 * Compares the rows before with the list as it is now, so run and judge share one verdict. An
 * instrument named twice is noted twice in local; undo passes over the second, as its work is done
 * by then.
 */
function tell(
  { op, items }: WatchlistChange,
  before: RowsBefore,
  found: readonly (StockInfo | undefined)[] = [],
): KitOutcome<WatchlistChangeUndo> {
  const local: WatchlistChangeUndo = { added: [], removed: [] }
  const results = items.map((item, index) => {
    const [was, row] = [before[index] ?? null, watchedRow(item)]
    if (op === 'add') {
      if (was) return itemResult(index, 'skipped', 'already_in_watchlist')
      // A full list refuses an instrument that was found.
      if (!row) return itemResult(index, 'failed', found[index] ? 'sync_failed' : 'symbol_unresolved')
      local.added.push(watchlistEntryKey(row))
    } else {
      if (!was) return itemResult(index, 'skipped', 'not_in_watchlist')
      if (row) return itemResult(index, 'failed', 'sync_failed')
      local.removed.push(was)
    }
    return itemResult(index, 'applied')
  })
  return { results, ...(results.some(({ status }) => status === 'applied') && { local }) }
}
