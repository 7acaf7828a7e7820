/*
 * Tests how scripts move between the editor, the saved list and files: loading, saving,
 * autosaving, importing and exporting. The tests drive the real stores on a simulated device that
 * is opened anew for each test, and they mostly compare the editor's text with a map of the saved
 * scripts. Where the code would ask the user, a helper answers the question. Many tests start an
 * operation without awaiting it, so that they can interfere before it ends.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { useConfirmStore } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { isCurrentScriptDirty } from '#scripts/editor/unsavedScriptGuard.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { loadPersistedScripts } from '#scripts/library/store/loadPersistedScripts.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { addIndicatorScriptToChart } from '#scripts/studio/bar/addToChart.ts'
import {
  loadScriptIntoStudio,
  loadStrategy,
  numberStudioClick,
  openCatalogScriptInStudio,
  setStudioCode,
} from '#scripts/studio/studioCommands.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { unsavedContentRegistry } from '#services/updates/unsavedContentRegistry.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { muteLog, TestDevice } from '#state/persistence/storage.testing.ts'
import { guardEditorText } from './guardEditorText.ts'
import { exportScript, formatScript, importScriptFile } from './scriptFiles.ts'
import { ScriptSaver } from './ScriptSaver.ts'
import { startAutoSave } from './startAutoSave.ts'

/**
 * The getter itself, not a state, so each call of store() reads the current values.
 */
const store = useScriptStore.getState
/**
 * Maps titles to code. Tests that use it need distinct titles, since a later script with the same
 * title would hide the earlier one.
 */
const savedCodes = () => Object.fromEntries(store().savedScripts.map(({ title, code }) => [title, code]))

/**
 * Returns the catalogue id, which openCatalogScriptInStudio and the catalogue's methods take. The
 * code is a comment that holds the title, so "A" is stored as "// A".
 */
async function addOwn(title: string, kind: 'indicator' | 'strategy' = 'indicator'): Promise<string> {
  return (await StrategyCatalog.addScriptAndPersist({ title, code: `// ${title}`, kind })).id
}

/**
 * Waits until exactly one question is open, answers it and empties the list, so that the next call
 * does not find the same question again.
 */
async function answer(isConfirmed: boolean): Promise<void> {
  await expect.poll(() => useConfirmStore.getState().questions).toHaveLength(1)
  useConfirmStore.getState().questions[0]!.resolve(isConfirmed)
  useConfirmStore.setState({ questions: [] })
}

// The order counts: the user must be recorded and the storage opened before the scripts are loaded
// from it.
beforeEach(async () => {
  muteLog()
  await speak('en')
  const device = new TestDevice()
  device.recordUser('ann')
  persistenceManager.open(device.openTab())
  await loadPersistedScripts()
})
// Also restores the clock when a test fails halfway through with fake timers on.
afterEach(() => void vi.useRealTimers())

test.each([
  { name: 'declined', isConfirmed: false, code: 'typed' },
  { name: 'confirmed', isConfirmed: true, code: 'template' },
])('loading over unsaved text asks first: $name', async ({ isConfirmed, code }) => {
  setStudioCode('typed')
  // Not awaited yet, because the promise waits for the answer given on the next line.
  const loading = loadScriptIntoStudio({ code: 'template' })
  await answer(isConfirmed)
  expect({ isLoaded: await loading, code: store().currentCode, isOpen: store().editorVisible }).toEqual({
    isLoaded: isConfirmed,
    code,
    isOpen: isConfirmed,
  })
})

test('a strategy that was loaded points out the button that runs it, and one that was removed leaves unsaved text', async () => {
  const flashed = vi.fn<() => void>()
  onTestFinished(eventBus.on('backtest:flash-run-btn', flashed))
  await loadStrategy({ code: 'strategy("Loaded")', title: 'Loaded' })
  // Polled, as the event may come after loadStrategy has resolved.
  await expect.poll(() => flashed.mock.calls.length).toBe(1)
  const id = await addOwn('Open')
  await openCatalogScriptInStudio(id)
  StrategyCatalog.removeScript(id)
  // Removing the open script takes away its id but not its text.
  expect(store()).toMatchObject({ currentScriptId: null, currentCode: '// Open' })
})

