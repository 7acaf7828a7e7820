/*
 * Checks how the raw day and the user's summary combine into one status, and what the lobby says
 * about it. The fixtures describe a day with one counted attempt out of three, and each test
 * changes only what it is about. The later tests cover the comparison with others, the minutes
 * until New York's day ends and the waiting times for a pending place.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { t } from '#app/i18n/i18n.ts'
import { parseDayStanding } from '#features/training-hub/model/dayStanding.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { NEW_YORK_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { officialLobbyBadge, officialLobbyBadgeText } from './officialLobbyBadge.ts'
import { buildOfficialStatus, minutesUntilOfficialClose, officialRankRetryDelay } from './officialStatus.ts'
import { formatOfficialSummary } from './officialTexts.ts'

const LOCKED = { no: 1, seq: 1, challengeId: 'a', sessionId: 's1', state: 'locked', equityReturn: 0.1, trades: 2 }
/**
 * The extra fields are spread last and replace whole top-level keys. A test that alters only the
 * items therefore has to spread the attempts of a plain day first, or it would lose max, used and
 * the rest.
 */
const day = (dayState: string, more: object = {}) => ({
  questionDays: 10,
  attempts: { max: 3, used: 1, remaining: 2, dayState, nextChallengeId: 'b', nextSeq: 2, items: [LOCKED] },
  me: { status: 'finished', sessionId: 's1', questionSeq: 1, result: { trades: 2, equityReturn: 0.1 } },
  ...more,
})
/**
 * The fields go into the inner day. hasProfileName lies outside it, so the case without a name
 * overrides it on the result instead.
 */
const summary = (fields: object) => ({ hasProfileName: true, day: { days: 1, joinBoard: true, ...fields } })

// A summary with days at 0 means pending for somebody with a name and unranked for somebody
// without one. No summary at all is unknown, which is kept apart from having no place.
test.each([
  { name: 'ranked', today: day('locked'), told: summary({ rank: 4 }), rankState: 'ranked', phase: 'finished' },
  {
    name: 'not counted yet',
    today: day('locked'),
    told: summary({ days: 0 }),
    rankState: 'pending',
    phase: 'finished',
  },
  {
    name: 'without a name',
    today: day('locked'),
    told: { ...summary({ days: 0 }), hasProfileName: false },
    rankState: 'unranked',
    phase: 'finished',
  },
  { name: 'without a summary', today: day('locked'), told: undefined, rankState: 'unknown', phase: 'finished' },
  {
    name: 'in a further attempt',
    today: day('active'),
    told: summary({ rank: 4 }),
    rankState: 'ranked',
    phase: 'active',
  },
])('a result that is $name', ({ today, told, rankState, phase }) => {
  const status = buildOfficialStatus(today, told)
  expect(status).toMatchObject({ rankState, phase, equityReturn: 0.1, effectiveSeq: 1, scoredSessionId: 's1' })
  // In a further attempt the figures above still come from the first one, s1. Only challenging
  // tells that another is under way.
  expect(status.challenging).toBe(phase === 'active')
})

test('a day without a trade has no place, and the button says so', async () => {
  // The expected texts are English, so the language has to be in place before anything is
  // formatted.
  await speak('en')
  const attempts = { ...day('locked').attempts, items: [{ ...LOCKED, trades: 0, equityReturn: 0 }] }
  const status = buildOfficialStatus(day('locked', { attempts }), summary({}))
  expect(status).toMatchObject({ noTrade: true, rankState: 'unranked' })
  expect(formatOfficialSummary({ phase: 'ready', status }, t)).toBe('Finished · Without a trade there is no place')
  // The attempt without a trade is still used up: number 1 is scored and 2 are left.
  expect(officialLobbyBadge(status)).toEqual({ kind: 'scored', no: 1, left: 2 })
})

test('a day on which no attempt counts has no place to wait for', () => {
  // The only attempt is void and me is empty, so there is no result. With the same summary, a
  // locked attempt would be pending.
  const attempts = { ...day('locked').attempts, items: [{ ...LOCKED, state: 'void' }] }
  const told = summary({ days: 0 })
  expect(buildOfficialStatus(day('locked', { attempts, me: {} }), told).rankState).toBe('unranked')
})

test('the button counts the attempts that are left', async () => {
  await speak('en')
  const status = buildOfficialStatus(day('locked'), summary({ rank: 12 }))
  expect(formatOfficialSummary({ phase: 'ready', status }, t)).toBe('Question 1 counts · +10.00% · #12 today')
  const badge = officialLobbyBadge(status)!
  expect(officialLobbyBadgeText(badge, t)).toEqual({
    text: '#12',
    tip: "Your place in today's Arena · Question 1: +10.00% · 2 attempts left",
  })
  // A status that is not recognised gives no badge rather than an empty one.
  expect(officialLobbyBadge(buildOfficialStatus({ me: { status: 'odd' } }))).toBeNull()
})

test('a place is compared with the others, and a low one is not', () => {
  // The percentage is the share of the other 100 that are behind: rank 30 of 101 has 71 behind it.
  // Rank 91 gives 10 and is still told, while 92 would give 9 and is null.
  const beaten = (rank: number) => parseDayStanding({ rank, total: 101 })?.beatPercent
  expect([1, 30, 91, 92].map(beaten)).toEqual([100, 71, 10, null])
})

// Part of a minute counts as a whole one, so 30 seconds give 1. Midnight itself belongs to the new
// day and gives its full length, not 0. In the last case 20 of 25 hours have passed, which leaves
// 5 although the clock shows 19:00.
test.each([
  ['half a minute before midnight', Date.parse('2026-06-18T23:59:30-04:00'), 1],
  ['at midnight', Date.parse('2026-06-18T00:00-04:00'), 24 * 60],
  ['on the day of 23 hours', Date.parse('2026-03-08T00:00-05:00'), 23 * 60],
  ['on the day of 25 hours', Date.parse('2026-11-01T00:00-04:00'), 25 * 60],
  ['after its change of clocks', Date.parse('2026-11-01T00:00-04:00') + 20 * HOUR_MS, 5 * 60],
])('%s, New York closes in so many minutes', (_name, nowMs, minutes) => {
  expect(minutesUntilOfficialClose(nowMs, NEW_YORK_TIME_ZONE)).toBe(minutes)
})

test('a pending place is asked for three times', () => {
  // The argument is the number of retries already made. Null after the third is the signal to stop
  // asking.
  expect([0, 1, 2, 3].map(officialRankRetryDelay)).toEqual([5000, 25_000, 35_000, null])
})
