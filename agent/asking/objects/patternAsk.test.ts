/*
 * Checks that the entry for a pattern keeps its usable facts, leaves out the others, and is null
 * without an instrument or a name.
 */
import { expect, test } from 'vitest'
import { patternObjectEntry } from './patternAsk.ts'

const PATTERN = {
  instrumentId: 'cn.stock.sse.600519',
  interval: '1d',
  adjustment: 'qfq',
  name: 'Double bottom',
  state: 'confirmed',
}

test('a question takes along what is known of its pattern', () => {
  // NaN is no price and 0 counts as no time, so `invalidation` and `confirmedAtMs` are missing
  // from the expected entry.
  const found = {
    breakout: true,
    target: 12.5,
    invalidation: NaN,
    detectedAtMs: Date.UTC(2026, 2, 6),
    confirmedAtMs: 0,
  }
  expect(patternObjectEntry({ ...PATTERN, ...found })).toEqual({
    kind: 'chart_object',
    object: 'pattern',
    instrumentId: 'cn.stock.sse.600519',
    interval: '1d',
    adjustment: 'qfq',
    pattern: {
      name: 'Double bottom',
      state: 'confirmed',
      breakout: true,
      target: 12.5,
      detectedAtMs: Date.UTC(2026, 2, 6),
    },
  })
  expect(patternObjectEntry({ ...PATTERN, instrumentId: '' })).toBeNull()
  expect(patternObjectEntry({ ...PATTERN, name: ' ' })).toBeNull()
})
