// Finds tests that fail by chance: npm run flaky -- [folder...] [--runs=8]
// It runs each folder's tests that often in each of several trying ways, and prints which failed how often.
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { availableParallelism, tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { runOrExit, scriptOf } from './runTool.js'
import { isWithin, listSources, namedPaths, refuse } from './sources.js'
import trainClassifiers from './trainClassifiers.js'

/**
 * @typedef {{ name: string, offsetMs?: (seed: number) => number, stepMs?: number, stalls?: boolean, journeySettings?: Record<string, string> }} Way
 * Only journeys know the `journeySettings`, so a way that has some is for them alone.
 */

const MIDNIGHT_ZONES = ['Asia/Shanghai', 'America/New_York', 'UTC']
const DAY_MS = 86_400_000

/** @type {Way[]} */
const WAYS = [
  { name: 'in other orders' },
  { name: 'on a Saturday', offsetMs: () => DAY_MS * (6 - new Date().getDay()) },
  { name: 'over midnight', offsetMs: timeUntilMidnight },
  { name: 'with a clock that moves once a second', stepMs: 1000 },
  { name: 'with late answers', journeySettings: { KESTRUNE_ANSWER_DELAY_MS: '400' } },
  { name: 'with a slow user', journeySettings: { KESTRUNE_USER_DELAY_MS: '250' } },
  // Then frames, workers, code and answers come late, each at its own times. Windows can't stop a process.
  ...(process.platform === 'win32' ? [] : [{ name: 'with processes that stall', stalls: true }]),
]
/** Each of them has one worker. `VITEST_MAX_WORKERS` says how many a run may have, here as everywhere. */
const NODE_RUNS_AT_ONCE = Number(process.env['VITEST_MAX_WORKERS']) || availableParallelism()
const STALL_EVERY_MS = 300
const LONGEST_STALL_MS = 1000

/** @type {Set<import('node:child_process').ChildProcess>} */
const running = new Set()
/** @type {Set<number>} */
const stopped = new Set()
/** @type {Map<string, { count: number, ways: Set<string>, message: string }>} */
const failures = new Map()
let runCount = 0
const folder = mkdtempSync(join(tmpdir(), 'kestrune-flaky-'))

process.on('exit', () => {
  stopped.forEach(resume)
  for (const child of running) child.kill()
  rmSync(folder, { recursive: true })
  if (runCount > 0) report()
})
process.on('SIGINT', () => process.exit(130))
process.on('SIGTERM', () => process.exit(143))

delete process.env['KESTRUNE_EDITION']
process.env['KESTRUNE_SHUFFLE'] = '1'

const paths = namedPaths('--runs')
const runs = Number(process.argv.find((option) => option.startsWith('--runs='))?.slice('--runs='.length) ?? 8)
if (!Number.isInteger(runs) || runs < 1) refuse('The runs are a whole number, of at least 1.')
const tests = listSources().filter((file) => /\.test\.tsx?$/.test(file) && isWithin(file, paths))
const journeys = tests.filter((file) => file.startsWith('e2e/'))
const pageTests = tests.filter((file) => file.endsWith('.tsx'))
const nodeTests = tests.filter((file) => !journeys.includes(file) && !pageTests.includes(file))
if (tests.length === 0) refuse('There are no tests in the folders named.')

// Each run would train them if they are missing, and those that begin at once would do so over each other.
await trainClassifiers()
if (journeys.length > 0) runOrExit('tools/build.js')
for (const way of WAYS.filter(({ journeySettings }) => !journeySettings || journeys.length > 0)) {
  console.log(`${runs} runs ${way.name}`)
  if (!way.journeySettings) await runMany(way, nodeTests, NODE_RUNS_AT_ONCE, { VITEST_MAX_WORKERS: '1' })
  await runMany(way, way.journeySettings ? journeys : [...pageTests, ...journeys], 1)
}
process.exitCode = failures.size > 0 ? 1 : 0

function report() {
  for (const [test, { count, ways, message }] of [...failures].sort(([, a], [, b]) => b.count - a.count)) {
    console.log(`\n${count} times  ${test}\n  ${[...ways].join(', ')}\n  ${message}`)
  }
  console.log(`\n${failures.size} tests failed in ${runCount} runs.`)
}

async function runMany(
  /** @type {Way} */ way,
  /** @type {string[]} */ files,
  /** @type {number} */ atOnce,
  /** @type {Record<string, string>} */ settings = {},
) {
  if (files.length === 0) return
  const seeds = Array.from({ length: runs }, (_, index) => index + 1)
  const takeTurns = async () => {
    for (let seed = seeds.shift(); seed; seed = seeds.shift()) await runOnce(way, files, seed, settings)
  }
  await Promise.all(Array.from({ length: atOnce }, takeTurns))
}

async function runOnce(
  /** @type {Way} */ { name, offsetMs, stepMs = 1, stalls = false, journeySettings },
  /** @type {string[]} */ files,
  /** @type {number} */ seed,
  /** @type {Record<string, string>} */ settings,
) {
  const outcome = join(folder, `${seed}.json`)
  rmSync(outcome, { force: true })
  const order = ['--sequence.shuffle.files', `--sequence.seed=${seed}`]
  const args = ['run', ...order, '--reporter=json', `--outputFile=${outcome}`, ...files]
  const clock = { VITE_TESTS_OFFSET_MS: String(offsetMs?.(seed) ?? 0), VITE_TESTS_STEP_MS: String(stepMs) }
  const env = { ...process.env, ...clock, ...settings, ...journeySettings }
  const child = spawn(process.execPath, [scriptOf('vitest'), ...args], { stdio: 'ignore', env })
  const { pid } = child
  const timer = stalls && pid && setInterval(() => stallOne(pid), STALL_EVERY_MS)
  running.add(child)
  const [status] = await once(child, 'exit')
  running.delete(child)
  if (timer) clearInterval(timer)
  runCount++

  const { testResults = [] } = existsSync(outcome) ? JSON.parse(readFileSync(outcome, 'utf8')) : {}
  let isExplained = status === 0
  const note = (/** @type {string} */ test, /** @type {string} */ message = '') => {
    isExplained = true
    const known = failures.get(test) ?? { count: 0, ways: new Set(), message: message.split('\n')[0] ?? '' }
    failures.set(test, { ...known, count: known.count + 1, ways: known.ways.add(name) })
  }
  for (const { name: file, status, message, assertionResults } of testResults) {
    const failed = assertionResults.filter((/** @type {{ status: string }} */ test) => test.status === 'failed')
    for (const { fullName, failureMessages } of failed) note(`${relative('.', file)}: ${fullName}`, failureMessages[0])
    if (status === 'failed' && failed.length === 0) note(relative('.', file), message)
  }
  if (!isExplained) note('outside of all tests', `vitest ended with the status ${status}`)
}

/** Stops one of the processes below the given one for a moment: a page, a service, the browser's network or a test's own. */
function stallOne(/** @type {number} */ root) {
  const rows = execFileSync('ps', ['-Ao', 'pid=,ppid='], { encoding: 'utf8' }).trim().split('\n')
  const parents = rows.map((row) => row.trim().split(/\s+/).map(Number))
  const below = new Set([root])
  for (const parent of below) for (const [pid = 0, ppid] of parents) if (ppid === parent) below.add(pid)
  below.delete(root)
  const pid = [...below][Math.floor(Math.random() * below.size)]
  if (!pid || stopped.has(pid)) return
  signal(pid, 'SIGSTOP')
  stopped.add(pid)
  setTimeout(() => resume(pid), Math.random() * LONGEST_STALL_MS)
}

function resume(/** @type {number} */ pid) {
  stopped.delete(pid)
  signal(pid, 'SIGCONT')
}

function signal(/** @type {number} */ pid, /** @type {NodeJS.Signals} */ name) {
  try {
    process.kill(pid, name)
  } catch {
    // It has ended meanwhile.
  }
}

/**
 * Every other run begins at midnight. The others meet it at different moments, since journeys begin late and take minutes.
 * Each does so in another zone.
 */
function timeUntilMidnight(/** @type {number} */ seed) {
  const timeZone = MIDNIGHT_ZONES[seed % MIDNIGHT_ZONES.length]
  const [hours = 0, minutes = 0, seconds = 0] = new Date()
    .toLocaleTimeString('en-GB', { timeZone })
    .split(':')
    .map(Number)
  const leadS = seed % 2 === 0 ? 0 : 20 * seed
  return DAY_MS - 1000 * (60 * (60 * hours + minutes) + seconds + leadS)
}
