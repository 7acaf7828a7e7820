/*
 * Drives the range selection through a mounted chart, simulated mouse drags and the panel's hook,
 * against the one shared `agentRangeSelection`. Two outcomes are compared throughout: the
 * highlight that the chart draws, and the range that a question would take with it. They may part,
 * since a choice can be kept while it can't be sent. Each test starts signed in, on a daily coin
 * chart that the published scope covers.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { userEvent } from 'vitest/browser'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { mouseOn } from '#chart/engine/input/hands.testing.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { loadBars, mountChart } from '#chart/host/mountChart.testing.tsx'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials, announceAuthIdentityChange, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { publishAgentChartScope } from './agentChartScope.ts'
import { agentRangeSelection } from './AgentRangeSelection.ts'
import { useAgentRangeSelection } from './useAgentRangeSelection.ts'

const COIN_ID = 'global.crypto.btc-usdt'
const BARS = generateBars({ count: 300, intervalMs: DAY_MS })

let chart: HostedChart

/**
 * What the chart draws, as bar indexes. `selectedRange` below tells what a question would carry,
 * as times.
 */
const highlight = () => chart.controller.getContext().patternHighlightRange
const error = () => agentRangeSelection.store.getState().error
const selectedRange = () => agentRangeSelection.captureContext()?.selectedRange

function signIn(userId: string) {
  adoptCredentials(userId, 'token')
  useAuthStore.setState({ isLoggedIn: true, isRestoring: false })
  // Announced last, so that whoever listens finds the new credentials and the new login state in
  // place.
  announceAuthIdentityChange('test')
}

async function nextFrame() {
  await new Promise(requestAnimationFrame)
}

/**
 * Both ends belong to the choice: a drag from 250 to 260 takes 11 bars. The viewport turns indexes
 * into pixels, so both bars have to be in view.
 */
function drag(fromIndex: number, toIndex: number) {
  const context = chart.controller.getContext()
  const mouse = mouseOn({ context, frame: () => {} })
  const at = (index: number) => ({ x: context.viewport.indexToX(index), y: 150 })
  mouse.drag(at(fromIndex), at(toIndex))
}

// The scope admits only this prefix and the daily interval, so the symbol needs an identifier
// under `global.crypto.` before any choice can begin. The context isn't there at once after the
// bars are loaded, hence the poll at the end.
beforeEach(async () => {
  signIn('ann')
  publishAgentChartScope({ markets: [{ idPrefixes: ['global.crypto.'], intervals: ['1d'] }] })
  chart = await mountChart(BARS, { useWorker: false })
  const { currentSymbol, setCurrentSymbol } = useAppStore.getState()
  setCurrentSymbol({ ...currentSymbol!, instrumentId: COIN_ID })
  loadBars(BARS)
  await expect.poll(() => agentRangeSelection.captureContext()).toMatchObject({ instrumentId: COIN_ID, interval: '1d' })
})

test('the question takes the bars over which the user has dragged', async () => {
  const { result, act } = await renderHook(() => useAgentRangeSelection('talk', false, () => {}))
  await act(() => result.current.begin())
  // While a choice is running there is no context at all, not merely one without a range, and the
  // error tells the user why.
  expect({ context: agentRangeSelection.captureContext(), error: error() }).toEqual({
    context: undefined,
    error: 'Finish choosing bars first, or cancel it.',
  })
  await act(() => drag(250, 260))
  expect({ view: result.current, sent: selectedRange() }).toMatchObject({
    view: { selecting: false, error: '', selection: { barCount: 11 } },
    sent: { fromMs: BARS[250]!.time, toMs: BARS[260]!.time },
  })

  // A second choice that is given up with Escape brings back the first one, 250 to 260, instead of
  // leaving nothing.
  await act(() => result.current.begin())
  await userEvent.keyboard('{Escape}')
  expect({ highlight: highlight(), selecting: result.current.selecting }).toMatchObject({
    highlight: { start: 250, end: 260 },
    selecting: false,
  })
  await act(() => result.current.clear())
  expect({ highlight: highlight(), sent: selectedRange() }).toEqual({ highlight: null, sent: undefined })
})

