/*
 * Runs the script library as a whole, its store, catalogue, editor state and persistence together,
 * against a simulated device with storage that several tabs share. Other tabs are played by
 * seeding that storage directly, behind the back of the store, and a return to the page by
 * switching the user away and back before loading again. Most assertions therefore follow a
 * reload, which shows what really reached the storage and not just what the store held. Each test
 * begins with a fresh device and the same user, already loaded.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { ANCHOR_VWAP_ROW } from '#scripts/chart/anchorVwap.ts'
import { getSavedScriptCode, isCurrentScriptDirty } from '#scripts/editor/unsavedScriptGuard.ts'
import { announceCloudWrite } from '#state/persistence/persistenceEvents.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { LARGE_TEXT, muteLog, TestDevice } from '#state/persistence/storage.testing.ts'
import { undoAppHistory } from '#state/workspace/appHistory.ts'
import { StrategyCatalog } from './catalog/StrategyCatalog.ts'
import { parseCatalogId } from './catalog/catalogIds.ts'
import { classifyScriptLogCategory } from './classifyScriptLogCategory.ts'
import { hashScriptText } from './hashScriptText.ts'
import { startScriptLibrary } from './startScriptLibrary.ts'
import { loadPersistedScripts } from './store/loadPersistedScripts.ts'
import { scriptListWriter, useScriptStore } from './store/ScriptStore.ts'

/**
 * Kept as a function because each call has to take a new snapshot; a state held in a variable
 * would miss later changes.
 */
const store = useScriptStore.getState
const titles = () => store().savedScripts.map(({ title }) => title)
/**
 * The code defaults to the title, so scripts of different titles also differ in text and are not
 * taken for duplicates.
 */
const add = (title: string, code = title) => StrategyCatalog.addScriptAndPersist({ title, code, kind: 'indicator' })
/**
 * A stored record for seeding, which bypasses the catalogue. Later fields override the defaults,
 * so a test can also give a damaged or empty value.
 */
const script = (id: string, fields: object = {}) => ({ id, title: id, code: id, kind: 'indicator', ...fields })

let device: TestDevice

/** Empties the store, as a reload does. */
async function leaveAndReturn({ inNewTab = false } = {}): Promise<void> {
  // Pending writes have to land before the user changes, or the later load would miss them.
  await persistenceManager.flushPendingWrites()
  if (inNewTab) persistenceManager.open(device.openTab())
  // Leaving for another user is what clears the store; coming back to the first one leaves it
  // empty until a load.
  persistenceManager.setNamespace('nobody')
  persistenceManager.resetAllLocalModificationTracking()
  persistenceManager.setNamespace('ann')
}

async function reload(options?: { inNewTab: boolean }): Promise<void> {
  await leaveAndReturn(options)
  await loadPersistedScripts()
}

beforeEach(async () => {
  muteLog()
  // The expected titles, such as 'Mine (2)' and 'Mine (cloud version)', are English texts.
  await speak('en')
  device = new TestDevice()
  device.recordUser('ann')
  persistenceManager.open(device.openTab())
  await loadPersistedScripts()
})

test('a save keeps what another tab has stored meanwhile', async () => {
  await add('Mine')
  // The store does not hear of this seed. The next save must find 'Theirs' on disk, and because it
  // adds its own script to the list stored there, the new one comes last.
  device.seed('ann', { scripts: [...store().savedScripts, script('Theirs')] })
  await add('Mine', 'other code')
  await reload()
  expect(titles()).toEqual(['Mine', 'Theirs', 'Mine (2)'])
})

