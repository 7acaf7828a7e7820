/*
 * Drives the drill services through their routes, and at times directly, to pin what players see
 * of themselves and of each other. Each test starts services of its own, so accounts, follows and
 * results don't carry over. `Player` holds the current question in `view`, and playing acts on
 * that one. Time is skipped where a day has to close or where events need distinct times.
 */
import type { DrillResult } from '#local-services/operations/drills/DrillResults.ts'
import { expect, test } from 'vitest'
import { addCrowd } from '#local-services/operations/drills/official/crowd.testing.ts'
import { Player, SESSIONS } from '#local-services/operations/drills/Player.testing.ts'
import { startAtNoon } from '#local-services/operations/drills/startAtNoon.testing.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import type {
  BoardPage,
  DrillSummary,
  DrillUserPage,
  FollowsPage,
  FoundPlayer,
  SessionListPage,
  TrainingStats,
} from '#packages/core/wire/drillHub.ts'
import type { DrillReview } from '#packages/core/wire/drills.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

const DRILLS = ROUTES.drills

test('others see what a player shows, and never the day that is still being played', async () => {
  const services = await startAtNoon()
  const [ann, bob] = [await Player.register(services, 'ann'), await Player.register(services, 'bob')]
  await ann.playOfficial()
  // Kept aside because `view` is about to hold the personal question.
  const official = ann.view
  ann.view = await ann.call(SESSIONS, { questionDays: 5 })
  await ann.step([ann.buy()])
  await ann.finish()
  const personal = ann.view
  // The capitals in the query still have to find 'ann'. The id found here is the one for paths;
  // the account id must not turn up in replies.
  const { userId } = (await services.call<FoundPlayer[]>(`${DRILLS}/users/search?q=AN`))[0]!
  const sessionsOf = (user?: Player) =>
    services.call<SessionListPage>(`${DRILLS}/users/${userId}/sessions`, { token: user?.account.token })
  const outcome = ({ id }: { id: string }) => services.outcome(`${SESSIONS}/${id}`, { token: bob.account.token })

  // Ann sees both questions, newest first, but even to her the official one has no name before its
  // day is closed.
  expect((await sessionsOf(ann)).items).toMatchObject([
    { id: personal.id, official: false },
    { id: official.id, official: true, symbol: { name: '' } },
  ])
  expect((await sessionsOf()).items.map(({ id }) => id)).toEqual([personal.id])
  expect(await outcome(official)).toBe('404 drill_not_found')

  const review = await bob.call<DrillReview>(`${SESSIONS}/${personal.id}`)
  const own = await ann.call<DrillReview>(`${SESSIONS}/${personal.id}`)
  // The review is the same for both, but for `owner`, which tells a visitor whose question it is.
  expect(review).toEqual({ ...own, run: { ...own.run, owner: userId } })
  await ann.changeProfile({ showSymbols: false })
  // Both replies are searched as text, so the symbol's name, the time of a bar or the account id
  // is noticed in whatever field it appears.
  const hidden = JSON.stringify([await bob.call(`${SESSIONS}/${personal.id}`), await sessionsOf(bob)])
  expect({
    name: hidden.includes(own.symbol.name),
    date: own.bars.items.some(({ time }) => hidden.includes(String(time))),
    account: hidden.includes(ann.account.id),
  }).toEqual({ name: false, date: false, account: false })

  await ann.changeProfile({ showTrades: false })
  // `recordsHidden` tells this empty list from that of a player without results. The review
  // answers as if the question did not exist.
  expect(await sessionsOf()).toEqual({ items: [], nextCursor: '', recordsHidden: true })
  expect(await outcome(personal)).toBe('404 drill_not_found')
  expect(await bob.call<DrillUserPage>(`${DRILLS}/users/${userId}`)).toMatchObject({
    name: 'ann',
    trainingPersonal: null,
    trainingOfficial: null,
  })

  services.skipTime(DAY_MS)
  await Promise.all([ann.signIn(), bob.signIn()])
  await ann.changeProfile({ showTrades: true, showSymbols: true })
  // The same question gave 404 while its day was still being played.
  expect(await outcome(official)).toBe('ok')
  expect((await sessionsOf()).items).toHaveLength(2)

  const { id, username, email } = ann.account
  const day = (await ann.today()).day
  for (const path of [
    `users/${userId}`,
    `users/${userId}/sessions`,
    'users/search?q=ann',
    `boards/week`,
    `boards/month?key=${day.slice(0, 7)}`,
    `sessions/${official.id}`,
  ]) {
    // These requests carry no token. `isFound` is compared as well, since an error reply would
    // name no account either and pass for the wrong reason.
    const reply = await (await services.ask(`${DRILLS}/${path}`)).text()
    const told = [id, username, email].filter((secret) => reply.includes(secret))
    expect({ path, isFound: reply.includes('"success":true'), told }).toEqual({ path, isFound: true, told: [] })
  }

  // Bob takes ann's question for his own. He could read its review above, but the routes for
  // playing it must not find it for him.
  bob.view = official
  const step = bob.request([])
  const routes = { '/state': undefined, '/view-bars?timeframe=1d': undefined, '/step': step, '/next': step }
  for (const [route, body] of Object.entries({ ...routes, '/finish': { reason: 'manual' } })) {
    expect(`${route} ${await bob.outcome(route, body)}`).toBe(`${route} 404 drill_not_found`)
  }
})

