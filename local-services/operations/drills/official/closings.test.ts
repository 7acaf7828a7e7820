/*
 * Checks how days, weeks and months close, and what players get from it: places, rewards, honors,
 * league results and notices. Each test starts on or next to a Sunday on which all three periods
 * end, writes or plays results, and then moves the shared clock past midnight. Closing is reached
 * by a restart, by settle() or simply by the next request. Several tests break something on the
 * way, such as the clock, a database write or a session, and check that the closing still comes
 * out complete and only once.
 */
import { expect, test } from 'vitest'
import { Player } from '#local-services/operations/drills/Player.testing.ts'
import { startTestServices } from '#local-services/services.testing.ts'
import { dayOfDate, DAY_MS, HOUR_MS } from '#packages/core/markets/zones/days.ts'
import type { BoardPage, DrillSummary, DrillUserPage, LeaguePage } from '#packages/core/wire/drillHub.ts'
import type { NotificationPage } from '#packages/core/wire/notifications.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { addCrowd, addResult } from './crowd.testing.ts'

const BOARDS = `${ROUTES.drills}/boards`
const SUMMARY = `${ROUTES.drills}/me/summary`
/** A Sunday that ends a week and a month. */
const LAST_SUNDAY = dayOfDate(2027, 2, 28)
/**
 * The extra hours keep the moment well inside its day, so adding whole days to the argument moves
 * from noon to noon.
 */
const noonOf = (day: number) => day * DAY_MS + 4 * HOUR_MS

async function startAt(day: number) {
  const services = await startTestServices()
  // An object rather than a number, so that a test can move the clock of the running services by
  // setting ms.
  const time = { ms: noonOf(day) }
  services.surroundings.now = () => time.ms
  // The services were started with another clock, so they start again with this one before
  // anything is played.
  await services.restart()
  await services.operations.drills.closings.settle()
  return { services, time }
}

test('what ended while the service was off closes once, with running attempts where they stand', async () => {
  const { services, time } = await startAt(LAST_SUNDAY - 1)
  const crowd = addCrowd(services, 7)
  const ann = await Player.register(services, 'ann')
  // On Saturday ann plays without a trade. This gives her no place on that day's board, but still
  // counts as a day played.
  await ann.playOfficial({ size: 0 })
  crowd.forEach((userId, index) => addResult(services, LAST_SUNDAY - 1, userId, { equityReturn: index / 100 }))

  time.ms = noonOf(LAST_SUNDAY)
  await ann.signIn()
  // This attempt is left running with an open position and is never finished by ann; the closing
  // has to do it.
  await ann.startOfficial()
  await ann.step([ann.buy()])
  await ann.step([], { advance: { count: 5 } })
  crowd.forEach((userId, index) => addResult(services, LAST_SUNDAY, userId, { equityReturn: -0.5 + index / 100 }))

  // Three weeks pass while nothing runs, so the day, the week and the month have to be closed
  // together at the restart.
  await services.stop()
  time.ms = noonOf(LAST_SUNDAY + 21)
  await services.restart()
  await ann.signIn()
  const board = (period: string, key: string) => ann.call<BoardPage>(`${BOARDS}/${period}?key=${key}`)
  const day = await board('day', '2027-02-28')
  expect(day).toMatchObject({
    isCurrent: false,
    total: 8,
    top3: [{ name: 'ann', reward: { status: 'granted' } }, {}, {}],
  })
  // Everybody else has lost half the account from its peak.
  const [week, month] = [await board('week', '2027-02-22'), await board('month', '2027-02')]
  // Ann's two days are the Saturday without a trade and the Sunday that was cut off.
  expect([week, month]).toMatchObject([{ total: 1 }, { total: 1, me: { rank: 1, days: 2 } }])

  // The week's league and the month's board each leave one notice, and the day's board leaves
  // none.
  const notices = await ann.call<NotificationPage>(ROUTES.notifications)
  expect(notices.items.map(({ relatedType, relatedId }) => `${relatedType} ${relatedId}`).toSorted()).toEqual([
    'drill_board month:2027-02',
    'drill_league week:2027-02-22',
  ])
  // The league counted all 8 players, although the week's board ranks only one. Ann has not played
  // in the present week, so she has no group now.
  expect(await ann.call<LeaguePage>(`${ROUTES.drills}/league/me`)).toMatchObject({
    tier: 'bronze',
    group: null,
    lastResult: { weekKey: '2027-02-22', result: 'stay', size: 8 },
  })

  const news = await ann.call<DrillSummary>(SUMMARY)
  expect(news).toMatchObject({
    // How ann has traded may have earned her others.
    newHonors: expect.arrayContaining([expect.objectContaining({ key: 'day_champion', count: 1, current: false })]),
    newRewards: [{ id: 'day:2027-02-28', rank: 1 }],
    newLeagueResults: [{ weekKey: '2027-02-22' }],
    streak: { current: 0, best: 2, countedToday: false },
  })
  // Taken from the answer and not written out, because ann may have earned further honors that
  // have to be marked as seen as well.
  const honorKeys = news.newHonors.map(({ key }) => key)
  const seen = { honorKeys, rewardIds: ['day:2027-02-28'], leagueWeeks: ['2027-02-22'] }
  await ann.call(`${ROUTES.drills}/me/honors/seen`, seen)
  await services.restart()
  // What has been seen stays seen over a restart, and closing again has brought nothing new.
  expect(await ann.call<DrillSummary>(SUMMARY)).toMatchObject({ newHonors: [], newRewards: [], newLeagueResults: [] })
  expect((await ann.call<NotificationPage>(ROUTES.notifications)).items).toHaveLength(2)
  // A clock that is set back opens no day again that was played.
  time.ms = noonOf(LAST_SUNDAY)
  // Still closed, with all 8 results, although the clock says that it is this very Sunday.
  expect(await board('day', '2027-02-28')).toMatchObject({
    isCurrent: false,
    total: 8,
    top3: [{ name: 'ann' }, {}, {}],
  })
})