test('a script that was clicked earlier and comes later is dropped, also while the later one asks', async () => {
  setStudioCode('typed')
  // The numbers are drawn in the order of the clicks, while the loads below start the other way
  // round.
  const [earlier, later] = [numberStudioClick(), numberStudioClick()]
  const loading = loadScriptIntoStudio({ code: 'later' }, undefined, later)
  // Refused at once, although the later load is still waiting for its answer and has not changed
  // the editor.
  expect(await loadScriptIntoStudio({ code: 'earlier' }, undefined, earlier)).toBe(false)
  await answer(true)
  expect({ isLoaded: await loading, code: store().currentCode }).toEqual({ isLoaded: true, code: 'later' })
})

test('opening the script that is open keeps its edits', async () => {
  const id = await addOwn('A')
  await openCatalogScriptInStudio(id)
  // The edit must survive the second opening, which would otherwise put back "// A".
  setStudioCode('edited')
  await openCatalogScriptInStudio(id)
  expect(store().currentCode).toBe('edited')
})

test('a template is saved under a name of its own, which goes into its code', async () => {
  const onAfterSaveAs = vi.fn()
  const saver = new ScriptSaver(onAfterSaveAs)
  await loadScriptIntoStudio({ code: 'strategy("Cross")', name: 'Cross' })
  const saving = saver.requestSave()
  // The exact comparison also shows that a refused request carries no message, user or namespace.
  expect(await saver.requestSave()).toEqual({ state: 'busy', errorCode: 'save_busy' })
  saver.confirmSaveAs()
  const { state, scriptId } = await saving
  // The loaded name "Cross" gets the suffix " (custom)", and the same name replaces the title in
  // the code. Since the editor takes over the saved text and id, it is not dirty afterwards.
  expect({ state, scriptId, saved: savedCodes(), isDirty: isCurrentScriptDirty() }).toEqual({
    state: 'saved',
    scriptId: store().currentScriptId,
    saved: { 'Cross (custom)': 'strategy("Cross (custom)")' },
    isDirty: false,
  })
  expect(onAfterSaveAs).toHaveBeenCalledOnce()
})

// All three start from the same loaded template. Pasted code with another title drops the
// template's name, edited code keeps the loaded name and not the declared one, and a built-in
// template's title is recognised from the code alone.
test.each([
  { name: 'pasted over a template', code: 'indicator("Pasted")', proposed: 'Pasted' },
  { name: 'edited in a template', code: 'strategy("Cross")\nplot(close)', proposed: 'Cross by Ann (custom)' },
  {
    name: 'of a template in the other language',
    code: 'indicator("Stochastic 随机振荡器")',
    proposed: 'Stochastic 随机振荡器 (custom)',
  },
])('the proposed name of a text that was $name', async ({ code, proposed }) => {
  const saver = new ScriptSaver()
  await loadScriptIntoStudio({ code: 'strategy("Cross")', name: 'Cross by Ann' })
  setStudioCode(code)
  const saving = saver.requestSave()
  expect(saver.saveAs.getState().name).toBe(proposed)
  saver.cancel()
  await saving
})

