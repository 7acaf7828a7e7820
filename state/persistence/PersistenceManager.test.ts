/*
 * Runs the persistence manager against a simulated device whose page store, database and session
 * stores outlive a single manager. A test writes through one manager and mostly reads through
 * another on the same device, so that it sees what was stored and not only what the writer
 * remembers. A further tab on the device stands for a new tab, and one opened with an earlier
 * tab's session store stands for a reload. Timing comes from the database hook, which can fail or
 * hold an operation, and in some tests from a fake clock. The later groups cover delayed writes,
 * the desktop host, the move of a guest's data at sign-in, and chart windows that hand their
 * changes to the main window.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { HABIT_KEYS } from '#packages/core/storage/storeKeys.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { NamespaceChangedError } from './namespaces.ts'
import { PersistenceManager, type DirtyKey } from './PersistenceManager.ts'
import { collectWarnings, fakeClock, LARGE_TEXT, muteLog, TestDevice } from './storage.testing.ts'

/**
 * A record that carries its own time. `stamped('cloud', 5)` is `{ name: 'cloud', __updatedAt: 5
 * }`: `loadRaw` shows it whole, while `load` gives back `{ name: 'cloud' }` without the time.
 */
const stamped = (name: string, __updatedAt: number) => ({ name, __updatedAt })

// The result of `speak` is returned because vitest waits for a promise that a hook returns. Some
// tests compare the English text of a warning, so the language must be set before they begin.
beforeEach(() => {
  muteLog()
  return speak('en')
})

/**
 * The second default is evaluated after the first, so `open(device)` adds another tab to a device
 * in use, while `open()` starts with an empty one. `dirty` records the marks of this manager
 * alone, not those of other tabs.
 */
function open(device = new TestDevice(), tab = device.openTab()) {
  const manager = new PersistenceManager(tab)
  const dirty: DirtyKey[] = []
  manager.onKeyDirty((key) => dirty.push(key))
  return { device, tab, manager, dirty }
}

test('synced values are stored with their time and marked, and come back as they were given', async () => {
  const { manager, dirty } = open()
  const values = { indicators: [1], chartSettings: { showGrid: true }, timeframe: '1h', watchlist: [2] }
  for (const [key, value] of Object.entries(values)) await manager.persist(key, value)

  // `uiZoom` was not stored. `toStrictEqual` also fails on a key that is present with the value
  // undefined, so a missing key must be left out of the result.
  expect(await manager.loadMany([...Object.keys(values), 'uiZoom'])).toStrictEqual(values)
  // An array has no field for a time, so a synced one is wrapped as `{ __data, __updatedAt }` and
  // unwrapped by `loadMany`. `watchlist` is stored bare, and it is also the one key missing from
  // the marks below.
  expect(await manager.loadRaw('indicators')).toEqual({ __data: [1], __updatedAt: expect.any(Number) })
  expect(await manager.loadRaw('watchlist')).toEqual([2])
  expect(dirty.map(({ key }) => key)).toEqual(['indicators', 'chartSettings', 'timeframe'])
})

test('a value from the cloud keeps its times, is announced, and is not marked as changed here', async () => {
  const { manager, dirty } = open()
  const announced = vi.fn()
  // The event bus is shared by the tests of this file. `on` returns the function that ends the
  // subscription, and without passing it on the listener would outlast this test.
  onTestFinished(eventBus.on('drawing-style-store-changed', announced))
  await manager.persistFromCloud('drawing-style-defaults', stamped('cloud', 5))
  expect(await manager.loadRaw('drawing-style-defaults')).toEqual(stamped('cloud', 5))
  expect({ dirty, announced: announced.mock.calls.length }).toEqual({ dirty: [], announced: 1 })
})

test('a write that is called after a removal stays', async () => {
  const { manager } = open(new TestDevice('desktop'))
  // Both calls are made in the same tick and neither waits for the other. The order of the calls
  // must decide, even if the removal takes longer to reach the host than the write.
  await Promise.all([manager.remove('chartSettings'), manager.persist('chartSettings', { name: 'new' })])
  expect(await manager.load('chartSettings')).toEqual({ name: 'new' })
})

