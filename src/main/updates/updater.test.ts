/*
 * Runs the real updater, framework and feed against files held in memory, and judges them by what
 * the page is told and what lies in the download folder. `openUpdater` builds that setting: a test
 * puts a version on the feed with `offer`, `check` asks as the page would and returns the statuses
 * once the outcome is known, and `asked` shows which files were requested. Each check takes the
 * statuses it returns out of the window's list, so a later check doesn't see them again.
 * Installers and the Mac's script run as real processes where a test needs them.
 */
import { createHash } from 'node:crypto'
import { chmodSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openTestHost } from '#src/main/openTestHost.testing.ts'
import { AppUpdater, normalizeReleaseNotes } from './AppUpdater.ts'
import { UpdateFeed } from './UpdateFeed.ts'
import { UpdateFramework } from './UpdateFramework.ts'
import { compareVersions, parseMinSupportedPayload } from './UpdateInfo.ts'
import { SIGNATURE_UNVERIFIABLE_CODE } from './windowsSignature.ts'

const FEED = 'https://updates.example/feed'
/** It notes how it was started. */
const INSTALLER = '#!/bin/sh\necho "$@" > "$0.started"\n'
const sha512 = createHash('sha512').update(INSTALLER).digest('base64')

interface Options {
  platform?: NodeJS.Platform
  verifyInstaller?: (path: string) => Promise<string | undefined>
  executablePath?: string
}

/** An updater of version 1.2.3. `files` are what its feed holds, by their names. */
async function openUpdater({ platform = 'win32', verifyInstaller, executablePath }: Options = {}) {
  const host = openTestHost()
  const { shell, gate, locale, mainWindow } = host
  const window = await host.openMainWindow()
  // Whatever opening the window sent is dropped, so that the statuses a test sees come from the
  // updater.
  window.sent.length = 0
  const files: Record<string, string | object | Promise<object>> = { 'new.exe': INSTALLER }
  const folder = join(shell.userDataDir, 'pending')
  const asked: string[] = []
  // What is left after the feed's address and a slash is the key in `files`, such as `new.exe`. A
  // name without an entry gets a 404.
  const send = async (address: string) => {
    const name = address.slice(FEED.length + 1)
    asked.push(name)
    // An entry may be a promise, which lets a test hold an answer back until it chooses.
    const file = await files[name]
    if (file === undefined) return new Response(null, { status: 404 })
    return new Response(typeof file === 'string' ? file : JSON.stringify(file))
  }
  const framework = new UpdateFramework({
    feed: new UpdateFeed(FEED, send as typeof fetch, folder),
    platform,
    runningVersion: shell.version,
    allowPrerelease: false,
    verifyInstaller: platform === 'win32' ? (verifyInstaller ?? (async () => undefined)) : undefined,
  })
  // The listeners are kept here instead of on the process, so a test can act out the program's end
  // by calling them.
  const ends: (() => void)[] = []
  const updater = new AppUpdater({
    shell,
    gate,
    locale,
    mainWindow,
    framework,
    platform,
    executablePath,
    onProcessEnd: (listener) => ends.push(listener),
  })
  const offer = (version: string, file = {}) => {
    const described = { url: 'new.exe', size: INSTALLER.length, sha512, ...file }
    files[`latest-${platform}.json`] = { version, releaseDate: 'today', releaseNotes: 'Better.', files: [described] }
  }
  /** Checks as the page does, and returns what the page was told. */
  const check = async () => {
    await shell.invoke(window, 'updater:check')
    // The package may be there before the page is told of the version.
    await vi.waitUntil(() => {
      // Three statuses end a check by themselves: nothing new, an error, or a version marked
      // `noDownload`. Otherwise both `available` and `downloaded` must have come, in either order.
      const types = typesOf(told())
      const isByHand = told().some(({ data }) => data && 'noDownload' in data)
      const hasEnded = types.includes('not-available') || types.includes('error') || isByHand
      return hasEnded || (types.includes('available') && types.includes('downloaded'))
    }, 60_000)
    return told(window.sent.splice(0))
  }
  const told = (sent = window.sent) => sent.map(({ args }) => args[0] as { type: string; data?: object })
  return { ...host, window, files, folder, asked, framework, updater, ends, offer, check, told }
}

