/*
 * Runs `CloudSync` end to end: tabs that belong to one account change stored values, exchange them
 * with the service that `useRealService` provides, and must then agree. `openTwoDevices` makes two
 * separate devices, and `openSibling` adds a tab that shares its device's storage. A test edits
 * through a tab, lets `settle` carry the edits across, and compares what the tabs and the service
 * hold. Failures and delays come from replacing a tab's `network` function, which either passes a
 * request on or answers in its place. What the tab has sent is read from `pushes`.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { CloudSyncSnapshot } from '#packages/core/wire/storeSync.ts'
import { useRealService } from '#services/auth/session.testing.ts'
import { createGate, until } from '#services/page.testing.ts'
import { StorageFullError } from '#state/persistence/adapters/WebStorage.ts'
import { LARGE_TEXT, muteLog } from '#state/persistence/storage.testing.ts'
import { loseAnswer, offline, SyncedTab } from './tabs.testing.ts'

const world = useRealService()

beforeEach(muteLog)

/**
 * Each call registers its own account, so no test sees another's stores. `stores` asks the service
 * directly and so shows what has really arrived there, whatever the tabs believe.
 */
async function openTwoDevices() {
  const account = await world.service.register()
  const stores = async () => (await world.service.call<CloudSyncSnapshot>(OPERATIONS_ROUTES.sync, account)).stores
  return { a: new SyncedTab(world.service, account), b: new SyncedTab(world.service, account), stores }
}

async function settle(...tabs: SyncedTab[]): Promise<void> {
  // Two rounds are needed because a tab can't receive in the first what a later tab has yet to
  // send. With `settle(a, b)` the order is a, b, a, b: b's change goes out in the second step and
  // reaches a in the third.
  for (const tab of [...tabs, ...tabs]) await tab.settle()
}

function setClock(shiftMs: number): void {
  // Without fake timers this moves `Date` alone, so timeouts and requests keep running in real
  // time. The shift counts from the real clock, so a second call replaces the first and doesn't
  // add to it.
  vi.setSystemTime(vi.getRealSystemTime() + shiftMs)
  onTestFinished(() => void vi.useRealTimers())
}

test.each([
  ['a text', 'timeframe', '1h'],
  ['false', 'chartSyncEnabled', false],
  ['a record', 'chartSettings', { grid: 0 }],
  ['a value of the indexed database', 'chart-notes', { text: LARGE_TEXT }],
])('%s follows to another device, and idle devices then raise no revision', async (_name, key, value) => {
  const { a, b, stores } = await openTwoDevices()
  await a.set(key, value)
  await settle(a, b)
  expect(await b.get(key)).toEqual(value)

  // `pushAllToCloud` marks every syncable key dirty, even after a reload. Since no value differs
  // from the last exchange, no request may follow, or idle devices would keep waking each other
  // with new revisions.
  const before = await stores()
  const tabs = [a.reload(), b.reload()]
  for (const tab of tabs) await tab.sync.pushAllToCloud()
  await settle(...tabs)
  expect({ stores: await stores(), pushes: tabs.flatMap((tab) => tab.pushes) }).toEqual({ stores: before, pushes: [] })
})

test('what the service is about to read is sent at once, from any tab, and nobody waits for it while the service is out', async () => {
  const { a: writer, stores } = await openTwoDevices()
  const other = writer.openSibling()
  const groups = async () => (await stores())['watchlistGroups']?.data
  // Nothing is dirty yet, so the caller gets undefined and not a promise that it would have to
  // await.
  expect(other.sync.pushBeforeRead(['watchlistGroups'])).toBeUndefined()
  await other.set('watchlistGroups', [{ id: 'oil' }])
  // `writer` was opened first and holds the lease, so an ordinary push from `other` would merely
  // notify it. The urgent push goes round the lease.
  await other.sync.pushBeforeRead(['watchlistGroups'])
  expect(await groups()).toMatchObject({ __data: [{ id: 'oil' }] })

  other.network = offline
  await other.set('watchlistGroups', [{ id: 'gas' }])
  await other.sync.pushBeforeRead(['watchlistGroups'])
  // The failed push has set a back-off of 5 seconds. The key is still dirty, but while the
  // back-off lasts the call returns undefined, so a reader isn't held up by a service that can't
  // be reached.
  expect(other.sync.pushBeforeRead(['watchlistGroups'])).toBeUndefined()
})

