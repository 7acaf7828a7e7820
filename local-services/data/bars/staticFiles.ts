// Serves daily bars as static files. Nothing is written to disk: each file is computed when it is requested.
import { createHash } from 'node:crypto'
import { isAdjustable } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { compactDate, lastClose } from '#local-services/data/dates.ts'
import { notFound } from '#local-services/http/Refusal.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { staticSnapshotIdOf } from '#packages/core/instruments/instrumentId.ts'
import { dateOfDay, DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import {
  STATIC_BARS_SCHEMA,
  type StaticBarsFile,
  type StaticBarsManifest,
  type StaticHotFile,
} from '#packages/core/wire/staticBars.ts'

/** The hot file covers this year and the last, so that it fills a chart in January as well. */
const HOT_YEARS = 2

interface FileRequest {
  instrumentId: string
  /** The version of a hot file, the hash of a cold one. */
  name: string
  nowMs: number
}

/** A market's version names the instant of its latest close, so a hot file never changes under its address. */
export function staticManifest(market: SimulatedMarket, nowMs: number): StaticBarsManifest {
  const latest = new Map<string, ReturnType<typeof lastClose>>()
  for (const { instrumentId, schedule } of market.catalogueAt(nowMs).instruments) {
    const key = staticSnapshotIdOf(instrumentId)?.market
    // An identifier without a static snapshot has no key, so its instrument is passed over.
    const close = key && lastClose(schedule, nowMs)
    // Instruments of one market may close at different times, and the latest close wins. A market
    // whose instruments have no close yet gets no entry.
    if (close && close.closeMs > (latest.get(key)?.closeMs ?? 0)) latest.set(key, close)
  }
  const markets = [...latest].map(([key, { day, closeMs }]) => [
    key,
    {
      version: `${market.seed}-${closeMs}`,
      trade_date: compactDate(day),
      generated_at: new Date(closeMs).toISOString(),
    },
  ])
  return {
    schema: STATIC_BARS_SCHEMA,
    hot_pattern: 'hot/{instrument_id}/{version}.json',
    cold_pattern: 'cold/{instrument_id}/{hash8}.json',
    markets: Object.fromEntries(markets),
  }
}

export function hotFile(market: SimulatedMarket, request: FileRequest): StaticHotFile {
  const { instrumentId, name, nowMs } = request
  const instrument = findPublished(market, request)
  // The first group is greedy, so the split is at the last hyphen: `a-b-17` gives `a-b` and `17`.
  // A name that does not match leaves both undefined and fails the seed check below.
  const [, seed, closeMs] = /^(.+)-(\d+)$/.exec(name) ?? []
  if (seed !== String(market.seed) || Number(closeMs) > nowMs) throw notFound(`version ${name}`)

  // Computed as of the close in the version and not as of now, so a later request for the same
  // version sees the same bars.
  const years = [...closedBarsByYear(market, instrument, Number(closeMs))]
  // These are the last two years that have bars. With bars from 2023 to 2026, the hot file holds
  // 2025 and 2026, and `hist` lists 2023 and 2024. With two years or fewer, `hist` is empty.
  const bars = years.slice(-HOT_YEARS).flatMap(([, ofYear]) => ofYear)
  const { schedule } = instrument
  const { day } = lastClose(schedule, Number(closeMs))
  const points = market
    .exDates(instrument, Number(closeMs))
    .map(({ startMs, factor }): [number, number] => [startMs, factor])
  // The offset is the distance from the daily bar's time to UTC midnight of its day. A bar stamped
  // 16:00 UTC on the day before gives 480 minutes. The hashes in `hist` must come from the same
  // `toFile` output that `coldFile` builds, or the cold files could not be found.
  return {
    ...toFile(instrumentId, bars),
    adj: { type: isAdjustable(instrument) ? 'qfq' : 'none', points, degraded: false },
    tz_offset_min: (day * DAY_MS - schedule.dailyBarTime(day)) / MINUTE_MS,
    trade_date: compactDate(day),
    hist: Object.fromEntries(
      years.slice(0, -HOT_YEARS).map(([year, ofYear]) => [year, hashOf(toFile(instrumentId, ofYear))]),
    ),
  }
}

/**
 * No index of hashes is kept. Each year is built and hashed again until one matches, so a hash is
 * valid as long as the year's closed bars still produce it.
 */
export function coldFile(market: SimulatedMarket, request: FileRequest): StaticBarsFile {
  for (const bars of closedBarsByYear(market, findPublished(market, request), request.nowMs).values()) {
    const file = toFile(request.instrumentId, bars)
    if (hashOf(file) === request.name) return file
  }
  throw notFound(`file ${request.name}`)
}

/**
 * An identifier without a static snapshot and one that the catalogue does not hold at this time
 * both end as not found.
 */
function findPublished(market: SimulatedMarket, { instrumentId, nowMs }: FileRequest): Instrument {
  const instrument = staticSnapshotIdOf(instrumentId) && market.catalogueAt(nowMs).find(instrumentId)
  if (!instrument) throw notFound(`file of ${instrumentId}`)
  return instrument
}

/**
 * The map keeps the order in which years are first met. `hotFile` slices it by position, so the
 * bars must arrive oldest first.
 */
function closedBarsByYear(market: SimulatedMarket, instrument: Instrument, nowMs: number): Map<number, MarketBar[]> {
  const years = new Map<number, MarketBar[]>()
  for (const bar of market.bars(instrument, { interval: '1d', limit: Infinity, nowMs }).bars) {
    // A forming bar would still change, and the hash of its year with it.
    if (!bar.isFinal) continue
    // The year is that of the bar's day and not of its timestamp. A bar for 1 January stamped
    // 16:00 UTC on 31 December belongs to the new year.
    const { year } = dateOfDay(instrument.schedule.dayOfDailyBar(bar.startMs))
    if (!years.has(year)) years.set(year, [])
    years.get(year)!.push(bar)
  }
  return years
}

/**
 * The arrays run in parallel, so one index stands for the same bar in each. The order of the keys
 * is part of the hashed text, and changing it would change each cold file's address.
 */
function toFile(instrumentId: string, bars: MarketBar[]): StaticBarsFile {
  return {
    schema: STATIC_BARS_SCHEMA,
    instrument_id: instrumentId,
    interval: '1d',
    t: bars.map((bar) => bar.startMs),
    o: bars.map((bar) => bar.open),
    h: bars.map((bar) => bar.high),
    l: bars.map((bar) => bar.low),
    c: bars.map((bar) => bar.close),
    v: bars.map((bar) => bar.volume),
    a: bars.map((bar) => bar.turnover),
  }
}

function hashOf(file: StaticBarsFile): string {
  return createHash('sha256').update(JSON.stringify(file)).digest('hex').slice(0, 8)
}
