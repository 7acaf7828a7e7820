/*
 * Checks the analyses drawn over a chart: where labels and legend go, what tooltips say, and how
 * clicks and drags are answered. The results are calculated once from 600 generated bars and
 * shared through `ALL`. Tests of the whole chart hand them over with `showAll` and then read
 * recorded texts, label boxes or pixels. Tests of a single rule skip that and give a trimmed
 * result straight to one renderer with a `LabelBoard` of its own.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { ChanLunCalculator } from '#analysis/chanlun/ChanLunCalculator.ts'
import { DowTheoryCalculator } from '#analysis/dow/DowTheoryCalculator.ts'
import { MainForceCalculator } from '#analysis/mainforce/MainForceCalculator.ts'
import { SmcCalculator } from '#analysis/smc/SmcCalculator.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import type { ChartState } from '#chart/engine/context/ChartState.ts'
import { recordTexts } from '#chart/engine/frames/recordTexts.testing.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { overlaps } from '#chart/engine/frames/Surface.ts'
import { mouseOn } from '#chart/engine/input/hands.testing.ts'
import { cardBoxes, LabelBoard } from '#chart/engine/marks/labels/LabelBoard.ts'
import { latestCandleBox } from '#chart/engine/series/primitives/latestCandleBox.ts'
import { openIndicatorChart } from '#chart/indicators/openIndicatorChart.testing.ts'
import { valueTagBoxes } from '#chart/indicators/value-tags/valueTagRoom.ts'
import { openTwins, type IndicatorChart } from '#chart/worker/openWorkerChart.testing.ts'
import { AnalysesState } from '#packages/core/analysis/AnalysesState.ts'
import type { DowSwingPoint } from '#packages/core/analysis/DowTheoryResult.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { ChanLunRenderer } from './chanlun/ChanLunRenderer.ts'
import { DowTheoryRenderer } from './dow/DowTheoryRenderer.ts'

const bars = generateBars({ count: 600 })
const columns = toBarColumns(bars)
const SIZE = { width: 1200, height: 700, bars }
const defaults = new AnalysesState()
/**
 * Used twice, by the calculator and as chart state, so that what is calculated and what is drawn
 * follow the same settings.
 */
const chanlunParams = {
  ...defaults.chanlunParams,
  signalMode: 'assisted' as const,
  showDivergences: true,
  showFenxings: true,
  simplifyDisplay: false,
  showUnsureBadges: true,
}
const dowTheoryParams = {
  ...defaults.dowTheoryParams,
  primaryMinChangePct: 0.004,
  analysisWindow: 0,
  showSwingLabels: true,
  showVolumeConfirms: true,
  showPatternDetails: true,
}
const ALL: Partial<ChartState> = {
  showSMC: true,
  smcResult: new SmcCalculator().calculate(columns, { showSwingPoints: true, swingLength: 10 }),
  showMainForce: true,
  mainForceResult: new MainForceCalculator().calculate(columns),
  showChanLun: true,
  chanlunParams,
  chanlunResult: new ChanLunCalculator().calculate(columns, chanlunParams),
  showDowTheory: true,
  dowTheoryParams,
  dowTheoryResult: new DowTheoryCalculator().calculate(columns, dowTheoryParams),
}

// The expectations match English words, so the language is set before each test.
beforeEach(() => speak('en'))

/**
 * The renderer may not be there yet after the first redraw, so this polls for it and then settles
 * again to get a frame with the analyses in it. It waits for Dow theory's legend, so a state
 * without that analysis, or a plot too low for notes, would make the poll time out.
 */
async function showAll({ context, settle }: IndicatorChart, state = ALL): Promise<void> {
  Object.assign(context, state).redraw()
  settle()
  await expect.poll(() => context.renderers.analysesRenderer?.getDowTheoryLegend()).toBeDefined()
  settle()
}

/**
 * Records only what the overlay canvas writes during the move, so labels of the chart itself don't
 * get into the text. With no tooltip the result has none of its words.
 */
function tooltipAt(opened: IndicatorChart, point: { x: number; y: number }): string {
  const texts = recordTexts(opened.context.canvasManager.overlay.ctx, () => mouseOn(opened).move(point))
  return texts.map(({ text }) => text).join(' ')
}

