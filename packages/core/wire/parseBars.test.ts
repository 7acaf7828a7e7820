/*
 * Checks `checkBarsResponse` by damaging one sound page at a time. `reply` builds the page, a
 * `Change` alters it in place, and `check` runs the checker on the result with a question that a
 * test may override. The table pairs each change with the message that it must cause, and the last
 * test covers two departures that are let through.
 */
import { expect, test } from 'vitest'
import type { BarsResponseV3, BarV3 } from './bars.ts'
import { checkBarsResponse } from './parseBars.ts'

const QUESTION = {
  instrumentId: 'cn.stock.sse.600519',
  interval: '1d',
  adjustment: 'qfq',
  prepost: false,
  limit: 3,
} as const

/**
 * Builds a new page on each call, since the changes write into it and the checker itself may
 * rewrite a bar's quality.
 */
function reply(): BarsResponseV3 {
  const names = { instrument_id: QUESTION.instrumentId, interval_code: QUESTION.interval }
  const bar = (start_ms: number, state: BarV3['state']): BarV3 => ({
    ...names,
    start_ms,
    end_ms: start_ms + 10,
    open: 2,
    high: 3,
    low: 1,
    close: 2,
    volume: 5,
    turnover: 10,
    open_interest: null,
    settle: null,
    state,
    revision: 1,
    origin: 'exchange',
    quality: 'complete',
    updated_at: 0,
  })
  // The parts agree with each other: `next_before_ms` is the start of the oldest bar, 100, the
  // only forming bar is the last, and three bars just fill the limit of 3.
  return {
    api_version: 'v3',
    as_of_ms: 0,
    readiness: 'ready',
    series: {
      ...names,
      prepost: false,
      adjustment: 'qfq',
      adjustment_degraded: false,
      revision: 1,
      quality: 'complete',
      complete_through_ms: 0,
      expected_complete_through_ms: 0,
      expected_forming_start_ms: 0,
      tail_lag_bars: 0,
      tail_state: 'current',
      market_state: 'open',
      tail_reason: '',
      history_state: 'complete',
      has_more: true,
      next_before_ms: 100,
    },
    bars: [bar(100, 'final'), bar(200, 'final'), bar(300, 'forming')],
  }
}

/**
 * The result is ignored, so an assignment or an `Object.assign` can serve as the whole body.
 * `Object.assign` also lets a test store values that the types forbid.
 */
type Change = (body: BarsResponseV3) => unknown
const inSeries =
  (fields: object): Change =>
  (body) =>
    Object.assign(body.series, fields)
const inBar =
  (index: number, fields: object): Change =>
  (body) =>
    Object.assign(body.bars[index]!, fields)

/**
 * Fields in `question` win over those of `QUESTION`. What comes back is the altered body itself.
 */
function check(change: Change, question: object = {}) {
  const body = reply()
  change(body)
  return checkBarsResponse(body, { ...QUESTION, ...question })
}

// The checker stops at the first broken rule, so each change must leave all earlier rules intact.
// In the row with `beforeMs: 100`, the bars are emptied because the bar at 200 would otherwise be
// refused first.
test.each<[string, Change, object?]>([
  ['api_version must be v3', (body) => Object.assign(body, { api_version: 'v2' })],
  ['series instrument mismatch', inSeries({ instrument_id: 'cn.index.sse.000001' })],
  ['series adjustment mismatch', inSeries({ adjustment: 'raw' })],
  ['series adjustment mismatch', inSeries({ adjustment: 'raw', adjustment_degraded: true }), { adjustment: 'raw' }],
  ['series.market_state is invalid', inSeries({ market_state: 'resting' })],
  ['next_before_ms is required when has_more', inSeries({ next_before_ms: null })],
  ['next_before_ms must be null at boundary', inSeries({ has_more: false })],
  ['next_before_ms must equal the oldest returned start_ms', inSeries({ next_before_ms: 50 })],
  ['next_before_ms did not advance', (body) => (body.bars = []), { beforeMs: 100 }],
  ['bars[1] must be an object', (body) => Object.assign(body.bars, { 1: null })],
  ['bars[1] interval mismatch', inBar(1, { interval_code: '1w' })],
  ['bars[0] end_ms must exceed start_ms', inBar(0, { end_ms: 100 })],
  ['bars[0] prices must be finite', inBar(0, { close: '2' })],
  ['bars[2] OHLC is inconsistent', inBar(2, { close: 4 })],
  ['bars[0] volume must be non-negative', inBar(0, { volume: -1 })],
  ['bars[0] quality is invalid', inBar(0, { quality: 'fine' })],
  ['bars exceed requested limit', () => {}, { limit: 2 }],
  ['forming bar is only allowed as the trailing live bar', inBar(1, { state: 'forming' })],
  ['bars must be strictly ascending', inBar(1, { start_ms: 100 })],
  ['history bar violates before_ms', () => {}, { beforeMs: 200 }],
  ['live forming bar must be newer than the sealed history', inBar(2, { start_ms: 200 })],
  ['ready response cannot claim pending tail backfill', (body) => (body.backfill = { state: 'queued', scope: 'tail' })],
])('a page is refused: %s', (message, change, question) => {
  // A string given to `toThrow` need only be a part of the message.
  expect(() => check(change, question)).toThrow(message)
})

test('raw prices pass when the service admits them, and a blank quality is unspecified', () => {
  // The question still asks for "qfq" here. The same series is refused in the table when the
  // question itself asks for "raw".
  expect(check(inSeries({ adjustment: 'raw', adjustment_degraded: true })).bars).toHaveLength(3)
  expect(check(inBar(0, { quality: ' ' })).bars[0]!.quality).toBe('unspecified')
})
