/*
 * Checks the marks of listed days against a simulated data service whose clock the tests move. The
 * first test follows a mark from its place on the bars to the request for its day, and the second
 * watches when the chart is told to ask again. The table at the end passes bare entries straight
 * to `buildDragonListMark`, without a provider.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { subscribeDragonTradeDate } from '#features/rankings/dragon/dragonTradeDate.ts'
import { beijing, connectDataService, listedStock, pass, within } from '#market-data/dataService.testing.ts'
import { fetchDragonBoard } from '#market-data/reference/dragon-tiger/dragonClient.ts'
import type { DragonBoardEntry } from '#packages/core/wire/dragonTiger.ts'
import { watchReachability } from '#services/http/reachability.ts'
import { buildDragonListMark, DragonTigerMarksProvider } from './DragonTigerMarksProvider.ts'

// Plain colour names let the table below tell a rise from a fall without a theme on the page.
vi.mock('#app/kit/theme/useChartTheme.ts', () => ({ readChartTheme: () => ({ up: 'red', down: 'green' }) }))

test('each day on the list has a mark on the shown bars, which leads to the list of that day', async () => {
  await speak('en')
  connectDataService(beijing('03-03 20:00:00'))
  const { data } = await within(9000, fetchDragonBoard('daily', { limit: 1 }))
  // The stock is taken from the day's own list, so there is a listing to be marked.
  const stock = listedStock(data.items[0]!.subject.symbol!)
  const provider = new DragonTigerMarksProvider(() => {})
  const marksFrom = (from: string, timeframe: string) =>
    within(9000, provider.getMarks(stock as never, beijing(from), beijing('03-03 15:00:00'), timeframe))

  // The same listing stands at midnight on daily bars and at 14:59 on hourly ones.
  const [daily] = await marksFrom('03-03 00:00:00', '1d')
  const [hourly] = await marksFrom('03-03 00:00:00', '1h')
  expect([daily!.time, hourly!.time]).toEqual([beijing('03-03 00:00:00'), beijing('03-03 14:59:00')])
  expect((await marksFrom('01-05 00:00:00', '1d')).length).toBeGreaterThan(0)
  expect(daily!.tooltip!.join('\n')).toMatch(
    /^Dragon-Tiger list, 2026-03-03\nChange [+−].+% · Close .+\nNet (?:bought|sold) .+ · Bought .+\nTurnover rate .+%\nReason: [A-Z].+\nPress/,
  )

  const onRequest = vi.fn()
  subscribeDragonTradeDate(onRequest)
  daily!.onClick!()
  // The click puts its work into a timeout, so the request arrives only once the timers have run.
  await pass(0)
  expect(onRequest).toHaveBeenCalledWith('2026-03-03')
  provider.dispose()
})

test('a chart that stands still hears of a history that comes late or after an outage', async () => {
  const { intercept, cutNetwork } = connectDataService(beijing('03-03 20:00:00'))
  vi.stubGlobal('window', new EventTarget())
  const respond = async () => new Response()
  onTestFinished(watchReachability({ data: respond, operations: respond }))
  const onRefresh = vi.fn()
  const provider = new DragonTigerMarksProvider(onRefresh)
  const ask = (code: string) =>
    provider.getMarks(listedStock(code) as never, beijing('01-05 00:00:00'), beijing('03-03 15:00:00'), '1d')
  // Holds the answer back for 11 seconds. The history still arrives, but the chart has to be told
  // to ask for it again.
  intercept(async (_, serve) => {
    await new Promise((resolve) => setTimeout(resolve, 11_000))
    return serve()
  })
  await within(12_000, ask('600519.SH'))
  expect(onRefresh).toHaveBeenCalledTimes(1)

  cutNetwork()
  // The failure reaches the caller, and the count stays at one: nothing is refreshed while the
  // network is down.
  await expect(within(60_000, ask('000001.SZ'))).rejects.toThrow()
  expect(onRefresh).toHaveBeenCalledTimes(1)
  intercept()
  // No one calls `getMarks` again here, so the second refresh has to come from what the provider
  // set up after the failure.
  await pass(60_000)
  expect(onRefresh).toHaveBeenCalledTimes(2)
  provider.dispose()
})

// Colour and label are independent: the colour follows the sign of `netBuy`, the label the streak
// and then the reason. In the first row two limit-ups win over a reason that speaks of a rise, and
// in the last a turnover reason gets the general label although the mark is green.
test.each([
  { netBuy: 5, limitTimes: 2, reason: '日涨幅偏离值达到7%的前5只证券', color: 'red', label: '2 limit-ups' },
  { netBuy: 5, reason: '连续三个交易日内，涨幅偏离值累计达到20%的证券', color: 'red', label: 'Rise' },
  { netBuy: -5, reason: '日跌幅偏离值达到7%的前5只证券', color: 'green', label: 'Drop' },
  { netBuy: -5, reason: '连续三个交易日内，跌幅偏离值累计达到20%的证券', color: 'green', label: 'Drop' },
  { netBuy: -5, reason: '日换手率达到20%的前5只证券', color: 'green', label: 'Dragon-Tiger' },
])('the mark "$label" is $color', async ({ reason, color, label, ...metrics }) => {
  await speak('en')
  // Holds just the fields that the builder reads, hence the cast.
  const entry = { asOf: '2026-03-03', metrics: { ...metrics, lAmount: 9 }, reason: { displayName: reason } }
  expect(buildDragonListMark('600519.SH', entry as unknown as DragonBoardEntry, '1d')).toMatchObject({ color, label })
})
