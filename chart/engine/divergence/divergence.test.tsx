/*
 * Checks the divergence and resonance marks at three levels: the pure scan for the first bars of a
 * run, the lane layout with bare numbers, and a whole chart that is driven by mouse events. The
 * chart tests read recorded texts, hit areas and pixels, so they cover drawing and input together.
 * Texts are compared in English, which is why the locale is set before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { layoutLabelLanes } from '#chart/engine/marks/labels/layoutLabelLanes.ts'
import { middleOf, openMarkedChart } from '#chart/engine/marks/openMarkedChart.testing.ts'
import { countDifferences } from '#chart/engine/openTestChart.testing.ts'
import { scanFirstOccurrences } from './ResonanceMarksPass.ts'

beforeEach(() => speak('en'))

test.each([
  {
    name: 'a run is marked once, and a bar without direction ends it',
    votes: ['40', '31', '11', '40'],
    marks: ['bull 0', 'bull 3'],
  },
  { name: 'a flip starts a run at once', votes: ['40', '04'], marks: ['bull 0', 'bear 1'] },
  { name: 'a missing bar ends nothing', votes: ['04', '', '04'], marks: ['bear 0'] },
  { name: 'a tie is bullish', votes: ['22'], marks: ['bull 0'] },
])('resonance: $name', ({ votes, marks }) => {
  // Each string holds the long and the short votes of four indicators: '31' means three long and
  // one short. The empty string has no first character, so it becomes a missing bar.
  const bars = votes.map(([long, short]) =>
    long
      ? { state: 'mixed' as const, longVotes: +long, shortVotes: +short!, neutralVotes: 0, totalEnabledIndicators: 4 }
      : undefined,
  )
  // At a threshold of 0.5, '11' reaches only a quarter on each side and so has no direction. That
  // is why the '40' after it is marked again in the first case.
  expect(scanFirstOccurrences(bars, bars.length, 0.5).map((mark) => `${mark.direction} ${mark.barIndex}`)).toEqual(
    marks,
  )
})

test('divergences at one pivot share a label, the strongest first, and a click names the indicator', () => {
  const { chart, context, findings, mouse, texts } = openMarkedChart()
  const onClick = vi.fn()
  const record = findings.divergences()[0]!
  // The second record ends two bars later, and only this shared anchor brings it under the first
  // one's label.
  const resonance = { indicators: ['MACD', 'RSI'], anchorIndex: record.endIndex }
  chart.setOnDivergenceLabelClick(onClick)
  chart.setDivergenceAnnotations(
    [
      record,
      {
        ...record,
        indicator: 'RSI',
        kind: 'hidden',
        confirmation: 'forming',
        strength: 0.9,
        endIndex: record.endIndex + 2,
        resonance,
      },
    ],
    true,
  )
  // The weaker record was passed in first, so the order here shows the sorting by strength.
  expect(texts().slice(-4)).toEqual(['RSI Hidden Bullish divergence·forming', '90%', 'MACD Bullish divergence', '55%'])
  const [first, second] = context.barMarkHitAreas.map(({ rect }) => rect)
  // The second row lies exactly one row height below the first, so the click on it must name MACD,
  // the weaker of the two.
  expect(second).toEqual({ ...first, y: first!.y + first!.h })
  mouse.down(middleOf(second!))
  expect(onClick.mock.calls).toEqual([['MACD']])
})

test('a divergence is hovered in its panel too, and only entering it redraws the bars', () => {
  const { chart, context, findings, mouse, show, pixels } = openMarkedChart()
  chart.setDivergenceAnnotations(findings.divergences().slice(0, 1), true)
  show('MACD')
  // The line over the price is registered before the one in the panel, so the last target with a
  // segment is the panel's. The next check confirms it by its height on the canvas.
  const { key, segment } = context.divergenceHoverTargets.findLast((target) => 'segment' in target)!
  expect(segment.y2).toBeGreaterThan(context.subPanels.at(-1)!.plotTop)
  const idle = pixels()
  mouse.move({ x: segment.x2, y: segment.y2 })
  expect(context.hoveredDivergenceKey).toBe(key)
  expect(countDifferences(idle, pixels())).toBeGreaterThan(100)

  // The spy is set only after the divergence is hovered, so it sees just the move along the same
  // line. That move leaves the hovered key as it is and must not render the bars again.
  const drawBars = vi.spyOn(context.renderers.candlestickRenderer, 'render')
  mouse.move({ x: segment.x1, y: segment.y1 })
  expect(drawBars).not.toHaveBeenCalled()
})

test.each([
  { name: 'go to the next lane', top: 0, second: { x: 110, lane: 1, isFree: true } },
  { name: 'move aside where no lane is left', top: 170, second: { x: 164, lane: 0, isFree: true } },
  { name: 'tell when there is no room at all', top: 190, second: { x: 110, isFree: false } },
])('labels in each other’s way $name', ({ top, second }) => {
  const label = { width: 60, anchorY: 200, side: 'above', rowCount: 1 } as const
  // Both labels are 60 wide around their centre, so they span 80 to 140 and 70 to 130 and collide.
  // The one at 100 keeps its place although it comes second in the list, and the results stay in
  // the order of the input. Moving aside to 164 puts the centres one width and 4 px apart.
  const places = layoutLabelLanes(
    [
      { ...label, x: 110 },
      { ...label, x: 100 },
    ],
    { left: 0, right: 400, top, bottom: 300 },
  )
  expect(places[0]).toMatchObject(second)
})
