/*
 * Runs the drawings store, its cache and its recovery area against a simulated device. A typical
 * test seeds the device, opens a workspace on it and makes an instrument current, then edits
 * through the store and compares the store's state with what the device holds. Opening the same
 * device again stands for a reload, so what comes back must have been stored. The store is one
 * module-level object that the tests share, so those that use it begin by opening a workspace.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { fakeClock, muteLog, TestDevice } from '#state/persistence/storage.testing.ts'
import { attachExternalFeed } from '#state/workspace/externalFeeds.ts'
import { collectToasts, deviceWith, openWorkspace } from '#state/workspace/workspace.testing.ts'
import { commitDrawingsForKey, onDrawingsReplaced, useDrawingsStore } from './DrawingsStore.ts'
import { useDrawingTemplatesStore } from './DrawingTemplatesStore.ts'
import { expireDrawingTombstones } from './editing/tombstones.ts'
import { DRAWINGS_CACHE_KEY } from './storage/storageKeys.ts'
import { readToolPreferences } from './toolSlice.ts'
import { readDrawingRecoveryArea, writeDrawingRecoveryArea } from './storage/recoveryArea.ts'

/**
 * This is the getter, not a state. Calling it anew after an edit matters, because a kept result
 * would still show the lists from before.
 */
const store = useDrawingsStore.getState
const line = (id: string, price = 50): DrawingRecord => ({ id, type: 'trendLine', points: [{ time: 0, price }] })
/**
 * Keeps the list's order, so comparisons also check the stacking. Passing undefined selects the
 * default, the current instrument's list.
 */
const ids = (list = store().drawings) => list.map(({ id }) => id).join()
const cached = (device: TestDevice) => JSON.parse(device.textOf('__web__', DRAWINGS_CACHE_KEY) ?? '{}')

/**
 * The records are `unknown` so that damaged ones can be seeded too.
 */
async function openApple(...drawings: unknown[]): Promise<TestDevice> {
  const device = await openWorkspace(deviceWith({ [DRAWINGS_CACHE_KEY]: { AAPL: drawings } }))
  // Edits are committed under the current `drawingsKey`. While that is empty,
  // `commitDrawingsForKey` returns without saving.
  store().loadDrawingsForSymbol('AAPL', 'US')
  return device
}

/** Everything that the drawing bar remembers. */
const preferences = () =>
  Object.fromEntries(
    Object.keys(readToolPreferences({})).map((field) => [field, store()[field as keyof ReturnType<typeof store>]]),
  )

test('an edit is handed to the charts, and is there after a reload', async () => {
  const device = await openApple(line('a'))
  const shown: string[] = []
  onTestFinished(onDrawingsReplaced((key, list) => shown.push(`${key} ${ids(list)}`)))
  store().addDrawing(line('b'))
  store().sendToBack('b')
  expect(shown).toEqual(['AAPL a,b', 'AAPL b,a'])

  // The store changes at once but the cache may follow later, so the reload waits until the new
  // order has been written.
  await expect.poll(() => ids(cached(device).AAPL)).toBe('b,a')
  await openWorkspace(device)
  expect(ids(store().drawingsMap['AAPL'])).toBe('b,a')
})

test('the drawing bar is after a reload as it was left', async () => {
  const device = await openApple()
  for (const tool of ['text', 'trendLine', 'ray']) {
    store().selectDrawingTool(tool, { groupId: `group of ${tool}` })
    store().toggleFavoriteTool(tool)
  }
  // A second toggle takes the star off again, which leaves ray and text. The recent tools are
  // unaffected and stay newest first.
  store().toggleFavoriteTool('trendLine')
  store().setMagnetMode('weak')
  store().setStayDrawingMode(true)
  store().setLockDrawings(true)
  store().setDrawingsVisible(false)
  store().setShowDrawingGuide(false)
  store().setShowFavoriteToolbar(false)
  const left = {
    recentTools: ['ray', 'trendLine', 'text'],
    favoriteTools: ['ray', 'text'],
    lastToolByGroup: { 'group of text': 'text', 'group of trendLine': 'trendLine', 'group of ray': 'ray' },
    magnetMode: 'weak',
    stayDrawingMode: true,
    lockDrawings: true,
    drawingsVisible: false,
    showDrawingGuide: false,
    showFavoriteToolbar: false,
  }
  expect(preferences()).toEqual(left)
  await openWorkspace(device)
  expect(preferences()).toEqual(left)
})

