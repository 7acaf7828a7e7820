/*
 * Tests how the hub's parsers treat malformed, repeated and partial answers, and what is derived
 * from the parsed records: reward texts, countdowns and zones. Plain objects take the part of the
 * service's answers. The cases that compare English sentences wait for speak first, because t
 * answers in the language that is set.
 */
import { expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { rewardEntryText } from '#features/training-hub/board/rewardTexts.ts'
import { countdownTo, formatLeagueSettleIn } from '#features/training-hub/league/leagueText.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { parseBoardPage } from './boardPage.ts'
import { parseBoardMe, parseSessionList, parseStyleTags, parseTrainingStats, parseUserPage } from './hubModel.ts'
import { parseLeagueResults, zonesOf, type LeagueMember } from './leagues.ts'
import { parsePeriodKey } from './periods.ts'
import { parseRewardBoard, parseRewards } from './rewards.ts'

// Each parser gets a value of the wrong shape and has to answer with its empty result instead of
// throwing. Statistics without a count of trades are null as a whole, though questions are given.
// The last parser is wrapped because it takes a period first.
test.each([
  { read: parseLeagueResults, value: 'no list', result: [] },
  { read: parseRewardBoard, value: [], result: null },
  { read: parseTrainingStats, value: { stats: { questions: 3 } }, result: null },
  { read: parseSessionList, value: null, result: { items: [], nextCursor: '', recordsHidden: false } },
  { read: (value: unknown) => parseBoardMe('day', value), value: 'me', result: null },
])('$read.name makes the best of $value', ({ read, value, result }) => {
  expect(read(value)).toEqual(result)
})

test('the first valid item of each identity is kept', () => {
  // Both numbers are rounded on reading: rank 2.9 becomes 2, and size -3.7 is raised to 0.
  const week = { weekKey: '2026-06-15', size: -3.7, rank: 2.9 }
  // All three share one week. The first has an unknown result and must not take the week's place,
  // so the second is kept and the third is a duplicate.
  const results = parseLeagueResults([
    { ...week, result: 'won' },
    { ...week, result: 'up', tierAfter: 'silver' },
    { ...week, result: 'down' },
  ])
  expect(results).toMatchObject([{ result: 'up', tierAfter: 'silver', rank: 2, size: 0 }])
  const tag = { value: 0.5, total: 9 }
  // The two that remain belong to different dimensions; a second tag of the same dimension would
  // be dropped.
  const keys = ['patient', 'quick', 'unknown', 'cuts_losses'].map((key) => ({ ...tag, key }))
  expect(parseStyleTags(keys).map(({ key }) => key)).toEqual(['patient', 'cuts_losses'])
  const reward = { id: 'a', period: 'day', kind: 'points', rank: 3.8, points: 10 }
  // The three rewards share an id. One without points and one of an unknown kind come first and
  // must not keep out the valid third.
  expect(parseRewards([{ ...reward, points: 0 }, { ...reward, kind: 'car' }, reward])).toMatchObject([{ rank: 3 }])
})

test('a reward plan tells whether it pays, and since when', () => {
  // With 12 of 20 players the plan does not qualify, and without an enabled field it counts as not
  // enabled.
  const plan = parseRewardBoard({ participants: 12, minParticipants: 20, items: [{ rank: 1, points: 5 }] })
  expect(plan).toMatchObject({ qualified: false, enabled: false, items: [{ rank: 1, points: 5 }] })
  // There are players enough here, but an explicit false from the service outweighs the count.
  expect(parseRewardBoard({ participants: 30, minParticipants: 20, qualified: false })).toMatchObject({
    qualified: false,
  })
  // The reason carries no date after its colon, so startsOn is used. In the next check the reason
  // has a date, which goes before startsOn.
  const starting = { reason: 'notStartedUntil:soon', startsOn: '2026-07-01' }
  expect(parseRewardBoard(starting)?.notStartedUntil).toBe('2026-07-01')
  expect(parseRewardBoard({ ...starting, reason: 'notStartedUntil:2026-08-01' })?.notStartedUntil).toBe('2026-08-01')
})

// Each case departs from a rewarded place in one point. With 12 of 20 players 8 are missing, and
// rank 2 has no item in the plan, so its text is empty.
test.each([
  { name: 'enough days', days: 3, text: 'Earns 5 points' },
  { name: 'a day too few', days: 2, text: 'Earns 5 points · Needs 3 days' },
  { name: 'too few players', days: 3, participants: 12, text: 'Earns 5 points · 8 more players needed' },
  { name: 'a place without a reward', rank: 2, text: '' },
])('a place with $name', async ({ days, participants = 20, rank = 1, text }) => {
  await speak('en')
  const rewardPlan = { enabled: true, participants, minParticipants: 20, minDays: 3, items: [{ rank: 1, points: 5 }] }
  const page = parseBoardPage('week', { top3: [{ rank, days }], rewardPlan })
  expect(rewardEntryText(page.top3[0]!, page.rewardPlan, t)).toBe(text)
})

// The present moment is 0, so the time left is also the end. The extra minute in the first case is
// cut off, as hours are rounded down, while the last millisecond before an hour rounds up to 60
// minutes.
test.each([
  [2 * DAY_MS + 5 * HOUR_MS + MINUTE_MS, 'Closes in 2 d 5 h'],
  [DAY_MS - MINUTE_MS, 'Closes in 23 h'],
  [HOUR_MS - 1, 'Closes in 60 min'],
  [0, 'Closing now'],
])('a league week with %d ms left', async (leftMs, text) => {
  await speak('en')
  expect(formatLeagueSettleIn(countdownTo(leftMs, 0), t)).toBe(text)
})

test('practice is not listed, and a question without a trade has no return', () => {
  // The second item is a replay and the third has no id, so only the first is left. Its return of
  // 0.2 is ignored because it has no trades, and its missing status reads as finished.
  const { items } = parseSessionList({
    items: [{ id: 'a', trades: 0, equityReturn: 0.2 }, { id: 'b', replay: true }, { status: 'active' }],
  })
  expect(items).toMatchObject([{ sessionId: 'a', accountReturn: null, status: 'finished' }])
})

test('a player shows what is not said to be hidden', () => {
  // Only one of the two scoped fields is present, which is not enough for trainingByScope.
  const page = parseUserPage({ userId: 7, bio: ' slow ', trainingPersonal: null, showTrades: false })
  expect(page).toMatchObject({ userId: '7', bio: 'slow', showTrades: false, showSymbols: true, trainingByScope: null })
})

// The rows follow the order in which reasons are tried: a rank needs none, leaving the boards
// counts even with a name, and an empty object tells nothing.
test.each([
  [{ rank: 3 }, null],
  [{ boardName: '', joinBoard: true }, 'no_name'],
  [{ boardName: 'Ada', joinBoard: false }, 'off'],
  [{ boardName: 'Ada', excludedReason: 'drawdown' }, 'drawdown'],
  [{}, 'none'],
])('a place of %j is missing because of %s', (me, reason) => {
  expect(parseBoardMe('week', me)?.reason).toBe(reason)
})

test('a month ends with its last day', () => {
  // Both ends are day numbers that belong to the month, hence the 1 that is added. February 2024
  // has 29 days.
  const { fromDay, toDay } = parsePeriodKey('month', '2024-02')!
  expect(toDay - fromDay + 1).toBe(29)
})

test('of three players nobody moves, and small groups have no member in two zones', () => {
  const members = (count: number, tier: string) =>
    Array.from({ length: count }, (_, index) => ({ rank: index + 1, tier }) as LeagueMember)
  // The same number is asked to rise and to fall, so that the two ends compete for members in a
  // small group.
  const zones = (count: number, moving: number, tier = 'silver') =>
    zonesOf({ members: members(count, tier), promoteCount: moving, demoteCount: moving, size: count }).map(
      ({ zone, members: { length } }) => `${zone} ${length}`,
    )
  expect(zones(3, 0)).toEqual(['stay 3'])
  expect(zones(9, 2)).toEqual(['promote 2', 'stay 5', 'demote 2'])
  // The single member is claimed by both ends, and rising wins.
  expect(zones(1, 1)).toEqual(['promote 1'])
  // Nobody falls out of bronze, so the last two join the five who stay. In the next check nobody
  // rises out of master, and the first two stay.
  expect(zones(9, 2, 'bronze')).toEqual(['promote 2', 'stay 7'])
  expect(zones(9, 2, 'master')).toEqual(['stay 7', 'demote 2'])
})
