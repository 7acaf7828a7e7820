// The time that a person waits: script and painting together. A pixel is read back after each frame, which makes the
// browser paint it. The peer is ECharts, with the same candles, volume, axes and lines.
import { BarChart, CandlestickChart, LineChart } from 'echarts/charts'
import { DataZoomInsideComponent, GridComponent } from 'echarts/components'
import { init, use as registerFeatures } from 'echarts/core'
import { CanvasRenderer } from 'echarts/renderers'
import { startLocaleCatalogLoad } from '#app/i18n/i18n.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import { ManualClock } from '#chart/engine/context/ManualClock.testing.ts'
import { BENCH_SIZE, VISIBLE_BARS } from '#chart/engine/series/bareCandleLoop.testing.ts'
import { bareIndicatorLoops } from '#chart/indicators/calculators/bareIndicatorLoops.testing.ts'
import { computeEntry, showEntries } from '#chart/indicators/computeEntry.testing.ts'
import { beginSignature, computeCandleSignature } from '#chart/indicators/engine/computeCandleSignature.ts'
import { indicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { indicatorParts } from '#chart/indicators/indicatorParts.testing.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'

const BAR_COUNT = 100_000
const INDICATORS = ['MA', 'BOLL', 'MACD']
const WARM_UP_FRAMES = 100
const candles = generateBars({ count: BAR_COUNT, volatility: 0.005 })

// Awaited before a chart is built, so that this load does not fall into a measurement.
await startLocaleCatalogLoad()
registerFeatures([BarChart, CandlestickChart, LineChart, DataZoomInsideComponent, GridComponent, CanvasRenderer])

// The empty list leaves volume alone and gives the peer two grids. With the indicators it has a
// third, for MACD.
for (const types of [[], INDICATORS]) {
  const ours = openChart(types)
  const name = `a pan step with ${types.join(', ') || 'volume alone'}, against ECharts`
  // The peer is built from our chart's bars and results, so both draw the same numbers. It is
  // built and warmed up before the comparison is called, which keeps that work out of the timing.
  await compareSpeed({ name, goal: 0.2, subject: ours.panStep, baseline: openPeer(ours) })
}

/**
 * Both tick measurements share this chart, so the second begins with the state that the first has
 * left.
 */
const { chart, bars, clock, entries, drawFrame, paint, moveLastBar } = openChart(INDICATORS)
const bare = bareIndicatorLoops(bars)
/**
 * One progress object serves all ticks, which is allowed as long as the bars change only at their
 * end. Here just the last bar moves.
 */
const closedBars = beginSignature()
await compareSpeed({
  name: 'a tick with the three indicators computed again, against its frame plus twice their plain loops',
  goal: 1,
  // The order matters: the bar moves first, then the signature is taken from the changed bars, and
  // the indicators are computed under that signature before the frame shows them.
  subject() {
    moveLastBar()
    const signature = computeCandleSignature(bars, closedBars)
    const compute = ({ type, config }: (typeof entries)[number]) =>
      indicatorEngine.calculate(type, bars, config!.params, 'bench', signature)
    showEntries(
      chart,
      entries.map((entry) => ({ ...entry, result: compute(entry) })),
    )
    drawFrame()
  },
  baseline() {
    for (let round = 0; round < 2; round++) for (const loop of [bare.MA, bare.BOLL, bare.MACD]) loop()
    clock.advance(1000)
    drawFrame()
  },
})
await compareSpeed({
  name: "all frames of one tick's glide, against one full frame",
  goal: 3,
  // The moved bar leaves frames waiting on the manual clock, and a frame may ask for another.
  // Running until none is left takes in the whole glide, with a pixel read after each frame.
  subject() {
    moveLastBar()
    while (clock.frames.size > 0) {
      clock.frame()
      paint()
    }
  },
  baseline: drawFrame,
})

function openContainer(): HTMLElement {
  const container = document.body.appendChild(document.createElement('div'))
  container.style.cssText = `width: ${BENCH_SIZE.width}px; height: ${BENCH_SIZE.height}px`
  return container
}

/**
 * The canvases are looked up once, so call this after the chart has created them. One that is
 * added later would not be read back.
 */
function painterOf(container: HTMLElement): () => void {
  const surfaces = [...container.querySelectorAll('canvas')].map((canvas) => canvas.getContext('2d')!)
  return () => surfaces.forEach((surface) => surface.getImageData(0, 0, 1, 1))
}

function openChart(types: string[]) {
  const container = openContainer()
  const clock = new ManualClock()
  const chart = new ChartController({
    container,
    clock,
    theme: CLASSIC_DARK_THEME,
    parts: indicatorParts(),
    showVolume: true,
  })
  chart.setSymbol('ETH/USDT', 'Ether', 'FX', 'crypto')
  chart.setTimeframe('1m')
  chart.setCandles(candles)
  const { viewport, renderPipeline } = chart.getContext()
  const bars = viewport.getAllCandles()
  const entries = types.map((type) => computeEntry(type, bars))
  showEntries(chart, entries)
  viewport.setRightEdgeWithCandleWidth(BAR_COUNT - 1, 1)

  // Panning and ticks count on the same number. After the 100 warm-up pans it stands at 100, which
  // is even, so the first tick closes at the low and the next one at the high.
  let steps = 0
  const paint = painterOf(container)
  const drawFrame = () => {
    renderPipeline.renderSync()
    paint()
  }
  const panStep = () => {
    // Steps 0 to 49 pan by 2 and steps 50 to 99 by -2, so a round of 100 adds up to no shift and a
    // long run does not wander off the data.
    viewport.pan(steps++ % 100 < 50 ? 2 : -2)
    drawFrame()
  }
  // High and low are passed on as they are, so the close swings between the two ends of the same
  // bar and no bar is added.
  const moveLastBar = () => {
    const last = bars.last!
    chart.updateLatestCandles([{ ...last, close: steps++ % 2 ? last.high : last.low }])
  }
  for (let frame = 0; frame < WARM_UP_FRAMES; frame++) panStep()
  return { chart, bars, clock, entries, drawFrame, paint, panStep, moveLastBar }
}

/** Returns the peer's pan step. */
function openPeer({ bars, entries }: ReturnType<typeof openChart>): () => void {
  const container = openContainer()
  const peer = init(container)
  // Top and height in percent.
  const grids = [
    [2, 60],
    [64, 14],
    [80, 16],
  ].slice(0, entries.length > 0 ? 3 : 2)
  // Each grid has one x axis and one y axis, created in the grids' order, so a single index names
  // all three.
  const onGrid = (index: number) => ({ xAxisIndex: index, yAxisIndex: index })
  const line = (values: ArrayLike<number>, grid: number) => ({
    type: 'line',
    data: Array.from(values),
    showSymbol: false,
    lineStyle: { width: 1 },
    ...onGrid(grid),
  })
  const columns = (values: ArrayLike<number>, grid: number) => ({
    type: 'bar',
    data: Array.from(values),
    large: true,
    barWidth: 1,
    ...onGrid(grid),
  })
  // Computed once, before any step is timed, so the peer's steps only draw the average.
  const volumeAverage = indicatorEngine.calculateOnValues(bars.volume, 'MA', { periods: [20] }).values['ma20']!
  // Characters 11 to 15 of an ISO string are the hour and minute in UTC. These labels repeat every
  // day, which is why the pan step names its bars by index.
  const times = candles.map(({ time }) => new Date(time).toISOString().slice(11, 16))
  // ECharts takes a candle as open, close, low, high. The first window, from 99 to 100 percent,
  // covers about the last 1,000 of the 100,000 bars, until the first pan step sets an exact one.
  peer.setOption({
    animation: false,
    backgroundColor: CLASSIC_DARK_THEME.colors.background,
    grid: grids.map(([top, height]) => ({
      outerBoundsMode: 'none',
      left: 0,
      right: 68,
      top: `${top}%`,
      height: `${height}%`,
    })),
    xAxis: grids.map((_, gridIndex) => ({
      type: 'category',
      data: times,
      gridIndex,
      show: gridIndex === grids.length - 1,
    })),
    yAxis: grids.map((_, gridIndex) => ({ scale: true, position: 'right', gridIndex })),
    dataZoom: [{ type: 'inside', xAxisIndex: grids.map((_, index) => index), start: 99, end: 100 }],
    series: [
      { type: 'candlestick', data: candles.map(({ open, close, low, high }) => [open, close, low, high]) },
      columns(bars.volume, 1),
      line(volumeAverage, 1),
      ...entries.flatMap(({ type, result }) =>
        Object.entries(result.values).map(([name, values]) =>
          type !== 'MACD' ? line(values, 0) : /^(dif|dea)$/.test(name) ? line(values, 2) : columns(values, 2),
        ),
      ),
    ],
  })
  let steps = 0
  const paint = painterOf(container)
  const panStep = () => {
    // The window's end runs from bar 99,999 down to 99,950 and then jumps back. Both ends are
    // inclusive, hence the + 1 that keeps VISIBLE_BARS bars in view.
    const endValue = BAR_COUNT - 1 - (steps++ % 50)
    peer.dispatchAction({ type: 'dataZoom', startValue: endValue - VISIBLE_BARS + 1, endValue })
    // ECharts would leave the drawing to the next animation frame. Drawing at once puts it inside
    // the timed step, before the pixel is read.
    peer.getZr().refreshImmediately()
    paint()
  }
  for (let frame = 0; frame < WARM_UP_FRAMES; frame++) panStep()
  return panStep
}