test('each tab keeps what it shows, until another device shows something else', async () => {
  const { device, tab, manager: a } = open()
  await a.persist('timeframe', '1d')
  const b = open(device).manager
  expect(await b.load('timeframe')).toBe('1d')

  // `timeframe` is shown per tab and `customTimeframes` is shared. After this write tab `a` goes
  // on showing 1d, and so does its reload, which gets the same session store. A new tab has
  // nothing of its own and takes the shared 5m.
  await b.persist('timeframe', '5m')
  await b.persist('customTimeframes', ['90m'])
  const reloaded = open(device, device.openTab(tab.sessionStore)).manager
  const shown = async () => Promise.all([a, reloaded, b, open(device).manager].map((one) => one.load('timeframe')))
  expect(await shown()).toEqual(['1d', '1d', '5m', '5m'])
  expect(await a.load('customTimeframes')).toEqual(['90m'])

  // A value from the cloud replaces what the open tabs show, so `a` and its reload go from 1d to
  // 1h. The local 1w that follows changes `b` and the shared value, but not the other two.
  await b.persistFromCloud('timeframe', '1h')
  await b.persist('timeframe', '1w')
  expect(await shown()).toEqual(['1h', '1h', '1w', '1w'])
})

// The filler decides where a browser keeps the record: with `LARGE_TEXT` it no longer goes to the
// page store but to the database. The merge must give the same result in either place and in the
// host's file.
test.each([
  { place: 'the page store', kind: 'browser', filler: '' },
  { place: 'the indexed database', kind: 'browser', filler: LARGE_TEXT },
  { place: "the host's file", kind: 'desktop', filler: '' },
] as const)('two tabs change entries of one record in $place, and all of them stay', async ({ kind, filler }) => {
  const device = new TestDevice(kind)
  const [a, b] = [open(device).manager, open(device).manager]
  await a.persist('chartGridFractions', { filler, x: { rows: [1] }, old: {} })
  // The three changes start together, so each must build on the result of the one before and not
  // on the record as it was at the start. Undefined deletes an entry. The merge goes below the top
  // level: `cols: [4]` from the other tab joins `rows: [2]` inside `x`.
  const changes = [{ x: { rows: [2] } }, { y: { rows: [3] } }, { old: undefined }]
  await Promise.all(changes.map((change) => a.persistEntries('chartGridFractions', change)))
  await b.persistEntries('chartGridFractions', { x: { cols: [4] } })
  const all = { filler, x: { rows: [2], cols: [4] }, y: { rows: [3] } }
  expect(await open(device).manager.load('chartGridFractions')).toEqual(all)
})

test('a record that cannot be read is not replaced by its changed entries', async () => {
  const { device, manager } = open()
  await manager.persist('chartGridFractions', { x: LARGE_TEXT })
  // `takeAway` replaces the hook that runs before a database operation, so the old hook is kept to
  // bring the database back. In between, the record cannot be read. If the failed read counted as
  // an empty record, `{ y: 1 }` would be written over `x`.
  const { before } = device.database
  device.database.takeAway()
  await manager.persistEntries('chartGridFractions', { y: 1 })
  device.database.before = before
  expect(await manager.load('chartGridFractions')).toEqual({ x: LARGE_TEXT })
})

test('an outdated context reads and writes nothing, even after its user has come back', async () => {
  const { device, manager } = open()
  const context = manager.setNamespace('ann')
  manager.setNamespace('bob')
  // This context has the same name as the first one, so comparing names would let the outdated one
  // through. Waiting for this switch also covers the two before it, since a switch waits for the
  // `ready` of the context it leaves. By then the mark of the unfinished copy to `ann` is gone
  // too, which the empty page store at the end depends on.
  await manager.setNamespace('ann').ready
  await manager.persist('chartSettings', {}, { context })
  await expect(manager.loadMany(['uiZoom'], { context })).rejects.toThrow(NamespaceChangedError)
  expect(device.pageStore.contents()).toEqual({})
})

test('a chart window and a disabled manager write nothing, and only the second says so', async () => {
  const device = new TestDevice()
  const chartWindow = new PersistenceManager(device.openTab(), () => true)
  await chartWindow.persist('timeframe', '1h', { throwOnError: true })
  await chartWindow.persistFromCloud('timeframe', '1h')
  const { manager } = open(device)
  // Without a namespace there is nowhere to write, and `throwOnError` turns that into a rejection.
  // The chart window above resolves with the same option, because not writing is its normal
  // behaviour.
  manager.setNamespace(null)
  await expect(manager.persist('timeframe', '1h', { throwOnError: true })).rejects.toThrow(
    'cannot confirm write for key: timeframe',
  )
  expect(device.pageStore.contents()).toEqual({})
})

