/*
 * Walks the cursor from its first stop to its last in four timeframes, checking at each stop that
 * the cursor model and the bars on view agree.
 */
import { expect, test } from 'vitest'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { reviewCursorModel, reviewViewBars } from './reviewCursor.ts'

const QUARTER_MS = 15 * 60_000
const OPEN_MS = Date.UTC(2024, 0, 2, 1, 45)
/**
 * Quarters 8 to 13 are left out as a midday break, so a day has 16 bars and the three days 48.
 */
const SESSION = [0, 1, 2, 3, 4, 5, 6, 7, 14, 15, 16, 17, 18, 19, 20, 21]
const bars: Candle[] = [0, 1, 2].flatMap((day) =>
  SESSION.map((quarter) => {
    const time = OPEN_MS + day * 86_400_000 + quarter * QUARTER_MS
    return { time, open: 1, high: 2, low: 1, close: 1 + quarter / 100, volume: 1 }
  }),
)

test.each(['15m', '30m', '1h', '1d'])('steps of %s show every bar once, and only whole ones', (viewTimeframe) => {
  const model = reviewCursorModel(bars, '15m', viewTimeframe)
  const shown: number[] = []
  let cursor = model.minCursor
  for (let viewIndex = 0; viewIndex < model.total; viewIndex++) {
    const [from, to] = model.stepRange(cursor)
    for (let index = from; index <= to; index++) shown.push(index)
    expect([model.viewIndexOf(cursor), model.cursorAt(viewIndex)]).toEqual([viewIndex, cursor])
    const view = reviewViewBars({ bars, baseTimeframe: '15m', viewTimeframe, cursor })!
    expect([view.length, view.at(-1)!.close]).toEqual([viewIndex + 1, bars[cursor]!.close])
    // Skipped at the first stop, where a step back stays put and the step forward would land on
    // the second.
    if (viewIndex > 0) expect(model.next(model.prev(cursor))).toBe(cursor)
    cursor = model.next(cursor)
  }
  // A bar shown twice or left out would break this run of 0 to 47.
  expect(shown).toEqual(bars.map((_, index) => index))
})