function isRunning(processId: number): boolean {
  try {
    // Signal 0 reaches nobody; it asks whether the process exists, and `kill` throws if it
    // doesn't.
    return process.kill(processId, 0)
  } catch {
    return false
  }
}

/**
 * Repeated types are dropped, since the number of `progress` statuses is not fixed.
 */
const typesOf = (statuses: { type: string }[]) => [...new Set(statuses.map(({ type }) => type))]

test('a newer version is fetched at once, and its file has its name only when it is whole', async () => {
  const { offer, check, folder, asked } = await openUpdater()
  offer('1.3.0')
  const statuses = await check()
  expect(statuses).toContainEqual({
    type: 'available',
    data: { version: '1.3.0', releaseNotes: 'Better.', releaseDate: 'today' },
  })
  expect(typesOf(statuses).sort()).toEqual(['available', 'checking', 'downloaded', 'progress'])
  const { length } = INSTALLER
  expect(statuses.findLast(({ type }) => type === 'progress')).toEqual({
    type: 'progress',
    data: { percent: 100, transferred: length, total: length, bytesPerSecond: expect.any(Number) },
  })
  expect(statuses).toContainEqual({
    type: 'downloaded',
    data: { version: '1.3.0', releaseNotes: 'Better.', releaseDate: 'today', percent: 100 },
  })
  expect(readFileSync(join(folder, '1.3.0-new.exe'), 'utf8')).toBe(INSTALLER)

  await check()
  expect(asked.filter((name) => name === 'new.exe')).toHaveLength(1)
})

// The installer has 35 bytes: a size of 100 promises more than comes, a size of 5 less.
// `..%2Fevil.exe` would decode to a path one folder up, which the last expectation looks into.
test.each([
  { name: 'a wrong checksum', file: { sha512: createHash('sha512').digest('hex') } },
  { name: 'a cut file', file: { size: 100 } },
  { name: 'an endless file', file: { size: 5 } },
  { name: 'a name that leads elsewhere', file: { url: '..%2Fevil.exe' } },
  { name: 'an address without https', file: { url: 'http://updates.example/new.exe' } },
])('$name leaves no file behind', async ({ file }) => {
  const { offer, check, folder, shell } = await openUpdater()
  offer('1.3.0', file)
  expect(typesOf(await check())).toContain('error')
  expect(existsSync(folder) ? readdirSync(folder) : []).toEqual([])
  expect(readdirSync(shell.userDataDir)).not.toContain('evil.exe')
})

// The running version is 1.2.3. `compareVersions` ignores `-beta` and finds 1.3.0 newer, so the
// last case depends on `allowPrerelease` being false.
test.each(['1.2.3', '1.2.2', '1.3.0-beta'])('a feed with version %s offers nothing', async (version) => {
  const { offer, check } = await openUpdater()
  offer(version)
  expect(typesOf(await check())).toEqual(['checking', 'not-available'])
})

test.each([
  {
    name: 'that was not signed by the maker',
    verifyInstaller: async () => 'a stranger signed it',
    code: 'SIGNATURE_INVALID',
    text: 'updater.signatureInvalid',
  },
  {
    name: 'whose signature nobody could check',
    // A rejection with this code means there was no verdict. The updater is expected to go by the
    // code, since the error is a plain one.
    verifyInstaller: () => Promise.reject(Object.assign(new Error(), { code: SIGNATURE_UNVERIFIABLE_CODE })),
    code: 'SIGNATURE_UNVERIFIABLE',
    text: 'updater.signatureUnverifiable',
  },
] as const)(
  'an installer $name is never fetched again, and a later one is',
  async ({ verifyInstaller, code, text }) => {
    const { offer, check, asked, locale } = await openUpdater({ verifyInstaller })
    offer('1.3.0')
    const rejected = await check()
    const message = locale.mt(text)
    expect(rejected).toContainEqual({ type: 'error', data: { code, message } })
    expect(rejected.at(-1)).toMatchObject({
      type: 'available',
      data: { version: '1.3.0', releaseNotes: message, noDownload: true },
    })
    asked.length = 0
    await check()
    expect(asked).not.toContain('new.exe')
    offer('1.3.1')
    await check()
    expect(asked).toContain('new.exe')
  },
)