// The first three interruptions end the save themselves, so the confirmation that follows has
// nothing left to confirm. The changed text is noticed only on confirming.
test.each<[string, (saver: ScriptSaver) => void, string]>([
  ['cancelling', (saver) => saver.cancel(), 'save_cancelled'],
  ['closing the studio', (saver) => saver.abandon(), 'editor_unmounted'],
  ['a change of user', () => persistenceManager.setNamespace('bob'), 'save_identity_changed'],
  ['another text in the editor', () => setStudioCode('other'), 'save_context_changed'],
])('%s while the name is asked for saves nothing', async (_, interrupt, errorCode) => {
  const saver = new ScriptSaver()
  const saving = saver.requestSave()
  interrupt(saver)
  saver.confirmSaveAs()
  // localWriteStarted is false because no case got beyond the dialog.
  expect(await saving).toMatchObject({ errorCode, localWriteStarted: false })
  expect({ saved: savedCodes(), isAsking: saver.saveAs.getState().isOpen }).toEqual({ saved: {}, isAsking: false })
})

test('what is typed while a new script is written stays in the editor', async () => {
  const saver = new ScriptSaver()
  const saving = saver.requestSave()
  saver.confirmSaveAs()
  // Typed after the confirmation, so the write is under way with the earlier text. Opening the new
  // script in the editor now would erase this, which is why the save reports "stale".
  setStudioCode('typed meanwhile')
  expect({ state: (await saving).state, code: store().currentCode }).toEqual({
    state: 'stale',
    code: 'typed meanwhile',
  })
})

test('edits are saved after a pause and on closing, but never those that were discarded', async () => {
  const [a, b] = [await addOwn('A'), await addOwn('B')]
  await openCatalogScriptInStudio(a)
  const close = startAutoSave()
  vi.useFakeTimers()
  setStudioCode('kept')
  // Five seconds without typing are enough for the autosave to write the text.
  await vi.advanceTimersByTimeAsync(5000)
  expect(savedCodes()).toEqual({ A: 'kept', B: '// B' })

  setStudioCode('discarded')
  const opening = openCatalogScriptInStudio(b)
  // The question about the unsaved text stays open for twenty seconds here, and the autosave must
  // not write the text meanwhile. Once discarding is confirmed, five more seconds must not write
  // it either.
  await vi.advanceTimersByTimeAsync(20_000)
  await answer(true)
  await opening
  await vi.advanceTimersByTimeAsync(5000)
  expect(savedCodes()).toEqual({ A: 'kept', B: '// B' })

  setStudioCode('last')
  // Read straight after closing, without advancing the clock: the last edit is in the saved list
  // at once.
  close()
  expect(savedCodes()).toEqual({ A: 'kept', B: 'last' })
})

test('a text that is stored elsewhere replaces that of an editor without edits, and no other', async () => {
  const id = await addOwn('A')
  onTestFinished(guardEditorText())
  await openCatalogScriptInStudio(id)
  // Stands for another place that stores the script, by updating the catalogue without going
  // through the editor.
  const storeElsewhere = (code: string) => StrategyCatalog.updateScriptAndPersist(id, { code })
  await storeElsewhere('theirs')
  // The editor had no edits, so it follows the stored text.
  expect(store().currentCode).toBe('theirs')

  setStudioCode('mine')
  await storeElsewhere('theirs again')
  expect(store().currentCode).toBe('mine')
  const close = startAutoSave()
  setStudioCode('mine, longer')
  close()
  // Saving "mine, longer" over "theirs again", which the editor never showed, keeps the latter as
  // a copy with a name of its own.
  expect(savedCodes()).toEqual({ A: 'mine, longer', 'A (cloud version)': 'theirs again' })

  // The editor is clean again after the autosave, so it takes over "theirs at last". The next
  // stored text meets an edit, and the manual save then keeps it as a second copy, numbered (2).
  await storeElsewhere('theirs at last')
  setStudioCode('mine at last')
  await storeElsewhere('theirs, changed')
  await new ScriptSaver().requestSave()
  expect(savedCodes()).toMatchObject({ A: 'mine at last', 'A (cloud version) (2)': 'theirs, changed' })
})

