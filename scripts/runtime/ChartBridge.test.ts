// The whole way of a run: bridge, scheduler, pool and worker. Only the channel to the worker is a fake.
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { createBarColumns } from '#packages/core/bars/BarColumns.ts'
import { barsOf } from '#pine/samples/sampleCharts.testing.ts'
import { ChartBridge, quickRunScript } from './ChartBridge.ts'
import { prefetchLanguageEngine, validateScript } from './languageEngineManager.ts'
import { FakeScriptWorker } from './pool/FakeScriptWorker.testing.ts'
import type { ScriptRunOptions } from './pool/prepareScriptExecutionConfig.ts'
import { SCRIPT_RUN_TIMEOUT_MS } from './pool/ScriptWorkerPool.ts'

/**
 * Holds each worker made during the current test in order of creation, terminated ones included,
 * so its length counts the replacements too.
 */
let workers: FakeScriptWorker[]
const living = () => workers.filter((worker) => !worker.isTerminated)
const asked = () => workers.filter((worker) => worker.isAsked)

beforeEach(async () => {
  // The tests compare whole error messages, so the language has to be fixed first.
  await speak('en')
  workers = []
  vi.stubGlobal('navigator', { hardwareConcurrency: 4 })
  // An arrow function can't be called with `new`. The object this function returns becomes the
  // value of `new Worker()`, so the pool gets the fake.
  vi.stubGlobal('Worker', function () {
    workers.push(new FakeScriptWorker())
    return workers.at(-1)
  })
})

afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

/**
 * Asks for the list anew on each pass, because an answer can free a worker for a run that was
 * waiting. A list taken once would miss that run.
 */
function answerAll(): void {
  while (asked().length > 0) asked()[0]!.answer()
}

/**
 * Answers before it returns the promise, so it relies on the request having reached a worker by
 * the time `quickRunScript` returns.
 */
function run(code: string, engineConfig?: ScriptRunOptions, bars = barsOf([10, 12])) {
  const result = quickRunScript(code, bars, { engineConfig })
  answerAll()
  return result
}

function openBridge(): ChartBridge {
  const bridge = new ChartBridge()
  bridge.setCandles(barsOf([10, 12]))
  return bridge
}

describe('what a run takes along', () => {
  test('the bars as they were when it was asked for, even if it has to wait', async () => {
    const bars = barsOf([10, 12])
    const runs = [1, 2, 3].map(() => quickRunScript('plot(close)', bars))
    // Changes the column in place while the runs are pending. The expected 12 shows that they
    // don't read the caller's array later.
    bars.close[1] = 99
    answerAll()
    expect((await Promise.all(runs)).map(({ plots }) => plots[0]!.values[1])).toEqual([12, 12, 12])
  })

  test('libraries and theirs, whatever their paths and comments', async () => {
    // A Map keeps this path as an ordinary key, whereas assigning it on a plain object would set
    // the prototype.
    const sources = new Map([
      ['__proto__', 'import me/Inner/1 as inner // why\nexport twice(x) => inner.one() * 2 * x'],
      ['me/Inner/1', 'export one() => 1'],
    ])
    const { plots } = await run('import __proto__ as lib // as usual\nplot(lib.twice(close))', {
      resolveImport: (path) => sources.get(path),
    })
    // `inner.one()` is 1, so the closes 10 and 12 become 1 * 2 * 10 = 20 and 1 * 2 * 12 = 24.
    expect([...plots[0]!.values]).toEqual([20, 24])
  })

  test('a shipped library needs no resolver', async () => {
    expect((await run('import MathUtils\nplot(1)')).logs).toMatchObject([{ level: 'info' }])
  })

  test('each bar’s own sub-bars', async () => {
    const code = 'strategy("A", use_bar_magnifier = true)\nstrategy.entry("L", strategy.long)'
    // The sub-bars differ between bars, so that a mix-up would show in the fill's price.
    const replayProvider = { getSubBars: (bar: number) => barsOf(bar === 0 ? [1, 2, 3] : [10.5]) }
    expect((await run(code, { replayProvider })).strategyRuntimeOutput!.fills).toMatchObject([
      { barIndex: 1, price: 9.5 },
    ])
  })

  const imports = (count: number) => Array.from({ length: count }, (_, index) => `import lib${index}`).join('\n')
  // Each row goes over one limit: 6 libraries of 200,000 characters make 1,200,000, and 2 chart
  // bars with 250,001 sub-bars each make 500,002.
  test.each<[string, string, ScriptRunOptions]>([
    ['Import count limit exceeded: 128', imports(129), { resolveImport: () => undefined }],
    ['Imported source limit exceeded: 1200000 > 1000000', imports(6), { resolveImport: () => ' '.repeat(200_000) }],
    ['Script length limit exceeded: 200001 > 200000', 'x'.repeat(200_001), {}],
    [
      'Auxiliary bar limit exceeded: 500002 > 500000',
      'x = 1',
      { replayProvider: { getSubBars: () => createBarColumns(250_001) } },
    ],
  ])('%s', async (message, code, options) => {
    // A broken limit comes back as a result with one error; the promise doesn't reject.
    expect((await run(code, options)).errors).toEqual([{ message, type: 'runtime' }])
  })
})

