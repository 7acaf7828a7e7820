// The intraday view's data against the real data service, with both clocks at the edges of a trading day.
import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import { beijing, connectDataService, listedStock, marketBars, pass, within } from '#market-data/dataService.testing.ts'
import { computeIndicators } from '#chart/host/indicators/computeIndicators.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { refreshQuotesInBatches } from '#market-data/quotes/reads/refreshQuotesInBatches.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { buildIntradayChartOption } from './buildIntradayChartOption.ts'
import { IntradayFeed, type IntradayPicture } from './IntradayFeed.ts'

afterAll(() => void vi.unstubAllGlobals())

/** The stream is left out: the feed has its history and one quote. */
async function openFeed(symbol: StockInfo, dayCount = 1): Promise<() => IntradayPicture> {
  // The feed listens on `window` and asks for frames, and neither exists outside a browser. A
  // frame becomes a timeout, so `clearTimeout` can cancel it by the same handle.
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run))
  vi.stubGlobal('cancelAnimationFrame', clearTimeout)
  const subscribe = vi.spyOn(realtimeDataManager, 'subscribe').mockReturnValue()
  // The quote has to be there before the feed is made, because the constructor takes it at once
  // and no stream will bring another.
  await within(2000, refreshQuotesInBatches([symbol]))
  let picture: IntradayPicture
  const feed = new IntradayFeed(symbol, dayCount, (state) => state.ok && (picture = state.picture))
  onTestFinished(() => {
    feed.dispose()
    subscribe.mockRestore()
  })
  // This leaves time for the first read and for the frame that reports it. Before that `picture`
  // is unassigned.
  await pass(1000)
  // A function is returned so that a test can also see the pictures reported later.
  return () => picture
}

function optionOf(symbol: StockInfo, picture: Parameters<typeof buildIntradayChartOption>[0]['picture']) {
  return buildIntradayChartOption({ symbol, picture, theme: CLASSIC_DARK_THEME, indicators: [], hasAuction: true })
}

// The rows stand at the edges where the count could slip. At 09:26 the auction's price has opened
// the day without a minute, at 09:31:05 the second minute is running, at 12:10 the break adds
// none, and 03-07 is a Saturday.
test.each([
  { now: '03-03 09:14:00', date: '2026-03-02', minutes: 240 },
  { now: '03-03 09:26:00', date: '2026-03-03', minutes: 0 },
  { now: '03-03 09:31:05', date: '2026-03-03', minutes: 2 },
  { now: '03-03 11:30:00', date: '2026-03-03', minutes: 120 },
  { now: '03-03 12:10:00', date: '2026-03-03', minutes: 120 },
  { now: '03-03 15:00:00', date: '2026-03-03', minutes: 240 },
  { now: '03-07 10:00:00', date: '2026-03-06', minutes: 240 },
])('at $now it shows $minutes minutes of $date, from the close before', async ({ now, date, minutes }) => {
  connectDataService(beijing(now))
  const stock = listedStock('600519.SH')
  const picture = (await openFeed(stock))()
  expect({ date: picture.date, minutes: picture.bars.length }).toEqual({ date, minutes })
  // For 0 minutes, `-0 || 241` gives 241 and the slice is empty, where `slice(-0)` would return
  // all the bars.
  const closed = marketBars(stock, '1m', 241)
    .slice(-minutes || 241)
    .slice(0, -1)
  // The last bar is left out on both sides, since its close may be that of the quote.
  expect(picture.bars.slice(0, -1).map(({ close }) => close)).toEqual(closed.map(({ close }) => close))

  const dayStart = Date.parse(`${date}T00:00+08:00`)
  // At 16:00 of the day shown, the last two daily bars are that day and the one before it. In the
  // first and the last row this sets the clock back.
  vi.setSystemTime(dayStart + 16 * 60 * MINUTE_MS)
  const [before, day] = marketBars(stock, '1d', 2)
  expect({ base: picture.prevClose, open: picture.sessionOpens.get(date) }).toEqual({
    base: before!.close,
    open: day!.open,
  })
})

test('five days lie evenly around the close before the first, each with an average of its own', async () => {
  connectDataService(beijing('03-13 10:00:07'))
  const stock = listedStock('600519.SH')
  const { series, yAxis } = optionOf(stock, (await openFeed(stock, 5))())
  const { min, max } = yAxis[0] as { min: number; max: number }
  // Of six daily bars the first is the day before the five shown. Its close must be the middle of
  // the axis.
  expect((min + max) / 2).toBeCloseTo(marketBars(stock, '1d', 6)[0]!.close)
  expect(series.filter(({ id }) => id.startsWith('intraday-average-2026-03-'))).toHaveLength(5)
})

