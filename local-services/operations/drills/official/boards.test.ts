/*
 * Checks the day board over HTTP: who is ranked, what is shown of them, how pages follow each
 * other and how one day leads to another. Real attempts by registered players cover the rules for
 * taking part, while results written directly by the crowd helpers give exact returns and times.
 * Each test has its own services and moves their clock forward where a day has to end.
 */
import { expect, test } from 'vitest'
import { Player } from '#local-services/operations/drills/Player.testing.ts'
import { startAtNoon } from '#local-services/operations/drills/startAtNoon.testing.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import type { BoardPage } from '#packages/core/wire/drillHub.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { addCrowd, addResult } from './crowd.testing.ts'

const DAY_BOARD = `${ROUTES.drills}/boards/day`

test('the day board ranks those who have traded and take part, and names nobody else', async () => {
  const services = await startAtNoon()
  const [ann, bob, eve] = await Promise.all([
    Player.register(services, 'ann'),
    Player.register(services, 'bob'),
    Player.register(services),
  ])
  await ann.playOfficial({ size: 0.2 })
  await bob.playOfficial({ size: 1 })
  await eve.playOfficial()
  const page = await services.call<BoardPage>(DAY_BOARD)
  const returns = page.top3.map(({ equityReturn }) => equityReturn)
  // The names are sorted because the returns depend on the bars played, so either of the two may
  // lead. Called without a player, the page has no place of its own.
  expect({ names: page.top3.map(({ name }) => name).sort(), total: page.total, me: page.me }).toEqual({
    names: ['ann', 'bob'],
    total: 2,
    me: null,
  })
  expect(returns).toEqual(returns.toSorted((a, b) => b - a))
  for (const { account } of [ann, bob, eve]) {
    for (const secret of [account.id, account.username, account.email]) {
      expect(JSON.stringify(page)).not.toContain(secret)
    }
  }
  // Eve has registered without a board name, which is told to her alone.
  expect((await eve.call<BoardPage>(DAY_BOARD)).me).toMatchObject({ rank: null, excludedReason: 'no_name' })

  // The newest attempt counts, also without a trade.
  await bob.playOfficial({ seq: 2, size: 0 })
  await ann.changeProfile({ showTrades: false })
  expect(await bob.call<BoardPage>(DAY_BOARD)).toMatchObject({
    top3: [{ name: 'ann', stats: null }],
    me: { rank: null, excludedReason: 'no_trade' },
  })
  await ann.changeProfile({ joinBoard: false })
  expect(await services.call<BoardPage>(DAY_BOARD)).toMatchObject({ top3: [], total: 0 })
})

test('equal returns go by time, and whoever pages through a board sees everybody once', async () => {
  const services = await startAtNoon()
  const { calendar } = services.operations.drills
  const crowd = addCrowd(services, 120)
  crowd.forEach((userId, index) =>
    addResult(services, calendar.today, userId, { equityReturn: 0.1, durationMs: 1000 * (crowd.length - index) }),
  )
  const first = await services.call<BoardPage>(DAY_BOARD)
  // Index 119 took 1000 ms and index 0 took 120,000 ms, so with equal returns the highest index is
  // the fastest and comes first.
  expect(first.top3.map(({ name }) => name)).toEqual(['Player119', 'Player118', 'Player117'])
  // The last becomes the first in the meantime, and everybody else moves down.
  addResult(services, calendar.today, crowd[0]!, { equityReturn: 0.2 })
  // And midnight passes, after which the present board is that of another day.
  services.skipTime(13 * HOUR_MS)
  const names = [...first.top3, ...first.items].map(({ name }) => name)
  // The pages bring 3 + 50, then 50, then 17 players, until the cursor is empty. On the changed
  // board the player of rank 53 would have moved to 54 and come twice, and Player0 would never
  // have come.
  for (let cursor = first.nextCursor; cursor;) {
    const page = await services.call<BoardPage>(`${DAY_BOARD}?cursor=${cursor}`)
    names.push(...page.items.map(({ name }) => name))
    cursor = page.nextCursor
  }
  expect({ seen: names.length, different: new Set(names).size }).toEqual({ seen: 120, different: 120 })
  // Asked for by key alone, the ended day shows the later result too; only the cursor holds on to
  // the earlier state.
  const closed = await services.call<BoardPage>(`${DAY_BOARD}?key=${first.periodKey}`)
  expect(closed.top3[0]).toMatchObject({ name: 'Player0', equityReturn: 0.2 })
  expect(await services.outcome(`${DAY_BOARD}?cursor=x`)).toBe('400 INVALID_REQUEST')
})

test('days on which nobody has played are stepped over, back to the present one', async () => {
  const services = await startAtNoon()
  const { calendar } = services.operations.drills
  const [userId] = addCrowd(services, 1)
  const read = (key = '') => services.call<BoardPage>(`${DAY_BOARD}?key=${key}`)
  const keys: string[] = []
  // The first and the fourth day are played. The loop ends on a sixth, so the present day has no
  // result either.
  for (const isPlayed of [true, false, false, true, false]) {
    if (isPlayed) addResult(services, calendar.today, userId!, { equityReturn: 0.1 })
    keys.push((await services.call<BoardPage>(DAY_BOARD)).periodKey)
    services.skipTime(24 * HOUR_MS)
  }
  const present = await services.call<BoardPage>(DAY_BOARD)
  expect(present).toMatchObject({ previousKey: keys[3], nextKey: null })
  // No later day was played, so the next one is the present day itself.
  expect(await read(keys[3])).toMatchObject({ previousKey: keys[0], nextKey: present.periodKey })
  expect(await read(keys[0])).toMatchObject({ previousKey: null, nextKey: keys[3] })
})