test('a text that another tab has stored a moment before becomes a copy', async () => {
  const { id } = await add('Mine', 'first')
  const { key } = parseCatalogId(id)
  // Disk now holds 'theirs' while this tab still believes in 'first'. The stored text is neither
  // the old nor the new one of the coming change, so it is kept as a copy.
  device.seed('ann', { scripts: [{ ...store().savedScripts[0], code: 'theirs' }] })
  const written = StrategyCatalog.updateScriptAndPersist(id, { code: 'mine' })
  // This read and the write share one queue. The copy's id is made from the script's id and its
  // text, so applying the change more than once still yields a single copy.
  await scriptListWriter.read(persistenceManager.captureNamespaceContext())
  await written
  // The stored text is now the one this tab wrote, so a second edit makes no further copy.
  await StrategyCatalog.updateScriptAndPersist(id, { code: 'mine again' })
  await reload()
  expect(store().savedScripts).toMatchObject([
    { id: key, title: 'Mine', code: 'mine again' },
    { title: 'Mine (cloud version)', code: 'theirs' },
  ])
})

test('a script that another tab has installed stays when this one installs the next', async () => {
  // The listener for lists written by the cloud exists only while the library runs; the returned
  // release stops it after the test.
  onTestFinished(startScriptLibrary())
  const installed = { title: 'T', description: '', code: 'plot(1)', kind: 'indicator' } as const
  store().installScript('mine', installed)
  await persistenceManager.flushPendingWrites()
  device.seed('ann', { installedScriptIds: ['mine', 'theirs'] })
  announceCloudWrite('installedScriptIds')
  // Nothing returns the promise of the reload that the announcement set off, so the test gives it
  // a turn of the event loop to finish.
  await new Promise((resolve) => setTimeout(resolve))
  store().installScript('next', installed)
  await reload()
  expect(store().installedScriptIds).toEqual(['mine', 'theirs', 'next'])
})

test("another tab's inputs and hidden scripts stay when this one changes its own", async () => {
  store().setScriptInputOverride('a', 'Length', 3)
  store().setScriptVisible('a', true)
  await persistenceManager.flushPendingWrites()
  device.seed('ann', {
    scriptInputOverridesById: { a: { Length: 3, Source: 'high' }, b: { Length: 5 } },
    scriptVisibilityById: { a: true, b: false },
  })
  store().setScriptInputOverride('a', 'Length', 4)
  store().setScriptVisible('a', false)
  // Before the reload the store knows just this tab's value. 'Source' and script 'b' exist only on
  // disk, and they survive because the change is merged input by input, not script by script.
  expect(store().scriptInputOverridesById).toEqual({ a: { Length: 4 } })
  await reload()
  expect(store()).toMatchObject({
    scriptInputOverridesById: { a: { Length: 4, Source: 'high' }, b: { Length: 5 } },
    scriptVisibilityById: { a: false, b: false },
  })
})

test('inputs outlast the removal of their script from the chart and any undo, except for an anchor', () => {
  store().activateScript('a')
  store().setScriptInputOverride('a', 'Length', 3)
  store().anchorScript('a', 5, 'Anchor')
  // Holds Length 3 together with what the anchoring added, to compare with after the undo.
  const { a: anchored } = store().scriptInputOverridesById
  store().deactivateScript('a')
  expect(store().scriptInputOverridesById, 'after the removal').toEqual({ a: { Length: 3 } })
  // Set after the removal and no step of its own: the first undo takes back the removal and must
  // leave this 7 alone.
  store().setScriptInputOverride('b', 'Length', 7)
  undoAppHistory()
  expect(store().scriptInputOverridesById, 'after its undo').toEqual({ a: anchored, b: { Length: 7 } })
  // The second undo takes back the anchoring, so only the inputs that were set by hand remain.
  undoAppHistory()
  expect(store().scriptInputOverridesById, 'without the anchor').toEqual({ a: { Length: 3 }, b: { Length: 7 } })
})

test('a script that comes back to the chart takes its former place', () => {
  for (const id of ['a', 'b', 'c']) store().activateScript(id)
  store().deactivateScript('b')
  expect(store().activeScriptIds).toEqual(['a', 'c'])
  undoAppHistory()
  expect(store().activeScriptIds).toEqual(['a', 'b', 'c'])
})

