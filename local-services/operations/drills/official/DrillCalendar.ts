import { SERVICE_OWNER, type Documents } from '#local-services/operations/storage/Documents.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { drillEditionTimeZone } from '#packages/core/training/officialRules.ts'

const CLOSED_THROUGH = ['drillClosing', 'closedThrough'] as const

/** Which day it is for drills, and which days have closed. */
export class DrillCalendar {
  private readonly docs: Documents

  constructor(
    documentsOf: (owner: string) => Documents,
    private readonly now: () => number,
    private readonly zone = drillEditionTimeZone(),
  ) {
    this.docs = documentsOf(SERVICE_OWNER)
  }

  /** A day that has closed doesn't come again when the machine's clock is set back over midnight. */
  get today(): Day {
    return Math.max(this.clockDay, (this.closedThrough ?? -Infinity) + 1)
  }

  /** Undefined before the first day. */
  get closedThrough(): Day | undefined {
    return this.docs.get<Day>(...CLOSED_THROUGH)?.body
  }

  get clockDay(): Day {
    return zonedDay(this.now(), this.zone)
  }

  /** The midnight with which a day begins. */
  startOf(day: Day): number {
    return instantOnDay(day, 0, this.zone)
  }

  isClosed(day: Day): boolean {
    return day <= (this.closedThrough ?? -Infinity)
  }

  closeThrough(day: Day): void {
    this.docs.put(...CLOSED_THROUGH, day)
  }
}