test('a guest reads once where drawings are kept', async () => {
  const device = await openApple()
  // What the page writes to `localStorage` now lands on the device, and so outlasts the second
  // opening.
  vi.stubGlobal('localStorage', device.pageStore)
  onTestFinished(() => void vi.unstubAllGlobals())
  const toasts = collectToasts()
  for (const id of ['a', 'b']) store().addDrawing(line(id))
  await openWorkspace(device)
  store().loadDrawingsForSymbol('AAPL', 'US')
  store().addDrawing(line('c'))
  // Three lines were drawn, two before the reload and one after it, yet there is a single hint.
  expect(toasts).toEqual([t('stateUi.drawing.cloudSyncHint')])
})

test('a line drawn after another tab has signed out, and so emptied the cache, deletes no other line', async () => {
  const device = await openApple(line('a'), line('b'))
  // The AAPL entry is now absent. The merge on the next save must not take that for a deletion of
  // a and b.
  device.seed('__web__', { [DRAWINGS_CACHE_KEY]: {} })
  store().addDrawing(line('c'))
  // The empty list is needed here: with undefined, `ids` would fall back to the store's own list,
  // and the poll could pass before anything was written.
  await expect.poll(() => ids(cached(device).AAPL ?? [])).toContain('c')
  expect([ids(cached(device).AAPL), ids()]).toEqual(['a,b,c', 'a,b,c'])
})

test('undoing a deletion restores order and takes back the tombstones, per instrument', async () => {
  await openApple(line('a'), line('b'), line('c'))
  store().setSelection(['c', 'a'])
  store().deleteSelected()
  expect(store().deletedDrawingIds).toEqual({ AAPL: ['a', 'c'] })

  // Leaving AAPL files its history in `symbolHistoryMap` and brings in the empty one of MSFT.
  // Coming back restores it, so the deletion can still be undone.
  store().loadDrawingsForSymbol('MSFT', 'US')
  expect(store().canUndo()).toBe(false)
  store().loadDrawingsForSymbol('AAPL', 'US')
  store().undo()
  expect({ ids: ids(), tombstones: store().tombstoneTimestamps }).toEqual({ ids: 'a,b,c', tombstones: {} })
  store().redo()
  expect({ ids: ids(), tombstones: store().deletedDrawingIds }).toEqual({ ids: 'b', tombstones: { AAPL: ['a', 'c'] } })
})

test('undoing an update leaves the fields that it did not touch', async () => {
  await openApple(line('a'))
  store().updateDrawing('a', { points: [] })
  store().toggleLock('a')
  // The undo reverts the update of the points, not the later lock, so locking must not become the
  // step that is undone.
  store().undo()
  expect(store().drawings[0]).toMatchObject({ ...line('a'), locked: true })
})

test('pasted and imported drawings are new ones on top', async () => {
  await openApple({ ...line('a'), zIndex: 7 }, line('b', 0))
  store().selectAll()
  store().copySelected()
  store().pasteCopied()
  // The highest `zIndex` is 7, so the copies get 8 and 9. Both move in time and price, and even a
  // price of 0 changes, to 0.01.
  expect(store().drawings.slice(2)).toMatchObject([
    { zIndex: 8, points: [{ time: 1800, price: 50.1 }] },
    { zIndex: 9, points: [{ time: 1800, price: 0.01 }] },
  ])
  // The export is taken once, with four drawings in it. Importing it adds four under new ids,
  // while the empty object and the broken text add nothing and do not throw: 4 + 4 = 8.
  for (const text of [store().exportDrawings(), '{}', '{']) store().importDrawings(text)
  expect(new Set(store().drawings.map(({ id }) => id)).size).toBe(8)
})

