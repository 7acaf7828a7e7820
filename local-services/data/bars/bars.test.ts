/*
 * Tests the bars endpoint and the static files against a simulated market with a clock that the
 * tests set. They cover paging, the description of the series, payouts, ranges, identifiers and
 * injected faults. The last test joins the static files back together and compares them with what
 * the endpoint serves.
 */
import { expect, test } from 'vitest'
import { beijing, COIN, FUTURE, market, SHARE, startDataService } from '#local-services/data/dataService.testing.ts'
import type { SeriesCondition } from '#local-services/data/faults/Fault.ts'
import { ADJUSTMENTS, BAR_INTERVALS, type BarV3 } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import {
  adjustPrice,
  type StaticBarsFile,
  type StaticBarsManifest,
  type StaticHotFile,
} from '#packages/core/wire/staticBars.ts'

/**
 * At this time the instrument is listed but has not traded, which the test of an empty series
 * relies on. The paging test uses it later in the month, when its whole history is still short.
 */
const NEW_LISTING = market.catalogueAt(beijing('03-10 08:00')).instruments.findLast((one) => one.isNewListing)!

// There is no `expect` in this test. It fails when one of the reads rejects.
test.each(['03-03 10:00:07', '03-06 21:00:00', '03-08 12:00'])(
  'at %s every kind of instrument gives sound first and earlier pages of every interval',
  async (time) => {
    const { bars, clock } = await startDataService(beijing(time))
    const { instruments } = market.catalogueAt(clock.now())
    // Later instruments replace earlier ones under the same key, which leaves one for each
    // combination of asset class, product kind and suspension.
    const kinds = new Map(instruments.map((one) => [one.assetClass + one.productKind + one.isSuspended, one]))
    for (const { instrumentId } of kinds.values()) {
      await Promise.all(
        BAR_INTERVALS.map(async (interval) => {
          const { series } = await bars(instrumentId, interval, { limit: 5 })
          if (series.next_before_ms) await bars(instrumentId, interval, { limit: 5, before_ms: series.next_before_ms })
        }),
      )
    }
  },
)

test.each([
  { interval: '1d', limit: 1 },
  { interval: '1w', limit: 2 },
  { interval: '15m', limit: 37 },
] as const)('pages of $limit $interval bars lead back to the listing, missing none', async ({ interval, limit }) => {
  const { bars } = await startDataService(beijing('03-31 10:00'))
  const found: BarV3[] = []
  // Starts beyond any real bar and walks back until the service gives no further cursor.
  for (let beforeMs: number | null = Number.MAX_SAFE_INTEGER; beforeMs !== null;) {
    const page = await bars(NEW_LISTING.instrumentId, interval, { limit, before_ms: beforeMs })
    // Each page is older than those before it, so it goes in front to keep the whole list in time
    // order.
    found.unshift(...page.bars)
    beforeMs = page.series.next_before_ms
  }
  const whole = await bars(NEW_LISTING.instrumentId, interval, { limit: 5000 })
  expect(found).toEqual(whole.bars)
  // Makes sure that the bars did not all fit on one page, as the test would then prove nothing
  // about paging.
  expect(found.length).toBeGreaterThan(limit)
  expect(whole.series).toMatchObject({ has_more: false, history_state: 'complete' })
})

test('a listing before its first trade has no bars, and does not seem to be loading', async () => {
  const { bars } = await startDataService(beijing('03-10 08:00'))
  expect(await bars(NEW_LISTING.instrumentId, '1d')).toMatchObject({
    bars: [],
    readiness: 'ready',
    series: { history_state: 'complete' },
  })
})

// At 10:00:07 the bar that ended at 10:00 is complete and the next is forming. At 12:00 the last
// bar ended at 11:30 and none is forming, so the expected start is 0. At 21:07 the 21:00 bar has
// closed and the one from 21:05 is forming.
test.each([
  { id: SHARE, time: '03-03 10:00:07', market_state: 'open', through: '03-03 10:00', forming: '03-03 10:00' },
  { id: SHARE, time: '03-03 12:00', market_state: 'closed', through: '03-03 11:30' },
  { id: FUTURE, time: '03-06 21:07', market_state: 'open', through: '03-06 21:05', forming: '03-06 21:05' },
])('a page from the past still tells how $id stands at $time', async ({ id, time, market_state, through, forming }) => {
  const { bars } = await startDataService(beijing(time))
  // The page ends in January, so none of the expected times can come from its own bars.
  expect((await bars(id, '5m', { before_ms: beijing('01-20 10:00'), prepost: 'true' })).series).toMatchObject({
    market_state,
    complete_through_ms: beijing(through),
    expected_forming_start_ms: forming ? beijing(forming) : 0,
  })
})

test('a payout raises the revision of the forward-adjusted series alone', async () => {
  const { bars, clock } = await startDataService(beijing('06-15 09:29:59'))
  const revisions = async () =>
    Promise.all(
      ADJUSTMENTS.map(async (adjustment) => (await bars(SHARE, '1d', { limit: 2, adjustment })).series.revision),
    )
  // Relies on the forward adjustment being the first entry of `ADJUSTMENTS`.
  const [forward, ...others] = await revisions()
  // The clock moves one second, across the instant at which the payout takes effect.
  clock.set({ startMs: beijing('06-15 09:30') })
  expect(await revisions()).toEqual([forward! + 1, ...others])
})

