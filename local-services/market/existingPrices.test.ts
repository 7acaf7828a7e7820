/*
 * Pins the same reading to its own figures: 7203.JP has 4434 days here against 4415 in
 * existingPrices.global.test.ts, while the first four instruments agree.
 */
import { expect, test } from 'vitest'
import { readExistingPrices } from './existingPrices.testing.ts'

test('no change of a calendar moves the prices that exist', () => {
  // A trading day gained or lost before 2027 changes the count, even if the close stays equal.
  expect(readExistingPrices()).toEqual({
    '600519.SH': { close: 1741.78, days: 4397 },
    '00700.HK': { close: 341.61, days: 4405 },
    AAPL: { close: 217.65, days: 4413 },
    ES1: { close: 6169.5, days: 4696 },
    '7203.JP': { close: 1721, days: 4434 },
    '005930.KR': { close: 41700, days: 1804 },
    'BALQIND.IN': { close: 3140.8, days: 3759 },
    '2330.TW': { close: 195.3, days: 3343 },
  })
})
