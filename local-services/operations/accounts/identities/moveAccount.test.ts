/*
 * Checks `moveAccount` on what lies outside an account's own documents: its place in the drills,
 * whom it follows, and what it has shared or marked in the community. The first test gives one
 * player such traces, moves them to another, and then looks both in the stored text and through
 * the routes, before and after a restart. The second settles league weeks for two accounts and
 * moves the newer into the older.
 */
import { expect, test } from 'vitest'
import { COMMUNITY_OWNER } from '#local-services/operations/community/Community.ts'
import { settleLeagueWeek, tierOf } from '#local-services/operations/drills/official/leagues.ts'
import { Player } from '#local-services/operations/drills/Player.testing.ts'
import { SERVICE_OWNER } from '#local-services/operations/storage/Documents.ts'
import { startTestServices } from '#local-services/services.testing.ts'
import { dayOfDate, DAY_MS, HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { COMMUNITY_ROOT } from '#packages/core/wire/community.ts'
import { SKILLS_ROOT } from '#packages/core/wire/communitySkills.ts'
import type { BoardPage } from '#packages/core/wire/drillHub.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { moveAccount } from './moveAccount.ts'

/**
 * A count of days, not milliseconds, hence the multiplication by `DAY_MS` below.
 */
const MONDAY = dayOfDate(2027, 3, 1)

test('what an account has earned and shared belongs to the one that takes it over, and nothing names the old one', async () => {
  const services = await startTestServices()
  // Kept in an object that the clock reads on each call, so raising `time.ms` later moves the
  // service to the next day.
  const time = { ms: MONDAY * DAY_MS + 4 * HOUR_MS }
  services.surroundings.now = () => time.ms
  await services.restart()
  const friend = await Player.register(services, 'friend')
  const used = await Player.register(services, 'ann')
  // Registered without a board name, so the name 'ann' on the boards below can only have come from
  // `used`.
  const older = await Player.register(services)
  await used.playOfficial()
  time.ms += DAY_MS
  for (const player of [friend, used, older]) await player.signIn()
  // The second official game, a day after the first, gives `used` a place on the boards of two
  // days.
  await used.playOfficial()

  const { drills } = services.operations
  // Set in both directions, since the moved id has to be replaced as the one who follows and as
  // the one who is followed.
  drills.follows.set(used.account.id, friend.account.id, true)
  drills.follows.set(friend.account.id, used.account.id, true)
  const publish = (player: Player, fields: object = {}) =>
    player.call<{ id: string }>(`${COMMUNITY_ROOT}/my/scripts`, { title: 'Cross', code: 'plot(close)', ...fields })
  const [own, theirs, secret] = [await publish(used), await publish(friend), await publish(friend)]
  await used.call(`${COMMUNITY_ROOT}/scripts/${theirs.id}/favorite`, {})
  await used.call(`${COMMUNITY_ROOT}/scripts/${theirs.id}/comments`, { content: 'Thanks' })
  // The friend names `used` as a viewer and then makes the script private. `older` can read it
  // below only if the permission moved too.
  await friend.call(`${COMMUNITY_ROOT}/my/scripts/${secret.id}/viewers`, { account: used.account.username })
  await friend.call(`${COMMUNITY_ROOT}/my/scripts/${secret.id}`, { visibility: 'private' }, 'PUT')
  const share = (player: Player) => player.call<{ id: string }>(SKILLS_ROOT, { name: 'Morning', text: 'What is new?' })
  const [skill, theirSkill] = [await share(used), await share(friend)]
  await used.call(`${SKILLS_ROOT}/${theirSkill.id}/use`, {})

  const { operations } = services
  operations.database.transaction(() => moveAccount(operations, used.account.id, older.account.id))

  // Writes each shared document as one text of kind, key and content, so the old id is found
  // wherever it is left, in a key as well as in a body.
  const stored = [SERVICE_OWNER, COMMUNITY_OWNER].flatMap((owner) => {
    const docs = operations.documentsOf(owner)
    const keys = [...docs.keysByKind()].flatMap(([kind, keys]) => keys.map((key) => [kind, key] as const))
    return keys.map(([kind, key]) => `${kind} ${key} ${docs.getText(kind, key)!.json.toString()}`)
  })
  expect(stored.filter((text) => text.includes(used.account.id))).toEqual([])

  // What is kept in memory has to say the same as what a restart reads.
  for (const moment of ['at once', 'after a restart']) {
    const board = (key: string) => older.call<BoardPage>(`${ROUTES.drills}/boards/day?key=${key}`)
    const { attempts } = await older.today()
    // `moment` is compared too, so a failure tells which round it was. One attempt is expected,
    // because `today` covers only the second of the two days played. The friend tries 'ANN' in
    // capitals and must be refused: the name stays taken, whatever its case.
    expect({
      moment,
      places: [(await board('2027-03-01')).top3[0]?.name, (await board('2027-03-02')).top3[0]?.name],
      attempts: attempts.items.length,
      follows: [...services.operations.drills.follows.followedBy(older.account.id)],
      followers: [...services.operations.drills.follows.followersOf(older.account.id)],
      nameIsFree: await friend.changeProfile({ boardName: 'ANN' }).then(
        () => true,
        () => false,
      ),
      scripts: (await older.call<{ id: string }[]>(`${COMMUNITY_ROOT}/my/scripts`)).map(({ id }) => id),
      sees: (await older.call<{ id: string }>(`${COMMUNITY_ROOT}/scripts/${secret.id}`)).id,
      favorite: services.operations.community.marksOf('favorite', theirs.id).has(older.account.id),
      skills: services.operations.skills.ofAuthor(older.account.id).map(({ id }) => id),
      hasUsed: services.operations.skills.markOf(theirSkill.id, older.account.id),
    }).toEqual({
      moment,
      places: ['ann', 'ann'],
      attempts: 1,
      follows: [friend.account.id],
      followers: [friend.account.id],
      nameIsFree: false,
      scripts: [own.id],
      sees: secret.id,
      favorite: true,
      skills: [skill.id],
      hasUsed: { isUsed: true },
    })
    await services.restart()
  }
})

test('a league that was reached long ago outlasts a newer account that has played since', async () => {
  const services = await startTestServices()
  const [older, newer] = [await services.register(), await services.register()]
  const { operations } = services
  const { database, documentsOf } = operations
  const place = { rank: 1, size: 8 }
  database.transaction(() => {
    // The promotion in January takes the older account to silver. The newer one merely stays where
    // it is, in a later week, and that later record must not replace the higher league.
    settleLeagueWeek(documentsOf(older.id), { ...place, weekKey: '2027-01-04', zone: 'promote' })
    settleLeagueWeek(documentsOf(newer.id), { ...place, weekKey: '2027-02-01', zone: 'stay' })
    moveAccount(operations, newer.id, older.id)
  })
  expect(tierOf(documentsOf(older.id))).toBe('silver')
})
