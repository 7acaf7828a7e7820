/*
 * Renders the order flow screens in a real browser and compares their visible text, bar widths and
 * signs with worked numbers. Live screens get their data from tell(), which puts a made-up view on
 * the very feed that the components look up; the book is also rendered alone with a view passed as
 * a prop, and the money flows read from a mocked fetch. Global state such as the sign-in is set by
 * the tests that need it, and mocks, stubs and the faked clock are undone when a test finishes.
 */
import { getInstanceByDom } from 'echarts/core'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { hintsIn } from '#agent/answers/blocks/blocks.testing.ts'
import { getAskAiMenuState } from '#agent/asking/entry/askAi.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { readChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { MarketInstrumentContext } from '#features/market/MarketInstrument.ts'
import { MarketQuoteContext } from '#features/market/MarketQuoteContext.ts'
import { MarketDataFacade } from '#market-data/facade/MarketDataFacade.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { LiveFlow } from './LiveFlow.tsx'
import { MoneyFlowSurface } from './money-flow/MoneyFlowSurface.tsx'
import { OrderBook } from './OrderBook.tsx'
import { OrderFlowTab } from './OrderFlowTab.tsx'
import { orderFlowFeedOf, type OrderFlowViewState } from './OrderFlowFeed.ts'
import type { OrderFlowTrade } from './orderFlowRecords.ts'

/**
 * Quoted in lots of a hundred shares, so a volume of 300 is expected on screen as 3.
 */
const STOCK: StockInfo = {
  instrumentId: 'cn.stock.sse.600519',
  code: '600519.SH',
  name: '',
  market: 'SH',
  type: 'stock',
}

/**
 * Has the market and instrumentId of the share; only code and type tell the two apart.
 */
const INDEX: StockInfo = { ...STOCK, code: '000300.SH', type: 'index' }
const FUTURE: StockInfo = { ...STOCK, code: 'RB9999.SHF', market: 'FUTURES', type: 'futures' }

// The expectations are English texts, so the language has to be set before each render.
beforeEach(() => speak('en'))

/** What the market has told of the stock. */
function tell(view: Partial<OrderFlowViewState>): void {
  // Asking for the same instrument gives the same feed object as long as no other one is asked for
  // between, so the spies set here also act on the components rendered later.
  const feed = orderFlowFeedOf(STOCK, realtimeDataManager)
  // Built once, so that getView returns the same object on every call. Fields given by the test
  // come last and win, also over hasTradeData.
  const told = { ...feed.getView(), hasTradeData: true, ...view }
  vi.spyOn(feed, 'subscribe').mockReturnValue(() => {})
  vi.spyOn(feed, 'getView').mockReturnValue(told)
  onTestFinished(() => void vi.restoreAllMocks())
}

/** Each is of five seconds past ten. */
function trade(side: OrderFlowTrade['side'], price: number, more = {}): OrderFlowTrade {
  // A fixed offset makes the moment independent of the time zone of the machine.
  const timestamp = Date.parse('2026-03-03T10:00:05+08:00')
  // The side serves as the id, so a second trade of the same side needs an id of its own. Turnover
  // is worked out from 300 shares even if `more` brings another volume.
  return { symbol: '600519.SH', tradeId: side, timestamp, price, volume: 300, turnover: 300 * price, side, ...more }
}

/**
 * One array for each row: its sign, then its cells from left to right. The bar has no text, so its
 * width stands for it at the end.
 */
const tradesShown = () =>
  Array.from(document.querySelectorAll<HTMLElement>('.trade-row'), ({ children, dataset }) => [
    dataset['sign'],
    ...Array.from(children, (child) => (child as HTMLElement).style.width || child.textContent),
  ])

/**
 * Text of nested elements runs together without a space, which is why a note and its button read
 * 'arrivedTry again' below.
 */
const textsIn = (selector: string) => Array.from(document.querySelectorAll(selector), ({ textContent }) => textContent)

