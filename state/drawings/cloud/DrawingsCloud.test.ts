/*
 * Drives the drawings store through an opened page that talks to a service, then compares the list
 * the charts show, the document in the cloud, and the keys left pending or in conflict. A test
 * opens an account, then a page, and only then draws, because the store is shared by the module
 * and works for whoever the page has signed in. The other device is played by direct calls with
 * the account's token, so the store learns of them only by a load or a refused save. Lost answers
 * are staged by route, and such a rule stays until the test replaces it.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { MAX_DRAWING_DOCUMENT_BYTES, type DrawingDocument } from '#packages/core/wire/storeSync.ts'
import { useRealService } from '#services/auth/session.testing.ts'
import { noAnswer, until } from '#services/page.testing.ts'
import { openCloudPage } from '#state/cloud.testing.ts'
import { commitDrawingsForKey, onDrawingsReplaced, useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { DRAWINGS_CACHE_KEY } from '#state/drawings/storage/storageKeys.ts'
import { noteCachedRevisions, readCachedRevisions } from '#state/drawings/storage/syncedLists.ts'
import { StorageFullError } from '#state/persistence/adapters/WebStorage.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { TestDevice } from '#state/persistence/storage.testing.ts'
import { collectToasts } from '#state/workspace/workspace.testing.ts'

const world = useRealService()
const KEY = 'BTC/USDT'
/**
 * The slash is percent-encoded so that the key stays one path segment, the same form that
 * encodeURIComponent gives in pathOf.
 */
const ROUTE = 'drawings/BTC%2FUSDT'

const store = useDrawingsStore.getState
const line = (id: string): DrawingRecord => ({ id, type: 'trendLine', points: [{ time: 0, price: 1 }] })
/**
 * A missing list and an empty one both give an empty string. The order is kept, so comparisons
 * with it also check the order of the lines.
 */
const idsOf = (list: DrawingRecord[] = []) => list.map(({ id }) => id).join()
const shown = (key = KEY) => idsOf(store().drawingsMap[key])
/**
 * A commit takes the whole list, not a change: with 'first,theirs' on show, drawing 'mine' commits
 * all three lines.
 */
const draw = (id: string, key = KEY) => commitDrawingsForKey(key, [...(store().drawingsMap[key] ?? []), line(id)])
const saved = () => until(() => store().pendingDrawingSyncKeys.length === 0)

async function openAccount() {
  const account = await world.service.register('mobile')
  const { token } = account
  const pathOf = (key: string) => `${OPERATIONS_ROUTES.drawings}/${encodeURIComponent(key)}`
  const read = (key = KEY) => world.service.call<DrawingDocument<DrawingRecord>>(pathOf(key), { token })
  const inCloud = async (key = KEY) => idsOf((await read(key)).drawings)
  // Saves as another device would, naming the revision just read, or 0 when there is no document
  // yet. It reads again at the end because callers need the revision that the save created.
  const changeElsewhere = async (change: (list: DrawingRecord[]) => DrawingRecord[]) => {
    const { drawings, updatedAt } = await read()
    const body = { drawings: change(drawings), baseUpdatedAt: updatedAt ?? 0 }
    await world.service.call(pathOf(KEY), { token, method: 'PUT', body })
    return read()
  }
  const drawElsewhere = (id: string) => changeElsewhere((list) => [...list, line(id)])
  const eraseElsewhere = (id: string) => changeElsewhere((list) => list.filter((drawing) => drawing.id !== id))
  return { account, inCloud, drawElsewhere, eraseElsewhere }
}

/**
 * Returns only after 'first' is saved, so tests start with a known revision and nothing pending.
 */
async function signedIn() {
  const opened = await openAccount()
  const page = await openCloudPage(world.service, opened.account)
  draw('first')
  await saved()
  return { ...opened, page }
}

test("a line follows to a new device, and another device's line reaches the charts before the next save", async () => {
  const { page, inCloud, drawElsewhere } = await signedIn()
  // A new device has no cache, so 'first' can come only from the service.
  await page.reload(new TestDevice())
  await until(() => shown() === 'first')

  await drawElsewhere('theirs')
  const handed: string[] = []
  onTestFinished(onDrawingsReplaced((_key, list) => handed.push(idsOf(list))))
  await store().loadDrawingsFromCloud()
  await store().fetchDrawingsForSymbol(KEY, 'FX', '0')
  // One entry for two loads: the first has already raised the baseline to this revision, and adopt
  // passes over a revision that is not newer.
  expect(handed).toEqual(['first,theirs'])
  draw('mine')
  await saved()
  expect(await inCloud()).toBe('first,theirs,mine')
})