test('full storage is reported to the user once', async () => {
  const { device, manager } = open()
  const warnings = collectWarnings()
  device.pageStore.fill()
  await manager.persist('uiZoom', 90)
  await manager.persist('timeframe', '1h')
  // `toMatchObject` also compares the length of an array, so a second warning for the `timeframe`
  // write would fail here. Without `throwOnError` both failed writes resolve, and the warning is
  // how the user learns of them.
  expect(warnings).toMatchObject([{ reason: 'full', message: expect.stringContaining('Storage is full') }])
})

test('two tabs that sign in together copy the anonymous workspace once, and a third user shares nothing', async () => {
  const device = new TestDevice()
  device.seed('__web__', { chartSettings: stamped('anonymous', 100) })
  const tabs = [open(device).manager, open(device).manager]
  // The recorded user applies to tabs that are opened afterwards. The two tabs above are already
  // open as a guest and stay so until they sign in, while the next one starts as `bob`.
  device.recordUser('bob')
  const bobsTab = open(device).manager

  await Promise.all(tabs.map((tab) => tab.setNamespace('ann').ready))
  await Promise.all([
    tabs[0]!.persist('timeframe', '1h'),
    tabs[1]!.persist('uiZoom', 90),
    bobsTab.persist('uiZoom', 120),
  ])
  const anns = { chartSettings: { name: 'anonymous' }, timeframe: '1h', uiZoom: 90 }
  const loaded = await Promise.all([...tabs, bobsTab].map((tab) => tab.loadMany(Object.keys(anns))))
  expect(loaded).toEqual([anns, anns, { uiZoom: 120 }])
})

test('a guest with two tabs still sees in each what it showed and compared, once both have signed in', async () => {
  const key = HABIT_KEYS.comparisons
  const { device, manager } = open()
  const tabs = [manager, open(device).manager]
  // Both tabs write the same shared entry, so `tab 1` overwrites `tab 0` there. What the first tab
  // showed then survives only in its own tab copies.
  for (const [index, { storage, tabCopies }] of tabs.entries()) {
    tabCopies.keep({ namespace: '__web__', key }, `tab ${index}`)
    storage.entries.set(`kestrune___web__:${key}`, JSON.stringify(`tab ${index}`))
    await tabs[index]!.persist('timeframe', `${index + 1}h`)
  }
  // The first tab finds the guest's entry, prefers its own `tab 0` to the stored `tab 1`, writes
  // it for `ann` and removes the guest's entry. The second tab then finds no entry left to move,
  // but it still shows `tab 1` and keeps that as its own copy under `ann`.
  for (const tab of tabs) await tab.setNamespace('ann').ready
  expect(tabs.map(({ tabCopies }) => tabCopies.shown({ namespace: 'ann', key }))).toEqual(['tab 0', 'tab 1'])
  expect(await Promise.all(tabs.map((tab) => tab.load('timeframe')))).toEqual(['1h', '2h'])
})

test.each([
  { name: 'after it', order: [0, 1] },
  { name: 'before it', order: [1, 0] },
])(
  "what a guest's tab showed when it signed in goes to the account, also if the other one follows $name",
  async ({ order }) => {
    const { device, manager } = open()
    const tabs = [manager, open(device).manager]
    await tabs[0]!.persist('timeframe', 'signs in')
    await tabs[1]!.persist('timeframe', 'follows')
    // The guest's shared value is `follows`, since that tab wrote last. The account must still get
    // `signs in`, from what the first tab shows. A following tab carries over its own display and
    // leaves the shared data alone, so the result is the same in both orders.
    for (const index of order) await tabs[index]!.setNamespace('ann', { isFollowing: index === 1 }).ready
    device.recordUser('ann')
    const shown = await Promise.all([...tabs, open(device).manager].map((tab) => tab.load('timeframe')))
    expect(shown).toEqual(['signs in', 'follows', 'signs in'])
  },
)

