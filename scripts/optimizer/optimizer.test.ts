// The optimiser's commands with the real backtest, pool and engine. Only the channel to the worker is a fake.
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { toastStore } from '#app/kit/toast/toastStore.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { runBacktest } from '#scripts/run/runBacktest.ts'
import { FakeScriptWorker } from '#scripts/runtime/pool/FakeScriptWorker.testing.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import {
  followStudio,
  handleApplyBestParams,
  handleCancel,
  handleOptimize,
  handleToggleParam,
  handleWalkForward,
  setParamRanges,
  useOptimizerStore,
} from './optimizerStore.ts'
import { buildReturnHistogram, isCapitalLost, pickBestRow, sortRows, sweepRowOf } from './sweep/sweepRows.ts'
import type { SweepSubject } from './sweep/sweepStrategy.ts'
import { STOCK, subjectOf } from './sweepSubject.testing.ts'
import { hasTested } from './useScriptOptimizer.ts'
import { buildWalkForwardRecommendations, overfitRiskOf } from './walk-forward/walkForwardVerdict.ts'

/**
 * With the first two inputs selected, `Length` and `Smooth` are swept together. The default `2 *
 * 2` is an expression and not a plain number, so reading it and writing a value over it both have
 * to cope with that.
 */
const CODE = `//@version=5
strategy("Cross", default_qty_type=strategy.percent_of_equity, default_qty_value=50, initial_capital=1000000, commission_type=strategy.commission.percent, commission_value=0.1)
length = input.int(2 * 2, "Length", minval=2)
isSmooth = input.bool(false, "Smooth")
average = isSmooth ? ta.ema(close, length * 2) : ta.sma(close, length)
if ta.crossover(close, average)
    strategy.entry("Long", strategy.long)
if ta.crossunder(close, average)
    strategy.close("Long")
`
const FUTURE: StockInfo = { code: 'IF9999', market: 'FUTURES', type: 'futures', name: 'IF' }
const COIN: StockInfo = { code: 'BTC/USDT', market: 'FX', type: 'crypto', name: 'Bitcoin' }

/**
 * A getter and not a snapshot, so each call sees the store as it is after the last action.
 */
const state = useOptimizerStore.getState
const lastToast = () => toastStore.getState().toasts.at(-1)?.title
let postedCount = 0
/**
 * Runs after a request was posted and before its answer, which is the moment at which a test can
 * interrupt a run.
 */
let onPosted: (() => void) | undefined

/**
 * Answers each request by itself, in a microtask, so `postMessage` has returned before the answer
 * comes. The hook goes first, and `isAsked` is read after it, because an interruption may have
 * left nothing to answer.
 */
class AnsweringWorker extends FakeScriptWorker {
  override postMessage(request: unknown): void {
    super.postMessage(request)
    postedCount++
    queueMicrotask(() => {
      onPosted?.()
      if (this.isAsked) this.answer()
    })
  }
}

// The counter and the hook are shared by the whole module, so a hook left over from one test would
// interrupt the next. The fixed core count keeps the runs independent of the machine.
beforeEach(async () => {
  await speak('en')
  postedCount = 0
  onPosted = undefined
  vi.stubGlobal('navigator', { hardwareConcurrency: 4 })
  vi.stubGlobal('Worker', AnsweringWorker)
})

afterEach(() => {
  vi.unstubAllGlobals()
})

/**
 * The script goes into the editor before `followStudio`, which parses whatever the editor holds at
 * that moment. The optimiser's store isn't reset between tests: the same script on the same series
 * would keep its earlier ranges and sweep.
 */
function open(subject = subjectOf(CODE)): SweepSubject {
  useScriptStore.setState({ currentCode: subject.code, currentScriptId: subject.scriptId })
  followStudio(subject.bars)
  return subject
}

/**
 * Gives the same range to every number row and leaves switches and choices alone. The scripts here
 * have a single number input, so only that one changes.
 */
function setLengths(min: number, max: number, step: number): void {
  setParamRanges(state().paramRanges.map((row) => (row.options ? row : { ...row, min, max, step })))
}

