/*
 * Checks the reference datasets through the data service, with its clock set to chosen moments in
 * Beijing time where the hour matters. The first tables of cases pin down known rows and the
 * minute at which a day's rows appear. The later tests compare datasets with the bars and with
 * themselves, so they hold whatever prices the market makes.
 */
import { expect, test } from 'vitest'
import { beijing, SHARE, startDataService, type TestService } from '#local-services/data/dataService.testing.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { ReferenceReply } from '#packages/core/wire/reference.ts'

const replyOf = ({ unwrap }: TestService, dataset: string) =>
  unwrap<ReferenceReply>(`${DATA_ROUTES.reference}/${dataset}`)
/**
 * Drops the rest of the reply; a test that needs `tradeDate` calls `replyOf` itself.
 */
const rowsOf = async (service: TestService, dataset: string) => (await replyOf(service, dataset)).rows

test.each([
  [
    'trade_cal?exchange=SSE&start_date=20260213&end_date=20260216',
    [
      { cal_date: '20260213', is_open: 1 },
      { is_open: 0 },
      { is_open: 0 },
      { cal_date: '20260216', is_open: 0, pretrade_date: '20260213' },
    ],
  ],
  [
    'infoway_trading_days?market=US&beginDay=20261125&endDay=20261129',
    [{ trade_days: ['20261125', '20261127'], half_trade_days: ['20261127'] }],
  ],
  [
    'infoway_trading_schedule?symbol=00700.HK&lang=zh-CN',
    [
      {
        is_24_7: false,
        timezone: 'Asia/Hong_Kong',
        trading_hours: { summary: ['周一–周五 09:30–12:00, 13:00–16:00'] },
        break_time: { summary: ['周一–周五 12:00–13:00'] },
        holidays: { dates: expect.arrayContaining(['2026-12-25']) },
      },
    ],
  ],
  [
    'infoway_trading_schedule?symbol=EUR/USD',
    [{ trading_hours: { summary: ['Sun 17:00–24:00', 'Mon–Thu 00:00–24:00', 'Fri 00:00–17:00'] } }],
  ],
  [
    'infoway_market_hours',
    expect.arrayContaining([
      {
        market: 'KS',
        timezone: 'Asia/Seoul',
        trade_schedules: [{ type: 'regular', begin_time: '09:00', end_time: '15:30' }],
      },
    ]),
  ],
  ['stock_basic?ts_code=600519.sh', [{ ts_code: '600519.SH', market: '主板', is_hs: 'H', list_date: '20100104' }]],
  ['stock_basic?list_status=D', [{ ts_code: '000155.SZ' }]],
  ['fund_basic?ts_code=510300.SH', [{ name: '沪深300ETF' }]],
  ['index_basic?market=CSI', [{ ts_code: '931237.CSI' }]],
  [
    'index_daily?ts_code=000001.SH&start_date=20260227&end_date=20260309',
    [{ trade_date: '20260302' }, { trade_date: '20260227' }],
  ],
  ['index_daily?ts_code=NHXX.NH', []],
  ['daily?trade_date=20260301', []],
])('%s', async (dataset, expected) => {
  // Objects may have more columns than expected, but a list must have just as many rows, so an
  // empty list means no rows. The wrapper lets the expected value be a list or a matcher such as
  // `arrayContaining`.
  expect({ rows: await rowsOf(await startDataService(), dataset) }).toMatchObject({ rows: expected })
})

test.each([
  ['stk_auction', '09:24:59', '09:25'],
  ...['daily', 'daily_basic', 'index_daily', 'screener'].map((dataset) => [dataset, '14:59:59', '15:00']),
])('%s has no rows of today at %s, and has them at %s', async (dataset, before, after) => {
  // One service answers both times with its clock moved between, so an empty answer kept from
  // before the hour would fail the test.
  const service = await startDataService(beijing(`03-03 ${before}`))
  expect(await rowsOf(service, `${dataset}?trade_date=20260303`)).toEqual([])
  service.clock.set({ startMs: beijing(`03-03 ${after}`) })
  expect((await rowsOf(service, `${dataset}?trade_date=20260303`)).length).toBeGreaterThan(10)
})

