/*
 * Checks how contest screens read their data: how a failure is classified, how readers share one
 * stored entry, and how polling rests while the page is hidden. Requests stay open until the test
 * answers them, so a change or another account can come in between question and answer. The two
 * tests of entries use the same store and the same key, so the second starts from what the first
 * left behind. The poller test replaces both page visibility and the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'
import { eventually } from '#tools/testing/eventually.ts'
import { classifyContestError } from './contestErrors.ts'
import { loadContestEntry, outdateContestEntry, useContestResources } from './contestResources.ts'
import { createVisibilityPoller } from './createVisibilityPoller.ts'

/**
 * The reason sits at error.details.reason in the body, the first place where the classifier looks
 * for details.
 */
const refusal = (code: string, reason?: string) =>
  new HttpError('refused', { status: 409, code, body: { error: { details: { reason } } } })

test.each([
  [new Error('odd'), { code: 'UNKNOWN', retryable: true, messageKey: 'contestUi.error.failed' }],
  [new HttpError('', { status: 429, code: 'x' }), { ui: 'wait', params: { seconds: 5 }, retryable: true }],
  [new HttpError('', { status: 404, code: 'gone' }), { unavailable: true, retryable: false, code: 'gone' }],
  [new HttpError('', { status: 401 }), { ui: 'login', retryable: false }],
  [new HttpError('', { status: 408, isNetworkError: true }), { code: 'REQUEST_TIMEOUT' }],
  [refusal('contest_invalid', 'closed'), { messageKey: 'contestUi.error.closed' }],
  [refusal('contest_invalid', 'odd'), { messageKey: 'contestUi.error.invalid' }],
  [refusal('contest_max_holdings'), { params: { max: 10 } }],
])('%s is answered accordingly', (failure, expected) => {
  // Only the fields listed in a row are compared, so each row names just what sets its case apart.
  expect(classifyContestError(failure)).toMatchObject(expected)
})

/** A request that the test answers. */
function openRequest() {
  const answers: ((value: unknown) => void)[] = []
  const fetch = vi.fn(() => new Promise((resolve) => answers.push(resolve)))
  return { fetch, answers }
}

const entry = () => useContestResources.getState().entries['c']

test('readers of one resource share a request, and an answer that a change has overtaken is dropped', async () => {
  const { fetch, answers } = openRequest()
  const loads = [loadContestEntry('c', fetch), loadContestEntry('c', fetch)]
  // The load calls fetch one microtask later, so the request is not open yet when loadContestEntry
  // returns.
  await eventually(() => expect(answers).toHaveLength(1))
  // Raises the version from 0 to 1 while the request still carries 0. No hook has registered a
  // fetcher here, so nothing is read again by itself.
  outdateContestEntry('c')
  answers[0]!('old')
  expect(await Promise.all(loads)).toEqual([null, null])
  expect(entry()).toMatchObject({ data: null, stale: true })
  const next = loadContestEntry('c', fetch)
  await eventually(() => expect(answers).toHaveLength(2))
  answers[1]!('new')
  expect(await next).toBe('new')
  // The entry is younger than a minute, so it answers without a third request.
  expect(await loadContestEntry('c', fetch, { maxAgeMs: 60_000 })).toBe('new')
  expect(fetch).toHaveBeenCalledTimes(2)
})

test('nothing of an account reaches the next one', async () => {
  const { fetch, answers } = openRequest()
  const load = loadContestEntry('c', fetch)
  await eventually(() => expect(answers).toHaveLength(1))
  // Another user id begins a new epoch, which empties the entries before the old answer arrives.
  useAuthStore.setState({ user: { id: 'next' } as never })
  answers[0]!('theirs')
  expect(await load).toBeNull()
  expect(entry()).toBeUndefined()
})

let isHidden = false
let tellVisibility = () => {}

beforeEach(() => {
  isHidden = false
  // The variable is read at each call, so a test hides the page by setting it and then calling
  // tellVisibility.
  vi.spyOn(pageVisibility, 'isPageHidden').mockImplementation(() => isHidden)
  vi.spyOn(pageVisibility, 'onChange').mockImplementation((listener) => {
    tellVisibility = listener
    return () => {}
  })
})
afterEach(() => void vi.useRealTimers())

test('a poll that fell due in a hidden page runs when it is shown again', async () => {
  // The poller takes Date.now as its clock when it is created, so the fake time must be in place
  // first.
  vi.useFakeTimers()
  const run = vi.fn(async () => {})
  const poller = createVisibilityPoller({ run, nextDelayMs: () => 1000 })
  await vi.advanceTimersByTimeAsync(1000)
  expect(run).toHaveBeenCalledTimes(1)
  isHidden = true
  tellVisibility()
  await vi.advanceTimersByTimeAsync(5000)
  expect(run).toHaveBeenCalledTimes(1)
  // The second run fell due at 2000 ms and the clock now stands at 6000, so showing the page fires
  // it at once.
  isHidden = false
  tellVisibility()
  await vi.advanceTimersByTimeAsync(0)
  expect(run).toHaveBeenCalledTimes(2)
  poller.stop()
  await vi.advanceTimersByTimeAsync(5000)
  expect(run).toHaveBeenCalledTimes(2)
})
