/*
 * Drives the watchlist store from a simulated page against a running local service, with other
 * devices played by direct calls to that service. A test usually opens a page, edits through
 * `workspace()`, waits for the edits to settle, and then compares the rows on the page with the
 * entries at the service. Handlers set per route on the page lose, refuse, delay or count its
 * requests, or slip in an edit at a chosen request. Direct calls bypass those handlers, so the
 * service's true state can be read even while the page is cut off.
 */
import { expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { WatchlistItem } from '#packages/core/wire/watchlist.ts'
import { useRealService } from '#services/auth/session.testing.ts'
import { noAnswer, refusal, until } from '#services/page.testing.ts'
import { openCloudPage } from '#state/cloud.testing.ts'
import { TestDevice } from '#state/persistence/storage.testing.ts'
import { collectToasts, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { ensureWatchlistSyncMetaLoaded } from './server/watchlistOutbox.ts'
import { whenEditsSettled } from './WatchlistEdit.ts'
import { DEFAULT_WATCHLIST_SYMBOLS, watchlistEntryKey } from './watchlistItems.ts'

/**
 * The tests share this one world, so each registers accounts of its own and finds no entries of
 * another test.
 */
const world = useRealService()
/**
 * The same key form as `shown` gives and as the service keeps in `symbol`, so the three compare
 * directly. Many tests need AAPL to be among them.
 */
const DEFAULTS = DEFAULT_WATCHLIST_SYMBOLS.map(watchlistEntryKey)

const shown = () => workspace().watchlist.map(watchlistEntryKey)
const entriesOf = ({ token }: TestAccount) =>
  world.service.call<WatchlistItem[]>(OPERATIONS_ROUTES.watchlist, { token })
/**
 * A handler of the page's `watchlist` route may call this without triggering itself, since the
 * request does not go through the page.
 */
const stored = async (account: TestAccount) => (await entriesOf(account)).map(({ symbol }) => symbol)

/** What the service has of each entry, whatever their order is there. */
const recordsOf = async (account: TestAccount) =>
  Object.fromEntries(
    (await entriesOf(account)).map(({ symbol, groupIds, createdAt }) => [symbol, { groupIds, createdAt }]),
  )

/**
 * Sends no position, so entries are expected to stand in the order of the calls. For a symbol that
 * the service already has, it serves to change the groups.
 */
const addElsewhere = ({ token }: TestAccount, symbol: string, groupIds?: string[]) =>
  world.service.call(OPERATIONS_ROUTES.watchlist, {
    token,
    body: { symbol, stockName: `${symbol} Inc.`, stockMarket: 'US', stockType: 'stock', groupIds },
  })
const removeElsewhere = ({ token }: TestAccount, symbol: string) =>
  world.service.call(`${OPERATIONS_ROUTES.watchlist}/${encodeURIComponent(symbol)}`, { token, method: 'DELETE' })

/** An account whose list at the service holds these US stocks. The test's own session is the phone's. */
async function accountWith(...symbols: string[]): Promise<TestAccount> {
  const account = await world.service.register('mobile')
  // One after the other, since the tests compare the order of the list and parallel calls could
  // arrive in any order.
  for (const symbol of symbols) await addElsewhere(account, symbol)
  return account
}

/**
 * The toasts are collected only after the page has opened, because the fields of the returned
 * object are evaluated in order.
 */
async function signedInWith(...symbols: string[]) {
  const account = await accountWith(...symbols)
  return { account, page: await openCloudPage(world.service, account), toasts: collectToasts() }
}

test('a new account gets the default list, and an addition joins it on every device', async () => {
  const { account, page } = await signedInWith()
  expect(await stored(account)).toEqual(DEFAULTS)
  expect(workspace().addToWatchlist(usStock('MSFT'))).toBe('ok')
  expect(workspace().addToWatchlist(usStock('MSFT'))).toBe('duplicate')
  expect(workspace().addToWatchlist(usStock('GONE', { availabilityStatus: 'unsupported' }))).toBe('no-data')
  await whenEditsSettled()

  // A new device has nothing stored, so the list that it shows can only have come through the
  // service.
  await page.reload(new TestDevice())
  expect(shown()).toEqual([...DEFAULTS, 'MSFT'])
  // `watchlistApi.add` sends an instrument id but no tick size, so the tick size cannot come from
  // what was uploaded.
  expect(workspace().watchlist[0]).toMatchObject({ instrumentId: 'cn.stock.sse.600519', tickSize: 0.01 })
})

test('the default list is uploaded whole although the answer to its first entry was lost', async () => {
  const account = await accountWith()
  const page = await openCloudPage(world.service)
  // The service does store the entry, but the page sees a failure. Requests without a body are
  // reads and go through, so the page can still learn what is there.
  page.answer('watchlist', ({ body }, pass) => (body ? pass().then(noAnswer) : pass()))
  await page.signIn(account)
  page.answer('watchlist', (_, pass) => pass())
  // The service now holds only the beginning of the default list. The retry must go on with it,
  // and not take it for a short list of the user's own.
  await workspace().retryLoadWatchlist()
  expect({ shown: shown(), stored: await stored(account) }).toEqual({ shown: DEFAULTS, stored: DEFAULTS })
})

// The third list begins like the default one but is the account's own, so its TSLA must survive.
test.each([
  { name: 'a new account', own: [], list: DEFAULTS },
  { name: 'an account with a list', own: ['TSLA', 'AAPL'], list: ['TSLA', 'AAPL'] },
  { name: 'an account with a longer list', own: [...DEFAULTS, 'TSLA'], list: [...DEFAULTS, 'TSLA'] },
])('what is added and removed before the list of $name has been read changes that list', async ({ own, list }) => {
  // Each edit is paired with what it should do to the account's list. With TSLA and AAPL at the
  // service, adding MSFT gives TSLA, AAPL, MSFT, and removing AAPL leaves TSLA. Grouping a default
  // entry that the account lacks appends it, while the set keeps one that is there from appearing
  // twice.
  const edits: [() => unknown, change: (list: string[]) => string[]][] = [
    [() => workspace().addToWatchlist(usStock('MSFT')), (before) => [...before, 'MSFT']],
    [() => workspace().addManyToWatchlist([usStock('MSFT')]), (before) => [...before, 'MSFT']],
    [() => workspace().addToWatchlist({ ...usStock('AAPL'), aliases: ['Apple'] }), (before) => before],
    [() => workspace().setStockGroups(DEFAULTS[0]!, ['g1']), (before) => [...new Set([...before, DEFAULTS[0]!])]],
    [() => workspace().removeFromWatchlist('AAPL'), (before) => before.filter((symbol) => symbol !== 'AAPL')],
    [() => [workspace().addToWatchlist(usStock('MSFT')), workspace().removeFromWatchlist('MSFT')], (before) => before],
  ]
  for (const [edit, change] of edits) {
    const account = await accountWith(...own)
    const page = await openCloudPage(world.service)
    // Holding this answer keeps the account's list unread while the edit is made. It is released
    // only after the edit has settled, so the edit must be carried over to a list that the page
    // had not seen.
    const pull = page.holdAnswer('users/sync')
    const signedIn = page.signIn(account)
    await pull.reached
    await until(() => workspace().isStoreLoaded)
    edit()
    await whenEditsSettled()
    pull.release()
    await signedIn
    expect({ shown: shown(), stored: await stored(account) }).toEqual({ shown: change(list), stored: change(list) })
    await page.signOut()
  }
})

test('a default entry that is removed while the default list is being uploaded is the only one to go', async () => {
  const account = await accountWith()
  const page = await openCloudPage(world.service)
  let uploaded = 0
  page.answer('watchlist', ({ body }, pass) => {
    // The body is checked first, so reads are not counted and the removal falls just before the
    // third entry goes out. The removal's own request has a longer path and does not come through
    // this handler.
    if (body && ++uploaded === 3) workspace().removeFromWatchlist('AAPL')
    return pass()
  })
  await page.signIn(account)
  const others = DEFAULTS.filter((symbol) => symbol !== 'AAPL')
  expect({ shown: shown(), stored: await stored(account) }).toEqual({ shown: others, stored: others })
})

// `callNo` counts all requests on the route, reads included, unlike the counter in the test
// before.
test.each([
  { name: 'before the list of a new account has been read', route: 'users/sync', callNo: 1 },
  { name: 'while the default list is being uploaded', route: 'watchlist', callNo: 4 },
])('a default entry that is moved or put into a group $name stays so, among the others', async ({ route, callNo }) => {
  const account = await accountWith()
  const page = await openCloudPage(world.service)
  let calls = 0
  page.answer(route, async (_, pass) => {
    if (++calls === callNo) {
      await until(() => workspace().isStoreLoaded)
      workspace().setStockGroups('AAPL', ['g1'])
      // Moves the last row to the front. During the upload the service has only some of the
      // entries, so the new order must also hold for those that are still to come.
      workspace().reorderWatchlist(DEFAULTS.length - 1, 0)
    }
    return pass()
  })
  await page.signIn(account)
  const list = [DEFAULTS.at(-1), ...DEFAULTS.slice(0, -1)]
  expect({ shown: shown(), stored: await stored(account), groups: workspace().watchlistGroupAssign }).toEqual({
    shown: list,
    stored: list,
    groups: { AAPL: ['g1'] },
  })
})

// Before the list is read, the page shows the default one, and the move swaps its first two rows.
// That carries over when the account's list has the same beginning. In TSLA, AAPL those rows do
// not exist as such, so nothing may move.
test.each([
  { name: 'changes a list that begins with the default one', own: [...DEFAULTS, 'MSFT'], isMoved: true },
  { name: 'changes no other list', own: ['TSLA', 'AAPL'], isMoved: false },
])('a default entry that is moved before the list of the account has been read $name', async ({ own, isMoved }) => {
  const account = await accountWith(...own)
  const page = await openCloudPage(world.service)
  page.answerOnce('users/sync', async (_, pass) => {
    await until(() => workspace().isStoreLoaded)
    workspace().reorderWatchlist(0, 1)
    return pass()
  })
  await page.signIn(account)
  const list = isMoved ? [own[1], own[0], ...own.slice(2)] : own
  expect({ shown: shown(), stored: await stored(account) }).toEqual({ shown: list, stored: list })
})

test('a removal while another device uploads the default list takes no other entry with it', async () => {
  // The other device has come as far as this.
  const account = await accountWith(...DEFAULTS.slice(0, 3))
  // This page is expected to finish the upload. The service starts with three entries and ends
  // with the whole default list but for AAPL.
  await openCloudPage(world.service, account)
  workspace().removeFromWatchlist('AAPL')
  await whenEditsSettled()
  const others = DEFAULTS.filter((symbol) => symbol !== 'AAPL')
  expect({ shown: shown(), stored: await stored(account) }).toEqual({ shown: others, stored: others })
})

test.each([
  {
    name: 'a removal',
    change: (account: TestAccount) => removeElsewhere(account, DEFAULTS.at(-1)!),
    list: DEFAULTS.slice(0, -1),
    groups: {},
  },
  {
    name: 'a group',
    // Nothing on this device knows of the group. `uploadMissingWatchlistItems` passes undefined
    // and not an empty list for an item without groups, so that an add does not clear what another
    // device has set.
    change: (account: TestAccount) => addElsewhere(account, 'AAPL', ['g1']),
    list: DEFAULTS,
    groups: { AAPL: ['g1'] },
  },
])('an upload of the default list keeps $name of another device that was faster', async ({ change, list, groups }) => {
  const account = await accountWith()
  const page = await openCloudPage(world.service)
  let calls = 0
  page.answer('watchlist', async (_, pass) => {
    // The other device completes the list and makes its change while this device's fourth request
    // is waiting. This device then goes on from a reading that is out of date.
    if (++calls === 4) {
      for (const symbol of DEFAULTS) await addElsewhere(account, symbol)
      await change(account)
    }
    return pass()
  })
  await page.signIn(account)
  expect({ shown: shown(), stored: await stored(account), groups: workspace().watchlistGroupAssign }).toEqual({
    shown: list,
    stored: list,
    groups,
  })
})

test.each([
  {
    name: 'the default list without an entry',
    edit: () => workspace().removeFromWatchlist('AAPL'),
    list: DEFAULTS.filter((symbol) => symbol !== 'AAPL'),
  },
  {
    name: "the user's own order",
    edit: () => workspace().reorderWatchlist(DEFAULTS.length - 1, 0),
    list: [DEFAULTS.at(-1)!, ...DEFAULTS.slice(0, -1)],
  },
])('a removal on another device during the upload of $name takes no other entry with it', async ({ edit, list }) => {
  const account = await accountWith()
  const page = await openCloudPage(world.service)
  // The edit comes before the account's list is read, so what gets uploaded differs from the plain
  // default list.
  page.answerOnce('users/sync', async (_, pass) => {
    await until(() => workspace().isStoreLoaded)
    edit()
    return pass()
  })
  page.answer('watchlist', async (_, pass) => {
    // The first entry goes once three have arrived. The count then drops to two, so the condition
    // can hold again and ask for the same symbol a second time.
    if ((await stored(account)).length === 3) await removeElsewhere(account, list[0]!)
    return pass()
  })
  await page.signIn(account)
  const others = list.slice(1)
  expect({ shown: shown(), stored: await stored(account) }).toEqual({ shown: others, stored: others })
})

test('a list of stocks that is added while the service is away fails at once, not one stock after the other', async () => {
  const page = await openCloudPage(world.service)
  let readings = 0
  page.answer('watchlist', () => {
    readings++
    return noAnswer()
  })
  await page.signIn(await accountWith())
  // Signing in has already made requests on this route, and only those of the batch are to count.
  readings = 0
  const added = await workspace().addManyToWatchlist(['MSFT', 'TSLA', 'AMD'].map((code) => usStock(code)))
  // `failed` counts stocks, whereas `readings` counts requests on the route.
  expect({ failed: added.failed, readings }).toEqual({ failed: 3, readings: 3 })
})

test("a new account's removal that waits through a reload leaves the rest of the default list", async () => {
  const account = await accountWith()
  const page = await openCloudPage(world.service)
  const routes = ['watchlist', 'watchlist/AAPL']
  // With both routes dead, neither the default list nor the removal reaches the service, so both
  // must be made up for after the reload.
  for (const route of routes) page.answer(route, noAnswer)
  await page.signIn(account)
  workspace().removeFromWatchlist('AAPL')
  await whenEditsSettled()
  for (const route of routes) page.answer(route, (_, pass) => pass())
  await page.reload()
  const others = DEFAULTS.filter((symbol) => symbol !== 'AAPL')
  expect({ shown: shown(), stored: await stored(account) }).toEqual({ shown: others, stored: others })
})

test('a list that the user emptied stays empty, also on a new device', async () => {
  const { account, page } = await signedInWith('AAPL', 'MSFT')
  // The list of the last sign-out is kept, and must not come back.
  await page.signOut()
  await page.signIn(account)
  // The return value is the number of rows removed, here AAPL and MSFT.
  expect(workspace().clearWatchlistGroup('default')).toBe(2)
  await whenEditsSettled()
  await page.reload()
  expect(shown()).toEqual([])
  // This device has no record of the clearing. The empty list must still be told from that of a
  // new account, which would get the defaults.
  await page.reload(new TestDevice())
  expect({ shown: shown(), stored: await stored(account) }).toEqual({ shown: [], stored: [] })
})

test('a list that another device emptied is not filled again, and takes what was added here meanwhile', async () => {
  const { account, page } = await signedInWith('AAPL', 'MSFT')
  await page.signOut()
  workspace().addToWatchlist(usStock('NVDA'))
  await whenEditsSettled()
  for (const symbol of ['AAPL', 'MSFT']) await removeElsewhere(account, symbol)
  await page.signIn(account)
  expect({ shown: shown(), stored: await stored(account) }).toEqual({ shown: ['NVDA'], stored: ['NVDA'] })
  // NVDA was uploaded at the sign-in, which must have taken its note away. A note left behind
  // would make the next load upload it again.
  await removeElsewhere(account, 'NVDA')
  await workspace().retryLoadWatchlist()
  expect({ shown: shown(), stored: await stored(account) }).toEqual({ shown: [], stored: [] })
})

test('order, groups and batches reach the service', async () => {
  const { account } = await signedInWith('AAPL', 'MSFT')
  workspace().addWatchlistGroup('Tech')
  const { id } = workspace().watchlistGroups[0]!
  // Four stocks go in. NVDA and TSLA are new, the second NVDA is a duplicate, and AAPL is listed
  // already and only joins the group: 2 + 1 + 1.
  const batch = workspace().addManyToWatchlist([usStock('NVDA'), usStock('NVDA'), usStock('AAPL'), usStock('TSLA')], id)
  expect(await batch).toEqual({ success: 2, duplicate: 1, grouped: 1, noData: 0, failed: 0 })
  // The rows are AAPL, MSFT, NVDA, TSLA at this point, so TSLA moves to the front. The next line
  // takes NVDA out of the group again.
  workspace().reorderWatchlist(3, 0)
  workspace().toggleStockGroup('NVDA', id)
  await whenEditsSettled()
  const groupsAtService = async () => (await entriesOf(account)).map((entry) => [entry.symbol, ...entry.groupIds!])
  expect(await groupsAtService()).toEqual([['TSLA', id], ['AAPL', id], ['MSFT'], ['NVDA']])

  workspace().removeWatchlistGroup(id)
  await whenEditsSettled()
  expect(await groupsAtService()).toEqual([['TSLA'], ['AAPL'], ['MSFT'], ['NVDA']])
  // The group no longer exists, so the addition fails and does not end up in the list without a
  // group.
  expect(await workspace().addManyToWatchlist([usStock('AMD')], id)).toMatchObject({ success: 0, failed: 1 })
})

test.each([
  { name: 'a full list', answer: () => refusal(409, 'WATCHLIST_LIMIT_EXCEEDED'), toast: /is full/ },
  { name: 'a dead network', answer: noAnswer, toast: /cannot be reached/ },
  { name: 'an unknown instrument', answer: () => refusal(400, 'GLOBAL_INSTRUMENT_NOT_FOUND'), toast: /^refused/ },
])('an addition is taken back for $name, and is not sent later', async ({ answer, toast }) => {
  const { page, toasts } = await signedInWith('AAPL')
  page.answerOnce('watchlist', answer)
  // The promise's own resolve function serves as `onComplete`. It is handed a promise, which is
  // why `completion` can reject.
  const completion = new Promise((onComplete) => workspace().addToWatchlist(usStock('MSFT'), undefined, { onComplete }))
  await expect(completion).rejects.toThrow()
  expect(toasts).toEqual([expect.stringMatching(toast)])
  // Only one request was made to fail, so this load reaches the service. A note left over from the
  // failed addition would bring MSFT back here.
  await workspace().retryLoadWatchlist()
  expect(shown()).toEqual(['AAPL'])
})

test.each([
  { name: 'a full list', answer: () => refusal(409, 'WATCHLIST_LIMIT_EXCEEDED'), reason: /^refused/, added: ['NVDA'] },
  {
    name: 'a timeout, after which it asks no more',
    answer: () => Promise.reject(new DOMException('', 'TimeoutError')),
    reason: /time/i,
    added: [],
  },
])('a batch counts truly and says why for $name', async ({ answer, reason, added }) => {
  const { page } = await signedInWith('AAPL')
  page.answerOnce('watchlist', answer)
  // AAPL is listed already, so it counts as a duplicate in both cases. A refusal concerns MSFT
  // alone and NVDA still goes in. After a timeout NVDA is not tried, although the service would
  // answer by then.
  expect(await workspace().addManyToWatchlist(['MSFT', 'AAPL', 'NVDA'].map((code) => usStock(code)))).toMatchObject({
    success: added.length,
    duplicate: 1,
    reason: expect.stringMatching(reason),
  })
  expect(shown()).toEqual(['AAPL', ...added])
})

test('adding a listed instrument again under its bare code keeps its name', async () => {
  await signedInWith('AAPL')
  // Here the name is just the code, which says less than the listed "AAPL Inc." and must not
  // replace it.
  await workspace().addManyToWatchlist([{ ...usStock('AAPL'), name: 'AAPL' }])
  expect(workspace().watchlist).toMatchObject([{ name: 'AAPL Inc.' }])
})

test('a removal waits in the outbox through a reload, unless the instrument is added again', async () => {
  const { account, page, toasts } = await signedInWith('AAPL', 'MSFT', 'NVDA', 'TSLA')
  const removed = ['AAPL', 'MSFT', 'TSLA']
  // Built before the removals, because the names are read from rows that are about to disappear.
  const messages = workspace()
    .watchlist.filter(({ code }) => removed.includes(code))
    .map((stock) => t('stateUi.watchlist.removePending', { name: instrumentDisplayName(stock) }))
  for (const symbol of removed) {
    page.answer(`watchlist/${symbol}`, noAnswer)
    workspace().removeFromWatchlist(symbol)
  }
  await whenEditsSettled()
  expect(toasts.toSorted()).toEqual(messages.toSorted())
  await page.reload()
  // The service still has all four entries. The removals stored on the device keep three of them
  // out of sight.
  expect(shown()).toEqual(['NVDA'])
  expect(workspace().watchlistError).toMatch(/waiting to be synced/)

  // Both ways of adding must cancel the waiting removal. When the routes work again, only AAPL is
  // deleted, and MSFT and TSLA keep their places.
  workspace().addToWatchlist(usStock('MSFT'))
  await workspace().addManyToWatchlist([usStock('TSLA')])
  for (const symbol of removed) page.answer(`watchlist/${symbol}`, (_, pass) => pass())
  await workspace().retryLoadWatchlist()
  expect({ stored: await stored(account), error: workspace().watchlistError }).toEqual({
    stored: ['MSFT', 'NVDA', 'TSLA'],
    error: null,
  })
})

test('a batch that the service accepts in part is put back, here and there', async () => {
  const { account, page, toasts } = await signedInWith('AAPL', 'MSFT', 'NVDA')
  workspace().addWatchlistGroup('Tech')
  const { id } = workspace().watchlistGroups[0]!
  for (const symbol of shown()) workspace().toggleStockGroup(symbol, id)
  await whenEditsSettled()
  const { watchlist, watchlistGroupAssign, watchlistAddedAt } = workspace()
  const entriesBefore = await recordsOf(account)
  // Of three removals one fails, which is neither none nor all, so `sendBatch` reports the whole
  // batch as rolled back. AAPL and NVDA, which the service did delete, must return with their
  // groups and creation times.
  page.answer('watchlist/MSFT', () => refusal(500, 'INTERNAL_ERROR'))
  workspace().clearWatchlistGroup(id)
  await whenEditsSettled()
  expect(workspace()).toMatchObject({ watchlist, watchlistGroupAssign, watchlistAddedAt })
  expect(await recordsOf(account)).toEqual(entriesBefore)
  expect(toasts).toEqual([expect.stringMatching(/all of them are back/)])
})

test('a failed move is taken back without what was added since', async () => {
  const { page } = await signedInWith('AAPL', 'MSFT')
  page.answerOnce('watchlist', noAnswer)
  workspace().reorderWatchlist(0, 1)
  // The list reads MSFT, AAPL, NVDA until the move fails. Only the swap may then be undone:
  // restoring the list from before the move would lose NVDA.
  workspace().addToWatchlist(usStock('NVDA'))
  await whenEditsSettled()
  expect(shown()).toEqual(['AAPL', 'MSFT', 'NVDA'])
})

test('what another device removed is not uploaded again after a move', async () => {
  const { account } = await signedInWith('AAPL', 'MSFT', 'NVDA')
  await removeElsewhere(account, 'MSFT')
  // This page still lists MSFT, so the move gives MSFT, NVDA, AAPL. A move must not count its rows
  // as unsent, or the load would upload MSFT again.
  workspace().reorderWatchlist(0, 2)
  await workspace().retryLoadWatchlist()
  expect(shown()).toEqual(['NVDA', 'AAPL'])
})

test('an answer older than the last edit is read again, and a load without news changes nothing', async () => {
  const { page } = await signedInWith('AAPL', 'NVDA')
  const edits = [() => workspace().addToWatchlist(usStock('MSFT')), () => workspace().removeFromWatchlist('NVDA')]
  for (const edit of edits) {
    // The edit is made while a reading is under way. The first answer may lack MSFT and the second
    // may still have NVDA, so applying either as it stands would undo the edit.
    const answer = page.holdAnswer('watchlist')
    const load = workspace().retryLoadWatchlist()
    await answer.reached
    edit()
    answer.release()
    await load
  }
  expect(shown()).toEqual(['AAPL', 'MSFT'])

  const { watchlist, watchlistGroupAssign, watchlistAddedAt } = workspace()
  await workspace().retryLoadWatchlist()
  // `toBe` compares identity. Equal copies would fail, since a load without news has to leave the
  // very same objects in the store.
  expect(workspace().watchlist).toBe(watchlist)
  expect(workspace().watchlistGroupAssign).toBe(watchlistGroupAssign)
  expect(workspace().watchlistAddedAt).toBe(watchlistAddedAt)
})

test("a guest's additions join the account once, and a guest's removals never reach it", async () => {
  const account = await accountWith('AAPL', 'NVDA')
  const page = await openCloudPage(world.service)
  // `joinUnsentItems` takes over the guest's unsent items but not the guest's removals, so the
  // account keeps its AAPL.
  workspace().removeFromWatchlist('AAPL')
  workspace().addToWatchlist(usStock('MSFT'))
  await whenEditsSettled()
  await page.signIn(account)
  expect(shown()).toEqual(['AAPL', 'NVDA', 'MSFT'])

  await page.signOut()
  await removeElsewhere(account, 'MSFT')
  // The guest's note of MSFT must be gone after the first sign-in, or it would return here against
  // the removal on the other device.
  await page.signIn(account)
  expect(shown()).toEqual(['AAPL', 'NVDA'])
})

test("a guest's addition that a full list has no room for is named once, and stays on this device with its groups", async () => {
  const account = await accountWith('AAPL')
  const page = await openCloudPage(world.service)
  workspace().addToWatchlist(usStock('MSFT'))
  await whenEditsSettled()
  // Reads pass and only additions are refused, as with a list that has no room left.
  page.answer('watchlist', ({ body }, pass) => (body ? refusal(409, 'WATCHLIST_LIMIT_EXCEEDED') : pass()))
  const toasts = collectToasts()
  await page.signIn(account)
  expect({ shown: shown(), error: workspace().watchlistError, toasts }).toEqual({
    shown: ['AAPL', 'MSFT'],
    error: null,
    toasts: [expect.stringMatching(/is full.*MSFT/)],
  })
  // The upload is tried and refused again. The note still has the stamp that `namedStamps`
  // remembers, so there is no second toast.
  await workspace().retryLoadWatchlist()
  expect({ shown: shown(), told: toasts.length }).toEqual({ shown: ['AAPL', 'MSFT'], told: 1 })
  workspace().addWatchlistGroup('Tech')
  const groupIds = [workspace().watchlistGroups[0]!.id]
  workspace().setStockGroups('MSFT', groupIds)
  await whenEditsSettled()
  expect({ groups: workspace().watchlistGroupAssign, told: toasts.length }).toEqual({
    groups: { MSFT: groupIds },
    told: 1,
  })
  page.answer('watchlist', (_, pass) => pass())
  // Now there is room. The note was kept all along, so MSFT goes up together with the group that
  // it was given meanwhile.
  await workspace().retryLoadWatchlist()
  expect(await stored(account)).toEqual(['AAPL', 'MSFT'])
  expect(workspace().watchlistGroupAssign).toEqual({ MSFT: groupIds })
})

test("a guest's group goes to the account whole, and leaves nothing for the next one", async () => {
  const page = await openCloudPage(world.service)
  workspace().addWatchlistGroup('Tech')
  const group = workspace().watchlistGroups[0]!
  workspace().addToWatchlist(usStock('MSFT'), group.id)
  await whenEditsSettled()
  await page.signIn(await world.service.register())
  expect(workspace()).toMatchObject({ watchlistGroups: [group], watchlistGroupAssign: { MSFT: [group.id] } })

  await page.signOut()
  expect(workspace()).toMatchObject({ watchlistGroups: [], watchlistGroupAssign: {} })
  // A second new account shows whether the guest's group was moved or merely copied.
  await page.signIn(await world.service.register())
  expect(workspace().watchlistGroups).toEqual([])
})

test('what was unsent when the user changed stays out of the next list, and goes out at the next sign-in', async () => {
  const { account, page } = await signedInWith('AAPL')
  const other = await accountWith('TSLA')
  const answer = page.holdAnswer('watchlist')
  workspace().addToWatchlist(usStock('MSFT'))
  // Calls go out one at a time, so this one waits behind MSFT. The sign-out changes the session,
  // and `call` then drops it unsent.
  workspace().addToWatchlist(usStock('NVDA'))
  await answer.reached
  await page.signOut()
  const signedIn = page.signIn(other)
  await until(() => workspace().isCloudSyncDone)
  // Released only when the next user's sync is done, so the late answer meets another user's list.
  answer.release()
  await signedIn
  await until(() => shown().includes('TSLA'))
  expect({ shown: shown(), stored: await stored(other) }).toEqual({ shown: ['TSLA'], stored: ['TSLA'] })

  await page.signOut()
  await page.signIn(account)
  expect(shown()).toEqual(['AAPL', 'MSFT', 'NVDA'])
})

test('a group whose members could not be told of its deletion is put back with its name', async () => {
  const { page, toasts } = await signedInWith('AAPL')
  workspace().addWatchlistGroup('Tech')
  const group = workspace().watchlistGroups[0]!
  workspace().setStockGroups('AAPL', [group.id])
  await whenEditsSettled()
  page.answerOnce('watchlist/AAPL/groups', noAnswer)
  workspace().removeWatchlistGroup(group.id)
  await whenEditsSettled()
  // Reads the list again, to show that the group is back under its own name and not as an untitled
  // placeholder.
  await workspace().loadWatchlistFromCloud()
  expect({ groups: workspace().watchlistGroups, toasts: toasts.length }).toEqual({ groups: [group], toasts: 1 })
})

test('memberships of undefined groups get placeholders', async () => {
  const account = await accountWith()
  await addElsewhere(account, 'AAPL', ['g1', 'g2'])
  await openCloudPage(world.service, account)
  expect(workspace().watchlistGroups.map(({ id, name }) => `${id} ${name}`)).toEqual([
    'g1 Untitled group 1',
    'g2 Untitled group 2',
  ])
})

test('a reload in the middle leaves groups as they were changed', async () => {
  const { account, page } = await signedInWith('AAPL', 'MSFT', 'NVDA')
  workspace().addWatchlistGroup('Tech')
  workspace().addWatchlistGroup('Chips')
  const [tech, chips] = workspace().watchlistGroups.map(({ id }) => id) as [string, string]
  const [first, made] = workspace().watchlistGroups
  expect(made!.color).not.toBe(first!.color)
  workspace().renameWatchlistGroup(chips, 'Semiconductors')
  for (const symbol of ['AAPL', 'NVDA']) workspace().toggleStockGroup(symbol, tech)
  workspace().toggleStockGroup('NVDA', chips)
  await whenEditsSettled()

  // The service hears of none of these changes before the page has gone.
  const routes = ['AAPL', 'MSFT', 'NVDA'].map((symbol) => `watchlist/${symbol}/groups`)
  // A promise that never settles stands for a request that is cut off by the reload, without
  // success or failure.
  for (const route of routes) page.answer(route, () => new Promise(() => {}))
  workspace().removeWatchlistGroup(tech)
  workspace().toggleStockGroup('MSFT', chips)
  // Both are noted on the device.
  await ensureWatchlistSyncMetaLoaded()
  // The load above ran in the record's queue of writes, behind both marks, so they are stored by
  // now. Waiting for the edits would not do, as their requests get no answer.
  for (const route of routes) page.answer(route, (_, pass) => pass())
  await page.reload()
  expect(workspace().watchlistGroups).toEqual([
    { ...made, name: 'Semiconductors', updatedAt: expect.any(Number) as number },
  ])
  const groupsOf = Object.fromEntries((await entriesOf(account)).map(({ symbol, groupIds }) => [symbol, groupIds]))
  // NVDA had both groups at the service. Its note names the deleted one as left, so only the other
  // is kept. Without that, merging with the service's groups would bring the deleted one back.
  expect(groupsOf).toMatchObject({ AAPL: [], MSFT: [chips], NVDA: [chips] })
})

test('of several moves that fail, the rows go back to the order of the service, and the user is told once', async () => {
  const { page, toasts } = await signedInWith('AAPL', 'MSFT', 'NVDA')
  page.answer('watchlist', ({ body }, pass) => (body ? noAnswer() : pass()))
  workspace().reorderWatchlist(0, 2)
  // The moves give MSFT, NVDA, AAPL and then NVDA, MSFT, AAPL. Undoing just the last one would
  // leave the first, which failed too, so the rows must follow the service's order.
  workspace().reorderWatchlist(0, 1)
  workspace().addToWatchlist(usStock('TSLA'))
  await whenEditsSettled()
  expect(shown()).toEqual(['AAPL', 'MSFT', 'NVDA'])
  // The addition of TSLA fails as well and may raise its own toast, so only those about the order
  // are counted.
  expect(toasts.filter((toast) => /order/.test(toast))).toHaveLength(1)
})
