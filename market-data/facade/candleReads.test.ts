/*
 * Checks how candles are read from a test data service: first pages, older pages, custom
 * timeframes, signed-out viewing and backtests, plus the wording of quality warnings. A read test
 * first connects the service, in some cases at a chosen Beijing time, then changes its replies or
 * faults, and only then calls the facade. Results are compared with figures that the test market
 * yields for the same stock, so an expectation needs no stored prices. Counted requests show which
 * route a read took.
 */
import { describe, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { beijing, connectDataService, figuresOf, listedStock, marketBars } from '#market-data/dataService.testing.ts'
import { barsOfDay } from '#packages/core/markets/bar-grid/barGrid.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import type { BarsResponseV3 } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { StaticHotFile } from '#packages/core/wire/staticBars.ts'
import { clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { describeSeriesQuality } from './candleQuality.ts'
import { fetchCandlesFirstPage, fetchEarlierCandlePage } from './candleReads.ts'
import { backtestMetaOf, fetchBacktestCandles } from './fetchBacktestCandles.ts'

describe('the first page', () => {
  // Shortens the reply to its first bars and declares that nothing older follows. The `series`
  // overrides are assigned last, so a case can set quality or history state on top of that.
  const keep = (reply: BarsResponseV3, count: number, series: Partial<BarsResponseV3['series']> = {}) => {
    reply.bars = reply.bars.slice(0, count)
    Object.assign(reply.series, { has_more: false, next_before_ms: null }, series)
  }

  // A number is the count of candles returned, and a string is the error code. Three bars are thin
  // for 5m, so the quality decides: partial means still loading, complete is accepted. The default
  // request is for 250 bars, so one unusable bar leaves 249 and does not fail the page.
  test.each<[string, (reply: BarsResponseV3) => void, number | string]>([
    ['three partial bars', (reply) => keep(reply, 3, { quality: 'partial' }), 'KLINE_WARMING'],
    ['three complete bars', (reply) => keep(reply, 3), 3],
    ['no bars of an empty history', (reply) => keep(reply, 0, { history_state: 'empty' }), 'KLINE_WARMING'],
    ['no bars and a doubt', (reply) => keep(reply, 0, { quality: 'stale' }), 'SOURCE_DEGRADED'],
    ['no bars and no doubt', (reply) => keep(reply, 0), 0],
    ['a rejected bar among good ones', (reply) => void (reply.bars[7]!.state = 'rejected'), 249],
    ['a live bar without an origin', (reply) => void (reply.bars.at(-1)!.origin = ''), 249],
  ])('of %s', async (_, change, outcome) => {
    connectDataService().rewriteBars(change)
    const read = fetchCandlesFirstPage(listedStock('600519.SH'), '5m')
    // Both outcomes are turned into a plain value, so that one expected column serves successes
    // and failures.
    expect(
      await read.then(
        ({ candles }) => candles.length,
        (error: { code: string }) => error.code,
      ),
    ).toBe(outcome)
  })

  test.each(['cn.stock.hkex.00700', 'hk.stock.hkex.00700', 'global.hk-stock.infoway.00700-hk'])(
    'is read by the identifier %s without a look into the catalogue',
    async (instrumentId) => {
      const service = connectDataService()
      const page = await fetchCandlesFirstPage(
        { code: '00700', name: '', market: 'HK', type: 'stock', instrumentId },
        '1D',
      )
      // `toBe` asks for the same object, not an equal one: the first page reports a live candle
      // only when the newest candle is the very object that the loader delivered as live.
      expect(page.liveCandle).toBe(page.candles.at(-1))
      expect(service.requestsTo(DATA_ROUTES.instruments)).toEqual([])
    },
  )

  // Three reads of 1d cost two requests: the two without a signal share one, and the reader with
  // its own signal gets another. The 12h read is refused before a request is built, so the count
  // stays at two.
  test('is shared by readers without a signal, and refused in a timeframe that the instrument lacks', async () => {
    const service = connectDataService()
    const share = listedStock('600519.SH')
    await Promise.all(
      [undefined, undefined, new AbortController().signal].map((signal) => fetchCandlesFirstPage(share, '1d', signal)),
    )
    await expect(fetchCandlesFirstPage(share, '12h')).rejects.toMatchObject({ code: 'UNSUPPORTED_TIMEFRAME' })
    expect(service.requestsTo(DATA_ROUTES.bars)).toHaveLength(2)
  })
})

// The rows with two flags fix the order of precedence. Stale with degraded is told as out of date,
// because staleness is tested before degradation, and a failed adjustment outranks them all.
// `undefined` stands for a sound series, for which the function returns null.
test.each<[Parameters<typeof describeSeriesQuality>[0], string | undefined]>([
  [{ seriesQuality: 'complete' }, undefined],
  [{ seriesQuality: 'partial' }, 'The history is incomplete'],
  [{ seriesQuality: 'complete', degraded: true }, 'The history is incomplete'],
  [{ seriesQuality: 'stale', degraded: true }, 'The data may be out of date'],
  [{ seriesQuality: 'complete', stale: true }, 'The data may be out of date'],
  [{ klineStatus: 'warming', degraded: true }, 'History is still being filled in'],
  [{ klineStatus: 'source_unavailable', stale: true }, 'The data source is unstable, so bars may be missing'],
  [{ seriesQuality: 'stale', adjustDegraded: true }, 'Adjusted prices are unavailable, so unadjusted prices are shown'],
])('a series with %o says: %s', async (meta, told) => {
  // The messages are translated when they are described, so the language has to be set first.
  await speak('en')
  expect(describeSeriesQuality(meta)?.message).toBe(told)
})

describe('a custom timeframe', () => {
  test.each([
    ['600519.SH', 'custom_2H', '2h'],
    ['00700.HK', 'custom_60m', '1h'],
    ['RB9999.SHF', 'custom_4H', '4h'],
    ['EUR/USD', 'custom_6H', '6h'],
  ] as const)('%s %s has the figures of the service’s %s', async (symbol, custom, standard) => {
    // The time falls inside a trading session, so the newest bar is still open and the live candle
    // is part of the comparison.
    connectDataService(beijing('03-03 10:20:07'))
    const stock = listedStock(symbol)
    const { candles, liveCandle } = await fetchCandlesFirstPage(stock, custom, undefined, { countBack: 40 })
    // The older page ends just before the first candle already held. 40 and 40 bars must therefore
    // join into the market's last 80, with no bar repeated or left out at the seam.
    const earlier = await fetchEarlierCandlePage(stock, custom, candles[0]!.time, undefined, { countBack: 40 })
    expect([...earlier.bars, ...candles].map(figuresOf)).toEqual(marketBars(stock, standard, 80))
    expect(liveCandle).toBe(candles.at(-1))
  })

  test.each([
    ['00700.HK', 'custom_3H'],
    ['600519.SH', 'custom_119m'],
    ['AU9999.SHF', 'custom_45m'],
  ])('%s %s lies on the session’s grid and loses no trade between its pages', async (symbol, timeframe) => {
    connectDataService(beijing('03-03 16:30:00'))
    const stock = listedStock(symbol)
    const { candles, nextTime } = await fetchCandlesFirstPage(stock, timeframe, undefined, { countBack: 1000 })
    const bars = (await fetchEarlierCandlePage(stock, timeframe, nextTime!)).bars.concat(candles)
    const schedule = tradingScheduleOf(stock)
    const days = new Set(bars.map(({ time }) => schedule.tradingDayOf(time)))
    // The expected starts are built for whole trading days, but the oldest page may begin in the
    // middle of one. Only as many starts as there are bars are compared, counted from the newest.
    const grid = [...days].flatMap((day) => [...barsOfDay(schedule, day, getMinutes(timeframe)).starts])
    expect(bars.map(({ time }) => time)).toEqual(grid.slice(-bars.length))

    const wholeDays = marketBars(stock, '1d', days.size - 1)
    // The oldest day may be cut off by the page, so volume is summed from the opening of the
    // second day and compared with one daily bar fewer than the days seen.
    const fromMs = schedule.windowsOf([...days][1]!)[0]!.startMs
    const volumeOf = (list: { volume: number }[]) => list.reduce((sum, { volume }) => sum + volume, 0)
    expect(volumeOf(bars.filter(({ time }) => time >= fromMs))).toBe(volumeOf(wholeDays))
  })

  test('follows the close before its first part', async () => {
    // Each minute names its own start as the close before it.
    connectDataService(beijing('03-03 10:20:07')).rewriteBars(({ bars }) => {
      for (const bar of bars) bar.previous_close = bar.start_ms
    })
    const { candles } = await fetchCandlesFirstPage(listedStock('600519.SH'), 'custom_10m')
    // A bar starting at 10:10 must carry 10:10 as its previous close. Taking the value from a
    // later part would give a later time.
    expect(candles.map(({ prevClose }) => prevClose)).toEqual(candles.map(({ time }) => time))
  })

  test('gains in revision when a new part begins', async () => {
    const revisionAt = async (time: string) => {
      connectDataService(beijing(time))
      return (await fetchCandlesFirstPage(listedStock('600519.SH'), 'custom_10m')).liveCandle!._factRevision!
    }
    // Both times lie in the bar from 10:00 to 10:10, so the rise can come only from the part that
    // begins at 10:05.
    expect(await revisionAt('03-03 10:04:59')).toBeLessThan(await revisionAt('03-03 10:05:01'))
  })
})

describe('a signed-out viewer', () => {
  function signedOut() {
    const service = connectDataService(beijing('03-07 12:00:00'))
    clearInMemoryCredentials()
    return service
  }

  test.each([
    ['600519.SH', '1d'],
    ['600519.SH', '1w'],
    ['00700.HK', '1d'],
    ['RB9999.SHF', '1w'],
  ] as const)('reads all of %s %s from the static files', async (symbol, interval) => {
    const service = signedOut()
    const stock = listedStock(symbol)
    let { candles, hasMore } = await fetchCandlesFirstPage(stock, interval, undefined, { countBack: 300 })
    // Pages are put in front until the files report no more, each asked for by the time of the
    // oldest candle held. The total then has to equal the market's whole history.
    while (hasMore) {
      const earlier = await fetchEarlierCandlePage(stock, interval, candles[0]!.time, undefined, { countBack: 700 })
      ;[candles, hasMore] = [earlier.bars.concat(candles), earlier.hasMore]
    }
    expect(candles.map(figuresOf)).toEqual(marketBars(stock, interval, Infinity, Date.now()))
    expect(service.requestsTo(DATA_ROUTES.bars)).toEqual([])
  })

  test('gets days from the service, without a token, when the files miss or fail, and no minutes', async () => {
    const service = signedOut()
    // Without the manifest the static files cannot answer, so both daily reads fall through to the
    // bar service.
    service.faults.add({ kind: 'route', path: DATA_ROUTES.staticManifest, status: 500 })
    for (const symbol of ['BTC/USDT', '600519.SH']) await fetchCandlesFirstPage(listedStock(symbol), '1d')
    await expect(fetchCandlesFirstPage(listedStock('600519.SH'), '5m')).rejects.toMatchObject({ code: 'AUTH_REQUIRED' })
    // Two entries for three reads show that the 5m read was refused without a request. Null means
    // that the header was absent.
    expect(service.requestsTo(DATA_ROUTES.bars).map(({ headers }) => headers.get('Authorization'))).toEqual([
      null,
      null,
    ])
  })

  test('sees prices adjusted by the file’s points', async () => {
    const service = signedOut()
    const share = listedStock('600519.SH')
    const [before, after] = marketBars(share, '1d', 2)
    service.intercept(async ({ url }, serve) => {
      // Only the hot files are altered; other requests are served as they are.
      if (!url.includes('/hot/')) return serve()
      const file = (await (await serve()).json()) as StaticHotFile
      return Response.json({ ...file, adj: { ...file.adj, points: [[after!.time, 2]] } })
    })
    const closesOf = async (adjust: 'qfq' | 'hfq' | 'none') =>
      (await fetchCandlesFirstPage(share, '1d', undefined, { countBack: 2, adjust })).candles.map(({ close }) => close)
    // The factor 2 applies from the second day. With closes of 10 and 6, qfq keeps the newest
    // price and gives 5 and 6, while hfq keeps the oldest and gives 10 and 12.
    expect(await closesOf('none')).toEqual([before!.close, after!.close])
    expect(await closesOf('qfq')).toEqual([before!.close / 2, after!.close])
    expect(await closesOf('hfq')).toEqual([before!.close, after!.close * 2])
  })
})

describe('the bars of a backtest', () => {
  // Drops the forming bar, keeps the newest 200 and points to what lies before them. A page with
  // bars thus claims that more exist, and the loader must stop by its own limits.
  const inPagesOf200 = (reply: BarsResponseV3) => {
    reply.bars = reply.bars.filter(({ state }) => state !== 'forming').slice(-200)
    if (reply.bars[0]) Object.assign(reply.series, { has_more: true, next_before_ms: reply.bars[0].start_ms })
  }

  // Three pages hold 600 bars, enough for 500; two hold 400, so the result is truncated. A target
  // start outranks a smaller `countBack`: 400 bars are loaded although 10 were asked for.
  test.each([
    [
      { countBack: 500, maxPages: 3 },
      { loadedCount: 500, hasMore: true, truncated: false },
    ],
    [
      { countBack: 500, maxPages: 2 },
      { loadedCount: 400, hasMore: true, truncated: true },
    ],
    [
      { countBack: 10, targetStartTime: Date.UTC(2025, 0, 1) },
      { loadedCount: 400, targetCovered: true, truncated: false },
    ],
    [
      { targetStartTime: 1, maxPages: 99 },
      { targetCovered: false, hasMore: true, truncated: true },
    ],
  ])('asked with %o', async (options, meta) => {
    connectDataService().rewriteBars(inPagesOf200)
    const share = listedStock('600519.SH')
    const candles = await fetchBacktestCandles(share, '1d', undefined, options)
    expect(backtestMetaOf(candles)).toMatchObject(meta)
    // One bar more is requested from the market and the newest dropped, because the pages left out
    // the forming bar.
    expect(candles.map(figuresOf)).toEqual(marketBars(share, '1d', candles.length + 1).slice(0, -1))
  })

  test('are as good as their worst page', async () => {
    let pageNumber = 0
    connectDataService().rewriteBars((reply) => {
      inPagesOf200(reply)
      // The flawed page is the second of three, so quality taken from only the first or last page
      // would miss it.
      if (++pageNumber !== 2) return
      reply.series.quality = 'partial'
      reply.backfill = { state: 'upstream_incomplete', scope: 'history_prefix' }
    })
    const meta = backtestMetaOf(
      await fetchBacktestCandles(listedStock('600519.SH'), '1d', undefined, { countBack: 600 }),
    )
    expect(meta).toMatchObject({ seriesQuality: 'partial', backfillState: 'upstream_incomplete', loadedCount: 600 })
  })
})
