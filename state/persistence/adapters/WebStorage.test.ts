/*
 * Runs the browser's storage adapter against a simulated device and checks where each value ends
 * up. The tests change sizes, fill the page's store, or hold back or take away the database, then
 * compare the entries with what the database holds. Each one opens a device of its own, so none
 * depends on another.
 */
import { beforeEach, expect, test } from 'vitest'
import { LARGE_TEXT, muteLog, TestDevice } from '#state/persistence/storage.testing.ts'
import { probeKeyValueStore } from './PageEntries.ts'
import { IDB_OVERFLOW_MARKER } from './WebStorage.ts'

beforeEach(muteLog)

function open() {
  const device = new TestDevice()
  const { adapter, entries } = device.openTab()
  const whereIs = async (key: string) => ({
    entry: device.textOf('u', key),
    database: await device.database.get(`u:${key}`),
  })
  return { device, adapter, entries, whereIs }
}

test('a value moves into the database and out again as its size changes, and leaves nothing when deleted', async () => {
  const { adapter, whereIs } = open()
  // Its JSON text has two quotes more, so 524,289 characters, one above the limit of 524,288.
  // Without its first character it fits exactly.
  const justTooLarge = 'x'.repeat(524_287)
  await adapter.set('u:scripts', justTooLarge)
  expect(await whereIs('scripts')).toEqual({ entry: IDB_OVERFLOW_MARKER, database: justTooLarge })
  expect(await adapter.get('u:scripts')).toBe(justTooLarge)

  await adapter.set('u:scripts', justTooLarge.slice(1))
  expect((await whereIs('scripts')).database).toBeUndefined()

  await adapter.set('u:scripts', justTooLarge)
  await adapter.delete('u:scripts')
  expect(await whereIs('scripts')).toEqual({ entry: null, database: undefined })
})

test.each([
  { later: 'a small write', endsAs: 'small' },
  { later: 'a deletion', endsAs: undefined },
])('$later wins over a large write that still waits for the database', async ({ endsAs }) => {
  const { device, adapter } = open()
  const release = device.database.holdWrites()
  // Neither call is awaited before the next. Without turns per key, the deletion would find no
  // marker yet and end at once, and the large write would then bring the value back.
  const calls = [
    adapter.set('u:scripts', LARGE_TEXT),
    endsAs ? adapter.set('u:scripts', endsAs) : adapter.delete('u:scripts'),
  ]
  release()
  await Promise.all(calls)
  expect(await adapter.get('u:scripts')).toBe(endsAs)
})

test('what other tabs store counts towards the quota', async () => {
  const { device, adapter, entries } = open()
  // This write makes the entries count their total. A change noted before that count would be
  // ignored.
  await adapter.set('u:first', 1)
  // With its name this is 2,300,022 characters. The next write adds 100,002, which is small enough
  // for an entry but passes the usable 2,359,296.
  entries.noteChangeElsewhere('kestrune_other:scripts', 'x'.repeat(2_300_000))
  await adapter.set('u:second', 'x'.repeat(100_000))
  expect(device.textOf('u', 'second')).toBe(IDB_OVERFLOW_MARKER)
})

test('a full store gives up only caches, and then fails the write with everything else intact', async () => {
  const { device, adapter } = open()
  device.seed('u', { 'indicator-templates-storage': 'mine', scripts: 'mine', 'drawingsMap-local-cache': 'mine' })
  // Taken before the other namespace gets its cache, so the last comparison also demands that the
  // cache is gone.
  const own = device.pageStore.contents()
  device.seed('other', { 'analysis-panel:cache-v2': 'x'.repeat(100) })
  device.pageStore.fill()
  device.database.takeAway()

  await adapter.set('u:uiZoom', 120)
  await expect(adapter.set('u:scripts', 'x'.repeat(500))).rejects.toThrow('unable to save "u:scripts"')
  expect(device.pageStore.contents()).toEqual({ ...own, 'kestrune_u:uiZoom': '120' })
})

test('when not even the marker fits, the database is rolled back', async () => {
  const { device, adapter, whereIs } = open()
  device.pageStore.fill()
  // The database accepts the value before the marker fails, so the undo has to delete it there.
  await expect(adapter.set('u:scripts', LARGE_TEXT)).rejects.toThrow('quota')
  expect(await whereIs('scripts')).toEqual({ entry: null, database: undefined })
})

test('without a database, only the keys that live in it fail', async () => {
  const { device, adapter } = open()
  await adapter.set('u:scripts', LARGE_TEXT)
  device.database.takeAway()
  // A key without a marker is deleted without asking the database.
  await adapter.delete('u:neverWritten')
  await expect(adapter.get('u:scripts')).rejects.toThrow('gone')
  // The small text replaces the marker first. When the old value can't be deleted, the marker is
  // put back, or the entry would hold a value whose write was reported as failed.
  await expect(adapter.set('u:scripts', 'small')).rejects.toThrow('gone')
  expect(device.pageStore.contents()).toEqual({ 'kestrune_u:scripts': IDB_OVERFLOW_MARKER })
})

test.each(['{', '__IDB_DELETE_PENDING__'])('the entry "%s" reads as missing, and stays', async (text) => {
  const { device, adapter } = open()
  device.pageStore.setItem('kestrune_u:scripts', text)
  expect(await adapter.get('u:scripts')).toBeUndefined()
  expect(device.textOf('u', 'scripts')).toBe(text)
})

test('a store that is full is still used, since the workspace is in it', () => {
  const { device } = open()
  // The probe accepts a full store only when it has entries.
  device.seed('u', { uiZoom: 120 })
  device.pageStore.fill()
  expect(probeKeyValueStore(() => device.pageStore)).toBe(device.pageStore)
})