test('a range includes both its ends and has no earlier page', async () => {
  const { bars } = await startDataService()
  const times = ['03-02 10:00', '03-02 10:05', '03-02 10:10'].map(beijing)
  // `to_ms` is inclusive, so the 10:10 bar belongs to the page. The oldest bar starts exactly at
  // `from_ms`, which is why no earlier page is offered although older bars exist.
  const page = await bars(SHARE, '5m', { from_ms: times[0]!, to_ms: times[2]! })
  expect({ starts: page.bars.map((bar) => bar.start_ms), hasMore: page.series.has_more }).toEqual({
    starts: times,
    hasMore: false,
  })
})

test('a Hong Kong share answers under each of its identifiers', async () => {
  const { bars } = await startDataService()
  const ids = ['global.hk-stock.infoway.00700-hk', 'cn.stock.hkex.00700', 'hk.stock.hkex.00700']
  const closes = await Promise.all(ids.map(async (id) => (await bars(id, '1d')).bars.map((bar) => bar.close)))
  expect(closes).toEqual([closes[0], closes[0], closes[0]])
})

test.each<[SeriesCondition, object]>([
  ['warming', { readiness: 'warming', bars: [] }],
  ['partial', { series: { quality: 'partial' } }],
  ['stale', { readiness: 'stale' }],
  ['adjustmentDegraded', { series: { adjustment: 'raw', adjustment_degraded: true } }],
])('a series can be made %s for one read', async (condition, expected) => {
  const { bars, faults } = await startDataService()
  const healthy = await bars(SHARE, '1d')
  faults.add({ kind: 'series', instrumentId: SHARE, interval: '1d', condition, times: 1 })
  // The weekly read comes first to show that a fault on daily bars neither changes another
  // interval nor is used up by it.
  expect(await bars(SHARE, '1w')).toMatchObject({ readiness: 'ready', series: { quality: 'complete' } })
  expect(await bars(SHARE, '1d')).toMatchObject(expected)
  // The comparison includes `as_of_ms`, so the clock must stand still between the reads.
  expect(await bars(SHARE, '1d')).toEqual(healthy)
})

test('bars can go missing for some reads, the oldest of a page too', async () => {
  const { bars, faults } = await startDataService()
  const starts = async () => (await bars(COIN, '1m', { limit: 4 })).bars.map((bar) => bar.start_ms)
  const all = await starts()
  // The page still counts four bars before two are hidden, so the reads return two and are not
  // filled up with older ones. The third read finds the fault used up.
  faults.add({ kind: 'missingFromHttp', instrumentId: COIN, interval: '1m', startsMs: [all[0]!, all[2]!], times: 2 })
  expect([await starts(), await starts(), await starts()]).toEqual([[all[1], all[3]], [all[1], all[3]], all])
})

test.each([
  { key: 'stock_a', id: SHARE },
  { key: 'stock_hk', id: 'cn.stock.hkex.00700' },
  { key: 'stock_fut', id: FUTURE },
])('the static files of $id are its closed daily bars, and need no token', async ({ key, id }) => {
  const { read, ask, bars, clock } = await startDataService()
  const open = <File>(name: string) =>
    read<File>(`/v5/k/static/${name.replace('{instrument_id}', id)}`, { token: null })
  const manifest = await read<StaticBarsManifest>(DATA_ROUTES.staticManifest, { token: null })
  expect(manifest.markets[key]).toMatchObject({ version: expect.stringMatching(/^[\w.-]+$/), trade_date: '20260302' })

  const hotName = manifest.hot_pattern.replace('{version}', manifest.markets[key]!.version)
  const hot = await open<StaticHotFile>(hotName)
  expect(hot).toMatchObject({ instrument_id: id, interval: '1d', tz_offset_min: 480 })
  // JavaScript lists integer-like keys in ascending order, so the years in `hist` give the cold
  // files oldest first, as the join below needs.
  const cold = await Promise.all(
    Object.values(hot.hist).map((hash) => open<StaticBarsFile>(manifest.cold_pattern.replace('{hash8}', hash))),
  )
  const joined = [...cold, hot].flatMap(({ t, o, h, l, c, v, a }) =>
    t.map((time, i) => [time, o[i], h[i], l[i], c[i], v[i], a[i]]),
  )
  // The newest bar is still forming and is in no static file, so it is cut off. The files hold
  // unadjusted prices, hence `raw`.
  const closed = (await bars(id, '1d', { limit: 5000, adjustment: 'raw' })).bars.slice(0, -1)
  expect(joined).toEqual(
    closed.map((bar) => [bar.start_ms, bar.open, bar.high, bar.low, bar.close, bar.volume, bar.turnover]),
  )

  const { points } = hot.adj
  const adjusted = (await bars(id, '1d', { limit: 5000 })).bars.slice(0, -1)
  // Gives the factor in force at a time, or 1 before the first point. `Infinity` selects the
  // latest factor. With factors 1.1 and then 1.21, a bar between the two points is scaled by 1.1 /
  // 1.21, about 0.909, and a bar after both by 1.
  const factorAt = (time: number) => points.findLast(([fromMs]) => fromMs <= time)?.[1] ?? 1
  expect(joined.map(([time, open]) => adjustPrice(open!, factorAt(time!) / factorAt(Infinity)))).toEqual(
    adjusted.map((bar) => bar.open),
  )

  // This version names a close that lies ahead of the clock, so it must be refused until that time
  // comes.
  const early = await ask(`/v5/k/static/hot/${id}/${market.seed}-${beijing('03-03 17:00')}.json`)
  expect(early.status, 'tomorrow’s file').toBe(404)
  clock.set({ startMs: beijing('03-03 17:00') })
  // After the next close, the old address must still give the same content, while the manifest
  // moves on to the new trade date.
  expect(await open(hotName)).toEqual(hot)
  expect((await open<StaticBarsManifest>('manifest.json')).markets[key]!.trade_date).toBe('20260303')
})