test('a clock that ran ahead for a while leaves the days to come as they were', async () => {
  const { services, time } = await startAt(LAST_SUNDAY)
  const ann = await Player.register(services, 'ann')
  await ann.playOfficial()
  const todayAt = async (ms: number) => {
    time.ms = ms
    await ann.signIn()
    return (await ann.today()).day
  }
  // 400 days after 28 February 2027, with the leap day of 2028 in between.
  expect(await todayAt(noonOf(LAST_SUNDAY + 400))).toBe('2028-04-03')

  // The Sunday has closed with her result. What she has seen of it can't be played again.
  expect(await todayAt(noonOf(LAST_SUNDAY))).toBe('2027-03-01')
  // Only the Sunday was used up by the jump. From here the day follows the clock again: two days
  // after the Sunday is 2 March, not a day in 2028.
  expect(await todayAt(noonOf(LAST_SUNDAY + 2))).toBe('2027-03-02')
  await ann.playOfficial()
  expect(await todayAt(noonOf(LAST_SUNDAY + 3))).toBe('2027-03-03')
  // The day played after the clock was put right closes in the usual way, which shows that the
  // jump has not closed it beforehand.
  const played = await services.call<BoardPage>(`${BOARDS}/day?key=2027-03-02`)
  expect(played).toMatchObject({ isCurrent: false, top3: [{ name: 'ann' }] })
})

test('an attempt that never left its first bar does not replace the one before', async () => {
  const { services, time } = await startAt(LAST_SUNDAY)
  const ann = await Player.register(services, 'ann')
  await ann.playOfficial()
  // The second attempt is started but makes no step, so it has no result that could count.
  await ann.startOfficial(2)
  const running = await services.call<BoardPage>(`${BOARDS}/day`)
  // Provisional because the second attempt is still active, even though the result shown is that
  // of the first.
  expect(running.top3).toMatchObject([{ attemptNo: 1, provisional: true }])

  time.ms = noonOf(LAST_SUNDAY + 1)
  const closed = await services.call<BoardPage>(`${BOARDS}/day?key=2027-02-28`)
  expect(closed.top3).toMatchObject([{ attemptNo: 1, provisional: false }])
  await ann.signIn()
  // The closing has already ended the second attempt, so the player can't finish it afterwards.
  expect(await ann.outcome('/finish', { reason: 'manual' })).toBe('409 drill_finished')
  // The attempt that was left over uses up none of the new day's.
  expect(await ann.today()).toMatchObject({ day: '2027-03-01', attempts: { used: 0 }, me: { status: 'none' } })
})

