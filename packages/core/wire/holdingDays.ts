// The records of the operations service's routes for days that are recorded from screenshots.
import type { HoldingDay, HoldingDayDiff } from '#packages/core/review/records/HoldingDay.ts'

/** Pages cut and shrink their pictures to fit. */
export const MAX_SHOT_BYTES = 6 * 2 ** 20

export interface ImageSegment {
  mime: 'image/png' | 'image/jpeg'
  /** In Base64. */
  data: string
}

export interface CurrentHoldingDay {
  /** The newest trading day whose session has begun. */
  recordDay: string
  /** Its record, or else a draft of an earlier day that the user hasn't finished. */
  day: HoldingDay | null
  lastConfirmed: { day: string } | null
  /** Whether this service can read screenshots. */
  canRead: boolean
}

export interface ShotRead {
  /** A repeat reads nothing again. */
  requestId: string
  image: ImageSegment
}

export interface ShotAnswer {
  day: HoldingDay
  read: { note?: string }
}

export interface HoldingDayAnswer {
  day: HoldingDay
  diff?: HoldingDayDiff | undefined
  /** The recorded day before it, which the diff compares with. */
  previousDay: string | null
}

/** What became of a position that the screenshots don't show. */
export interface AbsentDecision {
  symbol: string
  isHeld: boolean
}

export interface HoldingDaySummary {
  day: string
  count: number
  /** Null while a position has no price. */
  marketValue: number | null
  changes: Record<'added' | 'cleared' | 'increased' | 'reduced', number>
}

export interface HoldingDayPage {
  /** Newest first. */
  items: HoldingDaySummary[]
  /** The cursor of the next page. Empty at the end. */
  next: string
}