test('the daily tables say what the bars say, each in its own units', async () => {
  const service = await startDataService(beijing('03-03 16:00'))
  // Six bars are today and the five days before. `pop` takes today off first, so the last one left
  // gives the previous close, and the sum of volumes below covers the five alone.
  const days = (await service.bars(SHARE, '1d', { limit: 6 })).bars
  const { open, high, low, close, volume, turnover } = days.pop()!
  const previousClose = days.at(-1)!.close
  const rowOf = async (dataset: string) =>
    (await rowsOf(service, `${dataset}?ts_code=600519.SH&trade_date=20260303`))[0]!
  const near = (value: number) => expect.closeTo(value, 3)

  // The daily table counts volume in hundreds of shares and turnover in thousands, hence the
  // divisions.
  const pctChg = near(100 * (close / previousClose - 1))
  expect(await rowOf('daily')).toMatchObject({
    open,
    high,
    low,
    close,
    pre_close: previousClose,
    pct_chg: pctChg,
    vol: volume / 100,
    amount: turnover / 1000,
  })
  expect(await rowOf('stk_auction')).toMatchObject({ price: open, pre_close: previousClose })
  const basics = await rowOf('daily_basic')
  const floatShare = Number(basics['float_share'])
  // Today's volume over the average of the five days before: 150 after five days of 100 gives 750
  // / 500, or 1.5.
  const volumeRatio = near((5 * volume) / days.reduce((sum, bar) => sum + bar.volume, 0))
  // `float_share` is in ten thousands, so the rate in percent is the volume over it, divided by
  // 100: 5,000,000 shares traded of 125,000 ten thousands gives 0.4.
  expect(basics).toMatchObject({
    circ_mv: near(close * floatShare),
    turnover_rate: near(volume / floatShare / 100),
    volume_ratio: volumeRatio,
  })
  expect(await rowOf('screener')).toMatchObject({
    symbol: '600519.SH',
    listingBoard: 'main',
    close,
    pctChg,
    volumeRatio,
    floatShare,
  })
})

test('the screener gives the last closed day, and knows a listing’s first', async () => {
  // At 10:00 the day is still trading, so the answer must be for the day before.
  const { rows, tradeDate } = await replyOf(await startDataService(beijing('03-11 10:00')), 'screener')
  expect(tradeDate).toBe('20260310')
  // A share on its first day has no earlier volumes to compare with, so its ratio must be null and
  // not zero.
  expect(rows.filter((row) => Number(row['listingTradingDays']) <= 5)).toMatchObject([
    { listDate: '20260310', listingTradingDays: 1, volumeRatio: null },
  ])
})

test('the limit list counts runs, and its times fit the day', async () => {
  const rows = await rowsOf(await startDataService(), 'limit_list_d?start_date=20260105&end_date=20260213')
  expect(new Set(rows.map((row) => row['limit']))).toEqual(new Set(['U', 'D', 'Z']))
  expect(rows.some((row) => Number(row['limit_times']) > 1)).toBe(true)
  rows.forEach((row, i) => {
    const [first, last, times] = ['first_time', 'last_time', 'limit_times'].map((column) => Number(row[column])) as [
      number,
      number,
      number,
    ]
    // The times are read as numbers, hours first: 93,000 is 09:30:00 and 150,000 is 15:00:00.
    expect(93_000 <= first && first <= last && last < 150_000, JSON.stringify(row)).toBe(true)
    if (row['limit'] === 'Z') expect(row['open_times']).toBeGreaterThan(0)
    else expect(Math.sign(Number(row['pct_chg']))).toBe(row['limit'] === 'U' ? 1 : -1)
    // Rows run from newest to oldest, so the next one with the same code is the share's previous
    // entry.
    const before = rows.slice(i + 1).find((other) => other['ts_code'] === row['ts_code'])
    // A third day in a run must follow a second of the same kind. `before` can be missing when the
    // run began ahead of the first date asked for.
    if (times > 1 && before) expect(before).toMatchObject({ limit: row['limit'], limit_times: times - 1 })
  })
})
