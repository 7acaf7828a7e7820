/*
 * Times three costly updates of a chart: a replay step, a pointer move with a full legend, and a
 * tick in the intraday view. The replay step is compared with the same step over a short history,
 * the other two with a baseline that gets its texts or options ready-made. The three run one after
 * another, because they share the workspace store and the page.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import BaseChart from '#app/kit/business-chart/BaseChart.tsx'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { getKlineService } from '#market-data/bars/KlineService.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { barsOfDay } from '#packages/core/markets/bar-grid/barGrid.ts'
import { DAY_MS, dayOfDateKey, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { compareSpeed, median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { compareSymbolsStore } from './comparison/compareSymbolsStore.ts'
import { buildIntradayChartOption } from './intraday/buildIntradayChartOption.ts'
import { IntradayBarStore } from './intraday/IntradayBarStore.ts'
import { intradayIndicatorsOf } from './intraday/IntraDayChartView.tsx'
import { intradayScheduleOf } from './intraday/intraDayUtils.ts'
import { COIN, hoverBar, mountChart, unmountCharts } from './mountChart.testing.tsx'

/**
 * This is the store's getter and not a snapshot, so each call sees the state as it is then.
 */
const workspace = useAppStore.getState

await timeReplayStep()
await timeLegend()
await timeIntradayTick()

async function until(holds: () => unknown): Promise<void> {
  while (!holds()) await new Promise(requestAnimationFrame)
}

/** One chart serves both sides in turns. The jump from one to the other is not timed. */
async function timeReplayStep(): Promise<void> {
  const stepCount = 100
  workspace().setTimeframe('1m')
  // The longer side ends at index 20,000 + 100, so 21,000 bars leave enough room after the cursor.
  const { controller } = await mountChart(generateBars({ count: 21_000 }))
  workspace().setReplayMode(true)
  const show = async (index: number) => {
    workspace().setReplayIndex(index)
    // Lets waiting microtasks run before the drawing. The check below then proves that the chart
    // has this step's bars: with the cursor at index 1000 it must hold 1,001.
    await Promise.resolve()
    controller.getContext().renderPipeline.renderSync()
    if (controller.getViewport().getAllCandles().length !== index + 1)
      throw new Error('The step did not reach the chart')
  }
  const timeStepsFrom = async (behind: number) => {
    await show(behind)
    await new Promise(requestAnimationFrame)
    const startMs = performance.now()
    for (let step = 1; step <= stepCount; step++) await show(behind + step)
    return performance.now() - startMs
  }
  const ratios: number[] = []
  // Both sides of a ratio are timed right after each other, so a slow phase of the machine tends
  // to touch both. The median of nine ratios ignores single outliers.
  while (ratios.length < 9) ratios.push((await timeStepsFrom(20_000)) / (await timeStepsFrom(1000)))
  const name = 'a replay step with 20,000 bars behind the cursor, against 1,000'
  reportFigure({ name, value: median(ratios), goal: 1.5, unit: '×' })
  unmountCharts()
}