test.each([
  { choice: 'save', saved: { 'My script': 'indicator("My script") // typed' }, isBack: true },
  { choice: 'discard', saved: {}, isBack: false },
] as const)('the exit can $choice unsaved text while the studio is closed', async ({ choice, saved, isBack }) => {
  onTestFinished(guardEditorText())
  setStudioCode('indicator("My script") // typed')
  // The first registered entry offers the choices as methods, and the test calls the one named by
  // the row.
  await unsavedContentRegistry.list()[0]![choice]!()
  expect({ saved: savedCodes(), isUnsaved: unsavedContentRegistry.hasAny() }).toEqual({ saved, isUnsaved: false })

  // Pending writes are flushed before the switch to another user and back, so that what returns
  // comes from storage and not from memory.
  await persistenceManager.flushPendingWrites()
  persistenceManager.setNamespace('bob')
  persistenceManager.setNamespace('ann')
  await loadPersistedScripts()
  expect({ isBack: store().currentCode.includes('typed'), isDirty: isCurrentScriptDirty() }).toEqual({
    isBack,
    isDirty: false,
  })
})

// Only the JSON with a string as its code replaces the text, and it does so as an unsaved change.
// The other two leave "before" in place and the editor clean.
test.each([
  { name: 'an exported file', text: '{"name":"A","code":"plot(1)"}', code: 'plot(1)', isUnsaved: true },
  { name: 'plain source', text: 'plot(1)', code: 'before', isUnsaved: false },
  { name: 'a file without code', text: '{"code":7}', code: 'before', isUnsaved: false },
])('importing $name', async ({ text, code, isUnsaved }) => {
  await loadScriptIntoStudio({ code: 'before' })
  await importScriptFile(new Blob([text]))
  expect({ code: store().currentCode, isUnsaved: isCurrentScriptDirty() }).toEqual({ code, isUnsaved })
})

test('an exported script names itself, and comes back with its own text', async () => {
  const code = 'indicator("Mine")\nplot(open)'
  const link = { click: vi.fn(), download: '' }
  // The test has no page, so a plain object stands in for the link. Its download field then
  // reveals the file name.
  vi.stubGlobal('document', { createElement: () => link })
  onTestFinished(() => void vi.unstubAllGlobals())
  const createUrl = vi.spyOn(URL, 'createObjectURL')
  await loadScriptIntoStudio({ code })
  // Fake timers surround the export alone, so a timer that it sets does not fire during the test.
  // The real clock is needed again for reading the file.
  vi.useFakeTimers()
  exportScript()
  vi.useRealTimers()
  const file = createUrl.mock.lastCall![0] as Blob
  expect({ file: link.download, ...JSON.parse(await file.text()) }).toMatchObject({
    file: 'Mine.pine',
    name: 'Mine',
    code,
  })
  // Another text goes in first, so that the final check can only pass if the import really brought
  // the code back.
  await loadScriptIntoStudio({ code: 'other' })
  await importScriptFile(file)
  expect(store().currentCode).toBe(code)
})

// In the first case the spaces after "a" go, the run of blank lines shrinks to one, the
// indentation of "b" stays and a single line break ends the text. Text of nothing but white space
// becomes empty.
test.each([
  ['a  \n\n \n\n    b\n\n', 'a\n\n    b\n'],
  [' \n', ''],
])('formatting %j', (code, formatted) => expect(formatScript(code)).toBe(formatted))

test('adding to the chart shows a hidden indicator, and refuses a strategy', async () => {
  await addOwn('A')
  await addOwn('S', 'strategy')
  // Takes the scripts' own ids from the store, as addIndicatorScriptToChart expects those and not
  // the catalogue ids that addOwn returns.
  const [indicator, strategy] = store().savedScripts.map(({ id }) => id) as [string, string]
  const outcomes = [addIndicatorScriptToChart(indicator)]
  store().setScriptVisible(indicator, false)
  // The hidden indicator is shown and counts as added, the repeat finds it active and visible, and
  // the strategy is refused because of its kind.
  outcomes.push(...[indicator, indicator, strategy].map(addIndicatorScriptToChart))
  expect(outcomes).toEqual(['added', 'added', 'already_active', 'not_found'])
})
