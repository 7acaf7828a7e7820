/*
 * Runs the page's script sync against a real service and compares what both sides hold afterwards.
 * A test changes scripts through the store, syncs, and looks at the list or asks the service
 * directly with the account's token. A second device is the same page reloaded with other storage,
 * so two devices share an account but take turns. Answers on the sync route can be held, lost or
 * refused, which creates states where the service has stored something the page doesn't know of.
 * The store outlives a single step, so the helpers first wait for a sync under way.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import {
  MAX_SCRIPT_LENGTH,
  MAX_SCRIPT_SYNC_BYTES,
  MAX_SCRIPTS_OF_ACCOUNT,
  type ScriptSyncRequest,
  type ScriptSyncResponse,
} from '#packages/core/wire/scriptSync.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { loadPersistedScripts } from '#scripts/library/store/loadPersistedScripts.ts'
import { scriptCloudSync, scriptListWriter, useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { startScriptLibrary } from '#scripts/library/startScriptLibrary.ts'
import { useRealService } from '#services/auth/session.testing.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { noAnswer, refusal, until } from '#services/page.testing.ts'
import { openCloudPage } from '#state/cloud.testing.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { TestDevice } from '#state/persistence/storage.testing.ts'
import { cloudSync } from '#state/sync/CloudSync.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'

const ROUTE = 'scripts/sync'

const world = useRealService()
const store = useScriptStore.getState
const texts = () =>
  store()
    .savedScripts.map(({ title, code }) => `${title}: ${code}`)
    .sort()
const add = (title: string, code: string) => StrategyCatalog.addScript({ title, code, kind: 'indicator' })
const edit = (code: string, index = 0) => store().updateScript(store().savedScripts[index]!.id, { code })
/**
 * Goes past the page and its store. Without scripts the request names none, so `pulled` shows all
 * that the account holds. With scripts it plays another device.
 */
const call = ({ token }: TestAccount, scripts: unknown[] = []) =>
  world.service.call<ScriptSyncResponse>(OPERATIONS_ROUTES.scriptsSync, { token, body: { scripts } })

async function settled(): Promise<void> {
  await until(() => store().cloudSyncStatus !== 'syncing')
  // A sync starts its list write without awaiting it, so the end of the status alone is not
  // enough. The list is read through the writer as well.
  await scriptListWriter.read(persistenceManager.captureNamespaceContext())
}

async function sync(): Promise<void> {
  // While a sync is running, `syncToCloud` only asks for one more and returns at once. Without
  // this wait the test would go on before its own changes were sent.
  await settled()
  await store().syncToCloud()
  await settled()
}

/** Only one device runs at a time, and each syncs when it is opened. */
async function openDevices() {
  const account = await world.service.register('mobile')
  const page = await openCloudPage(world.service, account)
  const devices = [page.currentDevice(), new TestDevice()]
  async function use(index: number): Promise<void> {
    // The device that is left must finish first, or its sync would run on into the reload.
    await settled()
    await page.reload(devices[index])
    await loadPersistedScripts()
    await settled()
  }
  await use(0)
  return { account, page, use }
}

test('a backtest setting made on one device counts on another that had stored other settings before', async () => {
  const { account, page } = await openDevices()
  const backtestConfig = { initialCapital: 50_000 }
  store().setBacktestSettings({ backtestConfig, explicitBacktestConfigFields: ['initialCapital'] })
  await persistenceManager.flushPendingWrites()
  await cloudSync.pushToCloud()
  const other = new TestDevice()
  // The other device's own setting is stamped a minute ahead, so by time alone it would win over
  // the one from the service.
  const stored = { __data: ['commission'], __updatedAt: Date.now() + 60_000 }
  other.seed(account.id, { explicitBacktestConfigFields: stored })
  await page.reload(other)
  await loadPersistedScripts()
  expect(store()).toMatchObject({
    backtestConfig,
    explicitBacktestConfigFields: expect.arrayContaining(['initialCapital']),
  })
})

test('a script that was saved a moment ago is at the service before a question about it is', async () => {
  const { account } = await openDevices()
  onTestFinished(startScriptLibrary())
  // Lets the syncs from opening run out. Otherwise the wait below might be for one of those and
  // not for the new script.
  await until(() => scriptCloudSync.syncBeforeRead() === undefined)
  add('New', 'plot(1)')
  await scriptCloudSync.syncBeforeRead()
  expect((await call(account)).pulled).toMatchObject([{ title: 'New' }])
})