test('the chart offers to anchor the average only while it is on the chart, and a bar was pressed', () => {
  const id = 'builtin:pine-click-anchored-vwap'
  // Asks twice, first without a pressed bar and then with bar time 5, so each result is a pair in
  // that order.
  const offers = () => [undefined, 5].map((barTime) => ANCHOR_VWAP_ROW.when!({ barTime } as never))
  StrategyCatalog.activate(id)
  expect(offers()).toEqual([false, true])
  StrategyCatalog.deactivate(id)
  expect(offers()).toEqual([false, false])
})

test('a step takes out or adds only its own script, and never brings a deleted one back', async () => {
  const a = parseCatalogId((await add('A')).id).key
  const b = parseCatalogId((await add('B')).id).key
  store().activateScript(a)
  store().setScriptVisible(a, false)
  store().activateScript(b)
  // Changed after 'b' was switched on. The undo takes 'b' off the chart but must not turn this
  // back to false, as restoring a whole earlier state would.
  store().setScriptVisible(a, true)
  undoAppHistory()
  expect(store()).toMatchObject({ activeScriptIds: [a], scriptVisibilityById: { [a]: true } })
  store().deactivateScript(a)
  store().removeScript(a)
  // The script is deleted by now, so undoing must not put its id back among the active ones.
  undoAppHistory()
  expect(store().activeScriptIds).toEqual([])
})

test('a changed commission leaves the capital that another tab has set', async () => {
  store().setBacktestSettings({ backtestConfig: { slippage: 1 }, explicitBacktestConfigFields: ['slippage'] })
  await persistenceManager.flushPendingWrites()
  device.seed('ann', {
    backtestConfig: { slippage: 1, initialCapital: 500 },
    explicitBacktestConfigFields: ['slippage', 'initialCapital'],
  })
  // Slippage was this tab's own setting and is left out here, so it goes. The capital of 500 is
  // known only on disk, so this change has no say over it and it stays.
  store().setBacktestSettings({ backtestConfig: { commission: 0.1 }, explicitBacktestConfigFields: ['commission'] })
  await reload()
  const { backtestConfig, explicitBacktestConfigFields: explicit } = store()
  expect({ backtestConfig, explicit }).toEqual({
    backtestConfig: { initialCapital: 500, commission: 0.1 },
    explicit: ['commission', 'initialCapital'],
  })
})

test('a save that finds no room fails, stays unsaved, and is carried by the next', async () => {
  const { id } = await add('A', 'old')
  const scriptId = store().savedScripts[0]!.id
  useScriptStore.setState({ currentScriptId: scriptId, currentCode: 'a longer text' })
  // With the page storage full and the database gone, the save has nowhere to go and must reject.
  device.pageStore.fill()
  device.database.takeAway()
  await expect(StrategyCatalog.updateScriptAndPersist(id, { code: 'a longer text' })).rejects.toThrow()
  // The store already shows the longer text, yet the saved code is still reported as 'old',
  // because the baseline of a script moves on only when its write has landed.
  expect({ saved: getSavedScriptCode(scriptId), isDirty: isCurrentScriptDirty() }).toEqual({
    saved: 'old',
    isDirty: true,
  })

  device.database.before = () => {}
  Object.assign(device.pageStore, { capacity: Infinity })
  // This write carries every earlier change that is still unwritten, so adding 'B' also stores the
  // longer text of the first script and its dirty mark goes.
  await add('B')
  expect(isCurrentScriptDirty()).toBe(false)
  await reload()
  expect(store().savedScripts.map(({ code }) => code)).toEqual(['a longer text', 'B'])
})

test('a library that cannot be read is not replaced by the next change, and is read as soon as it can be', async () => {
  store().toggleFavoriteTemplate('A')
  await persistenceManager.persist('strategyLibrary', [script('large', { code: LARGE_TEXT })])
  // Kept so that the database can be given back later in the test.
  const { before } = device.database
  device.database.takeAway()
  // Installed before the reload, so that the timer of the repeated read is a fake one and can be
  // advanced by hand.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  await reload()
  // Made while the library could not be read. It must not overwrite the stored list, and the later
  // read drops it: only 'A' is left.
  store().toggleFavoriteTemplate('B')
  device.database.before = before
  await vi.advanceTimersByTimeAsync(5000)
  expect(store()).toMatchObject({ favoriteTemplateIds: ['A'], strategyLibrary: [{ id: 'large' }] })
})