test.skipIf(process.platform === 'win32').each([
  { name: 'starts again where the user has asked for it', asks: true, stays: false, started: '/S --force-run' },
  { name: 'does not where the user only quits', asks: false, stays: false, started: '/S' },
  { name: 'does not where the user has asked, stayed, and quits later', asks: true, stays: true, started: '/S' },
])('on Windows the program is installed when it ends, and $name', async ({ asks, stays, started }) => {
  const { offer, check, folder, shell, window, ends } = await openUpdater()
  offer('1.3.0')
  await check()
  const installer = join(folder, '1.3.0-new.exe')
  // The download is run as a program here, which needs the right to execute.
  chmodSync(installer, 0o700)
  window.refusesToClose = stays
  // The spy still calls the real `quit`, so a window that refuses to close really keeps the
  // program open.
  const quit = vi.spyOn(shell, 'quit')
  if (asks) {
    await shell.invoke(window, 'updater:install')
    await expect.poll(() => quit.mock.calls.length).toBe(1)
  }
  // Acts out the end of the process. In the third case the earlier wish to install has been
  // dropped by then, so `--force-run` is missing.
  for (const end of ends) end()
  const note = `${installer}.started`
  await expect.poll(() => existsSync(note) && readFileSync(note, 'utf8').trim()).toBe(started)
})

test('a rejected installer never takes the place of an accepted one, and the next accepted one replaces both', async () => {
  const { offer, check, folder, files } = await openUpdater({
    verifyInstaller: async (path) =>
      readFileSync(path, 'utf8') === 'of a stranger' ? 'a stranger signed it' : undefined,
  })
  const ship = (version: string, content: string) => {
    files['new.exe'] = content
    offer(version, { size: content.length, sha512: createHash('sha512').update(content).digest('base64') })
    return check()
  }
  await ship('1.3.0', INSTALLER)
  await ship('1.3.1', 'of a stranger')
  // The check of 1.3.1 fails after its download, and 1.3.0 must still be there to install.
  expect(readFileSync(join(folder, '1.3.0-new.exe'), 'utf8')).toBe(INSTALLER)
  await ship('1.3.2', 'the newest program')
  expect(readdirSync(folder)).toEqual(['1.3.2-new.exe'])
})

test('a page that has heard of a failed download is not told afterwards that it goes on', async () => {
  const { offer, check, files, told } = await openUpdater()
  let answer!: (minimum: object) => void
  files['min-supported.json'] = new Promise((resolve) => (answer = resolve))
  offer('1.3.0', { url: 'missing.exe' })
  expect(typesOf(await check())).toEqual(['checking', 'error'])
  answer({ minSupportedVersion: '1.2.4' })
  // Silence can't be awaited, so the late answer gets 20 ms to cause a status.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(told()).toEqual([])
})

