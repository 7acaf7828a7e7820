/*
 * Checks which daily figures a bar is given, for days, minutes, weeks and months, with and without
 * a replay limit.
 */
import { expect, test } from 'vitest'
import { at, SAMPLES } from '#packages/core/markets/sessions/sessions.testing.ts'
import { indexDailyBasics, lookupDailyBasicForBar } from './dailyBasic.ts'

/**
 * The dates mix both spellings on purpose. 2, 3 and 6 March fall in one week, so its rates sum to
 * 1 + 2 + 4 = 7; 9 March raises the month to 15. The April row has an entry but no rate, which
 * must give null and not undefined.
 */
const INDEX = indexDailyBasics([
  { tradeDate: '2026-03-02', turnoverRate: 1, volumeRatio: 0.5 },
  { tradeDate: '20260303', turnoverRate: 2, volumeRatio: 1.5 },
  { tradeDate: '2026-03-06', turnoverRate: 4 },
  { tradeDate: '2026-03-09', turnoverRate: 8 },
  { tradeDate: '2026-04-01', turnoverRate: null },
])

test.each([
  ['a day', '1d', '03-03 00:00', null, { turnoverRate: 2, volumeRatio: 1.5 }],
  ['minutes take their day', '5m', '03-02 14:00', null, { turnoverRate: 1, volumeRatio: 0.5 }],
  ['a day without figures', '1d', '03-04 00:00', null, undefined],
  ['a week sums its days', '1w', '03-02 00:00', null, { turnoverRate: 7, volumeRatio: null }],
  ['a month', '1M', '03-02 00:00', null, { turnoverRate: 15, volumeRatio: null }],
  ['days without a rate', '1mo', '04-01 00:00', null, { turnoverRate: null, volumeRatio: null }],
  ['replay hides the running day', '5m', '03-03 09:30', '03-03 14:00', undefined],
  ['and the running week', '1w', '03-02 00:00', '03-02 00:00', undefined],
  ['but not the one before', '1w', '03-02 00:00', '03-09 00:00', { turnoverRate: 7, volumeRatio: null }],
])('%s', (_, timeframe, bar, known, expected) => {
  // A null in the table stands for a lookup outside replay.
  const query = { instrument: SAMPLES.stock, timeframe, barTime: at(bar), knowledgeTime: known ? at(known) : undefined }
  expect(lookupDailyBasicForBar(INDEX, query)).toEqual(expected)
})