describe('debounced writes', () => {
  beforeEach(fakeClock)

  test('only the last value is written, and a direct write cancels it', async () => {
    const { manager, dirty } = open()
    manager.persistDebounced('timeframe', '1m')
    await vi.advanceTimersByTimeAsync(299)
    // The second call comes at 299 ms, just before the first would be written, and starts the wait
    // of 300 ms again, so 5m is stored at 599 ms. The direct write of 110 drops the waiting 90.
    // The single mark belongs to `timeframe`: 1m would have added another, and `uiZoom` is not
    // marked.
    manager.persistDebounced('timeframe', '5m')
    manager.persistDebounced('uiZoom', 90)
    await manager.persist('uiZoom', 110)
    await vi.advanceTimersByTimeAsync(300)
    expect(await manager.loadMany(['timeframe', 'uiZoom'])).toEqual({ timeframe: '5m', uiZoom: 110 })
    expect(dirty).toHaveLength(1)
  })

  test('values that keep coming without a pause are stored within five seconds', async () => {
    const { manager } = open()
    for (let second = 0; second < 5; second++) {
      // The calls come at 0, 999, 1998, 2997 and 3996 ms, each before the 3000 ms of the last one
      // are over. The final one would wait until 6996 ms by itself, but the value must be there at
      // 4995 ms.
      manager.persistDebounced('editorDraft', 'typing', 3000)
      await vi.advanceTimersByTimeAsync(999)
    }
    expect(await manager.load('editorDraft')).toBe('typing')
  })

  test("at page hide they are stored at once, in their own namespace, and a person's work first", () => {
    const { device, manager } = open()
    manager.setNamespace('ann')
    manager.persistDebounced('uiZoom', 90)
    manager.persistDebounced('watchlist', [])
    // The waiting values belong to the namespace in which they were given, so this switch must
    // neither drop them nor send them to `bob`.
    manager.setNamespace('bob')
    manager.flushPendingWritesSync()
    // Just the last two names are compared, because signing in also puts the mark of an unfinished
    // copy into this store, and nothing here waits for its removal. `watchlist` comes first
    // although `uiZoom` was given earlier: if room or time runs out, the person's work is already
    // stored.
    expect(Object.keys(device.pageStore.contents()).slice(-2)).toEqual([
      'kestrune_ann:watchlist',
      'kestrune_ann:uiZoom',
    ])
  })

  test('a large value at page hide leaves its predecessor alone, and a reload of the tab finds it', async () => {
    const { device, tab, manager } = open()
    await manager.persist('scripts', ['old'])
    // The database does not finish a write from here on, as when a page closes too early. The
    // large value must then be kept in the tab's session store, and `['old']` must stay readable
    // for others until the new value is really stored.
    device.database.holdWrites()
    manager.persistDebounced('scripts', [LARGE_TEXT])
    manager.flushPendingWritesSync()
    await vi.advanceTimersByTimeAsync(0)
    device.database.before = () => {}

    expect(await open(device).manager.load('scripts')).toEqual(['old'])
    const reloaded = open(device, device.openTab(tab.sessionStore)).manager
    expect(await reloaded.load('scripts')).toEqual([LARGE_TEXT])
    // The reloaded tab stores the value it found in its session store. That copy may be removed
    // only after the write has succeeded; the empty session store and the value in a new tab show
    // both halves.
    await reloaded.flushPendingWrites()
    expect(tab.sessionStore.length).toBe(0)
    expect(await open(device).manager.load('scripts')).toEqual([LARGE_TEXT])
  })

  test.each(['browser', 'desktop'] as const)('on a %s, what is flushed before a switch is stored', async (kind) => {
    const { device, manager } = open(new TestDevice(kind))
    await manager.setNamespace('ann').ready
    manager.persistDebounced('editorDraft', LARGE_TEXT)
    manager.flushPendingWritesSync()
    manager.setNamespace('bob')
    // The manager is in `bob` by now, but it must still wait for the write begun for `ann`. The
    // database uses names without the prefix of the page store, hence `ann:editorDraft`.
    await manager.flushPendingWrites()
    expect(await device.database.get('ann:editorDraft')).toBe(LARGE_TEXT)
  })

  test('a value flushed before a switch wins over a larger one that still waits for the database', async () => {
    const { device, manager } = open()
    const release = device.database.holdWrites()
    const large = manager.persist('scripts', [LARGE_TEXT])
    // Advancing by 0 ms lets the pending promise callbacks run, so that the large write has
    // reached the held database before the newer value is flushed.
    await vi.advanceTimersByTimeAsync(0)
    manager.persistDebounced('scripts', ['newer'])
    manager.flushPendingWritesSync()
    manager.setNamespace(null)
    // The older write ends last. When it does, it must not remove or replace the newer value in
    // the page store, although the manager has no namespace any more and cannot look to its
    // current one for the answer.
    release()
    await large
    expect(device.textOf('__web__', 'scripts')).toBe('["newer"]')
  })
})