test('a script reaches the other device, and when both change it both texts survive', async () => {
  const { use } = await openDevices()
  add('A', 'first')
  store().updateScript(store().savedScripts[0]!.id, { publishedId: 'in-the-gallery' })
  await sync()
  const { cloudUpdatedAt } = store().savedScripts[0]!
  await use(1)
  expect(texts()).toEqual(['A: first'])
  // A pulled script takes the service's stamp as its time, not the moment at which it arrived.
  expect(store().savedScripts[0]!.updatedAt).toBe(cloudUpdatedAt)
  // This edit stays unsent on the second device. When that one opens again, the service already
  // has the desk's text, so both sides have changed: the local text keeps the title and the
  // service's becomes the copy.
  edit('from the phone')
  await use(0)
  edit('from the desk')
  await sync()
  await use(1)
  await sync()
  const both = ['A (cloud version): from the desk', 'A: from the phone']
  expect(texts()).toEqual(both)
  await use(0)
  expect(texts()).toEqual(both)
  // The copy must not carry `publishedId`, or two scripts would claim one gallery entry.
  expect(store().savedScripts.flatMap(({ title, publishedId }) => (publishedId ? title : []))).toEqual(['A'])
})

test.each([
  { name: 'a clean editor follows', typed: 'first', shown: 'second', count: 1 },
  { name: 'a changed editor keeps its text', typed: 'typing', shown: 'typing', count: 2 },
])('when a newer version arrives, $name', async ({ typed, shown, count }) => {
  const { account } = await openDevices()
  add('A', 'first')
  await sync()
  const { id, cloudId, cloudUpdatedAt } = store().savedScripts[0]!
  // The editor counts as changed when its text differs from the saved code. "first" equals it, so
  // the new version replaces both. "typing" does not, so the new version becomes a second script.
  useScriptStore.setState({ currentScriptId: id, currentCode: typed })
  await call(account, [
    { id: cloudId, localId: 'other', title: 'A', code: 'second', kind: 'indicator', cloudUpdatedAt },
  ])
  await sync()
  expect({ shown: store().currentCode, count: texts().length }).toEqual({ shown, count })
})

test('a folder and a star reach the other device, and a move beside an edit makes no copy', async () => {
  const { account, use } = await openDevices()
  add('A', 'first')
  await sync()
  await use(1)
  edit('from the phone')
  const move = { folderId: 'trend', favorited: true }
  await use(0)
  store().updateScript(store().savedScripts[0]!.id, move)
  await sync()
  const { id, updatedAt } = (await call(account)).pulled[0]!
  // This item has no folder or star fields, and its text is the one already stored. The final
  // check shows that such a request leaves the placement as it was.
  const older = { id, localId: 'old page', title: 'A', code: 'first', kind: 'indicator' }
  await call(account, [{ ...older, cloudUpdatedAt: Date.parse(updatedAt) }])
  await use(1)
  // The stamp is newer, but the service's text is still "first", from which the phone's edit
  // began. That is no conflict: the folder and star are taken over and the edit is sent.
  await sync()
  await use(0)
  expect(store().savedScripts).toMatchObject([{ code: 'from the phone', ...move }])
})

test('more new texts than one request can hold all arrive, and none is sent again', async () => {
  const { account, page } = await openDevices()
  let sent = 0
  page.answer(ROUTE, ({ body }, pass) => {
    // Scripts without changed text are also named in a request, but without `code`. Only the texts
    // count here, so one sent twice would raise the sum above `count`.
    sent += (body as ScriptSyncRequest).scripts.filter(({ code }) => code !== undefined).length
    return pass()
  })
  // The padding character takes three bytes in UTF-8. If a request held 30 times the script length
  // in bytes, ten such scripts would fill it, and this gives eleven.
  const count = Math.ceil(MAX_SCRIPT_SYNC_BYTES / MAX_SCRIPT_LENGTH / 3) + 1
  for (let index = 0; index < count; index++) add(`${index}`, `${index}`.padEnd(MAX_SCRIPT_LENGTH, '线'))
  await sync()
  await sync()
  expect({ sent, stored: (await call(account)).pulled.length }).toEqual({ sent: count, stored: count })
})