test('an empty value is sent only when the user emptied it', async () => {
  const { a, b, stores } = await openTwoDevices()
  await a.toggle('x')
  await settle(a, b)
  // `persist` is called here without a user's intent, as when a store writes its empty default.
  // Such an empty list must not wipe the entry on the other device.
  await b.persistence.persist('chartTemplates', [])
  await settle(b, a)
  expect(await a.ids()).toEqual(['x'])
  await a.toggle('x')
  // Nothing settles between the toggle and the reload, so the reloaded tab does the sending. That
  // the user emptied the list must therefore outlast the page.
  await a.reload().settle()
  expect((await stores())['chartTemplates']).toMatchObject({ data: { __data: [] } })
})

test.each([
  { name: 'a pull', meet: (tab: SyncedTab) => tab.sync.pullFromCloud(), shiftMs: 0 },
  { name: 'a push', meet: (tab: SyncedTab) => tab.sync.pushToCloud(), shiftMs: 0 },
  { name: 'a page hide', meet: async (tab: SyncedTab) => tab.sync.flushSync(), shiftMs: 0 },
  {
    name: 'a pull, with a clock a day behind',
    // The shift is 24 × 60 × 60 × 1000 ms. By its own clock b's '5m' is then older than a's '1h',
    // yet it must still win, so the outcome can't rest on comparing the two devices' clocks.
    meet: (tab: SyncedTab) => tab.sync.pullFromCloud(),
    shiftMs: -86_400_000,
  },
])('when both sides have changed and meet in $name, lists are joined and the later setting stays', async (given) => {
  const { a, b } = await openTwoDevices()
  await a.toggle('old')
  await a.set('timeframe', '1d')
  await settle(a, b)
  await a.toggle('of a')
  await a.set('timeframe', '1h')
  await a.settle()
  setClock(given.shiftMs)
  await b.toggle('of b')
  await b.set('timeframe', '5m')
  await given.meet(b)
  await settle(b, a)
  for (const tab of [a, b])
    expect({ ids: await tab.ids(), timeframe: await tab.get('timeframe') }).toEqual({
      ids: ['old', 'of b', 'of a'],
      timeframe: '5m',
    })
})

// Against the shared first list, a drops 'by a' and 'edited', while b drops 'by b', renames
// 'edited' and adds 'new'. 'by a' goes because b left it unchanged; 'edited' survives because b's
// edit outweighs a's deletion.
test('entries that either side has deleted stay deleted when both have changed, unless the other has edited them', async () => {
  const { a, b } = await openTwoDevices()
  const entries = ['by a', 'by b', 'edited'].map((id) => ({ id, name: 'first' }))
  await a.set('chartTemplates', entries)
  await settle(a, b)
  await a.set('chartTemplates', [entries[1]])
  await a.settle()
  await b.set('chartTemplates', [entries[0], { id: 'edited', name: 'second' }, { id: 'new' }])
  await settle(b, a)
  for (const tab of [a, b]) expect(await tab.ids()).toEqual(['edited', 'new'])
})

