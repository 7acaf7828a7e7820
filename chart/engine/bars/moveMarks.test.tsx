/*
 * Checks that marks stored by bar index follow their bars when the series changes, and vanish when
 * the bar, the instrument or the timeframe goes. Each case opens a chart, writes the marks
 * straight into its context and makes one change. The indexes are then translated into bar times
 * through the new series, so a mark that kept its old index would show a wrong time.
 */
import { expect, test } from 'vitest'
import { openTestChart } from '#chart/engine/openTestChart.testing.ts'
import type { ChartState } from '#chart/engine/context/ChartState.ts'
import type { DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import type { ResonanceBarVote } from '#packages/core/analysis/resonance.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { generateBars } from './generateBars.testing.ts'

failOnLeaks()

const BARS = generateBars({ count: 400 })
const color = '#ff00ff'

/** Shows the bars from the hundredth on, with one mark of each kind on the bars 280 to 290 of them. */
function openMarked() {
  // The chart leaves out the first hundred bars so that a case can add them later, which moves
  // each index up by 100.
  const opened = openTestChart({ bars: BARS.slice(100) })
  const { context } = opened
  const vote = { longVotes: 3 } as ResonanceBarVote
  // The same object serves as a listed annotation and as the hovered one, so both places have to
  // be updated.
  const annotation = { id: 'a', kind: 'range', startPosition: 280, endPosition: 290, text: '', color } as const
  Object.assign(context, {
    patternHighlightRange: { start: 280, end: 290, color },
    patternArrowMarker: { index: 280, direction: 'bullish' },
    patternCircleHighlight: { index: 280, color },
    patternGuideLabel: { index: 280, text: '', color },
    flashArrow: { index: 280, direction: 'bullish', elapsedMs: 0 },
    analysisAnnotations: [annotation, { id: 'level', kind: 'hline', price: 10, text: '', color }],
    hoveredAnnotation: annotation,
    divergenceRecords: [{ startIndex: 280, endIndex: 290, resonance: { indicators: [], anchorIndex: 290 } }],
    resonanceBars: Array.from({ length: 300 }, (_, index) => (index === 280 ? vote : undefined)),
  } as unknown as Partial<ChartState>)
  return opened
}

/** Tells the time of the bar under each mark, or that the mark is gone. */
function timesUnder({ context, viewport }: ReturnType<typeof openMarked>) {
  const { time } = viewport.getAllCandles()
  // A cleared mark gives undefined and a failed `findIndex` gives -1; both count as gone.
  const at = (index: number | undefined) => (index === undefined || index < 0 ? 'gone' : time[index])
  const record: DivergenceRecord | undefined = context.divergenceRecords[0]
  return {
    range: [at(context.patternHighlightRange?.start), at(context.patternHighlightRange?.end)],
    arrow: at(context.patternArrowMarker?.index),
    circle: at(context.patternCircleHighlight?.index),
    callout: at(context.patternGuideLabel?.index),
    flash: at(context.flashArrow?.index),
    annotation: at(context.analysisAnnotations.find(({ id }) => id === 'a')?.startPosition),
    hovered: at(context.hoveredAnnotation?.endPosition),
    divergence: [at(record?.startIndex), at(record?.resonance?.anchorIndex)],
    vote: at(context.resonanceBars.findIndex((vote) => vote?.longVotes === 3)),
  }
}

/**
 * Index 280 of the chart is bar 380 of the full series, because the chart starts at bar 100.
 */
const [from, to] = [BARS[380]!.time, BARS[390]!.time]
const onTheirBars = {
  range: [from, to],
  arrow: from,
  circle: from,
  callout: from,
  flash: from,
  annotation: from,
  hovered: to,
  divergence: [from, to],
  vote: from,
}
/**
 * Marks with two ends must lose both, even if only the bar under one end is missing.
 */
const gone = {
  range: ['gone', 'gone'],
  arrow: 'gone',
  circle: 'gone',
  callout: 'gone',
  flash: 'gone',
  annotation: 'gone',
  hovered: 'gone',
  divergence: ['gone', 'gone'],
  vote: 'gone',
}

test.each<{ name: string; change: (opened: ReturnType<typeof openMarked>) => void; marks: object }>([
  { name: 'older bars arrive', change: ({ chart }) => chart.prependCandles(BARS.slice(0, 100)), marks: onTheirBars },
  { name: 'a refresh brings more', change: ({ chart }) => chart.setCandles(BARS, true), marks: onTheirBars },
  {
    name: 'a refresh takes bars away',
    // The hole at bar 200 makes the shift uneven: bars before it move down by 51 and those after
    // it by 52. The mark on bar 380 goes from index 280 to 228, so one offset taken from the first
    // bar would miss it.
    change: ({ chart }) => chart.setCandles(BARS.filter((_, index) => index > 150 && index !== 200)),
    marks: onTheirBars,
  },
  {
    name: 'their bar is gone',
    // Only the bar under the start is taken out. Bar 390 is still there, yet the marks that reach
    // to it must go as a whole.
    change: ({ chart }) => chart.setCandles(BARS.filter((_, index) => index !== 380)),
    marks: gone,
  },
  { name: 'another instrument comes', change: ({ chart }) => chart.setSymbol('600519'), marks: gone },
  { name: 'another timeframe comes', change: ({ chart }) => chart.setTimeframe('5m'), marks: gone },
])('marks stand on their bars, or are gone, when $name', ({ change, marks }) => {
  // Each case needs a chart of its own, because the change alters the series and the marks.
  const opened = openMarked()
  change(opened)
  expect(timesUnder(opened)).toEqual(marks)
})