test('a script that changes or goes while its sync runs', async () => {
  const { account, page } = await openDevices()
  add('Changed', 'sent')
  const removedId = add('Removed', 'x')
  const answer = page.holdAnswer(ROUTE)
  // Not awaited, since the reply is held until the edit and the removal are done. The reply then
  // speaks of a text that is outdated and of a script that is gone.
  void store().syncToCloud()
  await answer.reached
  edit('newer')
  StrategyCatalog.removeScript(removedId)
  answer.release()
  await sync()
  expect(texts()).toEqual(['Changed: newer'])
  expect((await call(account)).pulled).toMatchObject([{ code: 'newer' }])
})

test.each([
  { name: 'is deleted from the account', laterCode: 'same', expected: ['same'] },
  { name: 'stays when another device has written into it meanwhile', laterCode: 'new', expected: ['new', 'same'] },
])('a duplicate that was found before the network failed $name', async ({ laterCode, expected }) => {
  const { account, page } = await openDevices()
  const twin = { title: 'Twin', code: 'same', kind: 'indicator' }
  const { pulled } = await call(account, [
    { ...twin, localId: 'a' },
    { ...twin, localId: 'b' },
  ])
  let answersLeft = 1
  // The first request passes and brings both twins. The next one, which should delete the
  // duplicate, gets no answer and takes the counter to -1. The wait for a negative value below
  // therefore proves that the deletion was tried.
  page.answer(ROUTE, (_request, pass) => (answersLeft-- > 0 ? pass() : noAnswer()))
  await sync()
  await sync()
  await until(() => answersLeft < 0)
  await settled()

  // The page kept one twin. This is the other, whose cloud id it had meant to delete.
  const { id, updatedAt } = pulled.find((script) => script.id !== store().savedScripts[0]!.cloudId)!
  await call(account, [{ ...twin, id, localId: 'b', code: laterCode, cloudUpdatedAt: Date.parse(updatedAt) }])
  // Infinity stays Infinity when it is counted down, so from here on all requests pass. The first
  // sync finds the duplicate anew if the texts are still equal, and the deletion follows.
  answersLeft = Infinity
  await sync()
  await sync()
  await settled()
  expect((await call(account)).pulled.map(({ code }) => code).sort()).toEqual(expected)
})

test('edits that follow lost replies make no copy, also after a restart', async () => {
  const { account, page, use } = await openDevices()
  add('A', 'first')
  for (const code of ['second', 'third']) {
    // The service stores the text, but the page never hears of it. Later it gets that text back
    // with a stamp it doesn't know and must recognise it as its own. The reload means that it has
    // to remember this in storage.
    page.answerOnce(ROUTE, (_, pass) => pass().then(noAnswer))
    await sync()
    edit(code)
    await use(0)
    await sync()
    edit(`${code}, and more`)
  }
  await sync()
  expect(texts()).toEqual(['A: third, and more'])
  expect((await call(account)).pulled).toMatchObject([{ code: 'third, and more' }])
})

test('a script whose first reply was lost stays deleted', async () => {
  const { account, page } = await openDevices()
  const id = add('A', 'first')
  page.answerOnce(ROUTE, (_, pass) => pass().then(noAnswer))
  await sync()
  // The page has no cloud id for this script, so the removal can only name it by the local id it
  // was sent with.
  StrategyCatalog.removeScript(id)
  await sync()
  expect(texts()).toEqual([])
  expect((await call(account)).pulled).toEqual([])
})

test('a sync that the service fails is tried again by itself', async () => {
  const { account, page } = await openDevices()
  add('A', 'first')
  page.answerOnce(ROUTE, () => refusal(507, 'DISK_FULL'))
  // Only the timeouts are faked, so the date keeps running. The retry delay of ten seconds is then
  // skipped by running the pending timers.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await sync()
  await vi.runOnlyPendingTimersAsync()
  await until(() => store().savedScripts[0]!.cloudId)
  expect((await call(account)).pulled).toMatchObject([{ code: 'first' }])
})

