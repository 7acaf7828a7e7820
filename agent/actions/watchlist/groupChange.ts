// Makes, names, fills, empties and deletes the groups of the watchlist.
import { createJournaledActionKit, type KitOutcome } from '#agent/actions/journal/createJournaledActionKit.ts'
import { t } from '#app/i18n/i18n.ts'
import type { WatchlistGroupChange } from '#packages/core/agent/actions/memberActions.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { DEFAULT_GROUP_ID, MAX_GROUP_NAME_LENGTH } from '#packages/core/wire/watchlist.ts'
import {
  findWatchlistItem,
  isInWatchlistGroup,
  isSameGroupSet,
  watchlistEntryKey,
  type WatchlistGroup,
} from '#state/watchlist/watchlistItems.ts'
import { ALL_GROUPS } from '#state/watchlist/watchlistSlice.ts'
import {
  assertListKnown,
  complete,
  describeItems,
  describeRow,
  groupIdsOf,
  itemResult,
  resolveNewItems,
  readPins,
  restoreRow,
  watchedRow,
  workspace,
  type WatchedRow,
} from './watchlistRows.ts'

/**
 * Has to be taken ahead of the first change, since tell finds out what was done by comparing it
 * with the workspace.
 */
interface GroupsBefore {
  groups: readonly WatchlistGroup[]
  /** Those of the items, else those of the group. */
  rows: (WatchedRow | null)[]
}

/** What the action has done to a row. Whatever the user has filed since is none of it. */
interface Refiled {
  code: string
  isNew: boolean
  /**
   * Group ids: a row that went from [a, b] to [b, c] has gained [c] and lost [a].
   */
  gained: string[]
  lost: string[]
}

/**
 * Built by tell and used up by undo. The optional parts are set only for the op they belong to,
 * while the two lists are there for every op, so undo can walk them without asking which op it
 * was.
 */
interface WatchlistGroupUndo {
  refiled: Refiled[]
  created?: WatchlistGroup
  renamed?: { id: string; from: string; to: string }
  deleted?: { group: WatchlistGroup; index: number }
  cleared: WatchedRow[]
}

export const watchlistGroupKit = createJournaledActionKit<WatchlistGroupChange, WatchlistGroupUndo, GroupsBefore>({
  prefix: 'watchlist-group-change',
  type: 'watchlist_group_change',
  payload: ({ watchlistGroupChange }) => watchlistGroupChange,
  undoable: () => true,

  // A refused request returns before the search and before begin, so nothing has been changed or
  // recorded by then.
  async run({ payload, signal, assertIdentity, begin }) {
    const { op, items = [], groupId = '', name = '' } = payload
    const refusal = whyRefused(payload)
    // Without items, the [0] makes map run once, so that a refusal still yields one result.
    if (refusal) return { results: (items.length > 0 ? items : [0]).map((_, i) => itemResult(i, 'failed', refusal)) }
    // Only instruments on their way into a group are looked up. Taking one out concerns rows that
    // are watched already.
    const found = await resolveNewItems(op === 'create' || payload.direction === 'in' ? items : [], signal)
    const pins = await readPins()
    // With items, the rows must line up with them by index, as tell pairs rows[index] with
    // items[index]. Without items, they are the members of the group.
    const rows =
      items.length > 0 ? describeItems(items, pins) : membersOf(groupId).map((stock) => describeRow(stock, pins))
    const before = { groups: workspace().watchlistGroups, rows }
    await begin(before)

    if (op === 'create') workspace().addWatchlistGroup(name.trim())
    if (op === 'rename') workspace().renameWatchlistGroup(groupId, name.trim())
    if (op === 'clear') await complete((tracker) => workspace().clearWatchlistGroup(groupId, tracker))
    if (op === 'delete') {
      // The members leave before the group goes. One that is filed in [g, h] keeps h when g is
      // deleted. The loop runs over a filtered copy, so rows leaving the group do not disturb it.
      for (const row of membersOf(groupId)) await file(row, (ids) => ids.filter((id) => id !== groupId))
      // Time has passed while the rows were filed, so the identity is checked again before the
      // group itself is removed.
      assertIdentity()
      removeGroup(groupId)
    }
    // Relies on a new group being appended to the end of the list.
    const target = op === 'create' ? workspace().watchlistGroups.at(-1)!.id : groupId
    for (const [index, item] of items.entries()) {
      // A watched row is only filed anew, while one that is not watched yet is added straight into
      // the target. An item with neither a row nor a search result is passed over here, and tell
      // gives it its reason.
      const [row, stock] = [watchedRow(item), found[index]]
      if (row)
        await file(
          row,
          (ids) => (payload.direction === 'out' ? ids.filter((id) => id !== target) : [...ids, target]),
          target,
        )
      else if (stock) await complete((tracker) => workspace().addToWatchlist(stock, target, tracker))
      assertIdentity()
    }
    const outcome = tell(payload, before, found)
    // A group made for certain instruments goes again if none of them got in. One created without
    // items stays.
    const isInVain = op === 'create' && items.length > 0 && !outcome.results.some(({ status }) => status === 'applied')
    if (isInVain) removeGroup(target)
    return outcome
  },

  async undo({ local: { refiled, created, renamed, deleted, cleared }, assertIdentity }) {
    const { watchlistGroups: groups } = workspace()
    if (renamed) {
      // Both the id and the new name must still match. If the user has renamed the group since,
      // the undo stops here and leaves their name alone.
      const isAsLeft = groups.some(({ id, name }) => id === renamed.id && name === renamed.to)
      if (!isAsLeft) throw new Error(t('chartAgent.memberActions.watchlistGroup.undoChanged'))
      workspace().renameWatchlistGroup(renamed.id, renamed.from)
    }
    // The group has to be back before its rows are filed, because unfile leaves out lost groups
    // that do not exist. If it is there already, it is not put in twice.
    if (deleted && !groups.some(({ id }) => id === deleted.group.id)) {
      workspace().reorderWatchlistGroups(groups.toSpliced(deleted.index, 0, deleted.group))
    }
    for (const change of refiled) {
      await unfile(change)
      assertIdentity()
    }
    // Comes after unfile, so that only instruments filed by the user can still be in the group.
    // Any such member, or a new name, keeps it.
    const isUnused = created && groups.some(({ id, name }) => id === created.id && name === created.name)
    if (isUnused && membersOf(created.id).length === 0) removeGroup(created.id)
    // Lowest place first, so that a row from place 1 is back before one from place 4 is put in.
    for (const row of cleared.toSorted((a, b) => a.order - b.order)) {
      await restoreRow(row)
      assertIdentity()
    }
    return {}
  },

  async judge({ payload, intent }) {
    assertListKnown()
    return tell(payload, intent ?? { groups: [], rows: [] })
  },
})

