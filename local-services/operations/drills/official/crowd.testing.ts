import { UNTOUCHED } from '#local-services/operations/drills/AccountPath.ts'
import type { TestServices } from '#local-services/services.testing.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import type { PeriodResult } from './PeriodResult.ts'

/** Players with board names who have never signed in. Returns their account ids. */
export function addCrowd({ operations }: TestServices, count: number): string[] {
  const { database, documentsOf, drills, users } = operations
  return database.transaction(() =>
    Array.from({ length: count }, (_, index) => {
      const { id } = users.create({ username: `crowd${index}`, passwordHash: null })
      drills.profiles.update({ userId: id, docs: documentsOf(id) }, { boardName: `Player${index}` })
      return id
    }),
  )
}

/** Gives a player the result of a day, as if a question had been played. */
export function addResult(
  { operations }: TestServices,
  day: Day,
  userId: string,
  result: Partial<PeriodResult> & { equityReturn: number },
): void {
  const { equityReturn, ...facts } = result
  const value = 1 + equityReturn
  const path = {
    ...UNTOUCHED,
    value,
    low: Math.min(1, value),
    high: Math.max(1, value),
    drawdown: Math.max(0, 1 - value),
  }
  const { official } = operations.drills
  official.saveEntry(day, {
    ...official.entryOf(day, userId),
    result: {
      userId,
      path,
      trades: 1,
      tradeReturns: equityReturn,
      days: 1,
      durationMs: 60_000,
      finishedAt: 0,
      ...facts,
    },
  })
}