test('prices fall from the highest offer to the lowest bid, five of each side, in the colours of their sides', async () => {
  // Volumes grow with the distance from the middle: 100, 200, 300 and so on.
  const levelsOf = (count: number, step: number) =>
    Array.from({ length: count }, (_, i) => ({ price: 10 + step * (i + 1), volume: 100 * (i + 1) }))
  // Six offers are one more than the book shows, and two bids leave three rows to be filled with
  // dashes.
  const view = { asks: levelsOf(6, 0.1), bids: levelsOf(2, -0.1), lastPrice: 10, hasDepthData: true }
  await render(
    <MarketQuoteContext value={{ change: -0.5 }}>
      <OrderBook stock={STOCK} view={view as unknown as OrderFlowViewState} isOpen retry={() => {}} />
    </MarketQuoteContext>,
  )
  const rows = Array.from(document.querySelectorAll<HTMLElement>('.order-book tr'), (row) => [
    row.dataset['sign'],
    ...Array.from(row.children, ({ textContent }) => textContent),
    row.querySelector('i')?.style.width,
  ])
  // Bars are measured against 500, the largest volume among the shown levels: 100 gives 20%. The
  // sixth offer of 600 counts neither as a row nor as the measure. The spread is 10.10 − 9.90 =
  // 0.20.
  expect(rows).toEqual([
    ['-1', 'Ask 5', '10.50', '5', '100%'],
    ['-1', 'Ask 4', '10.40', '4', '80%'],
    ['-1', 'Ask 3', '10.30', '3', '60%'],
    ['-1', 'Ask 2', '10.20', '2', '40%'],
    ['-1', 'Ask 1', '10.10', '1', '20%'],
    ['-1', '', '10.00', 'spread 0.20', undefined],
    ['1', 'Bid 1', '9.90', '1', '20%'],
    ['1', 'Bid 2', '9.80', '2', '40%'],
    [undefined, 'Bid 3', '--', '--', undefined],
    [undefined, 'Bid 4', '--', '--', undefined],
    [undefined, 'Bid 5', '--', '--', undefined],
  ])
  expect(textsIn('.market-section__note')).toEqual(['Lots'])
})

/**
 * A quote at an hour of trading, which the cases below complete with a volume.
 */
const QUOTED_TODAY = { price: 10, preClose: 10, timestamp: Date.parse('2026-03-03T10:00+08:00') }

// Each case names only what differs from an open market with a share that trades and a book still
// awaited.
test.each([
  { name: 'one that is on its way', told: 'Waiting for the order book…' },
  {
    name: 'one that returns with the next session',
    isOpen: false,
    told: 'Closed. The book returns with the next session.',
  },
  { name: 'one that has not come', hasTimedOut: true, told: 'The order book has not arrivedTry again' },
  { name: 'that of a market without any', stock: INDEX, hasTimedOut: true, told: 'This market has no order book' },
  { name: 'that of a suspended share', volume: 0, hasTimedOut: true, told: 'Suspended' },
])('in place of a book, $name, stands why it is missing', async (row) => {
  const { stock = STOCK, isOpen = true, hasTimedOut = false, volume = 100, told } = row
  // Mainland China is said to have a book, and the index is of the same market as the share. That
  // it has none must therefore come from the instrument itself.
  const depthByMarket = { cn: { channel: 'quote-snapshot', available: true } }
  vi.stubGlobal('fetch', async () => Response.json({ capabilities: { depthByMarket } }))
  onTestFinished(() => void vi.unstubAllGlobals())
  // Received at the moment it was quoted. A volume of 0 makes the share count as suspended, and
  // this must win over the timeout, which would otherwise offer a retry.
  const quoteSnapshot = { ...QUOTED_TODAY, volume, receivedAt: QUOTED_TODAY.timestamp } as Quote
  const view = { hasDepthData: false, depthTimedOut: hasTimedOut } as OrderFlowViewState
  const retry = vi.fn()
  await render(
    <MarketQuoteContext value={{ quoteSnapshot }}>
      <OrderBook stock={stock} view={view} isOpen={isOpen} retry={retry} />
    </MarketQuoteContext>,
  )
  // Polled, because the answer about the market's capabilities arrives after the first render.
  await expect.poll(() => textsIn('.order-flow__note')).toEqual([told])
  // Where there is no button, nothing is clicked and the count below has to stay 0.
  document.querySelector<HTMLElement>('.order-flow__note button')?.click()
  expect(retry).toHaveBeenCalledTimes(told.endsWith('Try again') ? 1 : 0)
})

