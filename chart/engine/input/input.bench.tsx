/*
 * Measures what pointer moves cost on one chart with 100,000 bars, whose frames run when the
 * manual clock is told to. The order matters: a press starts a pan that lasts through the first
 * two comparisons, and its release must come before the crosshair is measured. The chart, the
 * clock and the `turn` counter are shared by all the measurements.
 */
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import { ManualClock } from '#chart/engine/context/ManualClock.testing.ts'
import { BENCH_SIZE } from '#chart/engine/series/bareCandleLoop.testing.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { compareSpeed, reportFigure } from '#tools/testing/compareSpeed.ts'

const BAR_COUNT = 100_000
const STEP_PX = 4

const container = document.body.appendChild(document.createElement('div'))
container.style.cssText = `position: fixed; top: 0; left: 0; width: ${BENCH_SIZE.width}px; height: ${BENCH_SIZE.height}px`
const clock = new ManualClock()
const chart = new ChartController({ container, clock, theme: CLASSIC_DARK_THEME })
chart.setTimeframe('1m')
chart.setCandles(generateBars({ count: BAR_COUNT }))
// The view ends in the middle of the data, so that a pan finds bars on both sides.
chart.getViewport().setRightEdgeWithCandleWidth(BAR_COUNT / 2, 1)
clock.settle()
const { canvas, viewport, renderPipeline, renderers, eventHandler } = chart.getContext()

const mouseEvent = (type: string, clientX: number, buttons = 1) =>
  new MouseEvent(type, { clientX, clientY: 200, buttons, bubbles: true })
/**
 * The two positions alternate, so the view swings by 4 px and does not drift off during a long
 * run.
 */
const moves = [mouseEvent('mousemove', 400 + STEP_PX), mouseEvent('mousemove', 400)]
let turn = 0

/** Handed to the handler, so that the browser's dispatch does not count. */
const panWith = (moveCount: number) => () => {
  const move = moves[turn++ % 2]!
  for (let i = 0; i < moveCount; i++) eventHandler.handleMouseMove(move)
  clock.frame()
}

canvas.dispatchEvent(mouseEvent('mousemove', 400, 0))
canvas.dispatchEvent(mouseEvent('mousedown', 400))
let directTurn = 0
await compareSpeed({
  name: 'a pan step from the mouse event to the finished frame',
  goal: 1.2,
  subject() {
    canvas.dispatchEvent(moves[turn++ % 2]!)
    clock.frame()
  },
  baseline() {
    // Swings by the same 4 px as the mouse does, but without any event handling.
    viewport.pan(directTurn++ % 2 ? STEP_PX : -STEP_PX)
    renderPipeline.renderSync()
  },
})
await compareSpeed({ name: '100 moves within one frame', goal: 1.2, subject: panWith(100), baseline: panWith(1) })
canvas.dispatchEvent(mouseEvent('mouseup', 400, 0))
clock.settle()

const { candlestickRenderer } = renderers
const drawCandles = candlestickRenderer.render.bind(candlestickRenderer)
let candlePasses = 0
// Wrapped after the pan comparisons, so that their candle passes are not counted.
candlestickRenderer.render = (chartType) => {
  candlePasses++
  drawCandles(chartType)
}
const hover = () => {
  // The x runs from 200 to 599 and starts again, so successive moves never share a position.
  canvas.dispatchEvent(mouseEvent('mousemove', 200 + (turn++ % 400), 0))
  clock.frame()
}
for (let i = 0; i < 100; i++) hover()
reportFigure({ name: 'candles drawn for 100 crosshair moves', value: candlePasses, goal: 0, unit: 'passes' })
await compareSpeed({
  name: 'a crosshair move against a whole frame',
  goal: 1,
  subject: hover,
  baseline: () => renderPipeline.renderSync(),
})
