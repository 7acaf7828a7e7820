/*
 * Compares the simulated market's closes and day counts with exact figures; the last four
 * instruments differ from existingPrices.test.ts, so one setup cannot satisfy both.
 */
import { expect, test } from 'vitest'
import { readExistingPrices } from './existingPrices.testing.ts'

test('no change of a calendar moves the prices that exist', () => {
  expect(readExistingPrices()).toEqual({
    '600519.SH': { close: 1741.78, days: 4397 },
    '00700.HK': { close: 341.61, days: 4405 },
    AAPL: { close: 217.65, days: 4413 },
    ES1: { close: 6169.5, days: 4696 },
    '7203.JP': { close: 1729, days: 4415 },
    '005930.KR': { close: 32700, days: 1787 },
    'BALQIND.IN': { close: 3040.1, days: 3743 },
    '2330.TW': { close: 195.6, days: 3324 },
  })
})