describe('on the desktop', () => {
  test.each([
    { host: 100, shadow: 200, wins: 'shadow' },
    { host: 200, shadow: 100, wins: 'host' },
  ])('the $wins wins when it is newer', async ({ host, shadow, wins }) => {
    const { device, manager } = open(new TestDevice('desktop'))
    await device.database.set('__local__:chartSettings', stamped('host', host))
    device.seed('__local__', { chartSettings: stamped('shadow', shadow) })
    expect(await manager.load('chartSettings')).toEqual({ name: wins })
    // `load` answers with the winner at once, and the host's file may follow later, so it is
    // polled. In the first row 200 beats 100 and the shadow has to be written to the host; in the
    // second the host already holds the winner.
    await expect.poll(() => device.database.get('__local__:chartSettings')).toMatchObject({ name: wins })
  })

  test('keys without a namespace move into the anonymous one, and a failed move is finished by the next', async () => {
    const device = new TestDevice('desktop')
    const warnings = collectWarnings()
    await device.database.set('timeframe', '1h')
    await device.database.set('uiZoom', 120)
    // For other operations the hook returns false, which lets them through. `timeframe` can
    // therefore move while `uiZoom` fails, leaving the half-done state that the next start has to
    // finish.
    device.database.before = (operation, key) =>
      key === '__local__:uiZoom' && operation === 'set' && Promise.reject(new Error('disk'))
    await expect(open(device).manager.waitForNamespaceMigration()).rejects.toThrow('storeSet')
    expect(warnings).toMatchObject([{ key: '_namespace', reason: 'failed' }])

    device.database.before = () => {}
    // The keys are read without waiting for the namespace first, so `loadMany` itself must wait
    // for the second attempt. `__migrated__` is set by a move that succeeded, and the old `uiZoom`
    // without a namespace is gone.
    expect(await open(device).manager.loadMany(['timeframe', 'uiZoom'])).toEqual({ timeframe: '1h', uiZoom: 120 })
    expect(await Promise.all(['uiZoom', '__migrated__'].map((key) => device.database.get(key)))).toEqual([
      undefined,
      true,
    ])
  })

  test('a move that hangs fails its namespace after 15 s', async () => {
    fakeClock()
    const device = new TestDevice('desktop')
    device.database.holdWrites()
    // The handler is attached before the clock moves, otherwise the rejection would count as
    // unhandled when the timer fires. `String` turns the error into text for the comparison.
    const outcome = open(device).manager.waitForNamespaceMigration().catch(String)
    await vi.advanceTimersByTimeAsync(15_000)
    expect(await outcome).toContain('timed out after 15000ms')
  })

  test('a failed read is a failure, and not a stored value', async () => {
    const device = new TestDevice('desktop')
    device.database.takeAway()
    await expect(device.openTab().adapter.get('__local__:timeframe')).rejects.toThrow('gone')
  })

  test('an anonymous key that moved to a user does not come back from its shadow', async () => {
    const { manager } = open(new TestDevice('desktop'))
    await manager.persist('chartSettings', { name: 'anonymous' })
    await manager.setNamespace('ann').ready
    manager.setNamespace('__local__')
    // Deleting the host's key is not enough. A copy left in the page store would count as newer
    // than a missing value and bring the settings back, so the move removes both.
    expect(await manager.load('chartSettings')).toBeUndefined()
  })
})

