/*
 * Runs the settings store against real files in temporary folders, so that what counts is the text
 * on disk and what a second `initStorage` on the same folder reads, which plays a restart. The
 * cases cover defaults, skipped writes, writes that fail or are refused, and files that are set
 * aside at opening.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { HOST_STORE_FULL } from '#packages/core/desktop/HostBridge.ts'
import { initStorage, settingsFilePath } from './SettingsStore.ts'

/**
 * Without `text` no file exists, as at a first start. `read` parses the file anew at each call,
 * past the store.
 */
function openFolder(text?: string) {
  const folder = mkdtempSync(join(tmpdir(), 'kestrune-settings-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const path = settingsFilePath(folder)
  if (text !== undefined) writeFileSync(path, text)
  return { folder, path, read: () => JSON.parse(readFileSync(path, 'utf8')) }
}

test('values are there after a restart, and absent ones have their defaults', () => {
  const { folder, read } = openFolder()
  const store = initStorage(folder)
  store.set('ann:watchlist', [{ code: '600519', name: '贵州茅台 "A"\n' }])
  store.set('closeToTray', false)
  store.change([
    ['closeToTray', undefined],
    ['uiZoom', 120],
  ])
  expect(read()).toEqual({ 'ann:watchlist': [{ code: '600519', name: '贵州茅台 "A"\n' }], uiZoom: 120 })

  const next = initStorage(folder)
  expect(['ann:watchlist', 'uiZoom', 'closeToTray', 'windowState', 'timeframe'].map((key) => next.get(key))).toEqual([
    [{ code: '600519', name: '贵州茅台 "A"\n' }],
    120,
    true,
    null,
    undefined,
  ])
  next.clear()
  expect(read()).toEqual({})
})

test('what changes nothing writes nothing', () => {
  const { folder, path } = openFolder()
  const store = initStorage(folder)
  store.set('chartLayout', { rows: 2 })
  // Any write would put the file back by its rename, so its absence at the end proves that both
  // calls were skipped.
  rmSync(path)
  store.set('chartLayout', { rows: 2 })
  store.delete('timeframe')
  expect(existsSync(path)).toBe(false)
})

test('a file of an earlier version loses only its copy of itself', () => {
  const { folder, read } = openFolder(JSON.stringify({ theme: 'dark', store: { theme: 'light' } }, null, 2))
  expect(initStorage(folder).get('theme')).toBe('dark')
  expect(read()).toEqual({ theme: 'dark' })
})

test('a change that cannot be written has not happened', () => {
  const { folder } = openFolder()
  const store = initStorage(folder)
  store.set('uiZoom', 120)
  // Opening the `.next` file now fails. The store takes over its new lines only after the rename,
  // so the old value stays.
  rmSync(folder, { recursive: true })
  expect(() => store.set('uiZoom', 90)).toThrow('ENOENT')
  expect(store.get('uiZoom')).toBe(120)
})

test('a change for which the file has no room is refused, and all that was stored is there after a restart', () => {
  const { folder } = openFolder()
  const store = initStorage(folder)
  // One such value fits below the limit of 64 MiB, two with their 80 MiB don't.
  const drawings = 'a'.repeat(40 * 1024 * 1024)
  store.set('ann:drawings', drawings)
  expect(() => store.set('ann:scripts', drawings)).toThrow(HOST_STORE_FULL)
  store.set('uiZoom', 120)
  const next = initStorage(folder)
  expect([next.get('ann:drawings') === drawings, next.get('uiZoom')]).toEqual([true, 120])
})

test.each([
  { fault: 'no JSON', text: '{"uiZoom":', size: undefined, backup: /\.bak-damaged-\d+$/ },
  { fault: 'not a record', text: '[1]', size: undefined, backup: /\.bak-damaged-\d+$/ },
  { fault: 'one byte too large', text: '{}', size: 67_108_865, backup: /\.bak-bloated-\d+$/ },
])('a file that is $fault is set aside', ({ text, size, backup }) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => warn.mockRestore())
  const { folder, path } = openFolder(text)
  // Lengthens the two bytes to 64 MiB and one byte. The size is checked before the content is
  // read, so the ending is `bloated` and not `damaged`.
  if (size) truncateSync(path, size)
  expect(initStorage(folder).get('closeToTray')).toBe(true)
  expect(readdirSync(folder)).toEqual([expect.stringMatching(backup)])
})