test.each([
  { name: 'as it starts', state: {} },
  { name: 'inverted', state: {}, inverted: true },
  { name: 'under a moved legend', state: { dowLegendPosition: { x: 600, y: 250 } } },
  { name: 'under the lamp', state: { resonanceLampBox: { x: 300, y: 200, width: 500, height: 200 } } },
])('no label covers another, a card or the latest bar, and all are translated: $name', async ({ state, inverted }) => {
  const opened = openIndicatorChart(SIZE)
  const { context } = opened
  opened.chart.setInvertScale(!!inverted)
  await showAll(opened, { ...ALL, showVolumeProfile: true, showHighLowMarks: true, ...state })
  const texts = recordTexts(context.ctx, () => context.renderPipeline.renderSync()).map(({ text }) => text)
  // A signal's arrow is no label: it stands at its bar whatever lies there.
  const labels = context.labelBoxes.filter(({ height }) => height < 21 && height >= 11 && Number.isInteger(2 * height))
  // The labels are in this list too, so the check below leaves out the very same object and not
  // merely an equal box. Two labels at one place would still be found.
  const boxes = [...labels, ...cardBoxes(context), latestCandleBox(context.viewport)!]

  // Without this, a chart that drew no labels would pass the overlap check.
  expect(labels.length).toBeGreaterThan(10)
  expect(labels.filter((box) => boxes.some((other) => other !== box && overlaps(box, other)))).toEqual([])
  // A text that was not translated shows its key, such as `chartUi.indicator.notInIntraday`, and
  // these contain "Ui.".
  expect(texts.filter((text) => text.includes('Ui.'))).toEqual([])
})

test("smart money's zone is named at the plot's edge, beside the tags of other indicators", async () => {
  const opened = openIndicatorChart(SIZE)
  const { context } = opened
  opened.show('BOLL')
  await showAll(opened)
  const tags = valueTagBoxes(context)
  const { x, width } = getPlotClipRect(context.viewport.getConfig())
  // The zone's names are found by their right edge, 6 px inside that of the plot. The tolerance
  // takes up rounding in the sum.
  const names = context.labelBoxes.filter((box) => Math.abs(box.x + box.width - (x + width - 6)) < 0.01)
  // Bollinger bands bring three tags. Both counts are checked first, since an empty list on either
  // side could not overlap.
  expect({ tags: tags.length, names: names.length > 1 }).toEqual({ tags: 3, names: true })
  expect(names.filter((name) => tags.some((tag) => overlaps(name, tag)))).toEqual([])
})

test("Dow theory's legend leaves its corner to a latest bar at the top", async () => {
  const opened = openIndicatorChart(SIZE)
  await showAll(opened)
  const high = Math.max(...bars.map((bar) => bar.high))
  // The last bar now ends at the highest price of the series and is only 0.1% tall, so it lies at
  // the top of the plot. The results in `ALL` still come from the bars as they were.
  opened.chart.setCandles(bars.with(-1, { ...bars.at(-1)!, open: high, high, low: high * 0.999, close: high }))
  await showAll(opened)
  const [legend, bar] = [cardBoxes(opened.context)[0]!, latestCandleBox(opened.viewport)!]
  // Since y grows downwards, this says that the legend begins below the bar's lower end.
  expect(legend.y).toBeGreaterThan(bar.y + bar.height)
})

test('the worker draws the same pixels, and the page still explains what is under the pointer', async () => {
  const { page, worker, differences } = openTwins(SIZE)
  await Promise.all([showAll(page), showAll(worker)])
  const point = ALL.chanlunResult!.buySellPoints.at(-1)!
  // Beside a worker the legend is on a canvas of its own, so only its drawing is left out.
  page.context.renderers.analysesRenderer!.drawLegend = () => {}
  for (const opened of [page, worker]) opened.chart.scrollToIndex(point.index)
  // The worker draws in its own time, so the pixels are compared until they agree.
  await expect.poll(differences).toBe(0)

  // Taken from the page's chart and used on both, which works because both were scrolled to the
  // same bar.
  const at = { x: page.viewport.indexToX(point.index), y: page.viewport.priceToY(point.price) }
  const tooltip = tooltipAt(worker, at)
  // "ward turn" fits an upward as well as a downward one.
  expect(tooltip).toMatch(/ward turn, type \d.*Meaning:/)
  // Neither a raw key nor a Chinese character may be left in the English text.
  expect(tooltip).not.toMatch(/Ui\.|[\u3400-\u9fff]/)
  expect(tooltipAt(page, at)).toBe(tooltip)
  expect(worker.context.renderers.analysesRenderer?.chanLunSignalAt(at)?.index).toBe(point.index)
  // Once the host explains the signal itself, `drawOverlay` returns before it draws a tooltip for
  // it.
  worker.chart.setSignalExplained(true)
  expect(tooltipAt(worker, at)).not.toContain('Meaning:')
})

