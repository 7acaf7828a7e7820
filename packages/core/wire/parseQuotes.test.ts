/*
 * Checks both ways in which quotes are read: a whole reply, refused with a message that names the
 * exact field, and a streamed snapshot, rebuilt as a quote.
 */
import { expect, test } from 'vitest'
import { parseQuoteSnapshotResponseV3, parseStreamQuotePayload } from './parseQuotes.ts'

const FIGURES = { open: 1, high: 2, low: 1, previousClose: 1, volume: 5, turnover: 9 }
/**
 * Time 7 and revision 1 are what the streamed snapshot below must yield, so one constant serves
 * both tests.
 */
const QUOTE = { instrumentId: 'cn.stock.sse.600519', state: 'ready', asOfMs: 7, last: 2, ...FIGURES, revision: 1 }
const RESPONSE = {
  schemaVersion: 1,
  apiVersion: 'v3',
  state: 'ready',
  readiness: 'ready',
  asOfMs: 7,
  requestedCount: 1,
  returnedCount: 1,
  quotes: [QUOTE],
}

// Each change replaces top-level fields of `RESPONSE`. An undefined `high` fails because only null
// may stand for a missing price.
test.each([
  [{ schemaVersion: 2 }, 'response.schemaVersion: expected 1'],
  [{ quotes: {} }, 'response.quotes: expected array'],
  [{ quotes: [QUOTE, { ...QUOTE, colour: 'red' }] }, 'response.quotes[1].colour: unknown field'],
  [{ quotes: [{ ...QUOTE, high: undefined }] }, 'response.quotes[0].high: expected a finite number or null'],
  [{ quotes: [{ ...QUOTE, last: null }] }, 'response.quotes[0].last: expected a price'],
])('a reply with %j is refused', (change, message) => {
  expect(() => parseQuoteSnapshotResponseV3({ ...RESPONSE, ...change })).toThrow(message)
})

test('a streamed snapshot becomes a quote, which a price of 0 makes unavailable', () => {
  const parse = (snapshot: object) => parseStreamQuotePayload({ instrumentId: QUOTE.instrumentId, snapshot })
  expect(parse({ ...FIGURES, last: 2, timeMs: 7 })).toEqual(QUOTE)
  // The unreadable `openInterest` becomes null instead of causing a refusal.
  expect(parse({ last: 0, openInterest: 'many' })).toMatchObject({
    state: 'unavailable',
    last: null,
    openInterest: null,
  })
})
