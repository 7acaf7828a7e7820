import { execFile } from 'node:child_process'
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { buildSelfUpdateScript, preflightSelfUpdate, resolveAppBundlePath } from './macInstaller.ts'
import { parseDn, publisherMatches, verifyWindowsUpdateSignature } from './windowsSignature.ts'

function makeFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'kestrune-update-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return folder
}

/** Runs the script with stand-ins for the Mac's tools. `failing` names those that refuse. */
async function runInstaller({ version = '2.0.0', failing = [] as string[] } = {}) {
  const folder = makeFolder()
  // The blank and the apostrophe in this folder's name make the script fail unless its paths are
  // quoted properly.
  const [tools, apps] = [join(folder, 'tools'), join(folder, "the user's apps")]
  const appPath = join(apps, 'Program.app')
  for (const path of [tools, appPath]) mkdirSync(path, { recursive: true })
  writeFileSync(join(appPath, 'version'), 'old')
  const opened = join(folder, 'opened')
  const toolScripts = {
    ditto: 'mkdir -p "$4/New.app/Contents" && echo new > "$4/New.app/version"',
    plist: `echo ' ${version} '`,
    codesign: 'true',
    xattr: 'true',
    sleep: 'true',
    open: `cat "$1/version" >> '${opened}'`,
  }
  for (const [name, body] of Object.entries(toolScripts)) {
    const path = join(tools, name)
    writeFileSync(path, `#!/bin/bash\n${failing.includes(name) ? 'exit 1' : body}\n`)
    chmodSync(path, 0o700)
  }
  const logPath = join(folder, 'log')
  // The script calls PlistBuddy by its full path, which a search path can't redirect, so the text
  // itself is changed.
  const script = buildSelfUpdateScript({
    appPath,
    zipPath: join(folder, 'new.zip'),
    expectedVersion: '2.0.0',
    workDir: join(folder, 'work'),
    // No process has it.
    parentPid: 2 ** 30,
    logPath,
  }).replace('/usr/libexec/PlistBuddy', join(tools, 'plist'))
  const env = { ...process.env, PATH: `${tools}:${process.env['PATH']}` }
  const exitCode = await new Promise<number>((resolve) => {
    // For a script that ran and failed, `error.code` is its exit code.
    execFile('/bin/bash', ['-c', script], { env }, (error) => resolve(error ? Number(error.code) : 0))
  })
  return {
    exitCode,
    installed: readFileSync(join(appPath, 'version'), 'utf8').trim(),
    opened: existsSync(opened) ? readFileSync(opened, 'utf8').trim() : '',
    log: readFileSync(logPath, 'utf8'),
    hasBackup: existsSync(join(folder, 'work', 'backup.app')),
  }
}

test.skipIf(process.platform === 'win32')('the new bundle takes the place of the old one, and starts', async () => {
  const { log, ...outcome } = await runInstaller()
  expect(outcome).toEqual({ exitCode: 0, installed: 'new', opened: 'new', hasBackup: false })
  expect(log).toContain('[INFO] 安装完成，已清理备份')
})

// Each of these fails before the old bundle is moved, so there is no backup, and the script's
// `fail` just opens the old program again.
test.skipIf(process.platform === 'win32').each([
  { name: 'of another version', options: { version: '1.9.0' }, told: '更新包版本不匹配: 1.9.0 != 2.0.0' },
  { name: 'with a broken signature', options: { failing: ['codesign'] }, told: '更新包 codesign 校验失败' },
  { name: 'that cannot be unpacked', options: { failing: ['ditto'] }, told: '解压更新包失败' },
])('a bundle $name leaves the old one running', async ({ options, told }) => {
  const { log, ...outcome } = await runInstaller(options)
  expect(outcome).toEqual({ exitCode: 1, installed: 'old', opened: 'old', hasBackup: false })
  expect(log).toContain(told)
})