describe('at a sign-in', () => {
  test('small habits come along where the user has none, and nobody else gets them', async () => {
    const { device, manager } = open()
    device.seed('__web__', { 'side-panel-width': 400, 'pickerHistory:select:main': ['BTC'], other: 1 })
    device.seed('ann', { 'side-panel-width': 300 })
    await manager.setNamespace('ann').ready
    const textsOfAnn = ['side-panel-width', 'pickerHistory:select:main', 'other'].map((key) =>
      device.textOf('ann', key),
    )
    // The user's own 300 wins over the guest's 400, and the picker history fills a gap. The
    // guest's entries are removed in both cases, so a value that lost cannot reach the next user.
    // `other` is not one of the habits and stays where it is.
    expect(textsOfAnn).toEqual(['300', '["BTC"]', null])
    expect(Object.keys(device.pageStore.contents()).filter((name) => name.includes('__web__'))).toEqual([
      'kestrune___web__:other',
    ])
  })

  test("a guest's settings fill the gaps of the account, and only those of the device stay behind", async () => {
    const { device, manager, dirty } = open()
    const deviceKeys = ['uiZoom', 'replaySpeed', '_schemaVersion', 'credentials']
    const keys = ['chartSettings', 'chartLayout', 'indicators', 'timeframe', ...deviceKeys]
    // The times lie on both sides of the account's: the guest's `chartSettings` are newer (200
    // against 100) and the `chartLayout` older (100 against 200). The account keeps its own value
    // both times, so age plays no part in filling gaps.
    device.seed('__web__', {
      chartSettings: stamped('newer', 200),
      chartLayout: stamped('older', 100),
      indicators: { __data: ['MACD'], __updatedAt: 300 },
      timeframe: '5m',
      uiZoom: 90,
      replaySpeed: 2,
      _schemaVersion: 12,
      credentials: 'secret',
    })
    device.seed('ann', {
      chartSettings: stamped('own', 100),
      chartLayout: stamped('own', 200),
      timeframe: '1h',
      uiZoom: 120,
    })

    manager.setNamespace('ann')
    expect(await manager.loadMany(keys)).toEqual({
      chartSettings: { name: 'own' },
      chartLayout: { name: 'own' },
      indicators: ['MACD'],
      timeframe: '1h',
      uiZoom: 120,
      replaySpeed: 2,
      _schemaVersion: 12,
    })
    expect(dirty.map(({ namespace, key }) => `${namespace}:${key}`).sort()).toEqual([
      'ann:chartLayout',
      'ann:chartSettings',
      'ann:indicators',
      'ann:timeframe',
    ])
    // The first pull then prefers what the account has at the service.
    expect(await manager.loadRaw('indicators')).toMatchObject({ __updatedAt: 1 })
    manager.setNamespace('bob')
    expect(await manager.loadMany(keys)).toEqual({})
    manager.setNamespace('__web__')
    // The device's keys are still there for the guest, while the settings that went to `ann` are
    // gone. `credentials` is stored here but was absent from what `ann` loaded, so it is not
    // copied at all.
    expect(Object.keys(await manager.loadMany(keys))).toEqual(deviceKeys)
  })

  test('scripts are joined by their ids, and of two unsaved texts the older becomes a script', async () => {
    const { device, manager } = open()
    const script = (id: string, updatedAt: number, code = `${id} ${updatedAt}`) => ({ id, updatedAt, code })
    const draft = (code: string, timestamp: number) => ({ code, timestamp, baseline: null, scriptId: null })
    device.seed('__web__', { scripts: [script('both', 2), script('guest', 1)], editorDraft: draft('newer', 20) })
    device.seed('ann', {
      scripts: [script('own', 1), script('both', 1)],
      editorDraft: draft('strategy("Older")', 10),
    })
    await manager.setNamespace('ann').ready
    const { scripts, editorDraft } = await manager.loadMany(['scripts', 'editorDraft'])
    expect(editorDraft).toMatchObject({ code: 'newer' })
    // For `both` the guest's version wins, 2 against 1, but it keeps its place in the account's
    // list. The guest's new script is appended. The account's draft of time 10 loses to the one of
    // time 20 and becomes the last script, with title and kind read from its code.
    expect(scripts).toMatchObject([
      { id: 'own' },
      { id: 'both', updatedAt: 2 },
      { id: 'guest' },
      { title: 'Older', code: 'strategy("Older")', kind: 'strategy', updatedAt: 10 },
    ])
    expect([device.textOf('__web__', 'scripts'), device.textOf('__web__', 'editorDraft')]).toEqual([null, null])
  })

  test.each([
    { count: 500, isCopied: true },
    { count: 501, isCopied: false },
  ])('$count scripts come along: $isCopied', async ({ count, isCopied }) => {
    const { device, manager } = open()
    const warnings = collectWarnings()
    // The scripts are empty objects, so the limit goes by their number and not by their content.
    // At 501 none is copied, rather than the first 500, and the warning gives the number.
    device.seed('__web__', { scripts: Array.from({ length: count }, () => ({})) })
    await manager.setNamespace('ann').ready
    expect(device.textOf('ann', 'scripts') !== null).toBe(isCopied)
    expect(warnings).toMatchObject(isCopied ? [] : [{ reason: 'oversized', message: expect.stringContaining('501') }])
  })

  test.each([
    { others: 'no other tab is open' },
    { others: 'another one has followed', isFollowed: true },
    { others: 'another one has followed and is reloaded', isFollowed: true, next: 'reload' },
    { others: 'another one has followed and signs out', isFollowed: true, next: 'sign out' },
  ])(
    'a copy that a closed tab cut off is finished at the next start, and a reload copies nothing, when $others',
    async ({ isFollowed, next }) => {
      const { device, manager } = open()
      const { manager: other, tab } = open(device)
      const workspace = { indicators: [LARGE_TEXT], workspaceMode: 'decide', rightPanelActiveTab: 'alerts' }
      for (const [key, value] of Object.entries(workspace)) await manager.persist(key, value)
      await other.loadMany(Object.keys(workspace))
      // The promise resolves when the copy begins its first database write, and that write itself
      // never ends. From here on `manager` stands for the closed tab: its copy is stuck halfway
      // and the mark for `ann` stays in the page store. `indicators` is large so that the copy has
      // to use the database.
      await new Promise((resolve) => {
        device.database.before = (operation) => operation === 'set' && new Promise(() => resolve(undefined))
        manager.setNamespace('ann')
      })
      device.database.before = () => {}
      // A following tab takes over what it shows but does not remove the mark, since it has not
      // moved the shared data. Without the mark the next start would not know that there is
      // something to finish.
      if (isFollowed) await other.setNamespace('ann', { isFollowing: true }).ready
      device.recordUser('ann')
      if (next === 'reload') await open(device, device.openTab(tab.sessionStore)).manager.waitForNamespaceMigration()
      if (next === 'sign out') {
        // Leaving `ann` must finish the interrupted copy first. Otherwise the charts would still
        // lie with the guest, and the sign-in of `bob` on the next line would take them along.
        other.setNamespace('__web__')
        other.setNamespace('bob')
        expect(await other.loadMany(Object.keys(workspace))).toEqual({})
      }
      expect(await open(device).manager.loadMany(Object.keys(workspace))).toEqual(workspace)

      // The mark is gone once the copy has finished, so a later start of `ann` must not pick up
      // what a guest stores afterwards.
      device.seed('__web__', { timeframe: '5m' })
      expect(await open(device).manager.load('timeframe')).toBeUndefined()
    },
  )
})

