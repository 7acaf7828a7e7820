/*
 * Checks how a notice is read and put into words. notice() passes raw fields through
 * toPushedNotification(), so the parsers get the shape the app works with. The first tests cover
 * which board a notice opens, and the last the title and text of both kinds of notice.
 */
import { expect, test } from 'vitest'
import { localeStore } from '#app/i18n/i18n.ts'
import { toPushedNotification, type AppNotification } from '#packages/core/wire/notifications.ts'
import { drillNoticeText, drillNoticeTitle, parseDrillNotice } from './drillNotices.ts'

function notice(relatedType: string, relatedId: string, metadata: object | null = null): AppNotification {
  return { ...toPushedNotification({ relatedType, relatedId, metadata }), read: false, readAt: null }
}

// The cases cover case and spaces in the id, "season" read as a month, a key that is no date,
// metadata that wins over the id, and an id that names no period.
test.each([
  { id: 'week:2026-01-05', opened: { period: 'week', periodKey: '2026-01-05' } },
  { id: ' Month:2026-02 ', opened: { period: 'month', periodKey: '2026-02' } },
  { id: 'season:2026-02', opened: { period: 'month', periodKey: '2026-02' } },
  { id: 'day:soon', opened: { period: 'day', periodKey: null } },
  { id: 'x', metadata: { period: 'day', periodKey: '2026-02-03' }, opened: { period: 'day', periodKey: '2026-02-03' } },
  { id: 'x', opened: { period: null, periodKey: null } },
])('a notice about the board "$id"', ({ id, metadata, opened }) => {
  expect(parseDrillNotice(notice('drill_board', id, metadata))).toEqual({ ...opened, league: false })
})

// The language is set first, as the expected texts are English. The week from Feb 22 ends six days
// later, on Feb 28.
test('a closed league tells the result, and a closed board the place', async () => {
  await localeStore.getState().setLocale('en')
  const facts = { rank: 2, size: 8 }
  const league = notice('drill_league', 'week:2027-02-22', {
    ...facts,
    period: 'week',
    periodKey: '2027-02-22',
    result: 'up',
    tier: 'silver',
  })
  const board = notice('drill_board', 'month:2027-02', { ...facts, period: 'month', periodKey: '2027-02' })
  expect([league, board].map((each) => [drillNoticeTitle(each), drillNoticeText(each)])).toEqual([
    ['Moved up to Silver', 'Feb 22 – Feb 28, 2 of 8'],
    ['The board has closed', 'February 2027, 2 of 8'],
  ])
  expect(parseDrillNotice(notice('alert', 'a'))).toBeNull()
})
