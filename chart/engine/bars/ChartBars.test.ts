/*
 * Checks the column store of bars through its public calls: order and copying, growth, merging,
 * and the index from which a derived series must compute again.
 */
import { expect, test } from 'vitest'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { ChartBars } from './ChartBars.ts'

const bar = (time: number, close = 1): Candle => ({ time, open: 1, high: 9, low: 0, close, volume: 5 })

test('bars are copied in time order, and the last keeps all its fields', () => {
  const forming: Candle = { ...bar(3), _factState: 'forming', limitFlag: 'up', turnover: 7 }
  const given = [bar(1), forming, bar(2)]
  const bars = new ChartBars(given)
  bars.prevClose[2] = 4
  // The column wins over the record of the last bar, so the `up` given with it disappears.
  bars.limitFlag[2] = 0
  expect([bars.at(-1), bars.at(1), bars.at(3)]).toEqual([undefined, bar(2), undefined])
  expect(bars.last).toEqual({ ...bar(3), _factState: 'forming', turnover: 7, prevClose: 4 })
  expect(given).toEqual([bar(1), { ...bar(3), _factState: 'forming', limitFlag: 'up', turnover: 7 }, bar(2)])
})

test('appending past the spare room loses nothing', () => {
  const bars = new ChartBars([{ ...bar(0), limitFlag: 'down' }])
  // The storage starts with 257 places and must grow three times on the way to 1000 bars.
  for (let time = 1; time < 1000; time++) bars.append(bar(time))
  expect([...bars.time]).toEqual(Array.from({ length: 1000 }, (_, i) => i))
  expect(bars.at(0)?.limitFlag).toBe('down')
})

test('a prepend merges by time, and loaded bars win', () => {
  const bars = new ChartBars([bar(3), bar(5)])
  // Times 1, 2 and 4 are new. Time 3 is already loaded, and of the two bars at time 1 the later
  // one wins.
  expect(bars.prepend([bar(2, 7), bar(1, 7), bar(1, 8), bar(3, 7), bar(4, 7)])).toBe(3)
  expect([...bars.time]).toEqual([1, 2, 3, 4, 5])
  expect([...bars.close]).toEqual([8, 7, 1, 7, 1])
})

test('a derived series learns from where it must compute again', () => {
  const bars = new ChartBars([bar(1), bar(2), bar(3)])
  const mark = bars.mark()
  bars.prepend([bar(1)])
  expect(bars.firstChangedSince(mark)).toBe(3)
  bars.updateLast(bar(3, 2))
  bars.append(bar(4))
  // The mark was taken at length 3, and its last bar may have changed since, so index 2 is the
  // first to redo.
  expect(bars.firstChangedSince(mark)).toBe(2)
  bars.prepend([bar(0)])
  expect(bars.firstChangedSince(mark)).toBe(0)
})
