/*
 * Runs the three watchlist kits against the service from useRealService and checks the workspace
 * after the action and again after its undo. Tests that act on the list start by opening the page
 * for a newly registered account, then propose and execute through run, which hands back the
 * proposal for its outcome and undo. Edits made straight on the workspace play the user who
 * changes things in between. The last table only checks the wording of group summaries and needs
 * no page.
 */
import { expect, test, vi } from 'vitest'
import { propose } from '#agent/actions/journal/kit.testing.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import type { ActionPayload } from '#packages/core/agent/actions/AgentAction.ts'
import type { WatchlistGroupChange } from '#packages/core/agent/actions/memberActions.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { useRealService } from '#services/auth/session.testing.ts'
import { openCloudPage } from '#state/cloud.testing.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { watchlistApi } from '#state/watchlist/server/watchlistApi.ts'
import { whenEditsSettled } from '#state/watchlist/WatchlistEdit.ts'
import { watchlistEntryKey, type WatchlistGroup } from '#state/watchlist/watchlistItems.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { workspace } from '#state/workspace/workspace.testing.ts'
import { watchlistGroupKit } from './groupChange.ts'
import { watchlistReorderKit } from './reorder.ts'
import { readPins } from './watchlistRows.ts'
import { watchlistChangeKit } from './watchlistChange.ts'
import { watchlistGroupSummary } from './watchlistTexts.ts'

/**
 * Keyed by action type, so that run can pick the kit from the type alone.
 */
const KITS = {
  watchlist_change: watchlistChangeKit,
  watchlist_group_change: watchlistGroupKit,
  watchlist_reorder: watchlistReorderKit,
}

const world = useRealService()

const shown = () => workspace().watchlist.map(watchlistEntryKey)
const groups = () => {
  const { watchlistGroups, watchlistGroupAssign } = workspace()
  // An assignment may be absent, a single id or a list of ids. Wrapping and flattening turns all
  // three into a list.
  const membersOf = (id: string) => shown().filter((code) => [watchlistGroupAssign[code] ?? []].flat().includes(id))
  return Object.fromEntries(watchlistGroups.map(({ id, name }) => [name, membersOf(id)]))
}
/**
 * Reads the list as it is at the time of the call, so it must be called before the action moves or
 * removes the row.
 */
const itemAt = (place: number) => {
  const row = workspace().watchlist[place]!
  const watchlistSymbol = watchlistEntryKey(row)
  return { instrumentId: row.instrumentId!, displaySymbol: watchlistSymbol, name: row.name, watchlistSymbol }
}

/** The default list of a new account. */
async function openWatchlist() {
  // A new account for each call, so the tests do not see each other's lists.
  await openCloudPage(world.service, await world.service.register('mobile'))
  const run = async (type: keyof typeof KITS, payload: ActionPayload) => {
    const proposal = propose(KITS[type] as (typeof KITS)['watchlist_change'], type, payload)
    await proposal.execute()
    return proposal
  }
  // The order before any action, to which an undo is compared.
  return { run, before: shown() }
}

test('a removed instrument comes back to its place, its group and its pin, with the time at which it was added', async () => {
  const { run, before } = await openWatchlist()
  // The row to be removed is the middle one of three pinned, so its pin must return between the
  // other two.
  const pins = [0, 1, 2].map((place) => canonicalSymbolKey(workspace().watchlist[place]!))
  await persistenceManager.persist('watchlistPinnedSymbols', pins, { intent: 'user' })
  workspace().addWatchlistGroup('Mine')
  workspace().toggleStockGroup(before[1]!, workspace().watchlistGroups[0]!.id)
  // Kept from before the removal, as a row that was merely added again could carry a new time.
  const { watchlistAddedAt: addedAt } = workspace()
  const removal = await run('watchlist_change', { watchlistChange: { op: 'remove', items: [itemAt(1)] } })
  expect({ shown: shown(), groups: groups(), outcome: removal.outcome() }).toEqual({
    shown: before.toSpliced(1, 1),
    groups: { Mine: [] },
    outcome: 'applied applied',
  })
  // The list on screen forgets the pin of a row that has gone.
  await persistenceManager.persist('watchlistPinnedSymbols', pins.toSpliced(1, 1), { intent: 'user' })
  await removal.undo()
  expect({ shown: shown(), groups: groups(), pins: await readPins(), addedAt: workspace().watchlistAddedAt }).toEqual({
    shown: before,
    groups: { Mine: [before[1]] },
    pins,
    addedAt,
  })
})

test('a full list says that it takes nothing more, not that the instrument is unknown', async () => {
  const { run, before } = await openWatchlist()
  // Taken while the row is still listed, since the removal below puts another one at place 0.
  const item = itemAt(0)
  // Its chart is open, so it is found without a search.
  useAppStore.setState({ currentSymbol: workspace().watchlist[0]! })
  await run('watchlist_change', { watchlistChange: { op: 'remove', items: [item] } })
  // Mocked only once the removal is done. The instrument is found but the service refuses it,
  // which has to be told as sync_failed.
  vi.spyOn(watchlistApi, 'add').mockRejectedValue(new Error('The list is full'))
  const adding = await run('watchlist_change', { watchlistChange: { op: 'add', items: [item] } })
  expect({ outcome: adding.outcome(), shown: shown() }).toEqual({
    outcome: 'failed sync_failed',
    shown: before.slice(1),
  })
})