/**
 * Gives the reason for a refusal, or undefined if the action may go ahead.
 */
function whyRefused({ op, groupId = '', name = '', direction }: WatchlistGroupChange): string | undefined {
  const { watchlistGroups: groups } = workspace()
  const hasGroup = groups.some(({ id }) => id === groupId)
  // The ungrouped instruments have no entry among the groups, so their id is let through only for
  // clearing and for moving in.
  const mayBeUngrouped = op === 'clear' || (op === 'move' && direction === 'in')
  if (op !== 'create' && !hasGroup && !(mayBeUngrouped && groupId === DEFAULT_GROUP_ID)) return 'group_missing'
  if (op !== 'create' && op !== 'rename') return undefined
  const wanted = name.trim()
  if (!wanted || wanted.length > MAX_GROUP_NAME_LENGTH) return 'group_name_invalid'
  // The group itself is among those compared, so renaming it to the name it already has is refused
  // as well. Names are compared trimmed: " Calm " equals "Calm".
  return groups.some((group) => group.name.trim() === wanted) ? 'group_name_duplicate' : undefined
}

/** Tells from how the groups were, and how they are now, what the action has done. */
function tell(
  { op, items = [], groupId = '', name = '', direction }: WatchlistGroupChange,
  { groups, rows }: GroupsBefore,
  found: readonly (StockInfo | undefined)[] = [],
): Extract<KitOutcome<WatchlistGroupUndo>, { results: unknown }> {
  const now = workspace().watchlistGroups
  const wasThere = ({ id }: WatchlistGroup) => groups.some((group) => group.id === id)
  // Recognised by its name and by its absence before, so that judge can find it without knowing an
  // id from run.
  const created = op === 'create' ? now.find((group) => group.name === name.trim() && !wasThere(group)) : undefined
  const target = created?.id ?? groupId
  const refiled = rows.map((before, index) => refiledOf(before, items[index] && watchedRow(items[index])))
  const local: WatchlistGroupUndo = { refiled: refiled.filter((change) => change !== undefined), cleared: [] }
  // For the ops that answer with one result for the whole. Only a success carries the data for an
  // undo.
  const single = (isDone: boolean, count?: number) => {
    const result = itemResult(0, isDone ? 'applied' : 'failed', isDone ? undefined : 'sync_failed')
    return { results: [{ ...result, ...(count !== undefined && { count }) }], ...(isDone && { local }) }
  }
  if (op === 'rename') {
    const from = groups.find(({ id }) => id === groupId)!.name
    local.renamed = { id: groupId, from, to: name.trim() }
    return single(now.some((group) => group.id === groupId && group.name === name.trim()))
  }
  if (op === 'delete') {
    const index = groups.findIndex(({ id }) => id === groupId)
    local.deleted = { group: groups[index]!, index }
    // The rows are members here, not items, so they are compared anew. Those that have not changed
    // drop out through the empty list.
    local.refiled = rows.flatMap((row) => refiledOf(row, row?.stock) ?? [])
    return single(!now.some(({ id }) => id === groupId), rows.length)
  }
  if (op === 'clear') {
    local.refiled = []
    local.cleared = rows.filter((row) => row !== null)
    if (rows.length === 0) return { results: [itemResult(0, 'skipped', 'not_in_group')] }
    // Clearing takes the instruments off the watchlist, not just out of the group. A single one
    // still found there makes the whole step a failure.
    return single(
      local.cleared.every(({ stock }) => !findWatchlistItem(workspace().watchlist, watchlistEntryKey(stock))),
      rows.length,
    )
  }
  if (op === 'create' && !created) {
    return { results: (items.length > 0 ? items : [0]).map((_, index) => itemResult(index, 'failed', 'sync_failed')) }
  }
  if (created) local.created = created
  if (items.length === 0) return single(true)

  const results = items.map((item, index) => {
    const [was, row] = [rows[index], watchedRow(item)]
    const isIn = row !== undefined && isInWatchlistGroup(workspace().watchlistGroupAssign, row, target)
    // The row before tells whether there was anything to take out, and isIn tells whether it is
    // out now.
    if (direction === 'out') {
      if (!was) return itemResult(index, 'skipped', 'not_in_watchlist')
      if (!was.groupIds.includes(target)) return itemResult(index, 'skipped', 'not_in_group')
      return isIn ? itemResult(index, 'failed', 'sync_failed') : itemResult(index, 'applied')
    }
    if (!isIn) return itemResult(index, 'failed', row || found[index] ? 'sync_failed' : 'symbol_unresolved')
    // In the group now and filed just as before means that the action had nothing to do.
    return refiled[index] ? itemResult(index, 'applied') : itemResult(index, 'skipped', 'already_in_group')
  })
  return { results, ...(results.some(({ status }) => status === 'applied') && { local }) }
}

