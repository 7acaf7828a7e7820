/*
 * Drives usage counting and AI events through a test page and judges them by the request bodies
 * that reach the analytics route. The clock is faked, so minutes of timer work pass at once. Each
 * test starts with a new page and a running flusher, which is stopped when the test ends.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { AnalyticsEvent } from '#packages/core/wire/operationsRoutes.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { noAnswer, openTestPage, refusal, success, type TestPage } from '#services/page.testing.ts'
import { countFeatureUse, startFeatureUsageFlusher } from './featureUsage.ts'
import { trackAiAnalysisEvent } from './trackEvent.ts'

const ROUTE = 'analytics/track'

let page: TestPage

beforeEach(async () => {
  page = await openTestPage()
  vi.useFakeTimers()
  page.answer(ROUTE, () => success())
  // Starts after the clock is faked, so that the flusher's timers obey `passMinutes`.
  onTestFinished(startFeatureUsageFlusher())
})

const sentEvents = () => page.requests.map(({ body }) => body as AnalyticsEvent)
const sentCounts = () => sentEvents().map(({ metadata }) => metadata['count'])
const passMinutes = (minutes: number) => vi.advanceTimersByTimeAsync(minutes * 60_000)

function useScreener(times: number): void {
  for (let use = 0; use < times; use++) countFeatureUse('screener')
}

// Lost uses are added to the later ones, 10 + 3 = 13, while a refused sum is dropped and leaves 3.
test.each([
  { failure: 'is lost', answer: noAnswer, counts: [10, 13] },
  { failure: 'is refused for good', answer: () => refusal(400, 'INVALID_REQUEST'), counts: [10, 3] },
])('when the sum of ten uses $failure, three more give $counts', async ({ answer, counts }) => {
  vi.setSystemTime('2026-01-05T08:00:00Z')
  page.storage.setItem('ks_feature_usage', '[null]')
  // The three uses happen while the first sum is under way, so they must neither join it nor
  // vanish with it.
  page.answerOnce(ROUTE, () => (useScreener(3), answer()))
  useScreener(10)
  page.window.dispatchEvent(new Event('pagehide'))
  // Zero milliseconds let the first answer be handled before the page hides again.
  await vi.advanceTimersByTimeAsync(0)
  page.window.dispatchEvent(new Event('pagehide'))
  expect(sentCounts()).toEqual(counts)
  expect(page.requests[0]!.init.keepalive).toBe(true)
})

test('the timer sends a count only while its user is signed in, and less often after a failure', async () => {
  adoptCredentials('ada', 'of-ada')
  useScreener(2)
  adoptCredentials('bob', 'of-bob')
  await passMinutes(1)
  expect(sentCounts()).toEqual([])

  adoptCredentials('ada', 'of-ada')
  page.answerOnce(ROUTE, noAnswer)
  // Two minutes bring one attempt, and the third brings the repeat.
  await passMinutes(2)
  expect(sentCounts()).toEqual([2])
  await passMinutes(1)
  expect(sentCounts()).toEqual([2, 2])
})

test('an AI event that repeats at once is sent once', async () => {
  const fields = { surface: 'agent', action: 'one_click', source: '', cached: false }
  for (const kind of ['start', 'start', 'open'] as const) trackAiAnalysisEvent(kind, fields)
  await passMinutes(0.5)
  trackAiAnalysisEvent('start', fields)
  await passMinutes(0.1)
  // The second "start" falls within the 3000 ms window, "open" has a key of its own, and the last
  // "start" comes 30 seconds later.
  expect(sentEvents().map(({ category }) => category)).toEqual(['ai', 'retention', 'ai'])
  expect(sentEvents()[0]!.metadata).toEqual({
    feature: 'ai_analysis',
    surface: 'agent',
    action: 'one_click',
    cached: false,
  })
})