test.each([STOCK, FUTURE, COIN])(
  'every row of $code, once applied, gives its own digits in the studio',
  async (symbol) => {
    // Lengths 5 and 15 with both switch values make four combinations.
    const subject = open(subjectOf(CODE, { symbol }))
    setLengths(5, 15, 10)
    await handleOptimize(subject)
    const { rows } = state().sweep!
    // Four different ratios show that the inputs really change the result. With equal rows, the
    // comparison below would pass even if values were mixed up.
    expect(new Set(rows.map((row) => row.sharpeRatio)).size).toBe(4)
    for (const row of rows) {
      // Each pass writes over the values of the pass before, so this also covers applying to a
      // script that was already changed.
      handleApplyBestParams(row.params)
      const run = await runBacktest({ ...subject, code: useScriptStore.getState().currentCode })
      expect(run.ok && sweepRowOf(row.params, run.report.metrics)).toEqual(row)
    }
  },
)

test('values that fail the script or never trade are counted, and get no row', async () => {
  const code = `${CODE}if length == 2
    runtime.error("too short")
`
  const subject = open(subjectOf(code))
  // Both inputs are selected after parsing, so this toggle takes `Smooth` out. What remains is
  // `Length` at 2 and 2 + 800 = 802, hence two runs: the first hits the runtime error, the second
  // gives no signal.
  handleToggleParam('Smooth')
  setLengths(2, 802, 800)
  await handleOptimize(subject)
  expect(state().sweep).toMatchObject({
    rows: [],
    summary: { done: 2, failed: 1, noSignal: 1, firstError: expect.stringContaining('too short') },
  })
})

test('only a combination that traded and kept its capital is the best, in a sweep and in its validation', async () => {
  // Mode 1 loses everything on borrowed money and gambles on, 2 never trades, and 3 loses a little.
  const code = `//@version=5
strategy("Modes", initial_capital=1000, margin_long=1, margin_short=1, default_qty_type=strategy.fixed)
mode = input.int(1, "Mode")
if mode != 2 and bar_index % 4 == 0
    strategy.entry("Long", strategy.long, qty=mode == 1 ? 5000 : 1)
if bar_index % 4 == 2
    strategy.close("Long")
`
  // `Mode` is the only input, so `setLengths` sets its range to 1, 2 and 3.
  const subject = open(subjectOf(code))
  setLengths(1, 3, 1)
  await handleOptimize(subject)
  // The analysis needs a sweep in the store and returns at once without one, so the order of these
  // two calls matters.
  await handleWalkForward(subject)
  const { sweep, walkForward } = state()
  // Mode 2 has no row at all, since it made no trade. Mode 1 keeps its row and is only marked as
  // ruined.
  expect(sweep!.rows.map((row) => [row.params.Mode, isCapitalLost(row)])).toEqual([
    [1, true],
    [3, false],
  ])
  expect({
    best: pickBestRow(sweep!.rows)?.params,
    windows: walkForward!.result.windows.map(({ bestParams }) => bestParams),
    notices: sweep!.notices,
  }).toEqual({ best: { Mode: 3 }, windows: Array.from({ length: 5 }, () => ({ Mode: 3 })), notices: [] })

  // Without mode 3, the one combination that trades is the one that loses its capital, so nothing
  // is left to choose.
  setLengths(1, 2, 1)
  await handleOptimize(subject)
  await handleWalkForward(subject)
  expect(state().sweep!.notices.map(({ kind }) => kind)).toEqual(['capitalLost'])
  // A window without a choice adds nothing to the total, which therefore stays 0 and doesn't take
  // over the loss of mode 1.
  const { result } = state().walkForward!
  expect({ values: result.windows[0]!.bestParams, total: result.aggregatedOOSMetrics.totalReturn }).toEqual({
    values: undefined,
    total: 0,
  })
  expect(buildWalkForwardRecommendations(result, t)).toEqual([t('scriptingUi.wfo.recFewOosTrades')])
})

test('a script that reads the future carries the warning of the studio', async () => {
  // `CODE` ends with a line break, so this becomes a statement of its own at the top level.
  const peek = 'ahead = request.security(syminfo.tickerid, "60", close, lookahead=barmerge.lookahead_on)\n'
  await handleOptimize(open(subjectOf(CODE + peek)))
  expect(state().sweep!.notices[0]!.kind).toBe('lookahead')
})

// The first case has no id, so the text decides, and it differs in more than the defaults of the
// inputs. In the second the text is equal and only the id tells the scripts apart.
test.each([
  { name: 'another unsaved script', scriptId: null, editor: { currentCode: CODE.replace('Cross', 'Other') } },
  { name: 'another saved script of the same text', scriptId: 'a', editor: { currentScriptId: 'b' } },
])('nothing is written into $name', async ({ scriptId, editor }) => {
  await handleOptimize(open({ ...subjectOf(CODE), scriptId }))
  useScriptStore.setState(editor)
  const before = useScriptStore.getState().currentCode
  // Both titles exist in the editor's script too, so the values could be written there if the
  // check didn't refuse.
  handleApplyBestParams({ Length: 7, Smooth: 1 })
  expect(useScriptStore.getState().currentCode).toBe(before)
  expect(lastToast()).toBe(t('scriptStudio.panels.optimizer.otherScript'))
})

