/*
 * Drives a real scheduler with fake timers and a fake pool, and checks what is asked, what is
 * shown and when. `open` builds the chart and returns the controls: `tick` changes the last bar,
 * `wait` lets the debounce run out, `answer` delivers the workers' replies, and `settle` does the
 * last two in turn. A test that needs a slow answer calls `wait` and holds `answer` back.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { openFakePool } from '#analysis/worker/FakeWorker.testing.ts'
import { walkCandles } from '#chart/indicators/engine/randomWalk.testing.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { eventually } from '#tools/testing/eventually.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { AnalysisScheduler } from './AnalysisScheduler.ts'
import { createAnalyzedChart } from './createAnalyzedChart.testing.ts'

/**
 * The chart opens with the middle 500 bars, which leaves older ones to prepend and newer ones to
 * append.
 */
const CANDLES = walkCandles(700, 3)
/**
 * This is the longest debounce among the four analyses, the others having 80, so one wait brings
 * all of them to their calculation.
 */
const DEBOUNCE_MS = 120

failOnLeaks()
beforeEach(() => void vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

const forming = (candle: Candle): Candle => ({ ...candle, _factState: 'forming' })
const wait = (ms = DEBOUNCE_MS) => vi.advanceTimersByTimeAsync(ms)

/** A chart with the bars 100 to 599, of which the last is forming. */
function open(candles = [...CANDLES.slice(100, 599), forming(CANDLES[599]!)]) {
  const fake = openFakePool()
  const { chart, bars, pendingReports } = createAnalyzedChart(candles)
  const getPool = vi.fn(() => fake.pool)
  const scheduler = new AnalysisScheduler(chart, getPool)
  onTestFinished(() => scheduler.dispose())
  const answer = async () => {
    fake.answerAll()
    // Advancing by nothing still lets pending promises run, so the lanes have handled the answers
    // when this returns.
    await wait(0)
  }
  return {
    ...fake,
    chart,
    bars,
    pendingReports,
    scheduler,
    getPool,
    answer,
    asked: (type: string) => fake.requests().filter((request) => request.type === type),
    settle: () => wait().then(answer),
    tick: (close: number) => {
      bars.updateLast({ ...bars.last!, close, high: Math.max(close, bars.last!.high) })
      scheduler.requestAdvancedRecalc(true)
    },
    showAll: () => {
      scheduler.setSMC(true)
      scheduler.setMainForce(true)
      scheduler.setChanLun(true)
      scheduler.setDowTheory(true)
    },
  }
}

test('no worker starts before there is something to analyse', async () => {
  const { scheduler, getPool, showAll } = open([])
  // Cancelling before anything was asked must not fetch the pool either.
  scheduler.cancelAllPending()
  showAll()
  await wait()
  expect(getPool).not.toHaveBeenCalled()
})

test('a burst of changes is one calculation, with the last parameters', async () => {
  const { scheduler, asked, settle, chart } = open()
  // The first call starts the timer and the others join it. Parameters are read when it fires, so
  // the calculation sees 30.
  for (const swingLength of [10, 20, 30]) scheduler.setSMC(true, { swingLength })
  await settle()
  expect(asked('smc')).toMatchObject([{ params: { swingLength: 30 } }])
  expect(chart.smcResult).not.toBeNull()
})

test('a tick inside the forming bar, or a display option, is nothing new to ChanLun', async () => {
  const { scheduler, showAll, settle, tick, asked, chart } = open()
  showAll()
  await settle()
  tick(200)
  scheduler.setChanLun(true, { showFenxings: true })
  await settle()
  // The tick changes the bars' version, which the first three compare. ChanLun compares its last
  // closed bar, and `showFenxings` is no part of its structural key, so it is asked just once.
  expect(['smc', 'mainforce', 'dowtheory', 'chanlun'].map((type) => asked(type).length)).toEqual([2, 2, 2, 1])
  expect(chart.chanlunResult?.runtime).toMatchObject({ bars: 499, timeframe: '5m' })
})

test('ticks void no slow answer: it shows, and then the newest bars go out', async () => {
  const { scheduler, bars, tick, asked, answer, chart, pendingReports } = open()
  scheduler.setSMC(true)
  scheduler.setChanLun(true)
  await wait()
  // The chart now holds 501 bars with the last one forming, so the closed count goes from 499 to
  // 500.
  bars.append(forming(CANDLES[600]!))
  for (const close of [200, 201, 202]) {
    tick(close)
    await wait()
  }
  expect([asked('smc').length, asked('chanlun').length]).toEqual([1, 1])

  await answer()
  expect(chart.smcResult).not.toBeNull()
  // The late answer still covers 499 bars. It is shown because an appended bar changes the tail of
  // the question and not its premises.
  expect(chart.chanlunResult?.runtime?.bars).toBe(499)
  await answer()
  expect(chart.chanlunResult?.runtime?.bars).toBe(500)
  // The lane reports the end of the first run before it starts the waiting one, hence the false in
  // the middle.
  expect(pendingReports).toEqual([true, false, true, false])
})

test.each<{ name: string; change: (opened: ReturnType<typeof open>) => void; isAskedAgain: boolean }>([
  { name: 'it was switched off', change: ({ scheduler }) => scheduler.setChanLun(false), isAskedAgain: false },
  { name: 'all was cancelled', change: ({ scheduler }) => scheduler.cancelAllPending(), isAskedAgain: false },
  { name: 'the chart is gone', change: ({ scheduler }) => scheduler.dispose(), isAskedAgain: false },
  { name: 'the bars have moved', change: ({ bars }) => bars.prepend(CANDLES.slice(0, 100)), isAskedAgain: true },
  {
    name: 'the strokes are others',
    change: ({ scheduler }) => scheduler.setChanLun(true, { biProfile: 'czsc' }),
    isAskedAgain: true,
  },
])('a late answer is not shown when $name', async ({ change, isAskedAgain }) => {
  const opened = open()
  const { scheduler, chart, answer, settle, pendingReports } = opened
  scheduler.setChanLun(true)
  await wait()
  change(opened)
  // In the case of the moved bars nobody has called the scheduler. The lane finds the changed
  // premises as this answer comes in, and makes the new request itself.
  await answer()
  expect(chart.chanlunResult).toBeNull()

  await settle()
  expect(chart.chanlunResult !== null).toBe(isAskedAgain)
  expect(pendingReports.at(-1)).toBe(false)
})

test('older bars move every index of ChanLun, and drop the other results', async () => {
  const { scheduler, showAll, settle, chart } = open()
  showAll()
  await settle()
  // A plain `index` counts as a bar index only beside a `time`; elsewhere it has to stay as it is.
  const isBarIndex = (key: string, owner: object) =>
    /^(start|end|high|low|currentEnd)Index$/.test(key) || (key === 'index' && 'time' in owner)
  // The replacer must be a `function`, since JSON.stringify passes the object that owns the key as
  // `this`.
  const expected = JSON.stringify(chart.chanlunResult, function (this: object, key, value: number) {
    return isBarIndex(key, this) ? value + 100 : value
  })
  scheduler.shiftResults(100)
  expect(JSON.parse(JSON.stringify(chart.chanlunResult))).toEqual(JSON.parse(expected))
  expect(chart).toMatchObject({ smcResult: null, mainForceResult: null, dowTheoryResult: null })
})

test.each([
  { count: 13, analysed: 10 },
  { count: 12, analysed: 12 },
])('of $count replayed bars with three forming, ChanLun reads $analysed', async ({ count, analysed }) => {
  // Of 13 bars the 10 closed ones are enough. Of 12 only 9 are closed, which is below the minimum,
  // so the forming bars are read too.
  const { scheduler, settle, chart, asked } = open()
  const replayed = CANDLES.slice(0, count).map((candle, i) => (i >= count - 3 ? forming(candle) : candle))
  scheduler.setChanLun(true)
  scheduler.setAdvancedIndicatorCandles(replayed)
  await settle()
  // A new array with the same candles must not lead to a second question.
  scheduler.setAdvancedIndicatorCandles([...replayed])
  await settle()
  expect(asked('chanlun')).toHaveLength(1)
  expect(chart.chanlunResult?.runtime?.bars).toBe(analysed)

  scheduler.setAdvancedIndicatorCandles(null)
  await settle()
  expect(chart.chanlunResult?.runtime?.bars).toBe(499)
})

test('Dow theory is calculated again with its reference index', async () => {
  const { scheduler, settle, chart } = open()
  scheduler.setDowTheory(true)
  await settle()
  // The reference index is among the premises of the question, so the result already shown does
  // not answer the new one.
  scheduler.setDowTheoryReferenceIndex(CANDLES, '000001.SH')
  await settle()
  expect(chart.dowTheoryResult?.indexConfirmation?.refIndexSymbol).toBe('000001.SH')
})

test('when the workers die, the page calculates all four, and refines ChanLun', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  const { showAll, crashAll, chart } = open()
  showAll()
  await wait()
  crashAll()
  // The fallback loads the engines through a dynamic import, which the fake clock does not
  // control, so the check has to wait for it.
  await eventually(() => {
    expect([chart.smcResult, chart.mainForceResult, chart.dowTheoryResult]).not.toContain(null)
    const { index, explain } = chart.chanlunResult!.buySellPoints[0]!
    expect(explain.runtime?.source).toBe('local-main')
    expect(explain.confirmedAt!.index).toBeGreaterThan(index)
  })
})
