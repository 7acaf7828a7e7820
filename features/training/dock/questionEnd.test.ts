/*
 * Checks what can be done after a question has ended while the chart shows weeks: going on,
 * beginning anew, or making the last trade again. The main rule tested is that the chart stops at
 * the last week that was over at the reached day, while the exact day is kept as the reached time.
 * The same 25 daily bars feed two setups, one with mocked service answers and an external feed,
 * the other played from the replay snapshot. Tests await the language and the workspace first,
 * then open a dock through `prepare`, which also cleans up.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { useConfirmStore } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { attachDrillFeed } from '#features/training/feed/externalChartFeed.ts'
import { aggregateBarsToTimeframe } from '#features/training/session/barBuckets.ts'
import { drillApi } from '#features/training/session/drillApi.ts'
import { applyDrillView, questionSymbol } from '#features/training/session/drillViewStore.ts'
import { setReplaySnapshotFromTraining } from '#features/training/start/setReplaySnapshotFromTraining.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { openTestRun } from '#packages/core/training/training.testing.ts'
import type { DrillReview, DrillSessionView } from '#packages/core/wire/drills.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { continueQuestion, hasLaterBars, redoQuestion } from './questionEnd.ts'
import { TrainingDock } from './TrainingDock.ts'

/**
 * The getter itself, not a snapshot, so each call reads the current state.
 */
const workspace = useAppStore.getState
const CHART_ID = 'chart-0'
/**
 * `Date.UTC` counts months from 0, so 5 is June.
 */
const MONDAY = Date.UTC(2024, 5, 17)
const SESSION_MS = 7 * 3_600_000

/** Five weeks from a Monday on, without holidays. The question begins on the second Tuesday and ends on the third Wednesday. */
const { source } = openTestRun(Array.from({ length: 25 }, (_bar, index) => [10, 11, 9, 10 + index / 100]))
const DAYS = source.candles.map((bar, index) => {
  // Five bars fill a week and the weekend is skipped. Index 6 gives 1 * 7 + 1 = 8 days after the
  // first Monday, a Tuesday, and index 12 gives 2 * 7 + 2 = 16, a Wednesday.
  const time = MONDAY + (Math.floor(index / 5) * 7 + (index % 5)) * DAY_MS
  return { ...bar, time, endTime: time + SESSION_MS }
})
/**
 * Indexes into `DAYS`, both inclusive.
 */
const [START, END] = [6, 12]
const OWN_FACTS = { chartId: CHART_ID, symbol: source.symbol, authority: null, noMoreHistory: true }

/** The service has played a question, and its chart shows weeks. */
function endServiceQuestion(): TrainingDock {
  // Bars 0 to 12 count as played. The other twelve are handed out as `futureBars` by the review.
  const played = DAYS.slice(0, END + 1)
  const run = { ...openTestRun([10, 10]), status: 'finished', cursor: END }
  const facts = { id: 'question', status: 'finished', market: 'SH', timeframe: '1d', startIndex: START }
  const view = { ...facts, assetType: 'stock', rounds: [], run, bars: { from: 0, items: played } }
  const review = { ...facts, symbol: source.symbol, records: [], bars: view.bars, futureBars: DAYS.slice(END + 1) }
  vi.spyOn(drillApi, 'review').mockResolvedValue(review as unknown as DrillReview)
  vi.spyOn(drillApi, 'viewBars').mockResolvedValue({ items: [] } as never)
  applyDrillView(CHART_ID, view as unknown as DrillSessionView)
  // Thirteen days make three weeks, the last with just Monday to Wednesday. The feed starts with
  // its cursor on that unfinished week, which the actions under test have to leave.
  const candles = aggregateBarsToTimeframe(played, '1w')
  const symbol = questionSymbol(view as unknown as DrillSessionView)
  attachDrillFeed(CHART_ID, { symbol, timeframe: '1w', candles, cursorIndex: candles.length - 1 })
  return new TrainingDock('random')
}

/** One that the page plays by itself, day by day. */
function openOwnQuestion(candles = DAYS): TrainingDock {
  workspace().setReplayMode(true)
  workspace().setReplayTrainingMode(true)
  setReplaySnapshotFromTraining({ ...OWN_FACTS, timeframe: '1d', candles, cursorIndex: START })
  return new TrainingDock('random')
}