test.skipIf(process.platform === 'win32')(
  'only a program in a bundle can replace itself, and only where it may write',
  () => {
    // The bundle itself is not created. Resolving looks at names alone, and preflight needs its
    // parent folder to be writable.
    const bundle = join(makeFolder(), 'Program.app')
    expect(resolveAppBundlePath(join(bundle, 'Contents/MacOS/Program'))).toBe(bundle)
    expect(resolveAppBundlePath('/usr/bin/node')).toBeUndefined()
    const zipPath = join(dirname(bundle), 'new.zip')
    writeFileSync(zipPath, '')
    const check = (expectedVersion: string, path = bundle) =>
      preflightSelfUpdate({ appBundlePath: path, zipPath, expectedVersion }, (key) => key)
    // `3.2` fails because three numbers are needed. `/nowhere/Program.app` passes the checks of
    // version, package and ending, and fails at its folder.
    expect([check('3.2.40-beta'), check('3.2'), check('3.2.1', '/nowhere/Program.app')]).toEqual([
      { ok: true },
      { ok: false, reason: 'updater.preflightBadVersion' },
      { ok: false, reason: 'updater.preflightDirNotWritable' },
    ])
  },
)

const FILE = 'C:\\Temp\\Setup.exe'
/**
 * The path differs from `FILE` in case only, which still has to count as the same file.
 */
const SIGNED = { status: 0, message: 'ok', path: 'c:\\temp\\SETUP.EXE', subject: 'CN=Acme Ltd, O=Acme Ltd, C=CN' }
const answerOf = (record: object) =>
  `WARNING: old module\r\n${Buffer.from(JSON.stringify(record)).toString('base64')}\r\n`

async function verify(...answers: (object | Error)[]) {
  const sleep = vi.fn(async () => {})
  const runProbe = vi.fn(async () => {
    // The last answer stays and repeats, so a single transient one lasts for all three attempts.
    const answer = answers.length > 1 ? answers.shift()! : answers[0]!
    if (answer instanceof Error) throw answer
    return answerOf(answer)
  })
  const logger = { info: () => {}, warn: () => {} }
  const outcome = await verifyWindowsUpdateSignature(['Acme Ltd'], FILE, { runProbe, sleep, logger }).catch(
    (error: { code: string }) => error.code,
  )
  return { outcome, delays: sleep.mock.calls.flat() }
}

test.each([
  { name: 'a good signature', answers: [SIGNED], outcome: undefined, delays: [] },
  { name: 'none', answers: [{ ...SIGNED, status: 2 }], outcome: expect.stringContaining('not valid'), delays: [] },
  {
    name: 'a stranger',
    answers: [{ ...SIGNED, subject: 'CN=Other' }],
    outcome: expect.stringContaining('incorrect'),
    delays: [],
  },
  {
    name: 'another file',
    answers: [{ ...SIGNED, path: 'C:\\x' }],
    outcome: expect.stringContaining('differs'),
    delays: [],
  },
  { name: 'a late answer', answers: [new Error('busy'), SIGNED], outcome: undefined, delays: [3000] },
  {
    name: 'no answer',
    answers: [{ ...SIGNED, status: 1 }],
    outcome: 'ERR_UPDATER_SIGNATURE_UNVERIFIABLE',
    delays: [3000, 8000],
  },
])('an installer with $name', async ({ answers, outcome, delays }) => {
  expect(await verify(...answers)).toEqual({ outcome, delays })
})

test('distinguished names are read with their quotes, blanks and escapes', () => {
  // The quoted comma and the escaped one, `\2C`, stay in their values, inner blanks are kept and
  // outer ones dropped, and `none` vanishes because it has no equals sign.
  expect(Object.fromEntries(parseDn(' CN = "Acme, Ltd" , O=A\\2C  B  ; C=CN+none'))).toEqual({
    CN: 'Acme, Ltd',
    O: 'A,  B',
    C: 'CN',
  })
  const matches = (name: string) => publisherMatches(SIGNED.subject, [name])
  // Values are compared with their case, so `acme ltd` doesn't match.
  expect([matches('CN=Acme Ltd, C=CN'), matches('Acme Ltd'), matches('CN=acme ltd')]).toEqual([true, true, false])
})
