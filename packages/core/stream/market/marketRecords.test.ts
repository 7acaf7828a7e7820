/*
 * Checks the readers of the market stream's records together with the two rules that depend on
 * them: which subscribe failures are tried again, and what a reconnecting page may resume. Most
 * cases feed one malformed value among good ones, to show whether the reader drops that value or
 * refuses the whole record. The resume tests pass state from one MarketResume to the next through
 * a memory store, as a page load would.
 */
import { expect, test } from 'vitest'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { envelopeOf, memoryStore } from '#packages/core/stream/stream.testing.ts'
import { parseEnvelope, parseMarketStreamFreshnessStatus, parseSubscribedAck } from './marketRecords.ts'
import { boundedRevisions, MarketResume, SSE_RESUME_STORAGE_KEY } from './MarketResume.ts'
import { isRetryableSubscribeError } from './retries.ts'

const [MOUTAI, PING_AN] = ['cn.stock.sse.600519', 'cn.stock.szse.000001']

// The text '3' fails as well as the number 2, because the version is compared strictly and no
// field is converted.
test.each([{ version: '3' }, { version: 2 }, { sequence: '1' }, { sequence: 1.5 }, { cursor: undefined }])(
  'an envelope with %o is rejected',
  (flaw) => {
    // The flaw is spread last, so it replaces a good field; `cursor: undefined` overwrites the
    // cursor too.
    expect(parseEnvelope({ ...envelopeOf('quote.upsert', {}), ...flaw })).toBeUndefined()
  },
)

test('an acknowledgement keeps only what is well formed', () => {
  // Each field mixes good and bad entries: blank or non-text ids, a channel that is not in the
  // list, a reason that is not in the list, a blank key and an empty interval list.
  const ack = parseSubscribedAck({
    instrumentIds: [' a ', '', 7],
    channelInstrumentIds: { depth: ['a'], trade: [], other: ['a'] },
    deniedReasons: { ' b ': 'capacity', c: 'whim', ' ': 'capacity' },
    barPollSeries: { a: [] },
    batch: 'true',
  })
  // The acknowledgement read from an empty array supplies the defaults. The strict comparison also
  // demands that `barPollSeries` is absent, not merely undefined, and the text 'true' leaves
  // `batch` false.
  expect(ack).toStrictEqual({
    ...parseSubscribedAck([]),
    instrumentIds: ['a'],
    channelInstrumentIds: { depth: ['a'] },
    deniedReasons: { b: 'capacity' },
  })
})

// Only a live status may come without a reason, and a null reason counts as none. An unknown
// reason, an unreadable time or a retry delay of 0 refuses the whole status.
test.each([
  [{ state: 'live', reason: null }, { state: 'live' }],
  [
    { state: 'stale', reason: 'stale_data', lastDataAtMs: '12' },
    { state: 'stale', reason: 'stale_data', lastDataAtMs: 12 },
  ],
  [{ state: 'degraded' }, undefined],
  [{ state: 'live', reason: 'whim' }, undefined],
  [{ state: 'live', lastDataAtMs: [] }, undefined],
  [{ state: 'stale', reason: 'stale_data', retryAfterMs: 0 }, undefined],
])('the freshness status %o reads as %o', (sent, read) => {
  expect(parseMarketStreamFreshnessStatus(sent)).toStrictEqual(read)
})

// A status of 0 is final for an HttpError unless it is marked as a network error. A plain Error
// has no status and is tried again.
test.each([
  [new HttpError('', { status: 400 }), false],
  [new HttpError('', { status: 425 }), true],
  [new HttpError('', { status: 0 }), false],
  [new HttpError('', { status: 0, isNetworkError: true }), true],
  [new Error('no status'), true],
])('subscribe failure %# is retryable: %s', (failure, isRetryable) => {
  expect(isRetryableSubscribeError(failure)).toBe(isRetryable)
})

test('revisions are bounded in number and in bytes, and the newest stay', () => {
  // One entry more than the 256 that stay, so i0, the oldest, has to go.
  const entries = Array.from({ length: 257 }, (_, n) => [`i${n}|quote.upsert`, n] as const)
  // 9000 characters, but 27,000 bytes in UTF-8, so a limit that counted characters would measure
  // it wrongly.
  const tooLong = [`${'长'.repeat(9000)}|quote.upsert`, 1] as const
  const bounded = boundedRevisions(
    Object.fromEntries([...entries, tooLong, ['x|bar.upsert', 1], ['y|orderflow|', '1']]),
  )
  expect(Object.entries(bounded)).toEqual(entries.slice(1))
})

test('the next page resumes the instruments that it subscribes, and no others', () => {
  const store = memoryStore()
  const resume = new MarketResume(store)
  // The revision arrives as text and is expected back as the number 7.
  resume.accept(envelopeOf('quote.upsert', { instrumentId: MOUTAI, revision: '7' }, { sequence: 4 }))
  // A bar moves the position to sequence 5 but leaves no revision behind.
  resume.accept(envelopeOf('bar.upsert', { instrumentId: MOUTAI, revision: 8 }, { sequence: 5 }))
  resume.accept(envelopeOf('quote.upsert', { instrumentId: PING_AN, revision: 2 }))
  resume.pruneTo([MOUTAI, PING_AN])
  // The second instance shares only the store with the first, so whatever it returns was written
  // there.
  expect(new MarketResume(store).pruneTo([MOUTAI])).toEqual({
    sequences: { 0: 5 },
    cursors: { 0: 'c5' },
    revisions: { [`${MOUTAI}|quote.upsert`]: 7 },
  })
})

// In the last case the sequence 3 is good but its cursor is not a text. Neither half of a position
// is resumed without the other.
test.each(['{', '[]', '{"sequences":{"0":0},"cursors":{"0":"c"}}', '{"sequences":{"0":3},"cursors":{"0":4}}'])(
  'the stored state %s resumes nothing',
  (text) => {
    const resume = new MarketResume(memoryStore({ [SSE_RESUME_STORAGE_KEY]: text }))
    expect(resume.pruneTo([MOUTAI])).toEqual({ sequences: {}, cursors: {}, revisions: {} })
  },
)