// The index has neither money flows nor positions, so its switch ends with the trades.
test.each([
  { symbol: STOCK, last: 'Money flow', sections: [] },
  { symbol: FUTURE, last: 'Positions', sections: ['Largest positions'] },
  { symbol: INDEX, last: 'Trades', sections: [] },
])('the last part for a $symbol.type is "$last"', async ({ symbol, last, sections }) => {
  // Signed out, no live flow is mounted and every segment is expected to hold exactly one login
  // prompt.
  useAuthStore.setState({ isLoggedIn: false })
  await render(
    <MarketInstrumentContext value={symbol}>
      <OrderFlowTab currentSymbol={symbol} visible />
    </MarketInstrumentContext>,
  )
  expect(textsIn('[role="radio"]').at(-1)).toBe(last)
  await page.getByRole('radio', { name: last }).click()
  // The heading of the positions appears even without a login, as it stands outside the panel that
  // asks for one.
  await expect.poll(() => [textsIn('.market-section h3'), textsIn('.login-to-view').length]).toEqual([sections, 1])
})

test('the figures of both sides stand behind their own names', async () => {
  // Only the two turnovers matter here; the cast spares the other fields of the totals.
  const totals = (buyTurnover: number, sellTurnover: number) => ({ buyTurnover, sellTurnover }) as never
  // All figures differ, so a swap would show: 60 of 80 is 75% bought, (100 − 300) / 400 is a
  // balance of −50%, 1 of 4 is 25% for the minute, 9 of 10 is 90% for the hour, and −1200 shares
  // are −12 lots.
  tell({
    buyTurnover: 60,
    sellTurnover: 20,
    netBuyVolume: -1200,
    vwapDeviation: 1.5,
    largeOrderCount: 4,
    hasDepthData: true,
    bids: [{ price: 9.9, volume: 100 }],
    asks: [{ price: 10, volume: 300 }],
    windowMinute: totals(1, 3),
    windowHour: totals(9, 1),
  })
  await render(<LiveFlow stock={STOCK} segment="book" />)
  const sides = document.querySelector<HTMLElement>('.sides')!
  // The page writes a true minus sign, whereas the text for the agent further down has a plain
  // hyphen.
  expect({ sides: textsIn('.sides > span'), recently: sides.title, facts: textsIn('dl > div') }).toEqual({
    sides: ['75.0% bought', '25.0% sold'],
    recently: 'Bought in the last minute: 25%, in the last hour: 90%',
    facts: ['Net buying−12', 'Balance−50.0%', 'From VWAP+1.5%', 'Large trades4'],
  })
  await page.getByText('AI', { exact: true }).click()
  // A partial match, since the record also bears the time of the click, which no test can
  // foretell.
  expect(getAskAiMenuState()).toMatchObject({
    values: { snapshot: 'order balance -50.0%, 75.0% bought, 25.0% sold, From VWAP +1.5%' },
    data: { instrumentId: STOCK.instrumentId, parts: ['depth', 'trades', 'flow'] },
  })
})

test('the course of the net buying and the last trades stand below the book', async () => {
  const at = (time: string) => Date.parse(`2026-03-03T${time}:00+08:00`)
  // Later than the buy at 10:00:05, so it has to come first although it is in another list.
  const later = trade('sell', 10, { timestamp: at('10:01') })
  // The net buying falls from 0 to −1 while the price rises from 10 to 11, so that the two lines
  // can't be mistaken for each other.
  const cvd = [at('09:45'), at('10:01')].map((time, place) => ({ time, cvd: -place, price: 10 + place }))
  tell({ buys: [trade('buy', 11)], sells: [later], cvd, statisticsFrom: at('09:45'), restingSince: null })
  await render(<LiveFlow stock={STOCK} segment="book" />)
  // The first three entries of a row are sign, time and price. In the points, the higher value of
  // 0 lies at the top, y = 10, and −1 at the bottom, y = 128, over a width of 320. The note ends
  // in 'AI' because the button stands inside it.
  expect({
    trades: tradesShown().map((row) => row.slice(0, 3)),
    course: [document.querySelector<HTMLElement>('.cvd-chart')!.dataset['sign'], ...textsIn('figcaption > span')],
    fallen: document.querySelector('.cvd-chart__net')!.getAttribute('points'),
    note: textsIn('.market-section__note')[0],
  }).toEqual({
    trades: [
      ['-1', '10:01:00', '10.00'],
      ['1', '10:00:05', '11.00'],
    ],
    course: ['-1', '09:45', 'Net buyingPrice', '10:01'],
    fallen: '0.0,10.0 320.0,128.0',
    note: 'Since 09:45AI',
  })
})

