/*
 * Opens and leaves reviews on the real stores and checks what the review chart shows meanwhile and
 * afterwards. The cases cover hidden questions, a review opened over another, and an instrument
 * that replaces a review.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { openTestRun } from '#packages/core/training/training.testing.ts'
import type { DrillReview } from '#packages/core/wire/drills.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { getActiveDrillReview } from '#state/workspace/replay/useDrillReviewStore.ts'
import { blindQuestionOf } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { eventually } from '#tools/testing/eventually.ts'
import { exitDrillReview, REVIEW_CHART_ID, startDrillReview } from './drillReviewSession.ts'

// Gives fetch back after each test, since every test here replaces it.
afterEach(() => vi.unstubAllGlobals())

/**
 * A finished question on three bars of 15m. The number goes into the session id and the stock's
 * code, so two reviews can be told apart.
 */
function reviewOf(questionNo: number): DrillReview {
  const { source, startIndex, ...run } = openTestRun([10, 11, 12])
  const symbol = { code: `60000${questionNo}`, name: `Stock ${questionNo}`, market: 'SH' } as const
  return {
    id: `session-${questionNo}`,
    status: 'finished',
    questionNo,
    official: false,
    market: 'SH',
    symbol,
    timeframe: '15m',
    adjust: 'none',
    priceScale: 100,
    startIndex: 0,
    bars: { from: 0, items: [...source.candles] },
    run: { ...run, startIndex },
    futureBars: [],
    records: [],
    finishedAt: 0,
    durationMs: 0,
  }
}

test.each([
  { name: 'names its instrument', symbol: reviewOf(3).symbol, hiddenNo: undefined },
  {
    name: 'stays hidden with its dates while others play it',
    symbol: { name: '', code: 'Q3', market: 'SH' },
    hiddenNo: 3,
  },
] as const)('a reviewed question $name', ({ symbol, hiddenNo }) => {
  // A request that never settles keeps the network out of the test: no answer can change the
  // stores halfway.
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  startDrillReview({ review: { ...reviewOf(3), symbol }, mode: 'static' })
  expect(blindQuestionOf(0)?.questionNo).toBe(hiddenNo)
  // The stores outlive a single case, so each one has to leave its review.
  exitDrillReview()
})

/**
 * Reads the store at the moment of the call, which lets eventually ask again until the value
 * arrives.
 */
const shownCode = () => useAppStore.getState().getChartSession(REVIEW_CHART_ID).symbol?.code

test('a review that is opened on top of another takes its place, and leaves for what stood before both', async () => {
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  await selectChartSymbol({ code: '600519', name: 'Own', market: 'SH', type: 'stock' }, { trusted: 'restore' })
  expect(startDrillReview({ review: reviewOf(1), mode: 'static' })).toBe(true)
  // The second review starts without leaving the first, so the return point must still be the
  // stock from before both.
  expect(startDrillReview({ review: reviewOf(2), mode: 'static' })).toBe(true)
  // While under review the chart carries the question's code, Q2, and not the stock's 600002.
  expect({ active: getActiveDrillReview()?.sessionId, code: shownCode() }).toEqual({ active: 'session-2', code: 'Q2' })
  exitDrillReview()
  expect(getActiveDrillReview()).toBeNull()
  // The review ends at once, but the earlier symbol comes back later, hence the wait.
  await eventually(() => expect(shownCode()).toBe('600519'))
})

test('an instrument that is opened in place of a review has the timeframe of before', async () => {
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  await selectChartSymbol({ code: '600519', name: 'Own', market: 'SH', type: 'stock' }, { trusted: 'restore' })
  useAppStore.getState().setTimeframe('1h')
  startDrillReview({ review: reviewOf(1), mode: 'static' })
  // Makes sure that the review did change the timeframe; otherwise finding 1h at the end would
  // prove nothing.
  expect(useAppStore.getState().timeframe).not.toBe('1h')
  await selectChartSymbol({ code: '000001', name: 'Other', market: 'SZ', type: 'stock' }, { trusted: 'restore' })
  await eventually(() => {
    const { timeframe } = useAppStore.getState()
    // Both are compared together, so the new instrument and the old timeframe must hold at the
    // same moment.
    expect({ code: shownCode(), timeframe }).toEqual({ code: '000001', timeframe: '1h' })
  })
})
