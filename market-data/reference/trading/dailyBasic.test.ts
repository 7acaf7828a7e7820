/*
 * Checks that activityOf keeps published figures for their own day and works out those of a later
 * one.
 */
import { expect, test } from 'vitest'
import { activityOf, type DailyBasic } from './dailyBasic.ts'

const FRIDAY = { tradeDate: '20261225', turnoverRate: 0.68, volumeRatio: 1.02, floatShare: 80_000 } as DailyBasic

// On Monday 100 * 240,000 / (80,000 * 10,000) gives 0.03 percent. Without a volume the rate is
// null, not Friday's.
test.each([
  { at: '2026-12-25T15:00:00+08:00', volume: 5_440_000, activity: { turnoverRate: 0.68, volumeRatio: 1.02 } },
  { at: '2026-12-28T09:40:00+08:00', volume: 240_000, activity: { turnoverRate: 0.03, volumeRatio: null } },
  { at: '2026-12-28T09:40:00+08:00', volume: null, activity: { turnoverRate: null, volumeRatio: null } },
])('at $at, the activity is that of the same day: $activity.turnoverRate', ({ at, volume, activity }) => {
  expect(activityOf(FRIDAY, { volume, timestamp: Date.parse(at) })).toEqual(activity)
})