// The same code exists on two markets. The old list must appear on one of them only, or drawings
// would show on an unrelated instrument.
test.each([
  { code: '000001', market: 'SZ', shown: 'old' },
  { code: '000001', market: 'SH', shown: '' },
])('a list under a bare code shows on $code.$market: "$shown"', async ({ code, market, shown }) => {
  await openWorkspace(deviceWith({ [DRAWINGS_CACHE_KEY]: { '000001': [line('old')] } }))
  store().loadDrawingsForSymbol(code, market)
  expect(ids()).toBe(shown)
})

test('nothing is filed under another instrument, for a fed one, or for passing AI drawings', async () => {
  await openApple(line('a'))
  // AAPL is current, so the key does not match and nothing is committed.
  store().saveDrawingsForSymbol('MSFT', 'US')
  const ai = (id: string) => ({ ...line(id), metadata: { source: 'ai-analysis', aiLayerId: id } })
  // `isSavedDrawing` filters the commit: the first AI drawing is dropped, the second is kept and
  // replaces line a.
  commitDrawingsForKey('AAPL', [ai('passing'), ai('chart-agent-1')])
  attachExternalFeed('chart-0', { code: 'TSLA', market: 'US' })
  store().loadDrawingsForSymbol('TSLA', 'US')
  store().addDrawing(line('drill'))
  expect(store().drawingsMap).toEqual({ AAPL: [ai('chart-agent-1')] })
})

test('damaged records are repaired, not dropped', async () => {
  await openApple(line('a'), line('a'), null, { ...line('__proto__'), points: null })
  // Of four records three remain: the second a is renamed a~2, the null entry is left out, and
  // null points become an empty list. An id of `__proto__` must survive as an ordinary one.
  expect(store().drawings).toEqual([line('a'), line('a~2'), { ...line('__proto__'), points: [] }])
})

test('what another tab has drawn survives a save, and shows here', async () => {
  const device = await openApple(line('a'), line('b'))
  // Written behind the open store's back, as another tab would. The list still contains b, which
  // this tab is about to remove.
  device.seed('__web__', { [DRAWINGS_CACHE_KEY]: { AAPL: [line('a'), line('b'), line('theirs')], MSFT: [line('m')] } })
  store().removeDrawing('b')
  await expect.poll(() => ids()).toBe('a,theirs')
  // MSFT was never opened here, so its survival shows that a save does not write back this tab's
  // whole map.
  expect(cached(device)).toEqual({ AAPL: [line('a'), line('theirs')], MSFT: [line('m')] })
})

test('a save that a change of user cuts off is completed at the next load, for the right user', async () => {
  const device = await openApple(line('a'))
  store().addDrawing(line('b'))
  // The store's listener calls `rescue` on the cache before dropping it, while the save of b may
  // still be under way.
  persistenceManager.setNamespace('someone')
  await openWorkspace(device)
  expect(ids(store().drawingsMap['AAPL'])).toBe('a,b')
})

test('with full storage the drawing stays, and the user reads once that it is not saved', async () => {
  muteLog()
  const device = await openApple()
  const toasts = collectToasts()
  device.pageStore.fill()
  // With the page store full and the database gone, neither place can take the list.
  device.database.takeAway()
  store().addDrawing(line('a'))
  await expect.poll(() => toasts).toHaveLength(1)
  expect(ids()).toBe('a')
})