test('after the close, the figures say of when they are', async () => {
  // Both times are given, and the close is expected to win over the start of the statistics.
  tell({ buyTurnover: 1, restingSince: Date.parse('2026-03-03T15:00+08:00'), statisticsFrom: 1 })
  await render(<LiveFlow stock={STOCK} segment="book" />)
  expect(textsIn('.market-section__note')[0]).toBe('Closed 03/03 15:00AI')
})

test('each list has the trades of its own side', async () => {
  // Volume is overridden but turnover is not, hence 90 lots next to 300 × 9 = 2,700 in the row
  // expected below.
  const large = trade('sell', 9, { volume: 9000, tier: 'xlarge' })
  // Equal in all but the id, which keeps their row keys apart.
  const buys = [trade('buy', 11), trade('buy', 11, { tradeId: 'second' })]
  tell({ buys, sells: [trade('sell', 10)], neutral: [trade('neutral', 12)], largeOrders: [large] })
  useAuthStore.setState({ isLoggedIn: true })
  await render(<OrderFlowTab currentSymbol={STOCK} visible />)
  await page.getByRole('radio', { name: 'Trades' }).click()
  // A row reads sign, time, price, lots, turnover, tag and bar. Bars are measured within their own
  // list, so the single large trade doesn't shorten those of the others. The neutral list has to
  // come last, because the check after the loop reads its hint.
  for (const [list, row] of [
    ['Sold 1', ['-1', '10:00:05', '10.00', '3', '3,000', '', '100%']],
    ['Large 1', ['-1', '10:00:05', '9.00', '90', '2,700', 'Very large', '100%']],
    ['Bought 2', ['1', '10:00:05', '11.00', '3', '3,300', '', '100%']],
    ['Neutral 1', ['0', '10:00:05', '12.00', '3', '3,600', '', '100%']],
  ] as const) {
    await page.getByRole('button', { name: list }).click()
    await expect.poll(tradesShown).toEqual(list === 'Bought 2' ? [row, row] : [row])
  }
  expect(hintsIn(document)).toEqual(['Neither side began this trade'])
})

test('a list without trades says so, and in one with some the bars tell how large they are', async () => {
  // One share of 400 would be 0.25%, yet the bar is expected at 4%: small trades keep a bar that
  // can be seen.
  const buys = [trade('buy', 11, { volume: 400 }), trade('buy', 11, { tradeId: 'small', volume: 1 })]
  tell({ buys, sells: [], largeOrders: [], restingSince: null })
  await render(<LiveFlow stock={STOCK} segment="trades" />)
  expect(tradesShown().map((row) => row.at(-1))).toEqual(['100%', '4%'])
  // The chip is offered at a count of 0. As trades have arrived on other sides, the note speaks of
  // the session and not of waiting.
  await page.getByRole('button', { name: 'Large 0' }).click()
  await expect.element(page.getByText('None in this session')).toBeVisible()
})

test.each([
  { told: 'Waiting for trades…', view: { restingSince: null } },
  { told: 'Closed. Trades return with the next session.', view: { restingSince: 1 } },
  { told: 'No trades have arrivedTry again', view: { restingSince: null, tradesTimedOut: true } },
])('in place of trades stands "$told"', async ({ told, view }) => {
  // Overrides the default of tell(), so that the notes about missing trades appear in place of a
  // list.
  tell({ hasTradeData: false, ...view })
  // Replaced so that a click is counted without a resync of the live connection.
  const retry = vi.spyOn(orderFlowFeedOf(STOCK, realtimeDataManager), 'retry').mockReturnValue()
  const { rerender } = await render(<LiveFlow stock={STOCK} segment="trades" />)
  // Both segments show the note. Beside the book it comes after the book's own note, hence the
  // last one is read and clicked.
  for (const segment of ['trades', 'book'] as const) {
    await rerender(<LiveFlow stock={STOCK} segment={segment} />)
    expect(textsIn('.order-flow__note').at(-1)).toBe(told)
    const buttons = document.querySelectorAll<HTMLElement>('.order-flow__note button')
    Array.from(buttons).at(-1)?.click()
  }
  // Once for each of the two segments.
  expect(retry).toHaveBeenCalledTimes(told.endsWith('Try again') ? 2 : 0)
})

/**
 * The few fields of a chart series that are read below.
 */
interface Bars {
  name: string
  data: { itemStyle: { color: string } }[]
  itemStyle: { color: string }
}

