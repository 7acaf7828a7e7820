/*
 * Checks bar replay through the workspace store: where the cursor stands, what is hidden, and what
 * a change of timeframe does to both. Before each test, the main chart gets three closed days and
 * replay is switched on, but no snapshot exists until the first `setReplayIndex` copies the bars.
 * The timeframe tests go through `switchTo` and compare the result of `position`. The last test
 * needs no store and checks the half-formed bar directly.
 */
import { beforeEach, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { barAt, collectToasts, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import type { ReplaceCandlesOptions } from '#state/workspace/sessions/sessionSlice.ts'
import { buildReplayPartialBar } from './replayBars.ts'
import { hiddenReasonKey, isReplayed } from './replaySlice.ts'

const MAIN = 'chart-0'

/** In these tests a day lasts 100 ms and an hour 25. */
const barsOf = (length: number, ...times: number[]) => times.map((time) => barAt(time, 10, { endTime: time + length }))
/**
 * The ends run from 200 to 350, so one hour ends exactly with the day at 100 (175 to 200) and
 * another with the day at 200 (275 to 300).
 */
const HOURS = barsOf(25, 175, 200, 225, 250, 275, 300, 325)

/**
 * The early rebase must leave the remembered moment alone: taken as an answer, the missing bars
 * would send the chart back to its old timeframe.
 */
function switchTo(timeframe: string, bars: Candle[], options: ReplaceCandlesOptions = {}): void {
  workspace().setTimeframe(timeframe)
  // The chart may ask before the bars are there.
  workspace().rebaseReplayToSession(MAIN)
  workspace().replaceChartSessionCandles(MAIN, bars, options)
  workspace().rebaseReplayToSession(MAIN)
}

function position() {
  const { replaySnapshot, replayIndex, replayCursorTime, timeframe } = workspace()
  return { timeframe, index: replayIndex, time: replayCursorTime, bars: replaySnapshot?.candles.length }
}

beforeEach(async () => {
  await speak('en')
  workspace().setCurrentSymbol(usStock('MSFT'))
  workspace().replaceChartSessionCandles(MAIN, barsOf(100, 100, 200, 300))
  workspace().setReplayMode(true)
})

test('the snapshot takes in earlier history but no live bars, and goes when replay ends', () => {
  // 99 is clamped to the newest bar, index 2. The bar prepended later moves it to 3, still at time
  // 300, while the live bar at 400 stays out of the copy.
  workspace().setReplayIndex(99)
  workspace().patchChartSessionTail(MAIN, barsOf(100, 400))
  workspace().prependChartSessionCandles(MAIN, barsOf(100, 0))
  workspace().extendReplayHistory()
  expect(position()).toEqual({ timeframe: '1d', index: 3, time: 300, bars: 4 })
  workspace().setReplayMode(false)
  workspace().setReplayIndex(1)
  expect(position()).toEqual({ timeframe: '1d', index: -1, time: null, bars: undefined })
})

test('a question begins before the newest bar, or it would be over at once', () => {
  workspace().chooseTrainingStart(true)
  workspace().setReplayIndex(2)
  expect(position()).toMatchObject({ index: 1, time: 200 })
  // The first move ended the choosing, so the same index now reaches the newest bar.
  workspace().setReplayIndex(2)
  expect(position()).toMatchObject({ index: 2, time: 300 })
})

test.each([
  { name: 'a closed day continues at its last hour', phase: -1, time: 275 },
  { name: 'a day that has only opened gives none of its hours away', phase: 0, time: 175 },
])('$name', ({ phase, time }) => {
  // The day at 200 ends at 300. Closed, it admits the hour from 275 to 300; at its open the cutoff
  // is 200, so the last hour is the one from 175.
  workspace().setReplayIndex(1, phase)
  switchTo('1h', HOURS)
  expect(position()).toMatchObject({ timeframe: '1h', time })
})

test('a longer timeframe never shows a bar that has not closed yet', () => {
  workspace().setReplayIndex(1)
  // The day reached ends at 300, but the second week ends only at 400, so the first one is shown.
  switchTo('1w', barsOf(200, 0, 200))
  expect(position()).toMatchObject({ timeframe: '1w', time: 0 })
})

test('a look at longer timeframes takes nobody back, unless they move there', () => {
  const weeks = barsOf(200, -200, 0, 200)
  const days = barsOf(100, -100, 0, 100, 200, 300)
  workspace().setReplayIndex(1)
  switchTo('1w', weeks)
  switchTo('1M', weeks)
  switchTo('1d', days)
  // Both longer series showed the bar at 0, which ends at 200, yet the reached time of 300 was
  // carried along.
  expect(position()).toMatchObject({ timeframe: '1d', time: 200 })

  switchTo('1w', weeks)
  // A move by the user drops the carried time. The week at -200 ends at 0, and so does the day at
  // -100.
  workspace().setReplayIndex(0)
  switchTo('1d', days)
  expect(position()).toMatchObject({ timeframe: '1d', time: -100 })
})

// The first two rows differ only in `noMoreHistory`, which picks the message. In the third, the
// hour at 275 ends at 300, and a bar that ends exactly at the floor is refused too.
test.each([
  { name: 'begins after the moment', begins: true, bars: HOURS.slice(1), toast: 'no bars' },
  { name: 'was not read as far back as the moment', bars: HOURS.slice(1), toast: 'could not be loaded' },
  { name: 'would land before the training began', index: 1, floor: 300, bars: HOURS, toast: 'since training began' },
])('the old timeframe returns when the new one $name', ({ index = 0, floor = null, begins = false, bars, toast }) => {
  const toasts = collectToasts()
  workspace().setReplayIndex(index)
  workspace().setReplayRebaseFloorTime(floor)
  const before = position()
  switchTo('1h', bars, { noMoreHistory: begins })
  expect({ position: position(), toasts }).toEqual({ position: before, toasts: [expect.stringContaining(toast)] })
})

test('the instrument counts as replayed from the cut to the end, also while its timeframe changes', () => {
  const isHidden = () => [usStock('MSFT'), usStock('AAPL')].map((stock) => isReplayed(workspace(), stock))
  expect(isHidden()).toEqual([false, false])
  workspace().setReplayIndex(1)
  expect(isHidden()).toEqual([true, false])
  // This drops the snapshot but keeps the cursor time, so the symbol must now come from the
  // chart's session.
  workspace().prepareReplaySeriesChange(MAIN, usStock('MSFT'), '1h')
  expect(isHidden()).toEqual([true, false])
  workspace().setReplayMode(false)
  expect(isHidden()).toEqual([false, false])
})

test('prices are hidden during the replay or during training', () => {
  workspace().setReplayIndex(1)
  expect(hiddenReasonKey(workspace())).toMatch('hiddenInReplay')
  workspace().setReplayTrainingMode(true)
  expect(hiddenReasonKey(workspace())).toMatch('hiddenInTraining')
})

test('training needs a single chart, and holds a position only while it is active', () => {
  workspace().setReplayTrainingMode(true)
  workspace().setReplayTrainingGuard({ hasPosition: true })
  expect(workspace()).toMatchObject({ replayTrainingMode: true, replayTrainingGuard: { hasPosition: false } })
  workspace().setReplayTrainingGuard({ active: true, hasPosition: true })
  workspace().setChartLayout({ rows: 2, cols: 1 })
  // With two charts, asking for training turns it off and clears the guard.
  workspace().setReplayTrainingMode(true)
  expect(workspace()).toMatchObject({
    replayTrainingMode: false,
    replayTrainingGuard: { active: false, hasPosition: false },
  })
})

test.each([
  { step: 0, last: { high: 10, low: 10, close: 10 } },
  { step: 1, last: { high: 14, low: 10, close: 14 } },
  { step: 2, last: { high: 14, low: 8, close: 8 } },
])('at step $step the last bar shows nothing of its future', ({ step, last }) => {
  const bar = { time: 2, open: 10, high: 14, low: 8, close: 12, volume: 5, turnover: 60, oi: 7, settle: 11 }
  // Strict equality also demands that `oi` and `settle` are absent, not merely undefined. The
  // final close of 12 appears at no step.
  expect(buildReplayPartialBar([barAt(1), bar, barAt(3)], 1, step)).toStrictEqual([
    barAt(1),
    { time: 2, open: 10, volume: 0, turnover: 0, ...last },
  ])
})
