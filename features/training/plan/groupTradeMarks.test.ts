/*
 * Checks the path from trade times to letters, and then the stacking of crowded marks, with plain
 * numbers in place of a chart.
 */
import { expect, test } from 'vitest'
import { barIndexOf, groupTradeMarks, MARK_RADIUS_PX, placeTradeMarks, type TradeLetter } from './groupTradeMarks.ts'

/**
 * Bars of length 10, so the last one holds times from 40 up to, but not including, 50.
 */
const DAYS = [10, 20, 30, 40]

test('trades of one bar share a letter, also when the bars have become longer', () => {
  const points = [
    { key: 'a', time: 10, side: 'buy' },
    { key: 'b', time: 25, side: 'buy' },
    { key: 'c', time: 29, side: 'sell' },
    { key: 'd', time: 49, side: 'sell' },
    { key: 'e', time: 50, side: 'sell' },
    { key: 'f', time: 9, side: 'buy' },
  ] as const
  // Times 25 and 29 fall into bar 1 and make a T; 50 and 9 lie outside the bars and drop out.
  const marks = groupTradeMarks(points, (time) => barIndexOf(DAYS, DAYS.length, time))
  expect(marks.map(({ index, letter }) => `${index}${letter}`)).toEqual(['0B', '1T', '3S'])
})

test('marks never touch, however dense the bars are', () => {
  const marks = Array.from({ length: 60 }, (_, index) => ({ index, letter: 'BST'[index % 3] as TradeLetter }))
  // Bars 3 px apart are far narrower than a mark, and the wide plot area keeps clamping from
  // pushing stacked marks together.
  const barAt = (index: number) => ({ x: 100 + index * 3, highY: 2000 - (index % 7), lowY: 2010 })
  const placed = placeTradeMarks(marks, barAt, { top: 0, bottom: 4000 })
  expect(placed).toHaveLength(60)
  const gaps = placed.flatMap((a, index) => placed.slice(index + 1).map((b) => Math.hypot(a.x - b.x, a.y - b.y)))
  expect(Math.min(...gaps)).toBeGreaterThanOrEqual(2 * MARK_RADIUS_PX)
})