describe('a chart window', () => {
  const named = (...names: string[]) => names.map((name) => ({ id: name }))

  function openBeside() {
    const { device, manager: main } = open(new TestDevice('desktop'))
    const stored: string[] = []
    // The main window takes changes only once this is called, so a test can let a chart window
    // write before anyone listens. `stored` gathers the keys that were stored for it, and the
    // subscription ends with the test.
    const openMain = (manager: PersistenceManager) =>
      onTestFinished(manager.receiveWindowChanges((key) => stored.push(key)))
    const chart = new PersistenceManager(device.openTab(), () => true)
    return { device, main, chart, stored, openMain }
  }

  test('follows a switch of the main window whose change it hears of before the host has stored it', async () => {
    const { device, manager: main } = open(new TestDevice('desktop'))
    await main.persist('chartSyncEnabled', true)
    const tab = device.openTab()
    const chart = new PersistenceManager(tab, () => true)
    let followed: unknown
    const follow = async () => (followed = await chart.load('chartSyncEnabled'))
    onTestFinished(tab.entries.onChangeElsewhere(() => void follow()))
    const release = device.database.holdWrites()
    const stored = main.persist('chartSyncEnabled', false)
    // The chart window hears of the change through the page store while the host's write is still
    // held, so its first read gives the old value. It has to hear once more after the write has
    // ended, or it would stay at true.
    await expect.poll(() => followed).toBe(true)
    release()
    await stored
    await expect.poll(() => followed).toBe(false)
  })

  test('has its changes stored by the main window, also one that is only opened later', async () => {
    const { device, main, chart, stored, openMain } = openBeside()
    await main.persist('chartTemplates', named('kept', 'deleted in the chart window', 'deleted in the main window'))
    await main.persist('chartSettings', { showVolume: true })
    const chosen = (activeTemplateId: string, version = 1) => ({ state: { activeTemplateId }, version })
    await main.persist('indicator-templates-storage', chosen('of the main window'))
    // This read fixes the list against which the chart window's later one is compared. That is how
    // an entry missing from its list counts as deleted there, and one that it still lists but the
    // main window has dropped is not brought back.
    await chart.load('chartTemplates')
    await main.persist('chartTemplates', named('kept', 'deleted in the chart window', 'made in the main window'))
    const saved = [
      chart.persist('chartTemplates', named('kept', 'deleted in the main window', 'made in the chart window')),
      chart.persist('chartSettings', { showGrid: false, showVolume: false }, { throwOnError: true }),
      chart.persist('indicator-templates-storage', chosen('of the chart window', 2)),
      chart.persist('timeframe', '5m'),
    ]
    openMain(main)
    await Promise.all(saved)

    const restarted = open(device).manager
    const keys = ['chartTemplates', 'chartSettings', 'indicator-templates-storage', 'timeframe']
    // `timeframe` is absent from both sides: what a chart window shows there is its own and is not
    // passed on. Of the template store the new version 2 is taken, but not the choice of the
    // active template.
    expect({ stored, ...(await restarted.loadMany(keys)) }).toEqual({
      stored: keys.slice(0, -1),
      chartTemplates: named('kept', 'made in the chart window', 'made in the main window'),
      // Each chart window has the volume for itself, and the template that it shows.
      chartSettings: { showGrid: false, showVolume: true },
      'indicator-templates-storage': chosen('of the main window', 2),
    })
  })

  test('loses no change of single entries when it closes at once', async () => {
    const { device, main, openMain } = openBeside()
    await main.persist('drawing-storage', { state: { deleted: ['a'] }, old: 1 })
    await main.persist('chartSettings', { chartType: 'line', showVolume: true })
    const closing = device.openTab()
    // The host never answers this window, as if it closed before its first read returned. The
    // changes must therefore leave without the old record, and the main window merges them into
    // what it has stored.
    vi.spyOn(closing.adapter, 'get').mockReturnValue(new Promise(() => {}))
    const chart = new PersistenceManager(closing, () => true)
    void chart.persistEntries('drawing-storage', { state: { stars: ['b'] }, old: undefined })
    void chart.persistEntries('chartSettings', { showGrid: false, showVolume: false })
    openMain(main)
    await expect.poll(() => main.load('drawing-storage')).toEqual({ state: { deleted: ['a'], stars: ['b'] } })
    // The volume is the window's own.
    await expect
      .poll(() => main.load('chartSettings'))
      .toEqual({ chartType: 'line', showGrid: false, showVolume: true })
  })

  test('hears that a change was refused, because another user is signed in or there is no room', async () => {
    const { device, main, chart, openMain } = openBeside()
    openMain(main)
    device.database.takeAway()
    await expect(chart.persist('chartSettings', {}, { throwOnError: true })).rejects.toThrow('gone')
    device.database.before = () => {}
    // The main window now belongs to `bob`, while the chart window still writes for the guest. Its
    // change must be refused and not stored under the new user, which the last check confirms.
    await main.setNamespace('bob').ready
    await expect(chart.persist('chartSettings', { a: 1 }, { throwOnError: true })).rejects.toThrow('user')
    expect(await main.load('chartSettings')).toBeUndefined()
  })

  test('tells its user when a change finds no room on the way to the main window', async () => {
    const { device, chart } = openBeside()
    const warnings = collectWarnings()
    // Changes travel to the main window through the page store, so a full one stops them before
    // anyone could take them. The two changes give a single warning.
    device.pageStore.fill()
    await chart.persistEntries('drawing-storage', { old: 1 })
    await chart.persist('chartSettings', { showGrid: false })
    expect(warnings).toMatchObject([{ reason: 'full' }])
  })
})