test('a closing that breaks off goes on where it was, and gives nothing twice', async () => {
  const { services, time } = await startAt(LAST_SUNDAY)
  const { database, drills } = services.operations
  const crowd = addCrowd(services, 4)
  crowd.forEach((userId, index) => addResult(services, LAST_SUNDAY, userId, { equityReturn: index / 100 }))
  // The day closes, but the last thing that its week writes fails.
  const isNotice = `new.kind = 'notice' AND new.owner = '${crowd[0]}'`
  // Rejects the notice of the first player only, so the failure comes from one owner while the
  // others have nothing wrong with them.
  database.define(
    `CREATE TRIGGER broken BEFORE INSERT ON docs WHEN ${isNotice} BEGIN SELECT RAISE(ABORT, 'broken'); END`,
  )
  time.ms = noonOf(LAST_SUNDAY + 1)
  await expect(drills.closings.settle()).rejects.toThrow('broken')
  // The failed write has taken the whole week with it: even the winner, whose own writes were not
  // rejected, has no league week yet.
  expect(services.operations.documentsOf(crowd[3]!).list('drillLeagueWeek')).toEqual([])

  database.define('DROP TRIGGER broken')
  await services.restart()
  await services.operations.drills.closings.settle()
  const summary = ['drillReward', 'drillLeagueWeek', 'notice'].map((kind) =>
    services.operations.documentsOf(crowd[3]!).list(kind),
  )
  // Three rewards for the day, week and month that end together, one league week, and two notices.
  // A day closed a second time would show up as a fourth reward.
  expect(summary.map((docs) => docs.length)).toEqual([3, 1, 2])
})

test('the best quarter of a league moves up, the last moves down, and who has left is excluded', async () => {
  const { services, time } = await startAt(LAST_SUNDAY)
  const { documentsOf, drills } = services.operations
  const crowd = addCrowd(services, 9)
  crowd.forEach((userId, index) => addResult(services, LAST_SUNDAY, userId, { equityReturn: -index / 100 }))
  const leaver = { userId: crowd[8]!, docs: documentsOf(crowd[8]!) }
  // The leaver has a result for the Sunday, but is off the boards before the week closes.
  services.operations.database.transaction(() => drills.profiles.update(leaver, { joinBoard: false }))

  time.ms = noonOf(LAST_SUNDAY + 1)
  const board = await services.call<BoardPage>(`${BOARDS}/week?key=2027-02-22`)
  const pages = await Promise.all(
    [...board.top3, ...board.items].map(({ userId }) =>
      services.call<DrillUserPage>(`${ROUTES.drills}/users/${userId}`),
    ),
  )
  // Eight of the nine remain, and a quarter of eight is two, so the best two rise to silver. The
  // last ones are in bronze already and stay there.
  expect(pages.map(({ league }) => league?.tier)).toEqual(['silver', 'silver', ...Array(6).fill('bronze')])
  const summary = services.operations.documentsOf(crowd[8]!).list('drillLeagueWeek')
  // Whoever left still gets a record of the week, but without a rank.
  expect(summary).toMatchObject([{ body: { result: 'excluded', rank: null } }])
})

test("an attempt that is lost with its account holds up nobody's next day", async () => {
  const { services, time } = await startAt(LAST_SUNDAY)
  const { database } = services.operations
  const [ann, bob] = [await Player.register(services, 'ann'), await Player.register(services, 'bob')]
  await ann.playOfficial()
  await ann.startOfficial(2)
  // As it was left by a service that moved the session to another account, and not the day's entry.
  database.transaction(() =>
    services.operations.documentsOf(ann.account.id).remove('officialDrillSession', ann.view.id),
  )

  time.ms = noonOf(LAST_SUNDAY + 1)
  // Bob's request is the first after midnight, so it would be the one to fail if the lost session
  // stopped the closing.
  await bob.signIn()
  expect(await bob.today()).toMatchObject({ day: '2027-03-01' })
  const closed = await services.call<BoardPage>(`${BOARDS}/day?key=2027-02-28`)
  // The lost second attempt is passed over, and the finished first one keeps its place.
  expect(closed.top3).toMatchObject([{ name: 'ann', attemptNo: 1 }])
})

test('an attempt whose session is gone leaves its player the other questions of the day', async () => {
  const { services } = await startAt(LAST_SUNDAY)
  const ann = await Player.register(services, 'ann')
  await ann.startOfficial()
  services.operations.documentsOf(ann.account.id).remove('officialDrillSession', ann.view.id)
  // The first question is spent although its session is gone, so the day goes on with the second.
  expect(await ann.today()).toMatchObject({ attempts: { currentSessionId: null, nextSeq: 2, dayState: 'open' } })
  await ann.playOfficial({ seq: 2 })
  expect(await ann.today()).toMatchObject({ me: { status: 'finished', questionSeq: 2 } })
})