test('a draft made offline outlasts a reload, and is sent at the next good start', async () => {
  const { page, inCloud } = await signedIn()
  // With these routes silent, the page must start from what the device holds, and the draft cannot
  // be sent.
  for (const route of [ROUTE, 'drawings', 'users/sync']) page.answer(route, noAnswer)
  await page.reload()
  draw('offline')
  for (const route of [ROUTE, 'drawings', 'users/sync']) page.answer(route, (_, pass) => pass())
  await page.reload()
  await saved()
  expect([shown(), await inCloud()]).toEqual(['first,offline', 'first,offline'])
})

test.each([
  { choice: 'local', result: 'first,mine,more' },
  { choice: 'remote', result: 'first,theirs' },
] as const)('a conflict waits through a reload, and the choice $choice ends it', async ({ choice, result }) => {
  const { page, inCloud, drawElsewhere } = await signedIn()
  await drawElsewhere('theirs')
  // This save still names the revision of 'first'. The service answers 409, and its list
  // 'first,theirs' is none of this page's uploads, so the key ends in conflict.
  draw('mine')
  await until(() => store().drawingSyncConflicts.length > 0)
  // Nothing is sent for a key in conflict, so this line is kept on the device only.
  draw('more')
  await page.reload()
  expect({ shown: shown(), inCloud: await inCloud(), drawingSyncConflicts: store().drawingSyncConflicts }).toEqual({
    shown: 'first,mine,more',
    inCloud: 'first,theirs',
    drawingSyncConflicts: [KEY],
  })

  await store().resolveDrawingSyncConflict(KEY, choice)
  // The reload shows that the choice was stored: after 'remote', the discarded draft must not
  // return.
  await page.reload()
  await until(() => shown() === result)
  expect({ inCloud: await inCloud(), drawingSyncConflicts: store().drawingSyncConflicts }).toEqual({
    inCloud: result,
    drawingSyncConflicts: [],
  })
})

test.each(['at once', 'after a reload'])('a lost answer is no conflict for what was drawn since, %s', async (when) => {
  const { page, inCloud } = await signedIn()
  // The service carries out the save and only its answer is lost, so the cloud moves on while the
  // page keeps the old revision.
  page.answerOnce(ROUTE, (_, pass) => pass().then(noAnswer))
  draw('lost')
  await until(async () => (await inCloud()) === 'first,lost')
  // Keeps 'more' from being sent before the reload, so the new page must recognise the lost upload
  // from what was stored about it.
  if (when === 'after a reload') page.answer(ROUTE, noAnswer)
  draw('more')
  if (when === 'after a reload') {
    await page.reload()
    page.answer(ROUTE, (_, pass) => pass())
    await page.reload()
  }
  await saved()
  // The save of all three lines gets a 409, finds 'first,lost' in the cloud, knows it by its hash
  // as its own upload, and sends again on that revision.
  expect(await inCloud()).toBe('first,lost,more')
})

test("a lost answer to the upload of a guest's lines is no conflict", async () => {
  const { account, inCloud } = await openAccount()
  const page = await openCloudPage(world.service)
  draw('guest')
  // Loading and uploading share this route. Only the upload has a body, so only its answer is
  // lost.
  page.answer('drawings', ({ body }, pass) => (body ? pass().then(noAnswer) : pass()))
  await page.signIn(account)
  await until(async () => (await inCloud()) === 'guest')
  draw('more')
  // The counts agree at 0 and 0 after a save, and at 1 and 1 if the key ends in conflict, so a
  // failure shows in the next comparison and not as a wait without end.
  await until(() => store().pendingDrawingSyncKeys.length === store().drawingSyncConflicts.length)
  expect(await inCloud()).toBe('guest,more')
})

test("a guest's line joins those that the account has at the service, and those that it has not sent", async () => {
  const { account, page, inCloud, drawElsewhere } = await signedIn()
  page.answer('drawings/AAPL', noAnswer)
  draw('unsent', 'AAPL')
  await page.signOut()
  await drawElsewhere('theirs')
  for (const key of [KEY, 'AAPL']) draw('guest', key)
  page.answer('drawings/AAPL', (_, pass) => pass())
  // Collecting starts before the sign-in, so that a toast raised during it is counted.
  const toasts = collectToasts()
  await page.signIn(account)
  await saved()
  expect([await inCloud(), await inCloud('AAPL')]).toEqual(['first,theirs,guest', 'unsent,guest'])
  expect(toasts).toEqual([])
})