describe('workers that fail', () => {
  test('five endless scripts in a row each end after 15 s, and cost no worker for good', async () => {
    // Has to come before the run starts, or its timeout would be set on the real clock.
    vi.useFakeTimers()
    for (let round = 0; round < 5; round++) {
      // Endless only because no one calls `answer` on its worker; the code itself is trivial.
      const endless = quickRunScript('x = 1', barsOf([1]))
      vi.advanceTimersByTime(SCRIPT_RUN_TIMEOUT_MS)
      expect((await endless).errors[0]!.message).toBe('Script execution timeout after 15 seconds')
    }
    expect(living()).toHaveLength(2)
    expect((await run('plot(1)')).errors).toEqual([])
  })

  test('a file that can’t be loaded is not tried without end, but again at the next run', async () => {
    const first = quickRunScript('plot(1)', barsOf([1]))
    // Replacements are crashed as well, so this loop ends only once the pool stops making new
    // ones.
    while (living().length > 0) living()[0]!.crash()
    expect(workers).toHaveLength(6)
    expect((await first).errors[0]!.message).toBe('The script could not be run: Worker crashed: out of memory')
    expect((await run('plot(1)')).errors).toEqual([])
  })

  test('cancelling stops the worker, and the next run takes its successor', async () => {
    const controller = new AbortController()
    const cancelled = quickRunScript('plot(1)', barsOf([1]), { signal: controller.signal })
    controller.abort()
    // Checked before any await, so the worker has to be stopped within `abort()` itself.
    expect(workers[0]!.isTerminated).toBe(true)
    // A cancelled run resolves with an error too, which is why `runBacktest` checks the signal
    // before it reads the errors.
    expect((await cancelled).errors[0]!.message).toBe('The run was canceled.')
    expect((await run('plot(1)')).errors).toEqual([])
  })
})

describe('the record of each script', () => {
  test('a run that ends late doesn’t replace a newer one', async () => {
    const bridge = openBridge()
    const runs = [bridge.runScriptAsync('a', 'plot(1, "old")'), bridge.runScriptAsync('a', 'plot(2, "new")')]
    // Answers in reverse, so that the older run finishes last. `asked()` returns a new array, so
    // `workers` keeps its order.
    for (const worker of asked().reverse()) worker.answer()
    await Promise.all(runs)
    expect(bridge.getScriptResult('a')!.plots[0]!.title).toBe('new')
  })

  test('of fifty runs at once all end, and removed scripts don’t come back', async () => {
    const bridge = openBridge()
    const ids = Array.from({ length: 50 }, (_, index) => `script ${index}`)
    const runs = ids.map((id) => bridge.runScriptAsync(id, 'plot(close)'))
    // These runs are still pending when their scripts are removed. Their promises must resolve
    // without errors, yet leave no record behind.
    for (const id of ids.slice(25)) bridge.removeScript(id)
    answerAll()
    expect((await Promise.all(runs)).flatMap((output) => output.rawResult.errors)).toEqual([])
    expect(bridge.getActiveScripts().sort()).toEqual(ids.slice(0, 25).sort())
  })

  test('on the page’s thread a script runs only once the engine has loaded', async () => {
    const bridge = openBridge()
    expect(bridge.runScript('a', 'plot(1)').rawResult.errors).toHaveLength(1)
    // Without the engine an empty list doesn't mean valid code: the same text gives one error
    // after the prefetch.
    expect(validateScript('x = (')).toEqual([])
    await prefetchLanguageEngine()
    expect(bridge.runScript('a', 'plot(1)').subPanelPlots).toHaveLength(1)
    expect(validateScript('x = (')).toHaveLength(1)
  })
})