test.skipIf(process.platform === 'win32')('the script that installs on a Mac ends when the user stays', async () => {
  const bundle = mkdtempSync(join(tmpdir(), 'kestrune-bundle-'))
  onTestFinished(() => rmSync(bundle, { recursive: true }))
  const executablePath = join(bundle, 'Program.app/Contents/MacOS/Program')
  const { offer, check, shell, window } = await openUpdater({ platform: 'darwin', executablePath })
  offer('1.3.0')
  await check()
  const logFile = join(shell.userDataDir, 'logs/updater-install.log')
  window.refusesToClose = true
  // The quit is held back at first, so that the script has time to start and log its process
  // number.
  const quit = vi.spyOn(shell, 'quit').mockImplementation(() => {})
  await shell.invoke(window, 'updater:install')
  // Without a log or a number in it this is NaN, which is not above 0, so the poll goes on.
  const findScript = () => Number(/pid=(\d+)/.exec(existsSync(logFile) ? readFileSync(logFile, 'utf8') : '')?.[1])
  await expect.poll(findScript).toBeGreaterThan(0)
  quit.mockRestore()
  // The real quit now meets the window that refuses, and the updater has to end its script.
  shell.quit()
  await expect.poll(() => isRunning(findScript())).toBe(false)
  // By itself it gives up after a minute, with an error.
  expect(readFileSync(logFile, 'utf8')).not.toContain('ERROR')
})

test('a version that is too old is told so once, also without a newer one on the feed', async () => {
  const { offer, check, files } = await openUpdater({ platform: 'linux' })
  offer('1.2.3')
  files['min-supported.json'] = { minSupportedVersion: '1.2.4', reason: 'A hole was closed.' }
  expect((await check()).at(-1)).toMatchObject({
    type: 'available',
    data: { version: '1.2.4', forced: true, forcedReason: 'A hole was closed.', noDownload: true },
  })
  expect((await check()).at(-1)).toEqual({ type: 'not-available' })
  // A newer version on the feed takes the place of the bare minimum in the message, and the demand
  // stays.
  offer('1.3.0')
  expect((await check()).at(-1)).toMatchObject({
    data: {
      version: '1.3.0',
      releaseNotes: 'Better.',
      forced: true,
      forcedReason: 'A hole was closed.',
      noDownload: true,
    },
  })
})

test('without a package, an installation fails with a reason', async () => {
  const { shell, window, told } = await openUpdater({ platform: 'darwin' })
  // The call itself succeeds, and the failure reaches the page as a status.
  expect(await shell.invoke(window, 'updater:install')).toEqual({ success: true })
  await new Promise(setImmediate)
  expect(told()).toEqual([
    { type: 'error', data: { code: 'INSTALL_FAILED', message: '安装更新失败：尚无已检测到的更新版本' } },
  ])
  expect(shell.hasQuit).toBe(false)
})

test('a feed is read over https, or from this machine', () => {
  // The inner function puts the constructor's throw off until `expect` can catch it.
  const openFeed = (url: string) => () => new UpdateFeed(url, fetch, '')
  expect(openFeed('http://updates.example/')).toThrow('https')
  expect(openFeed('http://127.0.0.1:9000/feed')).not.toThrow()
})

// Missing numbers count as 0, so 1.2 equals 1.2.0, and so do pieces that aren't numbers, such as
// `3+build`.
test.each([
  ['v1.2', '1.2.0', 0],
  ['3.2.39', '3.2.40-beta', -1],
  ['3.2.39.1', '3.2.39', 1],
  ['1.2.3+build', '1.2.0', 0],
])('%s against %s: %i', (a, b, order) => {
  expect(compareVersions(a, b)).toBe(order)
})

// Blanks around the version are dropped, a reason that isn't text refuses the whole document, and
// the long version has 33 characters, one above the limit.
test.each([
  [{ minSupportedVersion: ' 3.3.0-rc.1 ' }, { version: '3.3.0-rc.1' }],
  [{ minSupportedVersion: '3.3.0', reason: 7 }, undefined],
  [{ minSupportedVersion: `3.${'0'.repeat(31)}` }, undefined],
  [[], undefined],
])('the minimum of document %#', (document, minimum) => {
  expect(parseMinSupportedPayload(document)).toEqual(minimum)
})

test('notes of several versions are joined under their headings', () => {
  // The empty record and the number carry no note and are left out; `b` has no version and so no
  // heading.
  const notes = [{ version: '1.2', note: 'a' }, 'b', {}, 7]
  expect(normalizeReleaseNotes(notes, (version) => `Version ${version}`)).toBe('Version 1.2\na\n\nb')
})
