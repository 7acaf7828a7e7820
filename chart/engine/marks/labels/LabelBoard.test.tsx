/*
 * Checks on a real viewport how `takeBeside` treats a taller bar next to the label's own.
 */
import { expect, test } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { openMarkedChart } from '#chart/engine/marks/openMarkedChart.testing.ts'
import { LabelBoard } from './LabelBoard.ts'

test.each([
  { name: 'steps over a taller neighbour', neighbourHigh: 102, clearOf: 102 },
  { name: 'stays at its bar when the neighbour is too tall to step over', neighbourHigh: 110, clearOf: 101 },
])('a label $name', ({ neighbourHigh, clearOf }) => {
  // Bar 260 is equally high in both cases, so the price scale does not depend on the neighbour.
  const highs: Record<number, number> = { 260: 110, 281: neighbourHigh }
  const bars = generateBars({ count: 300 }).map((bar, i) => ({
    ...bar,
    open: 100,
    close: 100,
    high: highs[i] ?? 101,
    low: 90,
  }))
  const { context, viewport, texts } = openMarkedChart({ bars })
  texts()
  const board = new LabelBoard(context)
  board.begin()
  const anchor = { x: viewport.indexToX(280), y: viewport.priceToY(101) }
  const box = board.takeBeside({ anchor, side: 'above', gap: 4, width: 60, height: 16 })!
  const distance = viewport.priceToY(clearOf) - (box.y + box.height)
  expect(distance).toBeGreaterThanOrEqual(0)
  // One step is 16 + 2 × 1 = 18 px, so a distance below 20 means the first place that clears the
  // price. When all five places cover the neighbour, the nearest is taken, 4 px above the anchor.
  expect(distance).toBeLessThan(20)
})
