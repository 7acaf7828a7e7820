// Moves instruments to the top or the end of the watchlist.
import { createJournaledActionKit, type KitOutcome } from '#agent/actions/journal/createJournaledActionKit.ts'
import { t } from '#app/i18n/i18n.ts'
import type { WatchlistReorder } from '#packages/core/agent/actions/memberActions.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'
import { assertListKnown, complete, itemResult, watchedRow, workspace } from './watchlistRows.ts'

interface WatchlistReorderUndo {
  /** The moved rows with their places before, in the order in which they were moved. */
  moved: { code: string; from: number }[]
  /** Where they stand now, as long as the user leaves them there. */
  codes: string[]
}

/** The codes of all rows, in their order before. */
type OrderBefore = string[]

export const watchlistReorderKit = createJournaledActionKit<WatchlistReorder, WatchlistReorderUndo, OrderBefore>({
  prefix: 'watchlist-reorder',
  type: 'watchlist_reorder',
  payload: ({ watchlistReorder }) => watchlistReorder,
  undoable: () => true,

  async run({ payload, assertIdentity, begin }) {
    const before = codes()
    await begin(before)
    for (const code of orderOfMoves(payload)) {
      await move(code, payload.position === 'first' ? 0 : codes().length - 1)
      assertIdentity()
    }
    return tell(payload, before)
  },

  async undo({ payload: { position }, local, assertIdentity }) {
    const { length } = local.codes
    const shown = position === 'first' ? codes().slice(0, length) : codes().slice(-length)
    if (!isSameJson(shown, local.codes))
      throw new Error(t('chartAgent.memberActions.watchlistGroup.reorder.undoChanged'))
    for (const { code, from } of local.moved.toReversed()) {
      await move(code, Math.min(from, codes().length - 1))
      assertIdentity()
    }
    return {}
  },

  async judge({ payload, intent }) {
    assertListKnown()
    return tell(payload, intent ?? [])
  },
})

function codes(): string[] {
  return workspace().watchlist.map(watchlistEntryKey)
}

/** Only these are moved: a request goes to the service for each, and the others close up by themselves. */
function orderOfMoves({ items, position }: WatchlistReorder): string[] {
  const listed = listedCodes(items.map(watchedRow))
  return position === 'first' ? listed.toReversed() : listed
}

function listedCodes(rows: readonly (StockInfo | undefined)[]): string[] {
  return [...new Set(rows.flatMap((row) => (row ? watchlistEntryKey(row) : [])))]
}

async function move(code: string, to: number): Promise<void> {
  const from = codes().indexOf(code)
  if (from >= 0 && from !== to) await complete((tracker) => workspace().reorderWatchlist(from, to, tracker))
}

function tell(payload: WatchlistReorder, before: OrderBefore): KitOutcome<WatchlistReorderUndo> {
  const { items, position } = payload
  const rows = items.map(watchedRow)
  const listed = listedCodes(rows)
  const now = codes()
  const target = position === 'first' ? 0 : now.length - listed.length
  const results = rows.map((row, index) => {
    if (!row) return itemResult(index, 'skipped', 'not_in_watchlist')
    const code = watchlistEntryKey(row)
    if (rows.indexOf(row) < index) return itemResult(index, 'skipped', 'order_unchanged')
    if (now.indexOf(code) !== target + listed.indexOf(code)) return itemResult(index, 'failed', 'sync_failed')
    return before.indexOf(code) === now.indexOf(code)
      ? itemResult(index, 'skipped', 'order_unchanged')
      : itemResult(index, 'applied')
  })
  if (!results.some(({ status }) => status === 'applied')) return { results }
  return { results, local: { codes: listed, moved: movesBetween(orderOfMoves(payload), before, position) } }
}

/** Goes through the moves again, to find where each row stood at its turn. */
function movesBetween(moves: readonly string[], before: OrderBefore, position: WatchlistReorder['position']) {
  const order = [...before]
  return moves.map((code) => {
    const from = order.indexOf(code)
    order.splice(from, 1)
    order.splice(position === 'first' ? 0 : order.length, 0, code)
    return { code, from }
  })
}
