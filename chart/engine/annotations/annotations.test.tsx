/*
 * Checks the annotations on two levels. The layout and the text wrapping are called directly with
 * hand-made input, so the expected results follow from plain arithmetic. The hover and press tests
 * drive a whole chart: they set a list, draw so that hit areas exist, then aim the mouse at
 * rectangles read from those areas.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { recordTexts } from '#chart/engine/frames/recordTexts.testing.ts'
import { middleOf, openMarkedChart } from '#chart/engine/marks/openMarkedChart.testing.ts'
import type { AnalysisAnnotation } from '#packages/core/analysis/annotations.ts'
import { wrapText } from './annotationText.ts'
import { layoutAnalysisAnnotations } from './layoutAnalysisAnnotations.ts'

beforeEach(() => speak('en'))

/**
 * Neighbouring bars lie 2 px apart and a price is its own y, so the cases below can be worked out
 * in pixels.
 */
const PLOT = {
  chartTop: 0,
  chartBottom: 400,
  chartRight: 800,
  viewportXForIndex: (index: number) => index * 2,
  viewportYForPrice: (price: number) => price,
  lastIndex: 300,
}

// Markers at 280 and 290 span x 564 to 664 and 584 to 684, and the later one scores 69 against 60,
// so it is placed first. A line at 5 starts at y -1, above the plot; one at 434 ends at 440, the
// last y allowed.
test.each<[string, Omit<AnalysisAnnotation, 'text' | 'color'>[], string[]]>([
  [
    'an old pinned label outranks a fresh warning',
    [
      { id: 'a', kind: 'badge', signal: 'warn' },
      { id: 'ai-thesis', kind: 'label', position: 100, price: 200 },
    ],
    ['ai-thesis', 'a'],
  ],
  [
    'of two markers that overlap the older is folded',
    [
      { id: 'a', kind: 'marker', position: 280 },
      { id: 'b', kind: 'marker', position: 290 },
    ],
    ['b'],
  ],
  [
    'lines may overlap',
    [
      { id: 'a', kind: 'hline', price: 100 },
      { id: 'b', kind: 'hline', price: 102 },
    ],
    ['a', 'b'],
  ],
  [
    'a line at the top is folded, one just below the plot is not',
    [
      { id: 'a', kind: 'hline', price: 5 },
      { id: 'b', kind: 'hline', price: 434 },
    ],
    ['b'],
  ],
  [
    'labels without anchor stack',
    [
      { id: 'a', kind: 'label' },
      { id: 'b', kind: 'label' },
    ],
    ['a', 'b'],
  ],
])('%s', (_, given, ids) => {
  const annotations = given.map((annotation) => ({ ...annotation, text: '', color: '' }))
  const { visible, foldedCount } = layoutAnalysisAnnotations({ ...PLOT, annotations })
  expect({ ids: visible.map(({ annotation }) => annotation.id), foldedCount }).toEqual({
    ids,
    foldedCount: given.length - ids.length,
  })
})

// Five characters fit. The eleventh zero finds the last line full, so one zero gives way to the
// ellipsis.
test.each([
  ['0000000000', ['00000', '00000']],
  ['00000000000', ['00000', '0000…']],
  ['00 000', ['00', '000']],
])('wraps %s into two lines', (text, lines) => {
  const ctx = new OffscreenCanvas(1, 1).getContext('2d')!
  ctx.font = '10px monospace'
  expect(wrapText(ctx, ctx.font, text, ctx.measureText('00000').width + 1, 2).lines).toEqual(lines)
})

test.each(['hline', 'range'])('a hovered %s opens its card, which goes with the list', (kind) => {
  const { chart, context, findings, mouse, texts } = openMarkedChart()
  const overlayTexts = () =>
    recordTexts(context.canvasManager.overlay.ctx, () => context.renderPipeline.renderSync())
      .map(({ text }) => text)
      .join(' ')
  chart.setAnalysisAnnotations(findings.annotations())
  texts()
  const { rect, annotation } = context.annotationHitAreas.findLast((area) => area.annotation.kind === kind)!
  mouse.move({ x: rect.x + rect.w - 2, y: rect.y + 8 })
  expect(overlayTexts()).toContain(`${annotation.text} ${annotation.detail}`)
  // The mouse stays where it is: setting the list again must be enough to remove the card.
  chart.setAnalysisAnnotations(findings.annotations())
  expect(overlayTexts()).not.toContain(annotation.text)
})

test('a label takes a press, a range leaves it to the pan, and folded ones are counted', () => {
  const onAnnotationClick = vi.fn()
  const { chart, context, findings, mouse, texts } = openMarkedChart({ onAnnotationClick })
  const [range, , marker] = findings.annotations()
  // The twin shares the marker's position and score, so the stable sort keeps the marker first and
  // the twin is folded.
  chart.setAnalysisAnnotations([range!, marker!, { ...marker!, id: 'twin' }])
  expect(texts()).toContain('+1 more signal')
  const areaOf = (annotation: unknown) =>
    middleOf(context.annotationHitAreas.findLast((area) => area.annotation === annotation)!.rect)
  mouse.down(areaOf(marker))
  mouse.up()
  // This press is not released, so the pan is still under way when it is checked.
  mouse.down(areaOf(range))
  expect({ clicked: onAnnotationClick.mock.calls, pans: chart.isUserDragging() }).toEqual({
    clicked: [[marker]],
    pans: true,
  })
})
