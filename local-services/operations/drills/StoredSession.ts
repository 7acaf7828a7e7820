import type { Day } from '#packages/core/markets/zones/days.ts'
import type { AttemptState, DrillRecord, DrillRun } from '#packages/core/wire/drills.ts'
import type { AccountPath } from './AccountPath.ts'

/** Kinds of documents. They are apart, because the newest personal session is the one that a user can go on with. */
export const PERSONAL_SESSION = 'drillSession'
export const OFFICIAL_SESSION = 'officialDrillSession'

/**
 * What a user's documents hold of a session. The true dates of a running question are only in the service's own documents.
 * When a personal one ends, its dates become the true ones; an official one keeps those that were shown.
 */
export interface StoredSession {
  id: string
  status: 'active' | 'finished'
  questionNo: number
  questionDays: number
  adjust: string
  run: DrillRun
  /** The rounds that have ended. */
  records: DrillRecord[]
  /** What the account went through in them. Absent in older sessions. */
  path?: AccountPath
  startedAt: number
  endedAt?: number
  finishReason?: string
  /** One of the day's questions. Without an attempt, it is practice. */
  official?: {
    day: Day
    challengeId: string
    attempt?: { attemptNo: number; state: AttemptState }
  }
}