/** Undefined for a row that is as it was. */
function refiledOf(before: WatchedRow | null, row: StockInfo | undefined): Refiled | undefined {
  if (!row) return undefined
  const [was, is] = [before?.groupIds ?? [], groupIdsOf(row)]
  // A row that was not there before counts as a change even if it has no group, with both lists
  // empty.
  if (before && isSameGroupSet(was, is)) return undefined
  return {
    code: watchlistEntryKey(row),
    isNew: !before,
    gained: is.filter((id) => !was.includes(id)),
    lost: was.filter((id) => !is.includes(id)),
  }
}

/** A row that came with the action goes again, unless the user has filed it elsewhere. */
async function unfile({ code, isNew, gained, lost }: Refiled): Promise<void> {
  const row = findWatchlistItem(workspace().watchlist, code)
  if (!row) return
  // Groups the user has added since are in kept. A new row that gained g and was later filed in h
  // by the user stays, in h alone.
  const kept = groupIdsOf(row).filter((id) => !gained.includes(id))
  const living = lost.filter((id) => workspace().watchlistGroups.some((group) => group.id === id))
  if (isNew && kept.length === 0) await complete((tracker) => workspace().removeFromWatchlist(code, tracker))
  else await file(row, () => [...new Set([...kept, ...living])])
}

/** The ungrouped instruments are those without any group. */
async function file(
  row: StockInfo,
  change: (ids: readonly string[]) => readonly string[],
  target?: string,
): Promise<void> {
  const before = groupIdsOf(row)
  const next = target === DEFAULT_GROUP_ID ? [] : [...new Set(change(before))]
  // Leaves early when nothing would change, so no edit is made and none is waited for.
  if (isSameGroupSet(before, next)) return
  await complete((tracker) => workspace().setStockGroups(watchlistEntryKey(row), next, tracker))
}

function membersOf(groupId: string): StockInfo[] {
  const { watchlist, watchlistGroupAssign } = workspace()
  return watchlist.filter((row) => isInWatchlistGroup(watchlistGroupAssign, row, groupId))
}

function removeGroup(groupId: string): void {
  // The view moves to all groups first, so that the active group never points to one that has been
  // removed.
  if (workspace().watchlistActiveGroup === groupId) workspace().setWatchlistActiveGroup(ALL_GROUPS)
  workspace().removeWatchlistGroup(groupId)
}