test("at a device's first pull the newer value wins, and takes the other's entries and finished steps", async () => {
  const { a, b } = await openTwoDevices()
  await b.set('chartSettings', { from: 'b' })
  await b.set('watchlistGroups', [{ id: 'both', name: 'renamed', updatedAt: 2 }, { id: 'b' }])
  await b.set('installedScriptIds', ['both', 'b'])
  await b.set('favoriteIndicators', ['KDJ'])
  await b.set('onboarding-storage', { state: { firstRunNeverShow: true, firstRunTasks: { b: true } } })
  // a writes one second after b, which makes a's values the newer ones. The devices have exchanged
  // nothing so far, so there is no common earlier state to tell a deletion from an entry the other
  // never had.
  setClock(1000)
  await a.set('chartSettings', { from: 'a' })
  await a.set('watchlistGroups', [{ id: 'a' }, { id: 'both', name: 'first', updatedAt: 1 }])
  await a.set('installedScriptIds', ['a', 'both'])
  await a.set('favoriteIndicators', ['RSI'])
  await a.set('onboarding-storage', { state: { firstRunNeverShow: false, firstRunTasks: { a: true } } })
  await settle(a, b)
  expect(await b.get('chartSettings')).toEqual({ from: 'a' })
  // The order is that of the newer list, with b's extra entry at the end. Within 'both' the
  // entry's own `updatedAt` decides, 2 against 1, so the older list still supplies the name.
  expect(await a.get('watchlistGroups')).toMatchObject([{ id: 'a' }, { name: 'renamed' }, { id: 'b' }])
  expect(await a.get('installedScriptIds')).toEqual(['a', 'both', 'b'])
  expect(await a.get('favoriteIndicators')).toEqual(['RSI', 'KDJ'])
  expect(await a.get('onboarding-storage')).toEqual({
    state: { firstRunNeverShow: true, firstRunTasks: { a: true, b: true } },
  })
})

test("an untouched value is not put over another device's new one after a reload", async () => {
  const { a, b } = await openTwoDevices()
  await a.set('timeframe', '1h')
  await settle(a, b)
  await b.set('timeframe', '5m')
  await b.settle()
  const reloaded = a.reload()
  // This marks `timeframe` dirty though a still holds the '1h' that it last exchanged. A dirty
  // mark alone must not count as a change, or '1h' would replace b's '5m'.
  await reloaded.sync.pushAllToCloud()
  await settle(reloaded, b)
  expect([await reloaded.get('timeframe'), await b.get('timeframe')]).toEqual(['5m', '5m'])
})

test('a setting that is put back after a lost answer stays put back', async () => {
  const { a, b } = await openTwoDevices()
  await a.set('timeframe', '1h')
  await settle(a, b)
  a.network = loseAnswer
  await a.set('timeframe', '5m')
  await a.sync.pushToCloud()
  a.network = (pass) => pass()
  // The service has taken '5m', but a never heard so. '1h' equals the last value that a knows to
  // be confirmed; judged by that alone it would look unchanged, and '5m' would come back.
  await a.set('timeframe', '1h')
  await settle(a, b)
  expect([await a.get('timeframe'), await b.get('timeframe')]).toEqual(['1h', '1h'])
})

test('an entry that is deleted after a lost answer stays deleted', async () => {
  const { a, b } = await openTwoDevices()
  await a.toggle('kept')
  await settle(a, b)
  a.network = loseAnswer
  await a.toggle('deleted')
  await a.sync.pushToCloud()
  await a.toggle('deleted')
  // Both answers are lost, so a has no confirmation that the service ever held 'deleted'. The
  // reloaded tab must still not mistake the entry for another device's addition and join it back
  // in.
  await a.sync.pushToCloud()
  const reloaded = a.reload()
  await settle(reloaded, b)
  expect([await reloaded.ids(), await b.ids()]).toEqual([['kept'], ['kept']])
})

test("a tab's first value whose answer is missing doesn't take back what another tab has changed since", async () => {
  const { a, stores } = await openTwoDevices()
  const sibling = a.openSibling()
  await settle(a)
  await a.set('timeframe', '1h')
  a.network = loseAnswer
  await a.sync.pushToCloud()
  expect(await stores()).toMatchObject({ timeframe: { data: '1h' } })
  await sibling.set('timeframe', '5m')
  // The service's '1h' came from this same device, and no answer has confirmed it. The pull must
  // recognise it as the older value and leave the sibling's '5m' alone.
  await sibling.sync.pullFromCloud()
  expect(await sibling.get('timeframe')).toBe('5m')
})

test('a value that could not be stored is fetched again', async () => {
  const { a, b } = await openTwoDevices()
  await a.set('timeframe', '1h')
  await a.settle()
  // The first write fails as if storage were full. The pull itself still resolves, but it must not
  // record the key as received, or the second pull would find nothing new to fetch.
  const write = vi.spyOn(b.persistence, 'persistFromCloud').mockRejectedValueOnce(new StorageFullError())
  await b.sync.pullFromCloud()
  expect(write).toHaveBeenCalledOnce()
  await b.sync.pullFromCloud()
  expect(await b.get('timeframe')).toBe('1h')
})