test('a reply that arrives after a change of user is dropped', async () => {
  const { page } = await openDevices()
  add('Secret', 'x')
  const answer = page.holdAnswer(ROUTE)
  const syncing = store().syncToCloud()
  await answer.reached
  const other = await world.service.register('mobile')
  await page.signOut()
  await page.signIn(other)
  answer.release()
  await syncing
  await loadPersistedScripts()
  await sync()
  // The first user's script may show up neither in the next user's list nor in that account.
  expect([texts(), (await call(other)).pulled]).toEqual([[], []])
})

test('what the account has no room for is named, and the rest goes through', async () => {
  const { account } = await openDevices()
  // This leaves room for exactly one more script. "Fits" takes it, and "One too many" is refused.
  const items = Array.from({ length: MAX_SCRIPTS_OF_ACCOUNT - 1 }, (_, i) => ({
    localId: `${i}`,
    title: `${i}`,
    code: '',
  }))
  const reply = await call(account, [{ localId: 'bad', title: 7, code: '' }, null, ...items])
  expect(reply.rejected).toMatchObject([{ localId: 'bad', reason: 'malformed' }, { reason: 'malformed' }])

  const errors: unknown[] = []
  onTestFinished(eventBus.on('script:sync-error', ({ reason, code }) => errors.push([reason, code])))
  add('Long', 'x'.repeat(MAX_SCRIPT_LENGTH + 1))
  add('Fits', 'x')
  add('One too many', 'x')
  await sync()
  expect(errors).toEqual([
    ['limit', 'tooLong'],
    ['limit', 'tooMany'],
  ])
  // Refused scripts stay on the device and simply have no cloud id.
  expect(
    store()
      .savedScripts.filter(({ cloudId }) => !cloudId)
      .map(({ title }) => title),
  ).toEqual(['Long', 'One too many'])
})

test.each([1, 2])('two devices at random, with lost replies and a wrong clock (%d)', async (seed) => {
  const { page, use } = await openDevices()
  const random = seededRandom(seed)
  let isReliable = false
  page.answer(ROUTE, async (_request, pass) => {
    const luck = isReliable ? 1 : random()
    // Below 0.3 the request never reaches the service. From 0.3 to 0.5 the service handles it but
    // the reply is lost. Above that all goes well.
    const reply = luck < 0.3 ? noAnswer() : await pass()
    return luck < 0.5 ? noAnswer() : reply
  })
  // Each text with its script's title. It may go only when a device has written over it, or has deleted that script.
  const alive = new Map<string, string>()
  let device = 0
  for (let step = 0; step < 60; step++) {
    // In an empty list the index is 0 and `chosen` is undefined. Any action below 0.55 then adds a
    // script.
    const index = Math.floor(random() * store().savedScripts.length)
    const [chosen, action, text] = [store().savedScripts[index], random(), `text ${step}`]
    // The second device's clock is a day ahead, but only while it changes a script.
    const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + device * 86_400_000)
    if (chosen && action < 0.1) {
      store().removeScript(chosen.id)
      // A deletion may also take a text that the other device wrote into the same script, so all
      // texts under its title are released.
      for (const [code, title] of alive) if (title === chosen.title || code === chosen.code) alive.delete(code)
    } else if (chosen && action < 0.45) {
      edit(text, index)
      alive.set(text, chosen.title).delete(chosen.code)
    } else if (action < 0.55) {
      add(`Script ${step}`, text)
      alive.set(text, `Script ${step}`)
    }
    clock.mockRestore()
    // From 0.8 on the other device takes over, and from 0.55 to 0.8 the present one syncs.
    if (action >= 0.8) await use((device = 1 - device))
    else if (action >= 0.55) await sync()
  }

  isReliable = true
  const lists: string[][] = []
  for (let round = 0; round < 6; round++) {
    await use(round % 2)
    await sync()
    lists.push(texts())
  }
  // The rounds alternate, so the last two lists come from different devices. Equal lists mean that
  // both have settled on the same scripts.
  expect(lists.at(-1)).toEqual(lists.at(-2))
  // Extra copies are allowed, but no text that is still alive may be missing.
  expect(store().savedScripts.map(({ code }) => code)).toEqual(expect.arrayContaining([...alive.keys()]))
})
