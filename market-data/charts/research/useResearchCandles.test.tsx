/*
 * Renders the hook on one chart with three bars and checks which bars it hands out when live, in
 * replay and in a drill. The chart's bars, the replay position and the revealed future sit in
 * separate stores, and the tests change them one at a time to see whether the result follows.
 */
import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import { barAt, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { useResearchCandles } from './useResearchCandles.ts'
import { revealedTrainingCandles, useTrainingFutureStore, type RevealedFuture } from './useTrainingFutureStore.ts'

const REVEALED: RevealedFuture = { chartId: 'chart-0', timeframe: '1D', boundaryTime: 2, candles: [barAt(7), barAt(8)] }

async function openChart() {
  workspace().setCurrentSymbol(usStock('AAPL'))
  // The second bar closes at 12 and the others at 10, which lets the replay test tell a finished
  // bar from a partial one.
  chartSnapshotStore.commitSnapshot('chart-0', [barAt(1), barAt(2, 12), barAt(3)])
  const { result, act } = await renderHook(() => useResearchCandles('chart-0'))
  return { result, act, times: () => result.current.candles.map(({ time }) => time) }
}

test('a live chart gives its bars, in a new list for each change', async () => {
  const { result, act } = await openChart()
  const before = result.current
  // Nothing is replayed here, so the revealed bars 7 and 8 must not appear in the list.
  await act(() => useTrainingFutureStore.getState().setTrainingRevealed(REVEALED))
  await act(() => void chartSnapshotStore.patchTail('chart-0', [barAt(3, 11)]))
  expect(result.current).toMatchObject({ candles: [{}, {}, { close: 11 }], replay: false, ready: true })
  // The patch closes at 11, yet the list taken earlier keeps 10: a change must not write into a
  // list already handed out.
  expect(before.candles.at(-1)!.close).toBe(10)
})

test('a replayed chart gives only what has been shown, and live prices do not wake it', async () => {
  const { result, act } = await openChart()
  await act(() => workspace().setReplayMode(true))
  expect(result.current).toEqual({ candles: [], replay: true, ready: false, partialTail: false })
  // Index 1 with step 0 shows the second bar only as it began, so its high and close are 10 and
  // the final 12 stays hidden.
  await act(() => workspace().setReplayIndex(1, 0))
  const view = result.current
  expect(view).toMatchObject({ candles: [{ time: 1 }, { time: 2, high: 10, close: 10 }], partialTail: true })
  await act(() => void chartSnapshotStore.patchTail('chart-0', [barAt(4)]))
  // The same object, not just an equal one, shows that the live bar caused no new result.
  expect(result.current).toBe(view)
})

// Each later row spoils one condition. Index 1 ends at the bar of time 2, so a boundary of 3 does
// not match.
test.each([
  { name: 'that continue it are added', change: {}, times: [1, 2, 7, 8] },
  { name: 'of another chart are not', change: { chartId: 'chart-1' }, times: [1, 2] },
  { name: 'of another timeframe are not', change: { timeframe: '5m' }, times: [1, 2] },
  { name: 'that follow another bar are not', change: { boundaryTime: 3 }, times: [1, 2] },
])('in a drill, revealed bars $name', async ({ change, times: expected }) => {
  const { act, times } = await openChart()
  await act(() => {
    workspace().setReplayMode(true)
    workspace().setReplayTrainingMode(true)
    workspace().setReplayIndex(1)
    useTrainingFutureStore.getState().setTrainingRevealed({ ...REVEALED, ...change })
  })
  expect(times()).toEqual(expected)
})

test('a drill’s future shows at least one bar, and only behind the bar that it was dealt for', () => {
  // A count of 0 still reveals the first bar, 7, but not 8.
  const future = { chartId: 'chart-0', endTime: 2, candles: REVEALED.candles, revealCount: 0 }
  expect(revealedTrainingCandles(future, 'chart-0', barAt(2))).toEqual([barAt(7)])
  expect(revealedTrainingCandles(future, 'chart-0', barAt(3))).toBeNull()
})