test('a point that two pivots lead to has one label', () => {
  const { context } = openIndicatorChart(SIZE)
  const { buySellPoints } = new ChanLunCalculator().calculate(columns, { signalMode: 'theory' })
  const point = buySellPoints.at(-1)!
  context.viewport.setRightEdgeWithCandleWidth(point.index + 20, 4)
  // Each call gets a new board, or the label of the first would already hold the place that the
  // second wants. The other lists are emptied, so that only the points can add labels.
  const labelsOf = (...points: typeof buySellPoints) => {
    const board = new LabelBoard(context)
    board.beginAmong([])
    const result = { ...ALL.chanlunResult!, bis: [], xianDuans: [], zhongShus: [], buySellPoints: points }
    return new ChanLunRenderer(context, board).render(result).labels.length
  }
  // The copy differs only in the pivot it comes from, so two entries for one point must still give
  // a single label.
  expect([labelsOf(point), labelsOf(point, { ...point, sourceZhongShuId: -1 })]).toEqual([1, 1])
})

test('a divergence has one badge for all its pivots, left of its bar where the plot ends', () => {
  const { context, viewport } = openIndicatorChart(SIZE)
  Object.assign(context, { chanlunParams })
  const { divergences } = ALL.chanlunResult!
  const divergence = divergences.at(-1)!
  // With 20 bars of room the badge starts 8 px right of its bar. With none it starts at -32, which
  // is its width of 24 and the same gap of 8 on the left. One entry in the list also shows that
  // the two divergences share a badge.
  for (const room of [20, 0]) {
    viewport.setRightEdgeWithCandleWidth(divergence.index + room, 4)
    const board = new LabelBoard(context)
    board.beginAmong([])
    const shown = [divergence, { ...divergence, sourceZhongShuId: -1 }]
    const result = { ...ALL.chanlunResult!, bis: [], xianDuans: [], zhongShus: [], fenxings: [], buySellPoints: [] }
    const { labelBoxes } = new ChanLunRenderer(context, board).render({ ...result, divergences: shown })
    const x = viewport.indexToX(divergence.index)
    const badges = labelBoxes.filter(({ width, height }) => width === 24 && height === 14)
    expect(badges.map((badge) => badge.x - x)).toEqual([room > 0 ? 8 : -32])
  }
})

// The primary swing keeps its label even while `showPrimary` is off. The other two levels are
// labelled only when their own switch is on, so the last case has LH but not HL.
test.each([
  { on: {}, labels: ['HH'] },
  { on: { showSecondary: true }, labels: ['HH', 'HL'] },
  { on: { showPrimary: true, showMinor: true }, labels: ['HH', 'LH'] },
])("with $on Dow theory's swing labels are $labels", ({ on, labels }) => {
  const { context } = openIndicatorChart(SIZE)
  const params = { ...defaults.dowTheoryParams, showPrimary: false, showSwingLabels: true, ...on }
  Object.assign(context, { dowTheoryParams: params })
  const swing = (level: DowSwingPoint['level'], label: DowSwingPoint['label'], idx: number): DowSwingPoint => {
    const { time, high: price } = bars[idx]!
    return { level, label, idx, time, price, fxIdx: idx, provisional: false }
  }
  const swingPoints = [swing('primary', 'HH', 560), swing('secondary', 'HL', 570), swing('minor', 'LH', 580)]
  const board = new LabelBoard(context)
  board.beginAmong([])
  // Calculating over no bars gives a complete but empty result, to which just the three swings are
  // added.
  const layout = new DowTheoryRenderer(context, board).render({
    ...new DowTheoryCalculator().calculate(toBarColumns([])),
    swingPoints,
  })
  // Shapes that aren't text turn into empty arrays, which `flatMap` drops.
  const texts = layout.labels.flatMap((shape) => (shape.kind === 'text' ? shape.text : []))
  expect(texts).toEqual(labels)
})