test('the indicators go on from the day before, as on the one-minute chart', async () => {
  connectDataService(beijing('03-03 10:10:00'))
  const symbol = listedStock('600519.SH')
  const picture = (await openFeed(symbol))()
  const config = createIndicatorInstance('MACD')
  const macdOf = (bars: readonly Candle[]) => {
    const { signal } = new AbortController()
    return computeIndicators({ entries: [config], bars: toBarColumns(bars), symbolKey: 'all', signal }).results.get(
      config,
    )!
  }
  // The earlier bars come first, as in the option, which looks up each value by its place in this
  // joined list.
  const indicators = [{ config, result: macdOf([...picture.earlierBars, ...picture.bars]) }]
  const option = buildIntradayChartOption({ symbol, picture, theme: CLASSIC_DARK_THEME, indicators, hasAuction: true })
  const line = option.series.find(({ id }) => id.endsWith('-dif'))!.data as (number | null)[]
  // This side starts from 1000 bars and the other from the day before. What remains of the
  // different starts must be less than 0.005.
  const onMinuteChart = macdOf(marketBars(symbol, '1m', 1000)).values['dif']!.at(-1)!
  expect(line.findLast((value) => value !== null)).toBeCloseTo(onMinuteChart, 2)
})

// All prices are equal, so only the previous close of 2.10 can tell the direction. The first
// minute falls from it, and the later ones keep that colour.
test('a share at its lower limit falls in every minute, no two labels of its price axis are equal, and the tooltip is that of its minute', () => {
  const symbol = listedStock('600533.SH')
  const openMs = Date.parse('2026-01-27T09:31+08:00')
  const bars = [0, 1, 2].map((minute) => ({
    time: openMs + minute * MINUTE_MS,
    open: 2.09,
    high: 2.09,
    low: 2.09,
    close: 2.09,
    volume: 100 * (minute + 1),
    turnover: 209,
    quantityKnown: true,
  }))
  const picture = { bars, earlierBars: [], sessionOpens: new Map(), prevClose: 2.1, dayCount: 1 }
  const { series, yAxis, tooltip } = optionOf(symbol, picture)
  const volumes = series.find(({ id }) => id === 'intraday-volume')!.data as ({ itemStyle: object } | null)[]
  const { min, interval, axisLabel } = yAxis[0] as unknown as {
    min: number
    interval: number
    axisLabel: { formatter(price: number): string }
  }
  // Slots without a minute hold null and are left out. The five labels lie one cent apart around
  // 2.10, which needs an axis step of a whole cent.
  expect({
    colors: volumes.flatMap((bar) => (bar ? [bar.itemStyle] : [])),
    labels: [0, 1, 2, 3, 4].map((at) => axisLabel.formatter(min + at * interval)),
  }).toEqual({
    colors: bars.map(() => ({ color: CLASSIC_DARK_THEME.colors.volumeBearish })),
    labels: ['2.08', '2.09', '2.10', '2.11', '2.12'],
  })
  // Slot 0 is 09:30, so slot 2 is 09:32, the second bar. Its volume of 200 is why the last text
  // has to begin with 2, while the third bar's would begin with 3.
  const told = tooltip.formatter([{ seriesId: 'intraday-price', seriesName: '', dataIndex: 2, name: '', value: 2.09 }])
  // The pattern takes the heading and the values but not their labels: time, price, change,
  // average and volume. The change is 2.09 against 2.10, or −0.48%.
  expect(told.match(/(?<=<(?:h4|dd)[^>]*>)[^<]+/g)).toEqual([
    '09:32',
    '2.09',
    '−0.48%',
    '2.09',
    expect.stringMatching(/^2/),
  ])
})

test("a Hong Kong half day ends after its closing auction, and a fund's axis has its three decimals", async () => {
  connectDataService(beijing('12-24 14:00:00'))
  const [share, fund] = [listedStock('00700.HK'), listedStock('510300.SH')]
  expect(optionOf(share, (await openFeed(share))()).xAxis[0]!.data.at(-1)).toBe('12:10')
  const { axisLabel } = optionOf(fund, (await openFeed(fund))()).yAxis[0] as {
    axisLabel: { formatter(price: number): string }
  }
  expect(axisLabel.formatter(1.004)).toBe('1.004')
})

test('a reconnect fills the minutes that the stream has missed', async () => {
  connectDataService(beijing('03-03 10:00:07'))
  const picture = await openFeed(listedStock('600519.SH'))
  vi.setSystemTime(beijing('03-03 10:05:07'))
  eventBus.emit('realtime:reconnected', { timestamp: Date.now() })
  await pass(1000)
  // At 10:05:07 the running minute ends at 10:06, and 09:31 to 10:06 are 36 minutes. Minutes known
  // only from a quote are not counted, so the history must have been read again.
  expect(picture().bars.filter(({ quantityKnown }) => quantityKnown)).toHaveLength(36)
})

// If the quote were taken, it would open a new day, and with one day shown the last traded one
// would disappear.
test('a suspended share shows its last day, and its quote makes no new one', async () => {
  connectDataService(beijing('03-03 10:00:07'))
  const { date, bars } = (await openFeed(listedStock('600666.SH')))()
  expect({ date, minutes: bars.length }).toEqual({ date: '2025-05-30', minutes: 240 })
})