// The practice streak follows from finished questions and needs no board name; one official
// question makes it one day long.
test('the summary tells the honours of somebody without a board name, who has no page', async () => {
  const services = await startAtNoon()
  const player = await Player.register(services)
  await player.playOfficial()
  const { hasProfileName, honors } = await player.call<DrillSummary>(`${DRILLS}/me/summary`)
  const streak = honors.find(({ key }) => key === 'practice_streak')
  expect({ hasProfileName, days: streak?.streakCurrent }).toEqual({ hasProfileName: false, days: 1 })
})

test('following counts once, and narrows the board', async () => {
  const services = await startAtNoon()
  const [ann, bob] = [await Player.register(services, 'ann'), await Player.register(services, 'bob')]
  await Promise.all([ann.playOfficial(), bob.playOfficial()])
  const [found] = await services.call<FoundPlayer[]>(`${DRILLS}/users/search?q=ann`)
  const follow = (method: string) => bob.call(`${DRILLS}/follows/${found!.userId}`, undefined, method)
  // The second PUT finds the follow in place, so the count stays at 1.
  expect([await follow('PUT'), await follow('PUT')]).toEqual(Array(2).fill({ following: true, followerCount: 1 }))
  expect(await bob.call<FollowsPage>(`${DRILLS}/me/follows`)).toMatchObject({
    items: [{ name: 'ann', todayRank: expect.any(Number), todayStatus: 'finished' }],
    nextCursor: '',
  })
  const own = await services.outcome(`${DRILLS}/follows/${found!.userId}`, { token: ann.account.token, method: 'PUT' })
  expect(own).toBe('400 drill_follow_self')
  expect(await follow('DELETE')).toEqual({ following: false, followerCount: 0 })
  const board = await bob.call<BoardPage>(`${DRILLS}/boards/day?scope=following`)
  // Bob's own row stays on the narrowed board, although he follows nobody by now.
  expect(board.items.map(({ name }) => name)).toEqual(['bob'])
})

test('somebody who is followed again is the newest, also after a restart', async () => {
  const services = await startAtNoon()
  const ann = await services.register()
  const [bob, eve] = addCrowd(services, 2)
  // Bob is followed before eve, then dropped and followed again. Had he kept his old place, the
  // order would be bob, eve; listed oldest first, it has to be eve, bob.
  const changes = [
    [bob, true],
    [eve, true],
    [bob, false],
    [bob, true],
  ] as const
  for (const [userId, isFollowing] of changes) {
    const { database, drills } = services.operations
    database.transaction(() => drills.follows.set(ann.id, userId!, isFollowing))
    // Gives each change a time of its own, so that no two are tied.
    services.skipTime(1000)
  }
  const order = () => [...services.operations.drills.follows.followedBy(ann.id)]
  const before = order()
  await services.restart()
  expect({ before, after: order() }).toEqual({ before: [eve, bob], after: [eve, bob] })
})

