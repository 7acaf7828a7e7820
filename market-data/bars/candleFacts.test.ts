/*
 * Checks which bars count as usable, which of two facts about one bar survives, and how bars
 * become a sorted series. Candles come from one `bar` helper that supplies valid figures, so a row
 * states only the fields its case turns on. The last cases join a fetched series to the one a
 * chart shows.
 */
import { expect, test } from 'vitest'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { CandleFactStore, isUsableCandleFact, normalizeCandleSeries, preserveNewerTail } from './candleFacts.ts'

const bar = (time: number, fields: Partial<Candle> = {}): Candle => ({
  time,
  open: 2,
  high: 3,
  low: 1,
  close: 2,
  volume: 1,
  ...fields,
})
/**
 * `startTime` is 100, the time the rows pass to `bar`, so the label 'open' fits and 'close' would
 * need a time of 200.
 */
const LIVE = { startTime: 100, endTime: 200, _factPlane: 'hot', _factState: 'forming', _factOrigin: 'stream' } as const

test.each<[string, Partial<Candle>, boolean]>([
  ['a live bar', { ...LIVE, timeLabel: 'open' }, true],
  ['a live bar whose time is not its label’s', { ...LIVE, timeLabel: 'close' }, false],
  ['a closed bar whose time is not its label’s', { ...LIVE, timeLabel: 'close', _factPlane: 'history' }, true],
  ['a live bar without an end', { ...LIVE, endTime: undefined }, false],
  ['a rejected bar', { _factState: 'rejected' }, false],
  ['a bar without a close', { close: NaN }, false],
])('%s', (_, fields, isUsable) => {
  expect(isUsableCandleFact(bar(100, fields))).toBe(isUsable)
})

// The first row gives the loser a later quote time, which shows that a revision difference settles
// the matter before quote times are compared.
test.each<[Partial<Candle>, Partial<Candle>, 'stored' | 'incoming']>([
  [{ _factRevision: 2 }, { _factRevision: 1, _quoteTimestamp: 9 }, 'stored'],
  [{ _quoteTimestamp: 5 }, { _factUpdatedAt: 9 }, 'stored'],
  [{ _factUpdatedAt: 5 }, { _factUpdatedAt: 4 }, 'stored'],
  [{ _factRevision: 2 }, { _factRevision: 2 }, 'incoming'],
])('of %j and %j the %s fact stays', (stored, incoming, winner) => {
  const store = new CandleFactStore([bar(100, { ...stored, _source: 'stored' })])
  expect(store.upsert([bar(100, { ...incoming, _source: 'incoming' })]).materialize()).toMatchObject([
    { _source: winner },
  ])
})

test('an invalidated span includes its start and not its end', () => {
  const store = new CandleFactStore([200, 50, 150, 100].map((time) => bar(time)))
  // Of 50, 100, 150 and 200, the span removes 100 and 150. The input was unsorted, so this also
  // checks the order.
  expect(store.invalidate(100, 200).materialize()).toEqual([bar(50), bar(200)])
})

test('a series is sorted and loses its doubles and broken bars; a clean one is not copied', () => {
  const context = { symbol: 'X', timeframe: '1m' }
  const dirty = [bar(300), bar(100), bar(200, { high: 0 }), bar(0), bar(100, { volume: 9 })]
  const clean = normalizeCandleSeries(dirty, context)
  // `dirty[0]` must still be the bar at 300: sorting happens on a filtered copy, never on the
  // caller's array.
  expect({ clean, mended: dirty[0] }).toEqual({ clean: [bar(100, { volume: 9 }), bar(300)], mended: bar(300) })
  expect(normalizeCandleSeries(clean, context)).toBe(clean)
})

test.each([
  ['a later bar', [bar(100), bar(200), bar(300)], 'newer_time', [100, 200, 300]],
  ['a later revision', [bar(200, { _factRevision: 3 })], 'newer_quote', [100, 200]],
  ['an earlier revision', [bar(200, { _factRevision: 1 })], null, [100, 200]],
  ['only older bars', [bar(100)], null, [100, 200]],
])('a fetched series meets a chart with %s', (_, current, reason, times) => {
  const fetched = [bar(100), bar(200, { _factRevision: 2 })]
  const result = preserveNewerTail(current, fetched)
  expect({ reason: result.reason, times: result.candles.map(({ time }) => time) }).toEqual({ reason, times })
  // `toBe` compares identity, because the times alone cannot tell whose bar at 200 was kept.
  expect(result.candles.at(-1)).toBe((reason ? current : fetched).at(-1))
})
