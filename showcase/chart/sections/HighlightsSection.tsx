/*
 * Points out one bar in view with a range, an arrow, a circle and a label at once. A place is
 * turned into a bar index, and the four highlights are written straight into the chart's context,
 * so the render at the end is what brings them to the screen.
 */
import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { Choice, Section, type SectionProps } from '#showcase/chart/controls/controls.tsx'

const RANGE_REACH_BARS = 4

type FindBar = (context: ChartContext) => number | undefined

/** Which of the bars in view is pointed out. */
const PLACES = {
  none: () => undefined,
  // Halves and rounds down: bars 100 to 199 give 149.
  middle: ({ viewport }) => (viewport.getVisibleRange().start + viewport.getVisibleRange().end) >> 1,
  first: ({ viewport }) => viewport.getVisibleRange().start,
  last: ({ viewport }) => viewport.getVisibleRange().end,
  highest: (context) => findExtreme(context, 'high', Math.max),
  lowest: (context) => findExtreme(context, 'low', Math.min),
} satisfies Record<string, FindBar>

type Place = keyof typeof PLACES

export function HighlightsSection({ chart }: SectionProps) {
  const highlight = (place: Place) => {
    const context = chart.getContext()
    const index = PLACES[place](context)
    const color = context.theme.colors.highlight
    // Compared with undefined because index 0 is a valid bar. Null then clears all four
    // highlights.
    const at = index === undefined ? null : { index, color }
    context.patternHighlightRange = at && {
      start: at.index - RANGE_REACH_BARS,
      end: at.index + RANGE_REACH_BARS,
      color,
      name: 'Morning star',
    }
    context.patternArrowMarker = at && { ...at, direction: place === 'lowest' ? 'bearish' : 'bullish' }
    context.patternCircleHighlight = at
    context.patternGuideLabel = at && { ...at, text: 'Reversal', subText: 'Wait for the close' }
    chart.render()
  }
  return (
    <Section title="Highlights">
      <Choice name="highlight" label="At the bar" options={Object.keys(PLACES) as Place[]} apply={highlight} />
    </Section>
  )
}

function findExtreme({ viewport }: ChartContext, column: 'high' | 'low', pick: typeof Math.max): number {
  const { candles, start, end } = viewport.getVisibleRange()
  // `end` is itself in view, whereas `subarray` stops before its second argument.
  const prices = candles[column].subarray(start, end + 1)
  // The position is relative to the view, hence the added `start`. Of equal prices the leftmost
  // wins.
  return start + prices.indexOf(pick(...prices))
}