test('a click on a ChanLun mark tells the host; a drag from it moves the chart instead', async () => {
  const onChanLunSignalClick = vi.fn()
  const opened = openIndicatorChart({ ...SIZE, onChanLunSignalClick })
  await showAll(opened)
  const point = ALL.chanlunResult!.buySellPoints.at(-1)!
  opened.chart.scrollToIndex(point.index)
  opened.settle()
  const at = { x: opened.viewport.indexToX(point.index), y: opened.viewport.priceToY(point.price) }
  const mouse = mouseOn(opened)
  // A browser can send a click after a drag too, so one is sent by hand where the drag ends. The
  // second drag goes back the same 60 px, which puts the mark under `at` again for the real click.
  mouse.drag(at, { x: at.x + 60, y: at.y })
  mouse.send('click', { x: at.x + 60, y: at.y }, { detail: 1 })
  mouse.drag({ x: at.x + 60, y: at.y }, at)
  mouse.move(at)
  expect(onChanLunSignalClick).not.toHaveBeenCalled()

  mouse.down(at)
  mouse.up()
  mouse.send('click', at, { detail: 1 })
  // Comparing the whole list of calls proves that there was one call, with the point as its only
  // argument.
  expect(onChanLunSignalClick.mock.calls).toEqual([[expect.objectContaining({ index: point.index })]])
})

// Prices are divided by five million, so a fixed number of two decimals would show them as 0.00.
test('no tooltip writes the prices of a cheap coin as zero', () => {
  const cheap = bars.map((bar) => {
    const [open, high, low, close] = [bar.open, bar.high, bar.low, bar.close].map((price) => price / 5e6)
    return { ...bar, open: open!, high: high!, low: low!, close: close! }
  })
  const cheapColumns = toBarColumns(cheap)
  const { context, viewport } = openIndicatorChart({ ...SIZE, bars: cheap })
  Object.assign(context, { chanlunParams, dowTheoryParams })
  viewport.setRightEdgeWithCandleWidth(cheap.length - 1, 1)
  const board = new LabelBoard(context)
  board.beginAmong([])
  const layouts = [
    new DowTheoryRenderer(context, board).render(new DowTheoryCalculator().calculate(cheapColumns, dowTheoryParams)),
    new ChanLunRenderer(context, board).render(new ChanLunCalculator().calculate(cheapColumns, chanlunParams)),
  ]
  for (const { hitAreas } of layouts) {
    // Tooltips are made on demand, so each area is asked for its lines without a pointer.
    const lines = hitAreas.flatMap((area) => area.tooltip().map(({ text }) => text))
    expect(lines.join()).toMatch(/0\.0000[1-9]/)
    // The word boundary after the zeros makes 0.00 a match but not 0.00002.
    expect(lines.filter((line) => /(price|zone|high|low).*\b0\.0+\b|area: 0\.0+ /i.test(line))).toEqual([])
  }
})

test('a legend stored far outside the chart is within reach, and reports where it is dragged', async () => {
  const onDowLegendMoved = vi.fn()
  const opened = openIndicatorChart({ ...SIZE, onDowLegendMoved })
  await showAll(opened, { ...ALL, dowLegendPosition: { x: 5000, y: 5000 } })
  // Draws a new frame for each call, so the title is found where the legend is now.
  const { context } = opened
  const findTitle = () =>
    recordTexts(context.ctx, () => context.renderPipeline.renderSync()).find(({ text }) => text === 'Dow theory')!
  const title = findTitle()
  const mouse = mouseOn(opened)

  // Press and move are rounded alike, so the distance between them is exactly 300 by 200 px. The
  // legend must follow from where it was drawn, not from the stored 5000.
  mouse.down({ x: Math.round(title.x), y: Math.round(title.y) })
  mouse.move({ x: Math.round(title.x) - 300, y: Math.round(title.y) - 200 })
  mouse.up()

  expect(findTitle()).toMatchObject({ x: expect.closeTo(title.x - 300), y: expect.closeTo(title.y - 200) })
  expect(onDowLegendMoved).toHaveBeenCalledOnce()
})