test('nothing is written while the cache cannot be read, and it is read as soon as it can be', async () => {
  muteLog()
  fakeClock()
  const device = deviceWith({})
  // The page store holds only a marker, and the list itself lies in the database under the same
  // namespace and key.
  device.pageStore.setItem(`kestrune___web__:${DRAWINGS_CACHE_KEY}`, '__IDB_OVERFLOW__')
  await device.database.set(`__web__:${DRAWINGS_CACHE_KEY}`, { AAPL: [line('stored')] })
  // Kept so that the database can be brought back after `takeAway`.
  const { before } = device.database
  device.database.takeAway()
  await openWorkspace(device)
  // Ignored, since there is no cache yet. Saving it would overwrite the stored list, which has not
  // been read.
  commitDrawingsForKey('AAPL', [line('a')])
  expect(store()).toMatchObject({ isLoaded: false, drawingsMap: {} })
  device.database.before = before
  // Equals the store's retry delay, so the load runs again by itself.
  await vi.advanceTimersByTimeAsync(5000)
  expect(store()).toMatchObject({ isLoaded: true, drawingsMap: { AAPL: [line('stored')] } })
})

test('drafts in the recovery area win over the cache, until none is unsent', async () => {
  const device = await openApple(line('cached'))
  writeDrawingRecoveryArea('__web__', 'AAPL', { list: [line('draft')], baseline: 3, isInConflict: false })
  await openWorkspace(device)
  expect(store()).toMatchObject({ drawingsMap: { AAPL: [line('draft')] }, pendingDrawingSyncKeys: ['AAPL'] })
  // This was the only draft, so the whole area then reads as undefined, not as an empty record.
  writeDrawingRecoveryArea('__web__', 'AAPL', undefined)
  expect(readDrawingRecoveryArea('__web__')).toBeUndefined()
})

test('only old tombstones expire', () => {
  // An id without a timestamp is kept, since its age is unknown. B loses its last id and
  // disappears from both maps, while A keeps an empty timestamp record.
  const expired = expireDrawingTombstones({ A: ['old', 'timeless'], B: ['old'] }, { A: { old: 1 }, B: { old: 1 } })
  expect(expired).toEqual({ deletedDrawingIds: { A: ['timeless'] }, tombstoneTimestamps: { A: {} } })
  // Undefined means that nothing expired, so there is no new state to set.
  expect(expireDrawingTombstones({ A: ['new'] }, { A: { new: Date.now() } })).toBeUndefined()
})

test('compositions of the first version are read, and names are checked', async () => {
  const old = { id: 'x', name: 'n'.repeat(50), drawings: [line('a')], updatedAt: 1 }
  // The twin shares the id x, so one of the two is read. The later `updatedAt` comes first.
  const templates = [old, { ...old, name: 'twin' }, { id: 'y', name: 'newer', drawings: [], updatedAt: 2 }]
  const device = await openWorkspace(deviceWith({ 'drawing-templates': { version: 1, state: { templates } } }))
  const { compositions, saveComposition, renameComposition, deleteComposition } = useDrawingTemplatesStore.getState()
  expect(compositions.map(({ name }) => name)).toEqual(['newer', 'n'.repeat(40)])
  // A stored name of 50 characters is cut to 40, but a new one of 41 is refused. Names are trimmed
  // before the comparison, and a composition may be renamed to the name it already has.
  expect([
    saveComposition('n'.repeat(41), [line('a')]),
    saveComposition('fine', []),
    saveComposition(' newer ', [line('a')]),
    renameComposition('none', 'fine'),
    renameComposition('y', 'newer'),
  ]).toMatchObject([
    { error: 'invalid_name' },
    { error: 'empty_drawings' },
    { error: 'duplicate_name' },
    { error: 'not_found' },
    { success: true },
  ])
  renameComposition('x', 'better')
  deleteComposition('y')
  await openWorkspace(device)
  // The old format had no `createdAt`, so reading must supply a number.
  expect(useDrawingTemplatesStore.getState().compositions).toEqual([
    { id: 'x', name: 'better', drawings: [line('a')], createdAt: expect.any(Number), updatedAt: expect.any(Number) },
  ])
})
