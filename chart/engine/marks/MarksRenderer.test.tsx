/*
 * Tests the layers of findings together on a real chart, by the hit areas they record and the
 * pixels they leave. `showAll` switches on every layer, and most tests then change one thing, such
 * as the scale, the history or the chart type. Picture tests demand zero differing pixels, either
 * between two charts or between two moments of one chart. The last test holds back the renderer's
 * code to check late loading.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { overlaps } from '#chart/engine/frames/Surface.ts'
import { fromHitRect, isLabelSized, type AnnotationHitArea } from '#chart/engine/input/targets/hitAreas.ts'
import { countDifferences } from '#chart/engine/openTestChart.testing.ts'
import { latestCandleBox } from '#chart/engine/series/primitives/latestCandleBox.ts'
import { INDICATOR_TOOLS } from '#chart/indicators/lateIndicatorParts.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { MarksRenderer } from './MarksRenderer.ts'
import { marksParts } from './marksParts.ts'
import { middleOf, openMarkedChart, type MarkedChart } from './openMarkedChart.testing.ts'
import { sampleFindings } from './sampleFindings.testing.ts'

failOnLeaks()
beforeEach(() => speak('en'))

/**
 * The click callbacks must be set for labels to record click areas, so a test that reads
 * `barMarkHitAreas` depends on them even if it ignores the clicks.
 */
function showAll({ chart, context, show, settle }: MarkedChart, onClick: (id: string) => void = () => {}): void {
  show('MA', 'MACD', 'RSI')
  const findings = sampleFindings(context)
  chart.setOnDivergenceLabelClick(onClick)
  chart.setOnPatternLabelClick(onClick)
  chart.setOnWyckoffLabelClick(onClick)
  chart.setResonanceMarks(findings.resonance(), true)
  chart.setDivergenceAnnotations(findings.divergences(8), true)
  chart.setPatternAnnotations({ ...findings.patterns(4), selectedId: 'structure-1' }, true)
  chart.setWyckoffAnnotations(findings.wyckoff(), true)
  chart.setAnalysisAnnotations(findings.annotations(20))
  chart.setAgentIndicatorNotes(findings.notes())
  chart.setShowVolumeProfile(true)
  settle()
}

// The inverted scale swaps the sides on which highs and lows get their labels, and the low pane
// leaves so little room that labels compete for it.
test.each([
  { height: 700, inverted: false },
  { height: 700, inverted: true },
  { height: 200, inverted: false },
])('no label covers another or the last bar, and each answers once: %o', ({ height, inverted }) => {
  const opened = openMarkedChart({ height })
  const { chart, context, viewport, mouse } = opened
  const onClick = vi.fn()
  chart.setInvertScale(inverted)
  showAll(opened, onClick)

  // Keeps only areas taller than 8 px, as the lower ones are not counted as labels here.
  const clickable = context.barMarkHitAreas.filter(({ rect }) => rect.h > 8)
  // In a low pane a range's shaded area is as small as a label, and its own title lies inside it.
  const isShade = ({ annotation, rect }: AnnotationHitArea) => annotation.kind === 'range' && rect.h > 40
  const remarks = context.annotationHitAreas.filter((area) => isLabelSized(area) && area.rect.h > 12 && !isShade(area))
  const labels = [...clickable, ...remarks].map(({ rect }) => fromHitRect(rect))
  // Besides each other, the labels must keep off the boxes that the main canvas has taken and off
  // the latest candle.
  const all = [...labels, ...context.labelBoxes, latestCandleBox(viewport)!]
  // Without this check the next one would pass on an empty list.
  expect(labels.length).toBeGreaterThan(5)
  // `all` holds the very same objects as `labels`, so comparing by identity leaves out only the
  // label itself. The negative margin lets boxes touch, or overlap by a hundredth of a pixel
  // through rounding.
  expect(labels.filter((label) => all.some((other) => other !== label && overlaps(label, other, -0.01)))).toEqual([])

  for (const { rect } of clickable) {
    mouse.down(middleOf(rect))
    mouse.up()
  }
  // The total equals the number of areas, so a click that reached two labels, or none, would show.
  expect(onClick).toHaveBeenCalledTimes(clickable.length)
})