test.each(['pushToCloud', 'flushSync'] as const)('a change in any tab during %s stays dirty', async (send) => {
  const { a, b } = await openTwoDevices()
  const follower = a.openSibling()
  await a.settle()
  await a.set('timeframe', '1h')
  await a.set('workspaceMode', 'decide')
  const gate = createGate()
  // The request reaches the service at once and only its answer is held back, so the follower's
  // edit falls between the sending of '1h' and its confirmation.
  a.network = (pass) => pass().finally(gate.wait)
  void a.sync[send]()
  await gate.reached
  await follower.set('timeframe', '5m')
  gate.release()
  // `flushSync` returns nothing to await, so the test watches for the key that nobody touched
  // meanwhile to become clean. `timeframe` must stay dirty, as the answer confirms '1h' and not
  // '5m'.
  await until(() => !a.sync.getCurrentDirtyKeys().includes('workspaceMode'))
  expect(a.sync.getCurrentDirtyKeys()).toEqual(['timeframe'])
  await settle(a, b)
  expect({ value: await b.get('timeframe'), follower: follower.sync.getCurrentDirtyKeys() }).toEqual({
    value: '5m',
    follower: [],
  })
})

test('only the writer pushes, and a follower takes over when it leaves', async () => {
  const { a, b } = await openTwoDevices()
  const follower = a.openSibling()
  await follower.toggle('x')
  await follower.sync.pushToCloud()
  follower.sync.flushSync()
  expect(follower.pushes).toEqual([])
  // The follower's change lies in the storage that both tabs share. Once a gives up the lease, the
  // follower can send it itself.
  a.close()
  await settle(follower, b)
  expect(await b.ids()).toEqual(['x'])
})

test('a page hide sends at once what fits, and an unreadable answer confirms nothing', async () => {
  const { a } = await openTwoDevices()
  await a.settle()
  // Each of these characters takes three bytes in UTF-8, which makes 75,000 bytes, more than the
  // 64 KiB that browsers allow for keepalive bodies. Counted in characters, 25,000 would wrongly
  // seem to fit.
  await a.set('chart-notes', { text: '字'.repeat(25_000) })
  a.persistence.persistDebounced('timeframe', '1h')
  const gate = createGate()
  a.network = () => gate.wait().then(() => 'ok')
  // The push is expected right after this call with no await between, since a hidden page may get
  // no further turn. The debounced `timeframe` must be written out first, or it would be missing
  // from the request.
  a.sync.flushSync()
  expect(a.pushes).toMatchObject([{ keepalive: true }])
  expect(Object.keys((a.pushes[0]!.body as CloudSyncSnapshot).stores)).toEqual(['timeframe'])
  gate.release()
  await a.sync.pushToCloud()
  expect(a.sync.getCurrentDirtyKeys()).toEqual(['chart-notes', 'timeframe'])
})

const failWith = (status: number, code?: string) => () => Promise.reject(new HttpError('No', { status, code }))