describe('in the middle of a sweep', () => {
  // The suggested lengths are 2 to 8 in steps of 1, which with two switch values makes 14
  // combinations, so the third request is well inside the sweep. A final count of 3 shows that
  // nothing was posted after the interruption.
  async function interruptThirdRun(interrupt: () => void): Promise<void> {
    const subject = open()
    onPosted = () => postedCount === 3 && interrupt()
    await handleOptimize(subject)
    expect({ postedCount, running: state().running }).toEqual({ postedCount: 3, running: undefined })
  }

  test('Stop keeps the rows so far, and a run that is stopped before its first row keeps those', async () => {
    await interruptThirdRun(handleCancel)
    const { sweep } = state()
    expect(sweep!.summary).toMatchObject({ cancelled: true, succeeded: 2, failed: 0 })
    // `handleOptimize` runs up to its first `await` before it returns, so the cancel hits the new
    // run before any answer. That run ends without rows, and `finish` leaves the old sweep in
    // place, as the very same object.
    const again = handleOptimize(sweep!.subject)
    handleCancel()
    await again
    expect(state().sweep).toBe(sweep)
  })

  // Each of these ends in `reset`, which aborts the run and also forgets it as the current one.
  // `finish` then returns false and drops the two rows, whereas Stop leaves the run current and
  // gets them.
  test.each([
    { name: 'another account', interrupt: () => persistenceManager.setNamespace('bob') },
    { name: 'another script', interrupt: () => open(subjectOf(CODE.replace('Cross', 'Other'))) },
    { name: 'another instrument', interrupt: () => open(subjectOf(CODE, { symbol: COIN })) },
  ])('$name gets none of its rows', async ({ interrupt }) => {
    await interruptThirdRun(interrupt)
    expect(state().sweep).toBeUndefined()
  })
})

test('the same script finds its ranges and results again after its values were applied', async () => {
  const subject = open()
  setLengths(5, 15, 10)
  await handleOptimize(subject)
  // This changes the default in the code. A fresh suggestion for a default of 5 would be 3 to 10,
  // so finding 5 to 15 below proves that the user's range was carried over.
  handleApplyBestParams(pickBestRow(state().sweep!.rows)!.params)
  followStudio(subject.bars)
  expect(state()).toMatchObject({ paramRanges: [{ min: 5, max: 15 }, {}], sweep: { summary: { done: 4 } } })
})