test("a guest's list that is too large for the service is named once, and holds back no other", async () => {
  const { account, inCloud } = await openAccount()
  const page = await openCloudPage(world.service)
  const toasts = collectToasts()
  // The id alone fills the byte limit, so the record with its other fields exceeds it.
  commitDrawingsForKey(KEY, [line('x'.repeat(MAX_DRAWING_DOCUMENT_BYTES))])
  draw('small', 'AAPL')
  await page.signIn(account)
  await until(async () => toasts.length > 0 && (await inCloud('AAPL')) === 'small')
  // Counts uploads to this key's own route. The joint upload goes to 'drawings' and is left out.
  const timesSent = () => page.requests.filter(({ route, body }) => route === ROUTE && body).length
  // The load tries pending keys again, but save stops at the very list that was refused, so the
  // count stays at 1. The commit below brings a new list, which is sent.
  await store().loadDrawingsFromCloud()
  expect({ toasts, timesSent: timesSent() }).toEqual({ toasts: [expect.stringContaining('too large')], timesSent: 1 })

  commitDrawingsForKey(KEY, [line('fits')])
  await saved()
  expect(await inCloud()).toBe('fits')
})

test('a deleted line that another device has brought back is shown, and outlasts the next save', async () => {
  const { inCloud, drawElsewhere } = await signedIn()
  store().loadDrawingsForSymbol(KEY, 'FX')
  store().removeDrawing('first')
  // The confirmed save drops the tombstone of 'first'. Were it kept, adopt would filter out the
  // returned line, and saving 'more' would delete it in the cloud.
  await saved()
  await drawElsewhere('first')
  await store().loadDrawingsFromCloud()
  draw('more')
  await saved()
  expect(await inCloud()).toBe('first,more')
})

test('a list that was changed during its save stays pending', async () => {
  const { page } = await signedIn()
  const answer = page.holdAnswer(ROUTE)
  const baseline = store().lastSavedVersions[KEY]
  draw('a')
  await answer.reached
  // The save of 'a' is already held, so this affects only later ones: 'b' cannot be confirmed and
  // must be seen pending.
  page.answer(ROUTE, noAnswer)
  draw('b')
  answer.release()
  // A changed revision shows that the save of 'a' was confirmed; only then does the pending list
  // tell anything about 'b'.
  await until(() => store().lastSavedVersions[KEY] !== baseline)
  expect(store().pendingDrawingSyncKeys).toEqual([KEY])
})

test('what another tab of this device has saved is taken along without a conflict', async () => {
  const { account, page, inCloud, drawElsewhere } = await signedIn()
  const { drawings, updatedAt } = await drawElsewhere('other tab')
  // Plays the other tab: the list goes into the shared cache, and the revision noted next tells
  // this tab that the cache is newer, so save merges it before sending.
  page.currentDevice().seed(account.id, { [DRAWINGS_CACHE_KEY]: { [KEY]: drawings } })
  noteCachedRevisions(account.id, new Map([[KEY, updatedAt!]]))
  draw('this tab')
  await saved()
  expect((await inCloud()).split(',').sort()).toEqual(['first', 'other tab', 'this tab'])
})

test('a conflict with another tab of this device ends by itself, once that tab has noted its save', async () => {
  const { account, page, inCloud, drawElsewhere } = await signedIn()
  const { drawings, updatedAt } = await drawElsewhere('other tab')
  draw('this tab')
  await until(() => store().drawingSyncConflicts.length > 0)
  // The revision is noted only after the conflict has arisen. The next load finds the cache as new
  // as the cloud, ends the conflict and queues the save.
  page.currentDevice().seed(account.id, { [DRAWINGS_CACHE_KEY]: { [KEY]: [...drawings, line('this tab')] } })
  noteCachedRevisions(account.id, new Map([[KEY, updatedAt!]]))
  await store().loadDrawingsFromCloud()
  await saved()
  expect((await inCloud()).split(',').sort()).toEqual(['first', 'other tab', 'this tab'])
  expect(store().drawingSyncConflicts).toEqual([])
})