// The first 2 seconds are the debounce, then the back-off climbs and stays at 120. An ended
// session stops the sync after one push. A skipped key waits 5 and 10 seconds, and its third
// refusal in a row ends the retries.
test.each([
  { name: 'no answer', answer: offline, waitsS: [2, 5, 10, 30, 60, 120, 120] },
  { name: 'an outdated token', answer: failWith(401, 'TOKEN_EXPIRED'), waitsS: [2, 5, 10, 30, 60, 120, 120] },
  { name: 'an ended session', answer: failWith(401, 'SESSION_REVOKED'), waitsS: [2] },
  { name: 'a key that is skipped', answer: async () => ({ updated: [], skipped: ['timeframe'] }), waitsS: [2, 5, 10] },
])('pushes that meet $name wait $waitsS seconds', async ({ answer, waitsS }) => {
  const { a } = await openTwoDevices()
  await a.settle()
  a.close()
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // The order matters: binding throws without a begun session, and `start` does nothing. It all
  // happens after the fake timers are in place, so the debounce runs on them. The bound identity
  // spares a lookup that would come before the first push.
  a.sync.beginAuthenticatedSession(a.persistence.getNamespace()!)
  a.sync.bindTrustedIdentity(a.persistence.getNamespace()!, 'session')
  a.sync.start()
  const times = [Date.now()]
  a.network = (pass, options) => (times.push(Date.now()), answer(pass, options))
  await a.set('timeframe', '1h')
  // Seven pushes take 2 + 5 + 10 + 30 + 60 + 120 + 120 = 347 seconds. An eighth would come at 467,
  // so 400 seconds show the repeated last step and no more.
  await vi.advanceTimersByTimeAsync(400_000)
  expect(times.slice(1).map((time, index) => (time - times[index]!) / 1000)).toEqual(waitsS)
})

test('an answer that arrives after the user has changed reaches nobody', async () => {
  const { a, b } = await openTwoDevices()
  await a.toggle('x')
  await settle(a)
  const gate = createGate()
  await b.sync.pushAllToCloud()
  b.network = (pass) => pass().finally(gate.wait)
  const pull = b.sync.pullFromCloud()
  await gate.reached
  // The user changes while the answer is under way. The pull has to check again after its wait and
  // reject before it stores anything, or x would land with somebody else.
  b.persistence.setNamespace('somebody-else')
  gate.release()
  await expect(pull).rejects.toThrow('user changed')
  expect(await b.ids()).toEqual([])
})

test.each([1, 2, 3])(
  'four tabs on two devices agree after random run %i, on all that was made and not deleted',
  async (seed) => {
    let state = seed
    // A seeded generator makes a failing run repeatable. With seed 1 the first state is 48,271,
    // and modulo the nine steps that is 4, a reload; the next state picks tab 2, a's sibling. An
    // empty list yields undefined.
    const pick = <Item>(items: readonly Item[]) => items[(state = (state * 48_271) % 2_147_483_647) % items.length]!
    const { a, b } = await openTwoDevices()
    const tabs = [a, b, a.openSibling(), b.openSibling()]
    const kept = new Set<string>()
    const deleted = new Set<string>()
    // Each added id carries its step number, so it is never reused and a deleted id can't return
    // by a later toggle. Adding stands twice to make it likelier than deleting. `resume` isn't
    // awaited and so overlaps the steps after it.
    const steps: ((index: number, step: number) => unknown)[] = [
      (index, step) => (kept.add(`t${step}`), tabs[index]!.toggle(`t${step}`)),
      (index, step) => (kept.add(`t${step}`), tabs[index]!.toggle(`t${step}`)),
      async (index) => {
        const id = pick(await tabs[index]!.ids()) as string | undefined
        if (id !== undefined) await (kept.delete(id), deleted.add(id), tabs[index]!.toggle(id))
      },
      (index) => (tabs[index]!.network = pick([offline, loseAnswer, (pass) => pass(), (pass) => pass()])),
      (index) => (tabs[index] = tabs[index]!.reload()),
      (index) => tabs[index]!.sync.flushSync(),
      (index) => void tabs[index]!.sync.resume(),
      (index) => tabs[index]!.sync.pushToCloud(),
      (index) => tabs[index]!.settle(),
    ]
    for (let step = 0; step < 150; step++) await pick(steps)(pick([0, 1, 2, 3]), step)

    // A tab may have ended the run offline or losing answers. Agreement can be expected only once
    // every tab reaches the service again.
    for (const tab of tabs) tab.network = (pass) => pass()
    await settle(...tabs)
    const [first, ...others] = await Promise.all(tabs.map((tab) => tab.ids()))
    expect(others).toEqual([first, first, first])
    // Agreement alone would also hold for four empty lists, so this checks that nothing kept is
    // missing, and the next line that nothing deleted has come back.
    expect([...kept].filter((id) => !first!.includes(id))).toEqual([])
    expect(first!.filter((id) => deleted.has(id))).toEqual([])
  },
)
