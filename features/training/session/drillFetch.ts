// Answers of the drill service that several screens show at once. Each is asked for once, and kept for a moment.
import { delay } from '#packages/core/lifetime/abort.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import type { DrillReview } from '#packages/core/wire/drills.ts'
import { createSharedLoader, SHARED_LOAD_MAX_AGE_MS, type SharedLoadOptions } from '#services/sharedReads/sharedLoad.ts'
import { drillApi, type HubRecord } from './drillApi.ts'

/** A question that has just ended may take the service a while to write down. */
const REVIEW_RETRY_DELAYS_MS = [2 * SECOND_MS, 6 * SECOND_MS, 15 * SECOND_MS]

const options = { defaultMaxAgeMs: SHARED_LOAD_MAX_AGE_MS }
const summaries = createSharedLoader<HubRecord>(options)
const officialDays = createSharedLoader<HubRecord>(options)
const reviews = createSharedLoader<DrillReview>(options)

type Signal = AbortSignal | null | undefined

export function loadDrillSummary(signal?: Signal, load?: SharedLoadOptions): Promise<HubRecord> {
  return summaries.load('me', signal, drillApi.summary, load)
}

export function loadOfficialToday(signal?: Signal, load?: SharedLoadOptions): Promise<HubRecord> {
  return officialDays.load('today', signal, drillApi.officialToday, load)
}

export function loadDrillReview(sessionId: string, signal?: Signal, load?: SharedLoadOptions): Promise<DrillReview> {
  return reviews.load(sessionId, signal, (shared) => drillApi.review(sessionId, shared), load)
}

/** Tries again after every kind of failure. Rejects with the last one. */
export async function loadDrillReviewWithRetry(sessionId: string, signal?: Signal): Promise<DrillReview> {
  for (const delayMs of REVIEW_RETRY_DELAYS_MS) {
    try {
      return await loadDrillReview(sessionId, signal, { fresh: true })
    } catch (error) {
      if (signal?.aborted) throw error
      await delay(delayMs, signal)
    }
  }
  return loadDrillReview(sessionId, signal, { fresh: true })
}

interface Outdated {
  summary?: boolean
  today?: boolean
  reviewId?: string
}

/** Forgets what a finished question has changed. */
export function invalidateDrillCache({ summary = true, today = true, reviewId }: Outdated = {}): void {
  if (summary) summaries.invalidate()
  if (today) officialDays.invalidate()
  if (reviewId) reviews.invalidate(reviewId)
}