describe('walk-forward', () => {
  // Sweeps `Length` alone at 4, 10 and 16, then validates. The result is undefined when the
  // analysis failed, and the reason is then in `walkForwardError`.
  async function validate(subject: SweepSubject) {
    open(subject)
    useOptimizerStore.setState({ selectedParams: new Set(['Length']) })
    setLengths(4, 16, 6)
    await handleOptimize(subject)
    await handleWalkForward(subject)
    return state().walkForward?.result
  }

  test('chooses its values without seeing the bars that test them', async () => {
    const before = (await validate(subjectOf(CODE)))!
    const changed = subjectOf(CODE)
    const { open: opens, high, low, close } = changed.bars.candles
    // Windows count from the first bar after the warm-up, while the candle arrays include it, so
    // the warm-up is added to get an index into the arrays.
    const start = changed.bars.warmupCount + before.windows.at(-1)!.window.outOfSampleStart
    // `subarray` is a view on the same memory, so the reversal changes the candles themselves. All
    // four prices are reversed alike, which keeps the prices of a bar together.
    for (const prices of [opens, high, low, close]) prices.subarray(start).reverse()
    const after = (await validate(changed))!
    const choicesOf = ({ windows }: typeof before) => windows.map((each) => [each.bestParams, each.inSampleMetrics])
    expect(choicesOf(after)).toEqual(choicesOf(before))
    // If the total were equal, the reversal would have missed the tested bars and the comparison
    // above would prove nothing.
    expect(after.aggregatedOOSMetrics.totalReturn).not.toBe(before.aggregatedOOSMetrics.totalReturn)
    expect(after.aggregatedEquity.at(-1)).toBeCloseTo(1_000_000 + after.aggregatedOOSMetrics.totalReturn)
  })

  test('measures its total against the capital of its own runs, not of the sweep', async () => {
    const { settings, ...subject } = subjectOf(CODE)
    await validate({ ...subject, settings })
    const own = { backtestConfig: { initialCapital: 10_000 }, explicitFields: ['initialCapital'] }
    // Only the analysis gets the capital of 10,000; the sweep ran with the script's 1,000,000. The
    // percentage is total / 10,000 * 100, which is total / 100. Measured against the sweep's
    // capital it would be a hundred times smaller.
    await handleWalkForward({ ...subject, settings: { ...settings, ...own } })
    const { totalReturn, totalReturnPct } = state().walkForward!.result.aggregatedOOSMetrics
    expect(totalReturnPct).toBeCloseTo(totalReturn / 100)
  })

  test('finds no low risk in twenty random walks', async () => {
    const risks = []
    // The runs must follow one another, since starting a run cancels the one before it.
    for (let seed = 1; seed <= 20; seed++) risks.push(overfitRiskOf((await validate(subjectOf(CODE, { seed })))!))
    expect(risks).not.toContain('low')
  })

  test('says something of the best values only if it tested their ranges, with their switches', async () => {
    const subject = open()
    setLengths(4, 16, 6)
    await handleOptimize(subject)
    await handleWalkForward(subject)
    // Both inputs were swept, but the analysis varies numbers only and leaves `Smooth` at the
    // script's false. So 10 with `Smooth` 0 was tested, and 10 with 1 was not.
    const tested = [0, 1].map((Smooth) => hasTested(state().walkForward!, { params: { Length: 10, Smooth } }))
    // The sweep isn't repeated, so it still stands for 4 to 16 while the new analysis covers 4 to
    // 10. The value 10 lies in both, so it is the narrower range that makes the answer false.
    setLengths(4, 10, 6)
    await handleWalkForward(subject)
    const narrower = hasTested(state().walkForward!, { params: { Length: 10, Smooth: 0 } })
    expect({ tested, narrower }).toEqual({ tested: [true, false], narrower: false })
  })

  test('says so when there are too few bars, of which the warm-up is none', async () => {
    // 199 is above the minimum of 100, so the error can only come if the warm-up bars are left out
    // of the count.
    await validate(subjectOf(CODE, { barCount: 199 }))
    expect(state().walkForwardError).toBe(t('sweepUi.backtest.wfMinBars', { min: 100 }))
  })
})

// In the first case the largest value, 9, must fall into the last bucket and not past it, and a
// return of 0 counts as positive. In the second all values are equal, so the span is zero and
// everything lands in the first bucket.
test.each([
  { returns: [0, 1, 2, 3, 4, 5, 6, 7, 8, 9], counts: [1, 1, 1, 1, 1, 1, 1, 1, 1, 1], isPositive: true },
  { returns: [-0.2, -0.2, -0.2], counts: [3, 0, 0], isPositive: false },
])('the histogram of $returns is $counts', ({ returns, counts, isPositive }) => {
  const { buckets } = buildReturnHistogram(returns.map((totalReturnPct) => ({ totalReturnPct })))
  expect(buckets).toEqual(counts.map((count) => ({ count, isPositive })))
})

test('rows that are equal in the column stand by their Sharpe ratio, and those that lost everything last', () => {
  // The name is the key in `params`, so that the sorted order can be read back from the rows. The
  // tuple holds trades, Sharpe ratio and drawdown.
  const rowOf = (name: string, [totalTrades, sharpeRatio, maxDrawdownPct]: [number, number, number]) =>
    ({ params: { [name]: 1 }, totalTrades, sharpeRatio, maxDrawdownPct, totalReturnPct: 0, winRate: 0 }) as const
  const rows = [rowOf('ruined', [9, 9, 100]), rowOf('b', [5, 1, 7]), rowOf('a', [5, 2, 8]), rowOf('few', [1, 3, 1])]
  // `a` and `b` tie at 5 trades, and `a` leads by its ratio of 2 in both directions: turning the
  // column round doesn't turn the tie. `ruined` leads in trades and ratio, yet its drawdown of 100
  // puts it last both times.
  const orders = [false, true].map((isAscending) =>
    sortRows(rows, 'totalTrades', isAscending).flatMap(({ params }) => Object.keys(params)),
  )
  expect(orders).toEqual([
    ['a', 'b', 'few', 'ruined'],
    ['few', 'a', 'b', 'ruined'],
  ])
})
