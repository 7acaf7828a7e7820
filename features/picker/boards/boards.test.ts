/*
 * Runs the board loaders, the refresh delay and the limit facts against a simulated data service
 * whose clock and network the tests control. The first tests follow flows from
 * `loadBoardMoneyFlow` into `flowRefreshDelayMs` and through failures. The later ones compare the
 * service's board figures with its own market data and check which queries it refuses. Each test
 * that loads data connects a service before its first request.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { market } from '#local-services/data/dataService.testing.ts'
import { netFlowOf } from '#local-services/market/readings/netFlowOf.ts'
import { beijing, connectDataService, pass, within } from '#market-data/dataService.testing.ts'
import { queryReferenceDataset } from '#market-data/reference/referenceClient.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { loadBoardMoneyFlow, loadIndustryMembers } from './boardLoaders.ts'
import { limitFactsOf } from './limitFacts.ts'
import { flowRefreshDelayMs } from './useBoardMoneyFlow.ts'

const HOUR_MS = 3_600_000

// New flows are due at 19:00 Beijing time. At 18:59 on 3 March the flows of the 2nd are still the
// latest and 60,000 ms remain. Two minutes later those of the 3rd are out, and the next are due in
// a day less one minute. The last case spans a long closure, from 13 to 24 February.
test.each([
  { at: '03-03 18:59:00', tradeDate: '20260302', refreshMs: 60_000 },
  { at: '03-03 19:01:00', tradeDate: '20260303', refreshMs: 24 * HOUR_MS - 60_000 },
  { at: '02-23 19:00:00', tradeDate: '20260213', refreshMs: 24 * HOUR_MS },
])('at $at the flows are those of $tradeDate', async ({ at, tradeDate, refreshMs }) => {
  connectDataService(beijing(at))
  const { snapshot } = await within(0, loadBoardMoneyFlow('concept', 5))
  expect({ ...snapshot, refreshMs: flowRefreshDelayMs(snapshot, Date.now()) }).toMatchObject({
    tradeDate,
    partial: false,
    refreshMs,
  })
})

test('one failing day makes the flows partial, and a failing service keeps the last ones', async () => {
  await speak('en')
  const service = connectDataService()
  // Only requests that name this one day fail, so the other days of the window still yield a
  // snapshot.
  service.intercept(({ url }, serve) => (url.includes('20260226') ? new Response('{}', { status: 400 }) : serve()))
  const first = await within(0, loadBoardMoneyFlow('industry', 5))
  expect(first).toMatchObject({ snapshot: { partial: true }, error: null })

  service.cutNetwork()
  // One second more than the 30-second lifetime of flows. With a shorter pause the kept answer
  // would be returned as fresh and the cut network would go unnoticed.
  await pass(31_000)
  expect(await within(60_000, loadBoardMoneyFlow('industry', 5))).toMatchObject({
    snapshot: first.snapshot,
    stale: true,
  })
})

test("a board's flow is the sum of its members' flows, and no delisted stock is a member", async () => {
  connectDataService()
  const day = dayOfDateKey('20260302')
  const { instruments } = market.catalogueAt(Date.now())
  const allMembers: string[] = []
  for (const row of await within(0, queryReferenceDataset('moneyflow_ind_ths', { trade_date: '20260302' }))) {
    const { items } = await within(0, loadIndustryMembers(row['ts_code'] as string, ''))
    const flows = items.map(({ tsCode }) => {
      const share = instruments.find(({ displaySymbol }) => displaySymbol === tsCode)!
      const report = market.day(share, day, Date.now())
      // A member without a report for the day counts as zero, which also meets the bound on the
      // next line.
      const flow = report ? netFlowOf(report) : 0
      expect(Math.abs(flow)).toBeLessThanOrEqual(0.15 * (report?.turnover ?? 0))
      return flow
    })
    // The board's amount is in units of 100 million, hence the division. `reduce` has no initial
    // value, so a board without members fails the test too.
    expect(row).toMatchObject({ company_num: items.length, net_amount: flows.reduce((a, b) => a + b) / 1e8 })
    expect(Number(row['net_buy_amount']) - Number(row['net_sell_amount'])).toBeCloseTo(Number(row['net_amount']), 8)
    allMembers.push(...items.map(({ tsCode }) => tsCode))
  }
  // A suspended stock remains a member of its board, while a delisted one must be in none.
  expect({ suspended: allMembers.includes('600666.SH'), delisted: allMembers.includes('000155.SZ') }).toEqual({
    suspended: true,
    delisted: false,
  })
})

// Missing filters, a malformed code and an impossible date are bad requests, while a well-formed
// code that names no board is not found.
test.each([
  ['ths_member', {}, 400],
  ['ths_member', { con_code: 'nonsense' }, 400],
  ['ths_member', { ts_code: '889999.TI' }, 404],
  ['moneyflow_cnt_ths', { trade_date: '20261345' }, 400],
])('%s with %o is refused with %d', async (dataset, filters, status) => {
  connectDataService()
  await expect(within(0, queryReferenceDataset(dataset, filters))).rejects.toMatchObject({ status })
})

// The time `93100` is padded to `093100` before it is cut into 09:31. Kind Z keeps that time but
// shows no count or amount, and kind D shows none of the three.
test.each([
  ['U', ['3', '120.00M', '09:31']],
  ['Z', ['--', '--', '09:31']],
  ['D', ['--', '--', '--']],
])('the limit facts of a row of kind %s', async (limit, facts) => {
  await speak('en')
  expect(limitFactsOf({ limit, limitTimes: 3, fdAmount: 1.2e8, firstTime: '93100' })).toEqual(facts)
})