test('findings stay on their bars, and the hovered one stays lit, when earlier bars arrive', () => {
  const opened = openMarkedChart()
  const { chart, context, bars, mouse, show, pixels } = opened
  showAll(opened)
  show()
  // Divergence targets come in more than one shape; only one with a `rect` has a middle to point
  // at.
  mouse.move(middleOf(context.divergenceHoverTargets.find((target) => 'rect' in target)!.rect))
  // Makes sure that something is lit, as otherwise the pictures could match without testing the
  // hover.
  expect(context.hoveredDivergenceKey).not.toBeNull()
  const before = pixels()
  // The new bars end one minute before the first loaded one. Every index moves up by 200, so a
  // finding or hover state tied to an index would land on another bar.
  chart.prependCandles(generateBars({ count: 200, lastTime: bars[0]!.time - MINUTE_MS }))
  opened.settle()
  expect(countDifferences(before, pixels())).toBe(0)
})

test('a replay shows nothing of the bars that it has not reached', () => {
  const [marked, bare] = [openMarkedChart(), openMarkedChart()]
  const { chart, findings, viewport } = marked
  // The replay stops 12 bars after the first bar in view, so the rest of the view lies in the
  // hidden future.
  const clipIndex = viewport.getVisibleRange().start + 12
  chart.setDivergenceAnnotations(findings.divergences(), true)
  chart.setPatternAnnotations({ ...findings.patterns(), candles: findings.patterns().candles.slice(1) }, true)
  chart.setWyckoffAnnotations(findings.wyckoff(), true)
  chart.setAnalysisAnnotations(findings.annotations())
  chart.setAgentIndicatorNotes(findings.notes())
  // Both charts go through the same replay steps, which leaves the findings as their only
  // difference.
  for (const each of [marked, bare]) {
    each.chart.setReplayMode(true)
    each.chart.setReplayClipIndex(clipIndex, true)
    each.settle()
  }
  expect(countDifferences(marked.pixels(), bare.pixels())).toBe(0)
})

// The last case adds nothing, so it tests the labels of the highest and lowest price alone.
test.each<[string, (opened: MarkedChart) => void]>([
  ['the profile', ({ chart }) => chart.setShowVolumeProfile(true)],
  ['patterns', ({ chart, findings }) => chart.setPatternAnnotations(findings.patterns(6), true)],
  ['only the high and the low', () => {}],
])('with %s a tick gives the picture of a full frame', (_, prepare) => {
  const opened = openMarkedChart({ showVolume: false })
  const { chart, viewport, bars, settle, pixels, written } = opened
  viewport.zoomPrice(10)
  prepare(opened)
  written()
  const { candles, start } = viewport.getVisibleRange()
  // One cent above the highest price from the first visible bar onwards, so the tick makes the
  // last bar the new high and moves that label.
  const high = Math.max(...candles.high.subarray(start)) + 0.01
  chart.updateLatestCandles([{ ...bars.at(-1)!, high, volume: 1e5 }])
  settle()
  const afterTick = pixels()
  written()
  expect(countDifferences(afterTick, pixels())).toBe(0)
})

test('a derived chart type shows no layer and keeps no hit area', () => {
  const opened = openMarkedChart()
  showAll(opened)
  // The layers were already drawn once, so the areas from that frame must be cleared too, not
  // merely left unfilled.
  opened.chart.setChartType('renko')
  opened.settle()
  const { barMarkHitAreas, annotationHitAreas, divergenceHoverTargets, agentNoteHoverTargets } = opened.context
  expect([barMarkHitAreas, annotationHitAreas, divergenceHoverTargets, agentNoteHoverTargets].flat()).toEqual([])
})

test('findings that are set before the layers have loaded show by themselves', async () => {
  // The promise's executor runs at once, so `finishLoading` is assigned before its first use; the
  // `!` tells the compiler so.
  let finishLoading!: (Renderer: typeof MarksRenderer) => void
  const loading = new Promise<typeof MarksRenderer>((resolve) => (finishLoading = resolve))
  const { chart, context, findings, frame } = openMarkedChart({ parts: marksParts(INDICATOR_TOOLS, loading) })
  chart.setAnalysisAnnotations(findings.annotations())
  frame()
  expect(context.annotationHitAreas).toEqual([])
  finishLoading(MarksRenderer)
  // The loaded class arrives in a later microtask, so each poll draws a frame and then counts. No
  // setter is called again, which shows that the stored findings were enough.
  await expect.poll(() => (frame(), context.annotationHitAreas.length)).toBeGreaterThan(0)
})