test('a change during the first read is not followed by the loss of what is stored', async () => {
  store().toggleFavoriteTemplate('A')
  await leaveAndReturn()
  // Not awaited on purpose: the toggle of 'B' has to fall between the start and the end of this
  // read. It is lost, while 'A' from the disk and 'C' from after the read are kept.
  const reading = loadPersistedScripts()
  store().toggleFavoriteTemplate('B')
  await reading
  store().toggleFavoriteTemplate('C')
  await reload()
  expect(store().favoriteTemplateIds).toEqual(['A', 'C'])
})

test('the next user starts with nothing, editor included, and a write under way stays out of their storage', async () => {
  await add('Secret')
  store().setCurrentCode('a draft')
  // Started but not awaited, so the user changes while the write is under way. It has to reject
  // and leave the next user's storage without any script entry.
  const late = add('Late')
  persistenceManager.setNamespace('bob')
  await expect(late).rejects.toThrow('The user changed')
  await loadPersistedScripts()
  expect(store()).toMatchObject({ savedScripts: [], currentCode: useScriptStore.getInitialState().currentCode })
  expect(device.textOf('bob', 'scripts')).toBeNull()
})

// The limit is 1440 minutes, one day, and a draft of exactly that age is already too old. It holds
// only where the baseline equals the draft's code; a draft that differs from its baseline is
// unsaved work and returns even after some 69 days.
test.each([
  { ageMinutes: 1439, baseline: 'draft', isRestored: true },
  { ageMinutes: 1440, baseline: 'draft', isRestored: false },
  { ageMinutes: 99_999, baseline: 'template', isRestored: true },
])('a draft of $ageMinutes minutes that began as "$baseline" is restored: $isRestored', async (draft) => {
  const { ageMinutes, baseline, isRestored } = draft
  device.seed('ann', { editorDraft: { code: 'draft', baseline, timestamp: Date.now() - ageMinutes * 60_000 } })
  await reload({ inNewTab: true })
  expect(store().currentCode === 'draft').toBe(isRestored)
  if (isRestored) expect(isCurrentScriptDirty()).toBe(baseline !== 'draft')
  // A later load in the same session must not put the stored draft over what has been typed since.
  useScriptStore.setState({ currentCode: 'newer typing' })
  await loadPersistedScripts()
  expect(store().currentCode).toBe('newer typing')
})

test('the draft of a script that was removed comes back as unsaved text', async () => {
  // The editor and the store use the bare key, the catalogue the id with its 'custom:' prefix.
  const scriptId = (await add('Removed')).id.replace('custom:', '')
  store().openInEditor({ code: 'Removed', scriptId })
  StrategyCatalog.removeScript(`custom:${scriptId}`)
  await reload()
  store().setCurrentCode('written since')
  expect({ id: store().currentScriptId, isDirty: isCurrentScriptDirty() }).toEqual({ id: null, isDirty: true })
})

// Of the twins with equal title and code, 'b' stays, while the equally empty 'c' and 'd' both stay
// because they have no title. Inputs whose value is an object or null are dropped, and script 'b'
// disappears from the inputs once none are left. The range '5y' is read as '3y', and the dropped
// twin's cloud id is not marked for deletion.
test('loading drops duplicates and damaged values, but no script without a title', async () => {
  const twin = { title: 'Twin', code: 'same' }
  device.seed('ann', {
    scripts: [
      script('a', { ...twin, cloudId: 'y' }),
      script('b', { ...twin, cloudId: 'x' }),
      script('c', { title: '', code: '' }),
      script('d', { title: '', code: '' }),
      null,
    ],
    scriptInputOverridesById: { a: { Length: 3, Broken: {} }, b: { Broken: null } },
    backtestRange: '5y',
    activeScriptIds: 'damaged',
  })
  await reload({ inNewTab: true })
  expect(store().savedScripts.map(({ id }) => id)).toEqual(['b', 'c', 'd'])
  expect(store().scriptInputOverridesById).toEqual({ a: { Length: 3 } })
  expect(store()).toMatchObject({ deletedCloudScriptIds: [], backtestViewRange: '3y', activeScriptIds: [] })
})