test('a selection belongs to its conversation, its chart and its user', async () => {
  const { result, act, rerender } = await renderHook((props?: { talk: string }) =>
    useAgentRangeSelection(props?.talk ?? 'one', false, () => {}),
  )
  await act(() => result.current.begin())
  await act(() => drag(250, 260))
  // The other conversation sees neither highlight nor range, yet the choice is only put aside:
  // going back to 'one' shows it again.
  await rerender({ talk: 'two' })
  expect({ highlight: highlight(), sent: selectedRange() }).toEqual({ highlight: null, sent: undefined })

  await rerender({ talk: 'one' })
  expect(highlight()).toMatchObject({ start: 250 })
  // Moves bars 250 to 260 out of view. The whole context is then withheld, so a question can't go
  // out silently without the range that the user chose.
  chart.controller.scrollToIndex(100)
  await nextFrame()
  expect({ sent: agentRangeSelection.captureContext(), error: error() }).toEqual({
    sent: undefined,
    error: 'The chosen bars are out of view. Scroll back to them, or clear the choice.',
  })

  // Another timeframe makes the choice unusable but doesn't drop it: the 11 bars remain, so the
  // user can go back to them. Only the change of user below removes it.
  useAppStore.getState().setTimeframe('1h')
  await expect.poll(error).toBe('The chosen bars belong to another chart. Go back to it, or clear the choice.')
  expect(result.current.selection).toMatchObject({ barCount: 11 })
  await act(() => signIn('ben'))
  expect(result.current.selection).toBeNull()
})

test('a panel that covers the chart closes for the choice, and comes back with its end', async () => {
  const onOpen = vi.fn()
  onTestFinished(eventBus.on('open-ai-panel', onOpen))
  const covering = await renderHook(() => useAgentRangeSelection('talk', false, () => {}))
  await covering.act(() => covering.result.current.begin())
  // Unmounting in the middle of a choice must not cancel it, since a covering panel has to go away
  // before the chart can be dragged on. The finished drag then asks for the panel through the
  // event, exactly once.
  await covering.unmount()
  drag(250, 260)
  expect(onOpen).toHaveBeenCalledOnce()
  const { result, unmount } = await renderHook(() => useAgentRangeSelection('talk', false, () => {}))
  expect(result.current.selection).toMatchObject({ barCount: 11 })
  // With the choice finished, closing the panel takes away both highlight and range, so no
  // question carries bars that the user can't see marked.
  await unmount()
  expect({ highlight: highlight(), sent: selectedRange() }).toEqual({ highlight: null, sent: undefined })
})

test('whoever returns to the panel without a choice has given it up', async () => {
  const covering = await renderHook(() => useAgentRangeSelection('talk', false, () => {}))
  await covering.act(() => covering.result.current.begin())
  await covering.unmount()
  // Mounting again without a drag ends the running choice. The context is available again, so the
  // user isn't left with a question that can't be sent.
  const { result } = await renderHook(() => useAgentRangeSelection('talk', false, () => {}))
  expect({ selecting: result.current.selecting, asked: agentRangeSelection.captureContext() }).toMatchObject({
    selecting: false,
    asked: { instrumentId: COIN_ID },
  })
})

test('bars that are added before the first or after the last one leave the choice as it is', async () => {
  loadBars(BARS.slice(100, 290))
  await nextFrame()
  const { result, act } = await renderHook(() => useAgentRangeSelection('talk', false, () => {}))
  await act(() => result.current.begin())
  // Puts 100 bars before and 10 after the 190 that were loaded when the choice began. Index 250
  // now means `BARS[250]`, which the expected `fromMs` confirms.
  loadBars(BARS)
  await nextFrame()
  await act(() => drag(250, 260))
  expect(result.current).toMatchObject({ error: '', selection: { barCount: 11, fromMs: BARS[250]!.time } })
})

test('bars that change under the drag end it', async () => {
  const { result, act } = await renderHook(() => useAgentRangeSelection('talk', false, () => {}))
  await act(() => result.current.begin())
  const mouse = mouseOn({ context: chart.controller.getContext(), frame: () => {} })
  mouse.down({ x: 300, y: 150 })
  // Dropping the first ten bars while the button is down shifts what each index means. The choice
  // ends with an error rather than with bars that the user never pointed at.
  loadBars(BARS.slice(10))
  await nextFrame()
  mouse.move({ x: 400, y: 150 })
  await act(() => mouse.up())
  expect(result.current).toMatchObject({
    selection: null,
    selecting: false,
    error: 'The bars changed while you chose. Choose them again.',
  })
})

test.each([
  {
    name: 'another timeframe',
    change: () => useAppStore.getState().setTimeframe('1h'),
    says: /not available on this interval|not ready/,
  },
  { name: 'no scope', change: () => publishAgentChartScope(undefined), says: /A-shares only/ },
  { name: 'signed out', change: () => clearInMemoryCredentials(), says: /Sign in/ },
])('a choice that the agent could not use never begins: $name', async ({ change, says }) => {
  change()
  // Called without the hook and read straight afterwards, so the refusal has to be there as soon
  // as `begin` returns.
  agentRangeSelection.begin()
  expect({ error: error(), selecting: agentRangeSelection.store.getState().selecting }).toEqual({
    error: expect.stringMatching(says),
    selecting: false,
  })
})