test('whoever ends a follow while paging through them sees the others once', async () => {
  const services = await startAtNoon()
  const { database, drills } = services.operations
  const ann = await Player.register(services)
  for (const userId of addCrowd(services, 60))
    database.transaction(() => drills.follows.set(ann.account.id, userId, true))
  const first = await ann.call<FollowsPage>(`${DRILLS}/me/follows`)
  // Removes the last player of the first page, right where the cursor was taken. Paging by
  // position would now skip somebody and find 59 names; the removed one has already been read, so
  // 60 is right.
  await ann.call(`${DRILLS}/follows/${first.items.at(-1)!.userId}`, undefined, 'DELETE')
  const second = await ann.call<FollowsPage>(`${DRILLS}/me/follows?cursor=${first.nextCursor}`)
  const names = [...first.items, ...second.items].map(({ name }) => name)
  expect({ seen: names.length, different: new Set(names).size, more: second.nextCursor }).toEqual({
    seen: 60,
    different: 60,
    more: '',
  })
})

test('personal statistics can begin anew once a month', async () => {
  const services = await startAtNoon()
  const ann = await Player.register(services)
  await ann.playOfficial()
  ann.view = await ann.call(SESSIONS, { questionDays: 5 })
  // The advance matters, since a personal question that ends on its first bar counts for nothing.
  await ann.step([ann.buy()], { advance: { count: 1 } })
  await ann.finish()
  const statsOf = (scope: string) => ann.call<TrainingStats>(`${DRILLS}/me/stats?scope=${scope}`)
  expect(await statsOf('personal')).toMatchObject({ stats: { questions: 1, trades: 1 }, resetCards: { remaining: 1 } })
  const reset = { token: ann.account.token, method: 'POST' }
  // The personal counts fall to 0 at once, and the month's single reset is spent, so asking again
  // is refused.
  expect(await services.call(`${DRILLS}/me/stats/reset`, reset)).toMatchObject({
    stats: { questions: 0, trades: 0, resetAt: expect.any(Number) },
    resetCards: { remaining: 0, limit: 1 },
  })
  expect(await services.outcome(`${DRILLS}/me/stats/reset`, reset)).toBe('409 drill_reset_used')
  expect(await statsOf('official')).toMatchObject({ stats: { questions: 1 } })
  expect((await ann.call<SessionListPage>(`${DRILLS}/me/sessions`)).items).toHaveLength(2)
})

test('questions that ended before there were results stay below newer ones', async () => {
  const services = await startAtNoon()
  const ann = await Player.register(services)
  const ids: string[] = []
  for (let count = 0; count < 2; count++) {
    ann.view = await ann.call(SESSIONS, { questionDays: 5 })
    await ann.finish()
    // Keeps the newest first, so `ids[1]` is the older question, which loses its result below.
    ids.unshift(ann.view.id)
    services.skipTime(1000)
  }
  services.operations.database.run("DELETE FROM docs WHERE kind = 'drillResult' AND key = ?", ids[1]!)
  const { items } = await ann.call<SessionListPage>(`${DRILLS}/me/sessions`)
  expect(items.map(({ id }) => id)).toEqual(ids)
})

// Runs once with the result as it is stored and once with its `isVoid` mark taken off; both have
// to leave the streak alone.
test.each(['this', 'an older'])(
  'a personal question that ended on its first bar in %s version counts for nothing',
  async (version) => {
    const services = await startAtNoon()
    const ann = await Player.start(services)
    await ann.finish()
    if (version === 'an older') {
      const docs = services.operations.documentsOf(ann.account.id)
      // Leaves the mark out of the copy that is put back. Checking that it was there keeps this
      // case from quietly repeating the other one.
      const { isVoid, ...result } = docs.list<DrillResult>('drillResult')[0]!.body
      expect(isVoid).toBe(true)
      docs.put('drillResult', result.sessionId, result)
    }
    const stats = () => ann.call<DrillSummary>(`${DRILLS}/me/summary`)
    expect((await stats()).streak.countedToday).toBe(false)
    // The counterpart: one bar further a question does count, so the answer before was not merely
    // a streak that never moves.
    ann.view = await ann.call(SESSIONS, {})
    await ann.step([], { advance: { count: 1 } })
    await ann.finish()
    expect((await stats()).streak.countedToday).toBe(true)
  },
)