test('a template is installed when it is first switched on, listed once, and the step can be undone', () => {
  const id = 'builtin:pine-stochastic'
  StrategyCatalog.activate(id)
  expect(StrategyCatalog.query({ query: 'slow STOCH' })).toMatchObject([{ id, lifecycle: 'active' }])
  expect(store().activeScriptIds).toEqual(['installed_builtin_pine-stochastic'])
  // One undo takes the script off the chart only; the installation that came with switching it on
  // remains.
  undoAppHistory()
  expect(StrategyCatalog.getById(id)?.lifecycle).toBe('installed')
})

test('changing a template makes a copy', () => {
  // `updateScript` returns the id of the script that holds the change, which for a template is the
  // new copy and not the id passed in.
  const copy = StrategyCatalog.getById(StrategyCatalog.updateScript('builtin:pine-stochastic', { code: 'changed' }))
  expect(copy).toMatchObject({ source: 'custom', title: 'Stochastic Oscillator (copy)', code: 'changed' })
  expect(copy?.tags).toEqual(StrategyCatalog.getById('builtin:pine-stochastic')?.tags)
})

test('removed scripts stay off the chart after a reload, and a community script can be installed again', async () => {
  const data = { title: 'Shared', description: '', code: 'x', kind: 'indicator' } as const
  StrategyCatalog.install('community:7', data)
  for (const id of ['community:7', (await add('Own')).id]) {
    StrategyCatalog.activate(id)
    // The first script is removed before the second is switched on, so index 0 is the current one
    // in both rounds.
    store().setScriptInputOverride(store().activeScriptIds[0]!, 'Length', 3)
    StrategyCatalog.removeScript(id)
  }
  // One more save after the removals, to show that it does not carry the removed scripts back.
  await add('Last')
  await reload()
  expect({
    activeScriptIds: store().activeScriptIds,
    scriptInputOverridesById: store().scriptInputOverridesById,
  }).toEqual({ activeScriptIds: [], scriptInputOverridesById: {} })
  StrategyCatalog.install('community:7', data)
  expect(StrategyCatalog.isInstalled('community:7')).toBe(true)
})

test('a community script can be installed after its twin, which had stood for both, was removed', () => {
  const data = { title: 'Shared', description: '', code: 'x', kind: 'indicator' } as const
  // Both have the same content, so a single library entry stands for the two. Removing it must
  // free the second id as well, or the install below would be taken for done.
  for (const id of ['community:7', 'community:8']) StrategyCatalog.install(id, data)
  StrategyCatalog.removeScript('community:7')
  StrategyCatalog.install('community:8', data)
  expect({ titles: store().strategyLibrary.map(({ title }) => title), ids: store().installedScriptIds }).toEqual({
    titles: ['Shared'],
    ids: [expect.stringContaining('8')],
  })
})

test('fingerprints and log categories', () => {
  // A missing text counts as an empty one, hence the length 0 before the dash.
  expect([undefined, 'abc'].map(hashScriptText)).toEqual(['0-488bdcb81aee8d83', '3-9bd099588f6f1534'])
  // The first message has keywords of both 'data' and 'syntax', the third of both 'diagnosis' and
  // 'outcome'; the earlier row of the table wins. The last has none and falls back to 'lifecycle'.
  const messages = ['数据错误', '回测完成，3 笔交易', 'entry 交易', 'done']
  expect(messages.map((message) => classifyScriptLogCategory({ message }))).toEqual([
    'syntax',
    'outcome',
    'diagnosis',
    'lifecycle',
  ])
})