test('money flows are told by day, the newest first, and a chart tells of the day or the size under the pointer', async () => {
  useAuthStore.setState({ isLoggedIn: true })
  // Only Date is faked. With the timers faked as well, polling and the drawing of the charts would
  // stand still.
  vi.useFakeTimers({ now: Date.parse('2026-03-04T20:00+08:00'), toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  // Amounts are in units of ten thousand: 3 is told as 30.00K. The large orders cancel out at 1
  // against 1, so a day's flow is the first amount less 500: 900 gives +4.00M, 300 gives −2.00M
  // and 400 gives −1.00M.
  const day = (tradeDate: string, buyElgAmount: number) => {
    const [bought, sold] = [
      { buyLgAmount: 1, buyMdAmount: 2, buySmAmount: 3 },
      { sellLgAmount: 1, sellMdAmount: 4 },
    ]
    return { tradeDate, buyElgAmount, sellElgAmount: 500, ...bought, ...sold, sellSmAmount: 5 }
  }
  // Oldest first, the reverse of the order expected in the table.
  vi.spyOn(MarketDataFacade, 'fetchMoneyFlowSeriesWithFallback').mockResolvedValue([
    day('20260302', 900),
    day('20260303', 300),
    day('20260304', 400),
  ] as never)
  onTestFinished(() => void vi.restoreAllMocks())
  await render(<MoneyFlowSurface symbol={STOCK} />)
  // ECharts marks its host elements with this attribute, through which the instances are found
  // without a handle from the component.
  const charts = () =>
    Array.from(document.querySelectorAll<HTMLElement>('[_echarts_instance_]'), (host) => getInstanceByDom(host)!)
  await expect.poll(() => charts().length).toBe(2)
  // The tooltip's formatter is called directly for the first bar, which spares moving a pointer
  // over a canvas.
  const tips = charts().map((chart) => {
    const [{ formatter }] = chart.getOption()['tooltip'] as [{ formatter: (bars: { dataIndex: number }[]) => string }]
    return formatter([{ dataIndex: 0 }])
  })
  const [days, sizes] = charts().map((chart) => chart.getOption()['series'] as Bars[])
  // Read from the theme, so the test holds whichever colours it gives to rising and falling.
  const { up, down } = readChartTheme()
  // The slice drops the heading row. The three days add up to 4 − 2 − 1 = +1.00M, and the last two
  // went out, which makes the streak negative. Bars give the largest flow half the width: 4 is
  // 50%, 2 is 25% and 1 is 12.5%. The chart runs from old to new, so its colours start with the
  // rise.
  expect({
    days: textsIn('.flow-table tr').slice(1),
    tips,
    notes: textsIn('.market-section__note'),
    sizes: sizes!.map(({ name, data, itemStyle }) => [name, data, itemStyle.color]),
    colors: days![0]!.data.map(({ itemStyle }) => itemStyle.color),
    bars: Array.from(document.querySelectorAll<HTMLElement>('.flow-table i'), ({ style }) => style.width),
    streak: document.querySelector<HTMLElement>('.flow-table tfoot span')!.dataset['sign'],
    update: textsIn('.order-flow__note'),
  }).toEqual({
    days: ['2026-03-04−1.00M', '2026-03-03−2.00M', '2026-03-02+4.00M', '3 days2 days out+1.00M'],
    tips: ['03-02<br>4.00M', '<b>Small</b><br>Inflow: 30.00K<br>Outflow: 50.00K'],
    notes: ['Total +1.00M', '2026-03-04'],
    sizes: [
      ['Inflow', [3, 2, 1, 400], up],
      ['Outflow', [5, 4, 1, 500], down],
    ],
    colors: [up, down, down],
    bars: ['12.5%', '25%', '50%'],
    streak: '-1',
    update: ['As of 2026-03-04'],
  })
})

test('money flows that have failed can be read again, and a share without any says so', async () => {
  useAuthStore.setState({ isLoggedIn: true })
  // The first read fails, and later ones succeed with no days, so a single test passes through
  // both the error and the empty state.
  vi.spyOn(MarketDataFacade, 'fetchMoneyFlowSeriesWithFallback')
    .mockRejectedValueOnce(new HttpError('Broken', { status: 400 }))
    .mockResolvedValue([])
  onTestFinished(() => void vi.restoreAllMocks())
  await render(<MoneyFlowSurface symbol={STOCK} />)
  // The click waits for the button, and so for the failure to be shown.
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect.poll(() => textsIn('.ks-empty-state')).toEqual(['No money flow on record'])
})
