/*
 * Runs a chart controller on a manual clock and with fake parts, and checks what it leaves behind,
 * what it tells its host and when it asks for a frame. `openTestChart` supplies the chart together
 * with its clock, viewport and context. Frames are run by the tests, through `frame` or `settle`,
 * so the state between a change and its frame can be looked at. Two tests build the controller
 * directly, because they watch the constructor itself.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { generateBars } from './bars/generateBars.testing.ts'
import { ChartController } from './ChartController.ts'
import type { RenderWorkerEvents } from './ChartControllerOptions.ts'
import { ManualClock } from './context/ManualClock.testing.ts'
import { VOLUME_PANEL_TYPE } from './frames/layout/SubPanel.ts'
import { FakeDrawings } from './input/drawings/FakeDrawings.testing.ts'
import { mouseOn } from './input/hands.testing.ts'
import { openTestChart, type TestChart } from './openTestChart.testing.ts'

failOnLeaks()

function fling(opened: TestChart): void {
  mouseOn(opened).fling()
}

test.each<{ name: string; start: (opened: TestChart) => void }>([
  { name: 'with a frame due', start: ({ chart }) => chart.render() },
  { name: 'during a coast', start: fling },
  { name: 'with a resize due', start: ({ setPixelRatio }) => setPixelRatio(2) },
  {
    name: 'during a frame',
    start: ({ chart, context, frame }) => {
      // Destroys the chart from inside its own draw, so the rest of that frame runs on a destroyed
      // chart. The two calls in the test body are then the second and third.
      vi.spyOn(context.renderers.highlightPass, 'draw').mockImplementation(() => chart.destroy())
      chart.render()
      frame()
    },
  },
])('destroyed $name, and again, a chart leaves nothing behind', ({ start }) => {
  const opened = openTestChart({ parts: { drawingManager: () => new FakeDrawings() } })
  const { chart, clock, container } = opened
  start(opened)
  chart.destroy()
  chart.destroy()
  // From here on the calls reach a destroyed chart, and none may book a frame or timer or put a
  // canvas back.
  chart.setCandles(opened.bars)
  chart.setShowVolume(true)
  opened.setSize(300, 300)
  opened.setPixelRatio(3)
  expect([clock.frames.size, clock.timers.size, container.children.length]).toEqual([0, 0, 0])
})

test('a destroyed chart holds no bars, results, levels or comparisons', () => {
  const { chart, context, bars, viewport } = openTestChart()
  context.overlayIndicators = [{ result: { type: 'MA', values: {} } }]
  chart.setSupportResistanceLines([{ price: 100, type: 'support' }])
  chart.setComparisonSeries([{ id: 'a', label: 'A', color: 'red', market: 'US', code: 'AAPL', candles: bars }])
  chart.destroy()
  expect(context).toMatchObject({ overlayIndicators: [], supportResistanceLines: [], comparisonSeries: [] })
  expect(chart.hasComparisonSeries()).toBe(false)
  expect(viewport.getAllCandles()).toHaveLength(0)
})

test('an operation of a forgotten part is logged once; one of a part that is still loading is not', () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => error.mockRestore())
  const { chart, context } = openTestChart({ parts: { scripts: () => undefined } })
  // No `analyses` part was given, so both calls have nothing to act on, but only the first may
  // log. `scripts` returned undefined, which counts as still loading, and its call stays silent.
  chart.setSMC(true)
  chart.setSMC(false)
  chart.clearScriptResults()
  expect(error.mock.calls.map((call) => call.join(' '))).toEqual([expect.stringMatching(/setSMC.*parts\.analyses/)])

  const scripts = { clearScriptResults: vi.fn(), dispose: vi.fn() }
  context.adoptPart('scripts', scripts as never)
  // The call made before the part arrived is not replayed: the chart gets two calls, the part one.
  chart.clearScriptResults()
  chart.destroy()
  expect(scripts.clearScriptResults).toHaveBeenCalledOnce()
  expect(scripts.dispose).toHaveBeenCalledOnce()
})

test.each([
  { name: 'no 2D context', message: 'Failed to get 2D context', hasContext: false },
  { name: 'a failing part', message: 'no scripts', hasContext: true },
])('with $name the constructor throws and leaves no canvas', ({ message, hasContext }) => {
  const getContext = vi.spyOn(HTMLCanvasElement.prototype, 'getContext')
  onTestFinished(() => getContext.mockRestore())
  if (!hasContext) getContext.mockReturnValue(null)
  const container = document.createElement('div')
  // This part would fail in both rows. The first row still expects the message about the context,
  // so that failure has to be met before the parts are made.
  const scripts = () => {
    throw new Error('no scripts')
  }
  expect(() => new ChartController({ container, theme: CLASSIC_DARK_THEME, parts: { scripts } })).toThrow(message)
  expect(container.children.length).toBe(0)
})

test('a fling coasts, and then the frames end', () => {
  const onPanEnd = vi.fn()
  const opened = openTestChart({ onPanEnd })
  const start = opened.viewport.getStartIndex()
  fling(opened)
  opened.settle()
  expect(opened.viewport.getStartIndex()).toBeLessThan(start)
  expect(onPanEnd).toHaveBeenCalledOnce()
})

test('a setting that changes nothing asks for no frame, and a missing part answers none', () => {
  const { chart, clock } = openTestChart()
  chart.setLegendContext({ conceptName: ' ' })
  // Runs off the frames due so far, so that a frame counted at the end comes from the calls below.
  clock.settle()
  // Two blanks count the same as one, and NaN the same as no value.
  chart.setLegendContext({ conceptName: '  ', conceptMoneyFlowWan: NaN })
  chart.setShowGrid(true)
  chart.setScaleType('linear')
  chart.setReplayMode(false)
  chart.setResonanceMarks([], false, 0.2)
  chart.resize()
  expect(chart.getChanLunResult()).toBeUndefined()
  expect(clock.frames.size).toBe(0)
  expect(chart.getContext().resonanceThreshold).toBe(0.5)
})

test('the host hears of each new panel layout once', () => {
  const onSubPanelLayoutChange = vi.fn()
  const { chart } = openTestChart({ onSubPanelLayoutChange })
  chart.setShowVolume(true)
  chart.setSubPanelHeightRatios({ [VOLUME_PANEL_TYPE]: 0.3 })
  // The ratio moves by 0.0004, too little for a new layout, so the host is not called.
  chart.setSubPanelHeightRatios({ [VOLUME_PANEL_TYPE]: 0.3004 })
  expect(chart.getMainPaneInsets().bottom).toBe(150 + 4 + 30)
  chart.setChartType('renko')
  // Four changes make three calls: the volume panel at 90 px, the same panel at 150 px for the
  // ratio of 0.3, and an empty list once the chart is renko.
  expect(onSubPanelLayoutChange.mock.calls).toMatchObject([[[{ height: 90 }]], [[{ top: 320, height: 150 }]], [[]]])
})

test('drawings are redrawn only when the view moves, the heavy ones after the gesture', () => {
  const drawings = new FakeDrawings()
  const { chart, context, viewport, container, frame } = openTestChart({ parts: { drawingManager: () => drawings } })
  expect(container.children[1]).toBe(context.canvasManager.ensureLayer('drawing').canvas)
  drawings.syncPixelCoordinates.mockClear()
  drawings.render.mockClear()
  // Each row is one frame. The second pans during a drag and syncs without the heavy drawings. The
  // fourth has no pan, but the drag has ended, so the heavy ones catch up. The other three change
  // nothing and sync nothing.
  for (const [isDragging, dx] of [
    [false, 0],
    [true, 50],
    [true, 0],
    [false, 0],
    [false, 0],
  ] as const) {
    context.isDragging = isDragging
    if (dx) viewport.pan(dx)
    chart.render()
    frame()
  }
  expect(drawings.syncPixelCoordinates.mock.calls.map(([, options]) => options)).toEqual([
    { skipHeavy: true },
    { skipHeavy: false },
  ])
  expect(drawings.render).toHaveBeenCalledTimes(2)
})

test('a worker gets the untouched main canvas, and a frame at once after a new size', () => {
  const bridge = { capture: vi.fn(), render: vi.fn(), dispose: vi.fn() }
  // `transferControlToOffscreen` throws on a canvas that already has a context, so the bridge is
  // returned only if nobody has asked this canvas for one.
  const workerBridge = ({ canvas }: { canvas: HTMLCanvasElement }) => canvas.transferControlToOffscreen() && bridge
  const { chart, setSize } = openTestChart({ useWorker: true, parts: { workerBridge } })
  bridge.render.mockClear()
  // The test runs no frame after this, so the one render has to come from the resize itself.
  setSize(600, 400)
  chart.destroy()
  expect(bridge.render).toHaveBeenCalledOnce()
  expect(bridge.dispose).toHaveBeenCalledOnce()
})

test.each([
  { name: 'is missing', workerBridge: undefined },
  {
    name: 'fails at once, twice',
    // Both errors arrive while the constructor is still running, before the host holds a chart.
    // The host is therefore told later, by the clock, and once for the two.
    workerBridge: (_: unknown, events: RenderWorkerEvents) => {
      events.onFatalError()
      events.onFatalError()
      return { capture: vi.fn(), render() {}, dispose() {} }
    },
  },
])('when the worker $name, the host hears once, after construction', ({ workerBridge }) => {
  const onWorkerFallback = vi.fn()
  const clock = new ManualClock()
  const container = document.createElement('div')
  const chart = new ChartController({
    container,
    theme: CLASSIC_DARK_THEME,
    clock,
    useWorker: true,
    parts: { workerBridge },
    onWorkerFallback,
  })
  onTestFinished(() => chart.destroy())
  expect(onWorkerFallback).not.toHaveBeenCalled()
  clock.advance(1000)
  expect(onWorkerFallback).toHaveBeenCalledOnce()
})

test('a host can tell a view that another chart has set from one of its own', () => {
  const wasExternal: boolean[] = []
  const { chart, bars } = openTestChart({
    onViewportChange: () => wasExternal.push(chart.isApplyingExternalViewport()),
  })
  chart.setExternalRangeByTime(bars[100]!.time, bars[150]!.time)
  chart.resetView()
  expect(wasExternal).toEqual([true, false])
})

test('the price axis makes room for long prices and gives it back, with the latest bar in view', () => {
  const { chart, context, viewport, settle } = openTestChart()
  const usual = chart.getMainPaneInsets().right
  chart.setSymbol('DUST/USDT', 'Dust', 'FX')
  chart.setCandles(generateBars({ count: 300, price: 2e-8 }))
  settle()
  const plotRight = 800 - chart.getMainPaneInsets().right
  expect(Math.min(...context.renderers.gridRenderer.getPriceAxisLabels().map(({ x }) => x))).toBeGreaterThan(plotRight)
  expect(viewport.indexToX(viewport.getEndIndex())).toBeLessThan(plotRight)
  // The last of the 300 bars has index 299, so the view still reaches past it.
  expect(viewport.getEndIndex()).toBeGreaterThan(299)

  chart.setSymbol('AAPL', 'Apple', 'US')
  chart.setCandles(generateBars({ count: 300 }))
  // Read without settling, so the narrower axis must be there as soon as the candles are set.
  expect(chart.getMainPaneInsets().right).toBe(usual)
})
