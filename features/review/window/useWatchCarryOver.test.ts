/*
 * Calls `nextCarryStep` directly with hand-made states, without the hook or a service. The test
 * plays the hook's part by adding to `asked` itself.
 */
import { expect, test, vi } from 'vitest'
import { EMPTY_REVIEW_WORKFLOW } from '#packages/core/review/records/ReviewWorkflow.ts'
import { normalizeWatchItems } from '#packages/core/review/records/watchItems.ts'
import { createReviewFields, type ReviewFields } from '#state/review/ReviewState.ts'
import { nextCarryStep } from './useWatchCarryOver.ts'

const [FRIDAY, MONDAY] = ['2026-03-06', '2026-03-09']

test('a new day asks once for the last review, and then takes over what it still watched', () => {
  // Monday evening in China, so Monday is the latest day begun. The clock stands still, so stamps
  // equal `openedAt` and count as fresh.
  vi.useFakeTimers({ now: Date.parse(`${MONDAY}T20:00:00+08:00`) })
  const asked = new Set<string>()
  const session = { openedAt: Date.now(), asked }
  const monday = { ...createReviewFields(), hydratedDates: { [MONDAY]: Date.now() } }
  const next = (state: Partial<ReviewFields>) => nextCarryStep({ ...monday, ...state }, session)
  const watched = {
    ...EMPTY_REVIEW_WORKFLOW,
    watchItems: normalizeWatchItems([{ symbol: 'A', name: 'A', market: 'SH' }]),
  }

  expect(next({})).toEqual({ kind: 'refresh', date: FRIDAY })
  // The same key that `requestKey` builds: market, day under review, day asked for. Friday has no
  // stamp yet, so the next step is to wait.
  asked.add(['CN', MONDAY, FRIDAY].join(' '))
  expect(next({})).toBeNull()
  const answered = { [MONDAY]: Date.now(), [FRIDAY]: Date.now() }
  const workflowByDate = { [FRIDAY]: watched }
  // In `emptiedSince` Friday took over a list and watches nothing now. It still counts as the last
  // review, so Thursday's stocks don't come back.
  expect({
    arrived: next({ hydratedDates: answered, workflowByDate }),
    cleared: next({
      hydratedDates: answered,
      workflowByDate: { ...workflowByDate, [MONDAY]: { ...watched, watchItems: [], watchCarryFromDate: 'cleared' } },
    }),
    emptiedSince: next({
      hydratedDates: answered,
      workflowByDate: {
        '2026-03-05': watched,
        [FRIDAY]: { ...EMPTY_REVIEW_WORKFLOW, watchCarryFromDate: '2026-03-05' },
      },
    }),
    past: next({ reviewDate: FRIDAY, hydratedDates: answered, workflowByDate }),
  }).toEqual({ arrived: { kind: 'carry', date: FRIDAY }, cleared: null, emptiedSince: null, past: null })
  vi.useRealTimers()
})
