/*
 * Checks in which state a market's day is at a given moment, and what the banner says about it.
 * Every moment is passed in as an argument, so the results don't depend on the real clock.
 */
import { expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import type { ReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { resolveSettlementStatus, settlementStatusText } from './settlementStatus.ts'

// The hour itself no longer counts as waiting, and a date without dashes is understood. The
// mainland's 19:00 is 11:00 UTC all year, while New York's 18:00 moves from 23:00 to 22:00 UTC.
// `GLOBAL` trades on Saturday too, and waits for the next midnight UTC although figures of that
// date have arrived.
test.each<[time: string, market: ReviewMarket, committed: string, state: string, target: string]>([
  ['2026-03-03T18:59:59+08:00', 'CN', '2026-03-02', 'waiting', '2026-03-03T11:00:00.000Z'],
  ['2026-03-03T19:00:00+08:00', 'CN', '20260302', 'syncing', '2026-03-03T11:00:00.000Z'],
  ['2026-03-03T19:10:00+08:00', 'CN', '2026-03-03', 'done', '2026-03-03T11:00:00.000Z'],
  ['2026-03-07T19:10:00+08:00', 'CN', '2026-03-06', 'closed', ''],
  // New York has changed to summer time on 8 March.
  ['2026-03-06T17:59:00-05:00', 'US', '2026-03-05', 'waiting', '2026-03-06T23:00:00.000Z'],
  ['2026-03-09T18:00:00-04:00', 'US', '2026-03-06', 'syncing', '2026-03-09T22:00:00.000Z'],
  ['2026-03-07T12:00:00Z', 'GLOBAL', '2026-03-07', 'waiting', '2026-03-08T00:00:00.000Z'],
])('at %s, %s with the figures of %s is %s', (time, market, committed, state, target) => {
  const status = resolveSettlementStatus(committed, null, Date.parse(time), market)
  expect({ state: status.state, target: status.targetAtMs ? new Date(status.targetAtMs).toISOString() : '' }).toEqual({
    state,
    target,
  })
})

// The countdown is rounded up to whole minutes, so the last 30 seconds read as 1 min and never as
// 0.
test.each([
  { at: 'in the afternoon', time: '2026-03-03T17:50:00+08:00', shown: '2026-03-02', text: "today's in 1 h 10 min" },
  { at: 'in the last seconds', time: '2026-03-03T18:59:30+08:00', shown: '2026-03-02', text: "today's in 1 min" },
  { at: 'before they have come', time: '2026-03-03T19:00:00+08:00', shown: '2026-03-02', text: 'are arriving' },
  { at: 'once they are there', time: '2026-03-03T19:01:00+08:00', shown: '2026-03-03', text: 'Final figures' },
  { at: 'on a Saturday', time: '2026-03-07T12:00:00+08:00', shown: '2026-03-06', text: 'Final figures' },
])('the figures shown $at name their own day', async ({ time, shown, text }) => {
  await speak('en')
  const timeMs = Date.parse(time)
  const status = resolveSettlementStatus(shown, null, timeMs)
  // On Saturday the target is null and the difference means nothing, but the text reads the
  // remaining time only while waiting.
  const told = settlementStatusText(status, status.targetAtMs! - timeMs, t)
  expect({ told, namesItsDay: told.includes(shown) }).toEqual({
    told: expect.stringContaining(text),
    namesItsDay: true,
  })
})
