/*
 * Checks the two readings of a failure: what the user is told, with at most one remedy, and
 * whether the question may be asked anew. English is set before each test because the texts are
 * matched by their words.
 */
import { beforeEach, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { createAbortError } from '#packages/core/lifetime/abort.ts'
import { describeAgentError, isReplaceableFailure } from './agentErrors.ts'

beforeEach(() => speak('en'))

/**
 * With no code given, the error must carry HTTP_ERROR, which describeAgentError replaces by
 * NETWORK_ERROR or, for status 502, by HTTP_502.
 */
const failure = (code: string | undefined, more: object = {}) => new HttpError('from the service', { code, ...more })
const because = (reason: string) => ({ body: { error: { reason } } })

// Waiting times round up, so 1200 ms reads as 2 s. The code 'toString' must count as unknown
// although every object inherits that name.
test.each([
  [createAbortError(), { text: 'Canceled' }],
  [failure('CHART_AGENT_RATE_LIMITED', { retryAfterMs: 1200 }), { text: expect.stringContaining('in 2 s') }],
  [failure('CHART_AGENT_RATE_LIMITED'), { text: expect.stringContaining('in a moment') }],
  [
    failure('CHART_AGENT_UNAVAILABLE', because('content_filtered')),
    { text: expect.stringContaining('content filter') },
  ],
  // A new chat would end in the same way.
  [
    failure('CHART_AGENT_MODEL_INPUT_BUDGET', because('short_context')),
    { text: expect.stringContaining('too short'), action: undefined },
  ],
  [failure('CHART_AGENT_RETRY_NEW_KEY', because('busy')), { text: expect.stringContaining('busy'), action: 'retry' }],
  [failure('CHART_AGENT_CONVERSATION_DELETED'), { action: 'newChat' }],
  [failure('REQUEST_TIMEOUT', { isNetworkError: true }), { action: 'retry', code: 'REQUEST_TIMEOUT' }],
  [failure(undefined, { isNetworkError: true }), { action: 'retry', code: 'NETWORK_ERROR' }],
  [failure(undefined, { status: 502 }), { text: 'fallback', action: 'copyCode', code: 'HTTP_502' }],
  [failure('toString'), { text: 'fallback', action: 'copyCode', code: 'toString' }],
  [new Error('The chart is gone.'), { text: 'The chart is gone.' }],
  [new Error(' '), { text: 'fallback' }],
  [new TypeError('x is not a function'), { text: 'fallback' }],
  ['thrown', { text: 'fallback' }],
])('%s reads %o', (error, expected) => {
  // toMatchObject wants each expected key to be present, even one that is undefined; the leading
  // action supplies it, and a described action overwrites it.
  expect({ action: undefined, ...describeAgentError(error, 'fallback') }).toMatchObject(expected)
})

// A code in the table decides whatever its status, hence two outcomes for 409. INVALID_REQUEST
// isn't in the table, so its status 400 decides.
test.each([
  ['CHART_AGENT_RETRY_NEW_KEY', 409, true],
  ['CHART_AGENT_TURN_STOPPED', 409, true],
  ['INVALID_REQUEST', 400, true],
  ['DISK_FULL', 507, true],
  ['CHART_AGENT_UNAVAILABLE', 503, false],
  ['CHART_AGENT_IN_PROGRESS', 409, false],
  ['CHART_AGENT_STREAM_INTERRUPTED', 0, false],
  ['INTERNAL_ERROR', 500, false],
])('after %s (%i) the question may be asked anew: %s', (code, status, isReplaceable) => {
  expect(isReplaceableFailure(failure(code, { status }))).toBe(isReplaceable)
})