test('what the user has filed in a new group since stays there', async () => {
  const { run, before } = await openWatchlist()
  const making = await run('watchlist_group_change', {
    watchlistGroupChange: { op: 'create', name: 'Calm', items: [itemAt(0)] },
  })
  expect(groups()).toEqual({ Calm: [before[0]] })
  // The user files the third instrument in the group that the agent has made.
  workspace().toggleStockGroup(before[2]!, workspace().watchlistGroups[0]!.id)
  await making.undo()
  // The agent's own instrument has left, but the group stays because it is not empty.
  expect(groups()).toEqual({ Calm: [before[2]] })

  // Calm has survived the undo, so creating it a second time is refused.
  const again = await run('watchlist_group_change', { watchlistGroupChange: { op: 'create', name: 'Calm' } })
  expect(again.outcome()).toBe('failed group_name_duplicate')
})

// The last column gives the groups after the action, where a is the instrument in both Mine and
// Last, and b the one in Mine alone. Clearing Mine also empties Last, because a leaves the
// watchlist altogether.
test.each<[string, Partial<WatchlistGroupChange> & Pick<WatchlistGroupChange, 'op'>, (codes: string[]) => object]>([
  ['renamed', { op: 'rename', name: 'Ours' }, ([a, b]) => ({ First: [], Ours: [a, b], Last: [a] })],
  ['deleted', { op: 'delete' }, ([a]) => ({ First: [], Last: [a] })],
  ['emptied', { op: 'clear' }, () => ({ First: [], Mine: [], Last: [] })],
  ['left by one', { op: 'move', direction: 'out' }, ([a, b]) => ({ First: [], Mine: [b], Last: [a] })],
])('a group that was %s is as it was after an undo', async (_name, change, expected) => {
  const { run, before } = await openWatchlist()
  // Mine stands between two others, so a deleted group that came back at the end would be noticed.
  for (const name of ['First', 'Mine', 'Last']) workspace().addWatchlistGroup(name)
  const [, { id: groupId }, { id: last }] = workspace().watchlistGroups as [
    WatchlistGroup,
    WatchlistGroup,
    WatchlistGroup,
  ]
  workspace().setStockGroups(before[1]!, [groupId, last])
  workspace().setStockGroups(before[2]!, [groupId])
  // Compared as entries because toEqual ignores the order of keys in an object, and the order of
  // the groups matters here.
  const grouped = Object.entries(groups())
  const items = change.op === 'move' ? [itemAt(1)] : []
  const { undo } = await run('watchlist_group_change', { watchlistGroupChange: { ...change, groupId, items } })
  // Without the first code, a and b in the table are the instruments at places 1 and 2.
  expect(groups()).toEqual(expected(before.slice(1)))
  await undo()
  expect({ groups: Object.entries(groups()), shown: shown() }).toEqual({ groups: grouped, shown: before })
})

test('moved instruments go back, unless the user has sorted the list since', async () => {
  const { run, before } = await openWatchlist()
  const move = () => run('watchlist_reorder', { watchlistReorder: { position: 'last', items: [itemAt(0), itemAt(1)] } })
  const first = await move()
  expect(shown()).toEqual([...before.slice(2), before[0], before[1]])
  await first.undo()
  expect(shown()).toEqual(before)

  // Asked for as 3, then 2, and they must end up at the top in that order, not in the order of the
  // list.
  const up = await run('watchlist_reorder', { watchlistReorder: { position: 'first', items: [itemAt(3), itemAt(2)] } })
  expect(shown()).toEqual([before[3], before[2], before[0], before[1], ...before.slice(4)])
  await up.undo()
  expect(shown()).toEqual(before)

  const second = await move()
  // Plays the user: the last row, which is before[1] after the move, is dragged to the top.
  workspace().reorderWatchlist(before.length - 1, 0)
  await expect(second.undo()).rejects.toThrow('sorted the watchlist since')
  // The refused undo must leave the user's order as it is.
  expect(shown()[0]).toBe(before[1])
  // The drag above was not awaited, so its edit is left to settle before the test ends.
  await whenEditsSettled()
})

const APPLE = { instrumentId: 'us.stock.aapl', displaySymbol: 'AAPL', name: 'Apple' }

test.each<[string, Partial<WatchlistGroupChange> & Pick<WatchlistGroupChange, 'op'>]>([
  ['Create the group Wild with Apple', { op: 'create', name: 'Wild', items: [APPLE] }],
  ['Rename the group Calm to Wild', { op: 'rename', name: 'Wild' }],
  ['Delete the group Calm', { op: 'delete', count: 3 }],
  ['Remove everything in Calm from the watchlist: 3', { op: 'clear', count: 3 }],
  ['Put Apple into Calm', { op: 'move', direction: 'in', items: [APPLE] }],
  ['Take Apple out of Calm', { op: 'move', direction: 'out', items: [APPLE] }],
])('before the click, a card says: %s', async (text, change) => {
  // The expected texts are English, so the language is set before the summary is made.
  await speak('en')
  // The change is spread last, so its own fields win over the common group Calm. In a rename, Calm
  // is the old name and Wild the new one.
  const watchlistGroupChange = { groupId: 'g', groupName: 'Calm', ...change }
  // The summary is made from the payload alone, so a turn with nothing but that is enough.
  expect(watchlistGroupSummary({ action: { watchlistGroupChange } } as ActionTurn)).toBe(text)
})