test('a line of another tab that another device has deleted since does not come back', async () => {
  const { account, page, drawElsewhere, eraseElsewhere } = await signedIn()
  const { drawings, updatedAt } = await drawElsewhere('other tab')
  page.currentDevice().seed(account.id, { [DRAWINGS_CACHE_KEY]: { [KEY]: drawings } })
  noteCachedRevisions(account.id, new Map([[KEY, updatedAt!]]))
  const erased = await eraseElsewhere('other tab')
  await store().loadDrawingsFromCloud()
  // Without this wait the reload could still read the cached list that holds the erased line.
  await until(() => readCachedRevisions(account.id)[KEY] === erased.updatedAt)
  await page.reload()
  expect(shown()).toBe('first')
})

test('an offline line that is too large for the recovery area outlasts a reload', async () => {
  const { account, page, inCloud } = await signedIn()
  const { entries } = persistenceManager.storage
  // Taken before the spy is set, so that the mock reaches the real method and does not call
  // itself.
  const set = entries.set.bind(entries)
  vi.spyOn(entries, 'set').mockImplementation((name, text) => {
    // The word 'large' in the text stands in for size; other entries are still written, among them
    // the cache that the test waits for.
    if (name.includes('drawing-recovery') && text.includes('large')) throw new StorageFullError()
    set(name, text)
  })
  page.answer(ROUTE, noAnswer)
  draw('small')
  draw('large')
  await until(() => page.currentDevice().textOf(account.id, DRAWINGS_CACHE_KEY)?.includes('large'))
  await page.reload()
  expect({ shown: shown(), inCloud: await inCloud(), pendingDrawingSyncKeys: store().pendingDrawingSyncKeys }).toEqual({
    shown: 'first,small,large',
    inCloud: 'first',
    pendingDrawingSyncKeys: [KEY],
  })
})

test('a line reaches the cloud although the storage is full', async () => {
  const { page, inCloud } = await signedIn()
  // With the page store full and the database gone, the line must be sent from memory.
  page.currentDevice().pageStore.fill()
  page.currentDevice().database.takeAway()
  draw('more')
  await saved()
  expect(await inCloud()).toBe('first,more')
})

test("a guest's lines are uploaded and leave the guest; a sign-out keeps only what is unsent", async () => {
  const { account, inCloud } = await openAccount()
  const page = await openCloudPage(world.service)
  draw('guest', 'AAPL')
  await page.signIn(account)
  await until(async () => (await inCloud('AAPL')) === 'guest')

  page.answer(ROUTE, noAnswer)
  draw('unsent')
  const cachedKeys = () => Object.keys(JSON.parse(page.currentDevice().textOf(account.id, DRAWINGS_CACHE_KEY)!)).join()
  // The unsent line must be in the cache before the sign-out, which afterwards leaves this key
  // alone.
  await until(() => cachedKeys().includes(KEY))
  await page.signOut()
  await until(() => cachedKeys() === KEY)
  expect([shown('AAPL'), shown()]).toEqual(['', ''])

  page.answer(ROUTE, (_, pass) => pass())
  await page.signIn(account)
  await saved()
  expect([shown('AAPL'), await inCloud()]).toEqual(['guest', 'unsent'])
})

test('the changes of two chart windows outlast a commit of an older list', async () => {
  const { inCloud } = await signedIn()
  const older = store().drawingsMap[KEY]!
  for (const id of ['window', 'other window']) {
    await store().mergeDrawingChanges(KEY, 'FX', { upserts: [line(id)], deletedIds: [] })
  }
  // Commits 'first,main' from a list read before both merges. The absence of the window lines must
  // not count as their deletion.
  commitDrawingsForKey(KEY, [...older, line('main')])
  await saved()
  expect(await inCloud()).toBe('first,main,window,other window')
})

test('a line that came from a chart window can be changed and deleted at once', async () => {
  await signedIn()
  const [first] = store().drawingsMap[KEY]!
  const upserts = [{ ...first!, color: 'red' }, line('window')]
  await store().mergeDrawingChanges(KEY, 'FX', { upserts, deletedIds: [] })
  const moved = { ...line('window'), points: [{ time: 5, price: 5 }] }
  // Here the absence of 'first' is a deletion, and 'window' must keep its new point and not fall
  // back to the merged one.
  commitDrawingsForKey(KEY, [moved])
  expect(store().drawingsMap[KEY]).toEqual([moved])
})
