/*
 * Plays a day's official questions through the service's routes, as a registered player would. The
 * first test follows one question from its start to its replay, and checks after each step what
 * the day's description says. The second gathers what the service said while the day was open,
 * then moves the clock and compares that with what the review reveals afterwards.
 */
import { expect, test } from 'vitest'
import { Player, SESSIONS } from '#local-services/operations/drills/Player.testing.ts'
import { startAtNoon } from '#local-services/operations/drills/startAtNoon.testing.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import type { DrillReview, DrillSessionView } from '#packages/core/wire/drills.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

test('the day has three questions, each begun once and in order; afterwards they are practice', async () => {
  const services = await startAtNoon()
  const ann = await Player.register(services, 'ann')
  const { questions, attempts, me } = await ann.today()
  expect({ questions: questions.length, attempts, me }).toMatchObject({
    questions: 3,
    attempts: { max: 3, used: 0, dayState: 'none', nextSeq: 1, nextChallengeId: questions[0]!.challengeId },
    me: { status: 'none', rank: null },
  })
  // `seq` counts from 1, the array from 0.
  const startOf = (seq: number) => `${ROUTES.drills}/challenges/${questions[seq - 1]!.challengeId}/start`
  const outcome = (seq: number) => services.outcome(startOf(seq), { token: ann.account.token, method: 'POST' })
  expect(await outcome(2)).toBe('409 drill_challenge_unavailable')

  // In two tabs at once.
  const [first, second] = await Promise.all([1, 2].map(() => ann.call<DrillSessionView>(startOf(1), {})))
  expect(first).toMatchObject({ official: true, attempt: { no: 1, max: 3, state: 'active' } })
  // Both requests must end in the same session, or a double click would use up two attempts.
  expect(second!.id).toBe(first!.id)
  ann.view = first!
  // Beginning the first question isn't enough to open the second; it must be over.
  expect(await outcome(2)).toBe('409 drill_challenge_unavailable')

  await ann.step([ann.buy()])
  await ann.step([], { advance: { count: 16 } })
  // The sixteenth bar still belongs to the first day; the second day counts once a bar of it has
  // been seen.
  expect(await ann.today()).toMatchObject({ me: { status: 'active' }, progressBars: 16, progressDays: 1 })
  await ann.step([], { advance: { count: 4 } })
  expect(await ann.today()).toMatchObject({ progressBars: 20, progressDays: 2 })
  await ann.finish()
  // The day is locked by one finished attempt, though two questions remain and the second is on
  // offer.
  expect(await ann.today()).toMatchObject({
    attempts: { dayState: 'locked', used: 1, remaining: 2, nextSeq: 2, items: [{ state: 'locked', trades: 1 }] },
    me: { status: 'finished', sessionId: first!.id, rank: 1, questionSeq: 1 },
  })

  // The same question again, now without an attempt, so it uses up none of the three.
  await ann.startOfficial()
  expect(ann.view).toMatchObject({ official: true, status: 'active', questionNo: first!.questionNo })
  expect(ann.view.attempt).toBeUndefined()
  expect(await ann.today()).toMatchObject({ me: { status: 'finished', replaySessionId: ann.view.id } })
  await ann.finish()
  // A replay is named while it runs and is gone once finished, whereas the result that counts
  // stays.
  expect((await ann.today()).me.replaySessionId).toBeUndefined()
  expect(await ann.call(`${SESSIONS}/active`)).toBeNull()
})

test("today's question stays a secret until its day has closed, also for those who have finished it", async () => {
  const services = await startAtNoon()
  const ann = await Player.register(services, 'ann')
  await ann.playOfficial()
  const { path } = ann
  const hidden = await ann.call<DrillReview>(path)
  await ann.call(`${path}/view-bars?timeframe=1d&range=future`)
  await ann.call(`${path}/state`)
  for (const reply of ['me/summary', 'me/sessions', 'me/stats', 'boards/day'])
    await ann.call(`${ROUTES.drills}/${reply}`)
  ann.heard.push(JSON.stringify(await ann.call(ROUTES.dataExport, {})))
  // Joined before the clock moves, so that the names and dates revealed later can't get into it.
  const said = ann.heard.join()

  services.skipTime(24 * HOUR_MS)
  const session = await services.signIn(ann.account)
  const shown = await services.call<DrillReview>(path, { token: session.token })
  // Checked this late because the expected code is made from the `questionNo` of the later review.
  expect(hidden).toMatchObject({ official: true, symbol: { name: '', code: `Q${shown.questionNo}` } })
  expect(shown.symbol.name).not.toBe('')
  // The code is sought up to its first dot and behind a quotation mark, so it matches just where a
  // JSON string begins: "ABC.X" is sought as `"ABC`. One object for all three shows at once which
  // of them got out.
  expect({
    name: said.includes(shown.symbol.name),
    code: said.includes(`"${shown.symbol.code.split('.')[0]}`),
    dates: shown.bars.items.some(({ time }) => said.includes(String(time))),
  }).toEqual({ name: false, code: false, dates: false })
})
