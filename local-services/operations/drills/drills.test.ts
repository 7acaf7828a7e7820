/*
 * Plays drill questions through the HTTP routes of one set of test services that all tests here
 * share, and checks what the answers hold, what they keep secret and which requests are refused.
 * Player keeps the client's side: its last view, and requests built from it. Most tests start a
 * player of their own, take steps, finish, and then compare the review with what was said before.
 * The last test goes around the routes and opens a Question directly on the market.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { market } from '#local-services/data/dataService.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { DAY_MS, dayOfDate } from '#packages/core/markets/zones/days.ts'
import type { DrillCommand } from '#packages/core/training/DrillCommand.ts'
import { compoundReturns } from '#packages/core/training/summarizeTrainingRounds.ts'
import type { Adjustment } from '#packages/core/wire/bars.ts'
import type { SessionListPage } from '#packages/core/wire/drillHub.ts'
import type { DrillReview, DrillSessionView, DrillStepResult } from '#packages/core/wire/drills.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { Player, SESSIONS } from './Player.testing.ts'
import { Question } from './Question.ts'

let services: TestServices
// `void` drops the assigned value, because Vitest takes a function returned by this hook as its
// teardown.
beforeAll(async () => void (services = await TestServices.open()))
afterAll(() => services.close())

test('a question is played, goes on after a reload, and then tells what it was', async () => {
  const player = await Player.start(services, { questionDays: 5 })
  const opened = player.view
  // The bars from index 0 up to and including `startIndex` are there at the start.
  expect(opened.bars.items).toHaveLength(opened.startIndex + 1)

  const bought = await player.step([player.buy()])
  expect(bought).toMatchObject({ receipts: [{ commandId: 'plan-0' }], session: { run: { position: { size: 0.5 } } } })
  const day = await player.step([], { advance: { count: 1, until: '1d' } })
  // A whole trading day in quarter hours: six and a half hours make 26 bars in the US, four hours
  // make 16 in China.
  expect(day).toMatchObject({ advanced: opened.market === 'US' ? 26 : 16 })
  // Only the new bars come back, so they begin right after the ones that the client had.
  expect(day.session.bars.from).toBe(opened.startIndex + 1)

  const resumed = await player.call<DrillSessionView>(`${SESSIONS}/active`)
  expect(resumed.run).toEqual(player.view.run)
  // A hundred days are far more than the five of the question. The advance stops at its end, and
  // the session stays active until it is finished.
  const played = await player.step([], { advance: { count: 100, until: '1d' } })
  expect(played.session).toMatchObject({ status: 'active', bars: { from: opened.startIndex + 1 + day.advanced } })

  // Finishing sends the bars from 0 again, because a personal session changes to its true dates
  // then and the client's bars have the shown ones. The open position is closed as well, which
  // makes the one trade.
  const ended = await player.call<DrillSessionView>(`${player.path}/finish`, { reason: 'manual' })
  expect(ended).toMatchObject({ status: 'finished', bars: { from: 0 }, rounds: [{ closedTrades: 1 }] })
  const review = await player.call<DrillReview>(player.path)
  expect(review.symbol.name).not.toBe('')
  // Counts the days after the question, which should be FUTURE_DAYS. Dividing by UTC days works
  // because the regular hours of both markets lie within one UTC day.
  expect(new Set(review.futureBars.map(({ time }) => Math.floor(time / DAY_MS))).size).toBe(20)
  expect(await player.outcome('/finish', { reason: 'manual' })).toBe('409 drill_finished')
})

test('a question that has begun is played to its end when the account becomes full', async () => {
  const player = await Player.start(services, { questionDays: 5 })
  // Set only after the start, so that the question has already begun when the account counts as
  // full.
  services.operations.database.run('UPDATE countedBytes SET bytes = ?', 2 ** 31)
  await player.step([player.buy()])
  expect(await player.outcome('/finish', { reason: 'manual' })).toBe('ok')
})

test('nothing that a running question says names the instrument, a true date or the future', async () => {
  const player = await Player.start(services, { questionDays: 5 })
  const shown = new Map<number, Candle>()
  // Eight turns of five bars make 40, which is less than the 80 or more bars of five days, so the
  // question is still running at the end of the loop.
  for (let turn = 0; turn < 8; turn++) {
    await player.step([], { advance: { count: 5 } })
    const last = player.view.bars.items.at(-1)!
    for (const timeframe of ['15m', '30m', '1h', '1d', '1w']) {
      const { items } = await player.call<{ items: Candle[] }>(`${player.path}/view-bars?timeframe=${timeframe}`)
      // The last bar of a longer timeframe must be cut at the cursor. If it had the close or the
      // end of its whole period, it would tell the future.
      expect({ timeframe, close: items.at(-1)!.close, end: items.at(-1)!.endTime }).toEqual({
        timeframe,
        close: last.close,
        end: last.endTime,
      })
    }
    player.view.bars.items.forEach((bar) => shown.set(bar.time, bar))
  }
  expect([await player.outcome('/view-bars?timeframe=1d&range=future'), await player.outcome('')]).toEqual([
    '409 drill_active',
    '409 drill_active',
  ])
  // The export counts too: the place of a running question is kept in the service's own documents
  // so that it does not appear there.
  player.heard.push(JSON.stringify(await player.call(ROUTES.dataExport, {})))
  // Must be joined before the finish, after which the answers may name the instrument.
  const said = player.heard.join()

  await player.call(`${player.path}/finish`, { reason: 'manual' })
  const { symbol, bars } = await player.call<DrillReview>(player.path)
  // Takes the part before the dot, such as 000001 of 000001.SZ. The search below puts a quote
  // before it, so that it finds a text that begins with the code and not the same digits inside a
  // number.
  const [code = ''] = symbol.code.split('.')
  expect({
    name: said.includes(symbol.name),
    code: said.includes(`"${code}`),
    date: bars.items.some(({ time }) => said.includes(String(time))),
  }).toEqual({ name: false, code: false, date: false })
})

test('tricks gain nothing', async () => {
  const player = await Player.start(services)
  const plan = player.buy()
  // The same plan, but claiming an entry price of one cent, which must be refused and not filled.
  const dearer = { ...plan, plan: { ...(plan as { plan: object }).plan, entryCents: 1 } } as DrillCommand
  expect((await player.step([dearer])).rejected?.reason.key).toBe('miscUi.training.err.priceMoved')
  // Built before the step, so that sending it afterwards repeats the very same request, as a
  // client does after a lost answer. The old receipt comes back and the sequence stays at 1, so
  // nothing is bought twice.
  const request = player.request([plan])
  await player.step([plan])
  const again = await player.call<DrillStepResult>(`${player.path}/step`, request)
  expect(again).toMatchObject({ receipts: [{ commandId: 'plan-0', sequence: 1 }], session: { run: { sequence: 1 } } })

  // The plan has brought the run to sequence 1, so a command that expects 0 was made for a state
  // that is past.
  const late = { id: 'late', expectedSequence: 0, type: 'reduce', fraction: 0.5 } as const
  expect((await player.step([late])).rejected?.commandId).toBe('late')
  expect(await player.outcome('/step', player.request([], { expectedRound: 2 }))).toBe('409 drill_out_of_date')
  // An advance carries no command id by which a repeat could be known. The first request moves the
  // cursor, and the second must be refused or it would skip a bar.
  const nextBar = player.request([], { advance: { count: 1 } })
  expect([await player.outcome('/step', nextBar), await player.outcome('/step', nextBar)]).toEqual([
    'ok',
    '409 drill_out_of_date',
  ])
  const many = Array.from({ length: 10_000 }, () => late)
  expect(await player.outcome('/step', player.request(many))).toBe('400 INVALID_REQUEST')

  // Another user's session looks like one that does not exist.
  const stranger = await services.register()
  expect(await services.outcome(`${player.path}/state`, { token: stranger.token })).toBe('404 drill_not_found')
})

test('the next round begins at the bar at which the last one ended, and counts its commands anew', async () => {
  const player = await Player.start(services)
  await player.step([player.buy()])
  // Expects sequence 1, because the purchase was the round's first command.
  const finish = { id: 'finish', expectedSequence: 1, type: 'finish' } as const
  const closed = await player.step([finish])
  expect(closed.record).toMatchObject({ roundNo: 1, haltReason: 'manual' })
  const next = await player.call<DrillStepResult>(`${player.path}/next`, player.request([], { expectedRound: 0 }))
  // The view still is that of the step that closed the round, since the call for the next round
  // went past `player.step`. Its cursor is therefore where the first round ended.
  const cursor = player.view.run.cursor
  expect(next.session).toMatchObject({
    rounds: [{ closedTrades: 1 }],
    run: { sequence: 0, startIndex: cursor, cursor },
  })

  // Brings the player's view up to the new round, because the requests that follow are built from
  // it.
  player.view = await player.call<DrillSessionView>(`${player.path}/state`)
  await player.step([{ ...player.buy(), id: 'plan-1' }], { advance: { count: 30 } })
  await player.call(`${player.path}/finish`, { reason: 'manual' })
  const { records } = await player.call<DrillReview>(player.path)
  const { items } = await player.call<SessionListPage>(`${ROUTES.drills}/me/sessions`)
  expect(records.map(({ closedTrades }) => closedTrades)).toEqual([1, 1])
  // The list must show the two rounds as one return, the same that compoundReturns makes of their
  // single returns, and the sum of their trades.
  const returns = records.map(({ accountReturnRate }) => accountReturnRate!)
  expect(items).toMatchObject([{ trades: 2, equityReturn: expect.closeTo(compoundReturns(returns), 9) }])
})

test('an adjusted question has no step at an ex-date, and the limit days of the traded prices', () => {
  const instrument = market.catalogueAt(Date.parse('2026-12-22T20:00:00+08:00')).findBySymbol('000001.SZ')!
  const [firstDay, exDay] = [dayOfDate(2025, 5, 5), dayOfDate(2025, 5, 21)]
  const open = (adjustment: Adjustment) => {
    const dealtAtMs = Date.parse('2026-12-22T20:00:00+08:00')
    // The question begins on Monday 5 May, its anchor is Friday 16 May and its last day Friday 30
    // May, so the ex-date of 21 May falls among the days that are traded.
    const days = { firstDay, anchorDay: exDay - 5, lastDay: exDay + 9 }
    const steps = Question.open(market, { instrumentId: instrument.instrumentId, ...days, adjustment, dealtAtMs })
    // Runs the generator by hand, without turns. It pauses after each week, and the question is
    // the value of the step that is done.
    for (let step = steps.next(); ; step = steps.next()) if (step.done) return step.value.trueBars
  }
  const [traded, adjusted] = [open('raw'), open('qfq')]
  // Midnight UTC is 08:00 in China, before the market opens, so this finds the first bar of the
  // ex-date. The index serves both lists, as they differ only in prices.
  const opening = traded.findIndex(({ time }) => time >= exDay * DAY_MS)
  const stepOf = (bars: readonly Candle[]) => bars[opening]!.open / bars[opening - 1]!.close - 1
  // The raw price drops by more than 4% overnight because the payout leaves it; the adjusted one
  // must move by less than 2%.
  expect(stepOf(traded)).toBeLessThan(-0.04)
  expect(Math.abs(stepOf(adjusted))).toBeLessThan(0.02)
  // Limits apply to the prices that were traded, so the flags are worked out from those even when
  // the bars are adjusted. Comparing adjusted closes with the limits would lose or misplace them.
  expect(adjusted.map(({ limitFlag }) => limitFlag)).toEqual(traded.map(({ limitFlag }) => limitFlag))
})