/** The legend is made to follow every move here. In use it follows at most twenty in a second. */
async function timeLegend(): Promise<void> {
  const bars = generateBars({ count: 2000, intervalMs: DAY_MS })
  // The replay benchmark leaves replay mode on and the timeframe at one minute, so both are set
  // anew before this chart is mounted.
  workspace().setReplayMode(false)
  workspace().setTimeframe('1d')
  // Whatever series is asked for, the answer is these same bars, so the comparisons need no
  // network.
  getKlineService().getCandles = async () => bars
  const chart = await mountChart(bars)
  for (const type of ['MA', 'EMA', 'BOLL', 'SAR', 'VWAP', 'DONCHIAN', 'MACD', 'RSI', 'KDJ', 'CCI']) {
    workspace().addIndicator(createIndicatorInstance(type))
  }
  for (const name of ['ETH', 'SOL', 'LTC']) compareSymbolsStore.getState().add(0, { ...COIN, code: `${name}/USDT` })
  // The text nodes are collected once further down, so the legend must have filled up before that.
  await until(() => document.querySelectorAll('.legend-number').length > 25)

  let moves = 0
  // Walks back from the last bar and starts again after 80 moves: move 0 takes the last bar, move
  // 79 the 80th from the end, and move 80 the last again.
  const nextTime = () => bars.at(-1 - (moves++ % 80))!.time
  const drawOverlay = () => chart.controller.getContext().renderPipeline.renderSync('overlay')
  const subject = async () => {
    hoverBar(chart, nextTime())
    drawOverlay()
    await Promise.resolve()
    // Reading the height forces the layout, so its cost falls within the measured time.
    return document.body.offsetHeight
  }
  const nodes = Array.from(document.querySelectorAll('.legend-number'), (number) => number.firstChild!)
  const texts: string[][] = []
  // One full round records the legend's texts for each of the 80 bars. It starts at move 0, so a
  // text's index is its move number modulo 80.
  while (texts.length < 80) {
    await subject()
    texts.push(nodes.map((node) => node.nodeValue!))
  }
  const baseline = async () => {
    // The texts must be picked before `nextTime` raises `moves`, or they would belong to the next
    // bar.
    const ready = texts[moves % 80]!
    chart.controller.setExternalCrosshairByTime(nextTime())
    drawOverlay()
    // Writes the recorded texts straight into the nodes, so the baseline has the same text changes
    // on the page without the work of finding them.
    nodes.forEach((node, at) => (node.nodeValue = ready[at]!))
    await Promise.resolve()
    return document.body.offsetHeight
  }
  await compareSpeed({
    name: 'a pointer move with ten indicators and three comparisons in the legend',
    goal: 2,
    subject,
    baseline,
  })
  unmountCharts()
}

async function timeIntradayTick(): Promise<void> {
  const symbol: StockInfo = { code: '600519', name: '', market: 'SH', type: 'stock' }
  const monday = dayOfDateKey('2026-03-02')
  // Five days in a row from a Monday, each with the start of every minute bar in its schedule. The
  // generated bars then take these times in place of their own.
  const starts = [0, 1, 2, 3, 4].flatMap((day) => [...barsOfDay(intradayScheduleOf('CN'), monday + day, 1).starts])
  const minutes = generateBars({ count: starts.length }).map((bar, i) => ({
    ...bar,
    time: starts[i]!,
    endTime: starts[i]! + MINUTE_MS,
  }))
  const store = new IntradayBarStore('CN')
  store.replaceHistory(minutes, 1)
  const configs = [createIndicatorInstance('MACD'), createIndicatorInstance('RSI')]
  let ticks = 0
  const nextOption = () => {
    // The price moves in steps of 0.01 from the last close up to 0.49 above it, then starts again.
    // The timestamp stays in the last minute, so the number of bars doesn't grow with the ticks.
    store.upsertQuote({ price: minutes.at(-1)!.close + (ticks++ % 50) / 100, timestamp: starts.at(-1)! })
    const picture = { ...store.plotData(5), earlierBars: [], dayCount: 5, prevClose: store.closeBefore(monday) ?? 0 }
    const indicators = intradayIndicatorsOf(configs, picture, symbol, configs.length)
    return buildIntradayChartOption({ symbol, picture, theme: CLASSIC_DARK_THEME, indicators, hasAuction: true })
  }
  const box = document.body.appendChild(document.createElement('div'))
  const root = createRoot(box)
  // `flushSync` makes React commit before the call returns, so the rendering is part of the
  // measured time.
  const show = (option: ReturnType<typeof nextOption>) =>
    flushSync(() => root.render(<BaseChart option={option} height={600} lazyUpdate={false} />))
  const ready = [nextOption(), nextOption()]
  show(ready[0]!)
  // The first drawing has to be there before the timing starts, or its set-up would count as a
  // tick.
  await until(() => box.querySelector('canvas'))
  await compareSpeed({
    name: 'a tick in the intraday view, five days, two indicators',
    goal: 1.5,
    subject: () => show(nextOption()),
    // The copy gives the component a new object on each render, as a real tick does, but without
    // the cost of building the option.
    baseline: () => show({ ...ready[ticks++ % 2]! }),
  })
}