/**
 * Shows the whole sample in weeks. The cursor can lie days before `reachedTime`: for day 12 it is
 * on the second week, though Wednesday of the third has been reached.
 */
function changeToWeeks(reached: number): void {
  const candles = aggregateBarsToTimeframe(DAYS, '1w')
  const { endTime: reachedTime } = DAYS[reached]!
  setReplaySnapshotFromTraining({
    ...OWN_FACTS,
    timeframe: '1w',
    candles,
    cursorIndex: weekBefore(reached),
    reachedTime,
  })
}

function endOwnQuestion(): TrainingDock {
  const dock = openOwnQuestion()
  changeToWeeks(END)
  return dock
}

/** The last week that was over when that day was. */
const weekBefore = (day: number) => Math.floor((day + 1) / 5) - 1

function prepare(open: () => TrainingDock): TrainingDock {
  // Has to be in place before the dock is created, and stays until the dock has been disposed of.
  vi.stubGlobal('window', new EventTarget())
  const dock = open()
  onTestFinished(() => {
    dock.dispose()
    vi.restoreAllMocks()
    vi.unstubAllGlobals()
  })
  return dock
}

// Going on keeps the day on which the question ended, beginning anew returns to its start. Both
// must hold for either source of the question.
test.each([
  { name: 'going on after a question of the service', end: endServiceQuestion, act: continueQuestion, reached: END },
  { name: 'a question of the service begun anew', end: endServiceQuestion, act: redoQuestion, reached: START },
  { name: 'going on after one of the page', end: endOwnQuestion, act: continueQuestion, reached: END },
  { name: 'one of the page begun anew', end: endOwnQuestion, act: redoQuestion, reached: START },
])('$name shows no week of which a day is still to come', async ({ end, act, reached }) => {
  await Promise.all([speak('en'), openWorkspace()])
  const dock = prepare(end)
  await act(dock)
  const { replayIndex, replayRebaseCutoffTime } = workspace()
  expect({ mode: dock.run!.mode, week: replayIndex, reachedTime: replayRebaseCutoffTime }).toEqual({
    mode: 'practice',
    week: weekBefore(reached),
    // Where days would go on.
    reachedTime: DAYS[reached]!.endTime,
  })
})

test('a question that ends with the last known bar can still be gone on with until there', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  // The cursor is at day 6 and the sample ends with day 12, so bars up to the question's own end
  // still follow.
  const dock = prepare(() => openOwnQuestion(DAYS.slice(0, END + 1)))
  expect(hasLaterBars(dock)).toBe(true)
})

test('nor does a last trade that is made again in weeks', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  const dock = prepare(() => openOwnQuestion())
  // The trade opens on the start day and is closed one day later. Making it again must lead back
  // to the day it was opened.
  await dock.stableQuickTarget(50)
  dock.playback.stepForward()
  await dock.quickClose()
  changeToWeeks(START + 1)
  dock.redoLastTrade()
  expect({ mode: dock.run!.mode, week: workspace().replayIndex }).toEqual({ mode: 'practice', week: weekBefore(START) })
})

test.each([
  { name: 'a question begun anew', act: redoQuestion },
  { name: 'one whose rounds are forgotten', act: resetTraining },
])('$name in weeks still ends on its last day', async ({ act }) => {
  await Promise.all([speak('en'), openWorkspace()])
  const dock = prepare(() => openOwnQuestion(DAYS.slice(0, END + 1)))
  changeToWeeks(START)
  await act(dock)
  const { endTime: reachedTime } = DAYS[START]!
  // Back in days, the snapshot now holds all 25 bars. The run must still end with day 12, not with
  // the last bar on offer.
  setReplaySnapshotFromTraining({ ...OWN_FACTS, timeframe: '1d', candles: DAYS, cursorIndex: START, reachedTime })
  expect(dock.run!.source.candles.at(-1)!.time).toBe(DAYS[END]!.time)
})

async function resetTraining(dock: TrainingDock): Promise<void> {
  // Not awaited yet, because the promise waits for the confirmation that the next line gives.
  // Awaiting it here would hang the test.
  const isDone = dock.resetTraining()
  useConfirmStore.getState().questions[0]!.resolve(true)
  await isDone
}
