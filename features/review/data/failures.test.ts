/*
 * Checks the wording that failures lead to: errors pass through `toReviewFailure`, and its reasons
 * then pick the message and the source names. The sign-in state lives in a shared store, so each
 * test sets it before making a failure.
 */
import { expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { failedSourceTexts, reviewDataMessage, toReviewFailure } from './failures.ts'
import type { ReviewDataState } from './useReviewData.ts'

const refused = (status: number) => new HttpError('refused', { status })

test.each<[status: ReviewDataState['status'], error: Error, message: string | undefined]>([
  ['ready', refused(500), undefined],
  ['partial', refused(500), 'Some figures are missing. Retrying automatically.'],
  ['stale', new Error('no answer'), 'Showing earlier figures. Retrying automatically.'],
  ['error', refused(401), 'Failed to load the figures. Sign in again.'],
])('figures that are %s say so, and what follows', async (status, error, message) => {
  await speak('en')
  useAuthStore.setState({ isLoggedIn: true })
  // Only `limitList` has a reader's name, so the second source must not be listed. The first one
  // is named even when the status is "ready", because `failedSourceTexts` looks at the failures
  // alone.
  const failures = [toReviewFailure('limitList', error), toReviewFailure('somethingElse', error)]
  expect({
    message: reviewDataMessage({ status, failures }, t),
    named: failedSourceTexts({ status, failures }, t),
  }).toEqual({ message, named: [expect.stringMatching(/limit/i)] })
})

test('a refusal asks a visitor to sign in, and a user to do so again', () => {
  const reasons = [false, true].map((isLoggedIn) => {
    useAuthStore.setState({ isLoggedIn })
    return toReviewFailure('limitList', refused(401)).reason
  })
  expect(reasons).toEqual(['loginNeeded', 'loginExpired'])
})
