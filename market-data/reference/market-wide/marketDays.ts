// What whole trading days of the mainland's shares say: each stock's recent bars, the breadth, and the exchanges' totals.
import { readCached } from '#market-data/facade/marketSnapshotCache.ts'
import {
  dateDaysAgo,
  newestFirst,
  nullableNumber,
  number,
  oldestFirst,
  orNothing,
  queryOrNothing,
  recordReader,
  text,
  warnUnavailable,
} from '#market-data/reference/columns.ts'
import { findLatestDay, RECENT_DAYS } from '#market-data/reference/recentDays.ts'
import { fetchReferenceDataset, queryReferenceDataset } from '#market-data/reference/referenceClient.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { trimmedText, upperText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'

const RECENT_LIFETIME_MS = 30 * 60_000
const BREADTH_LIFETIME_MS = 5 * 60_000
const COOLDOWN_MS = 15_000

/**
 * The four prices are read the same way for shares and for indices, so both readers spread this.
 */
const price = { open: number('open'), close: number('close'), high: number('high'), low: number('low') }

const readDailyRow = recordReader({
  tradeDate: text('trade_date'),
  ...price,
  vol: number('vol'),
  pctChg: number('pct_chg'),
  preClose: number('pre_close'),
})

const readIndexRow = recordReader({
  tradeDate: text('trade_date'),
  ...price,
  preClose: number('pre_close'),
  change: number('change'),
  pctChg: nullableNumber('pct_chg'),
  vol: number('vol'),
  amount: number('amount'),
})

const readExchangeRow = recordReader({
  tradeDate: text('trade_date'),
  tsCode: text('ts_code'),
  exchange: text('exchange'),
  totalMv: number('total_mv'),
  floatMv: number('float_mv'),
  totalAmount: number('amount'),
  totalVol: number('vol'),
  totalStock: number('com_count'),
  upCount: number('up_count'),
  downCount: number('down_count'),
  flatCount: number('flat_count'),
})

/**
 * The key is the code without its suffix, such as "600000".
 */
type RecentDays = Map<string, ReturnType<typeof readDailyRow>[]>

/**
 * Each day count has its own entry, so a batch of 5 days never answers a request for 10. The date
 * is the day on which the load began.
 */
const recentDays = new Map<number, { fetchedAt: number; date: string; bars: RecentDays }>()
onStartFresh(() => recentDays.clear())

/** Returns the last days of every stock before today, by its bare code and newest first. */
export async function fetchRecentDailyBatch(dayCount = 5): Promise<RecentDays> {
  const known = recentDays.get(dayCount)
  const today = dateDaysAgo(0)
  // Age alone is not enough: a batch kept at 23:50 is only 15 minutes old at 00:05, but its
  // "before today" lacks the day that has just ended.
  if (known?.date === today && Date.now() - known.fetchedAt < RECENT_LIFETIME_MS) return copyOf(known.bars)

  const bars: RecentDays = new Map()
  let [found, failed] = [0, false]
  // The walk goes back one calendar day at a time from yesterday. Days without rows, such as
  // weekends, don't count towards dayCount. The RECENT_DAYS on top bound the search, so a long
  // closure can yield fewer days than asked for.
  for (let back = 1; back <= dayCount + RECENT_DAYS && found < dayCount && !failed; back++) {
    const date = dateDaysAgo(back)
    try {
      const rows = await fetchReferenceDataset('daily', date)
      if (rows.length > 0) found++
      for (const row of rows) addDay(bars, row)
    } catch (error) {
      warnUnavailable('daily/recent', date, error)
      // A failure ends the walk instead of skipping the day, which would leave an unnoticed gap
      // between the bars.
      failed = true
    }
  }
  // If the third request with data to come fails, the two days found before it are still returned.
  // Only a failure before the first day with data throws.
  if (failed && found === 0) throw new Error('daily/recent batch unavailable')
  // Setting a key that the map already holds adds no entry, so the loop still ends.
  for (const [code, days] of bars) bars.set(code, newestFirst(days))
  // A batch cut short is not kept, so the next call asks the service again.
  if (!failed) recentDays.set(dayCount, { fetchedAt: Date.now(), date: today, bars })
  // The caller gets a copy here too, since the map just kept holds these same bars.
  return copyOf(bars)
}

/** The counts of the latest day with data. */
export function fetchMarketBreadthWithFallback(daysBack = RECENT_DAYS) {
  const load = async () => {
    const day = await findLatestDay('daily', daysBack)
    if (!day) return null
    // A row without a numeric change is dropped, not counted as flat, while a real 0 passes the ??
    // and stays. Changes of 1.2, 0, null and -3 give one up, one flat and one down.
    const changes = day.rows.flatMap((row) => numberOrNull(row['pct_chg']) ?? [])
    // This waits for the day found above, so that both datasets describe the same date. If it
    // fails, the breadth is still returned, with limit counts of 0.
    const limits = await fetchReferenceDataset('limit_list_d', day.tradeDate).catch(() => [])
    const sealedAt = (limit: string) => limits.filter((row) => upperText(row['limit']) === limit)
    // These rows give both the count and the highest limit_times. The 0 passed to Math.max there
    // is the answer when there are none, where it would otherwise return -Infinity.
    const sealedUp = sealedAt('U')
    return {
      tradeDate: day.tradeDate,
      upCount: changes.filter((change) => change > 0).length,
      downCount: changes.filter((change) => change < 0).length,
      flatCount: changes.filter((change) => change === 0).length,
      limitUpCount: sealedUp.length,
      limitDownCount: sealedAt('D').length,
      maxLimitTimes: Math.max(0, ...sealedUp.map((row) => numberOrNull(row['limit_times']) ?? 0)),
    }
  }
  return readCached('market-breadth:latest', load, { ttlMs: BREADTH_LIFETIME_MS, cooldownMs: COOLDOWN_MS })
}

export function fetchMarketDailyInfoWithFallback(exchange: 'SSE' | 'SZSE', startDate: string, endDate: string) {
  return orNothing(readMarketDailyInfo(exchange, startDate, endDate), 'daily_info', exchange)
}

/** Rejects when the service fails. */
export async function readMarketDailyInfo(exchange: 'SSE' | 'SZSE', startDate: string, endDate: string) {
  const filters = { exchange, start_date: startDate, end_date: endDate }
  const rows = await queryReferenceDataset('daily_info', filters)
  return oldestFirst(rows.filter((row) => trimmedText(row['exchange']) === exchange).map(readExchangeRow))
}

export async function fetchIndexDailyWithFallback(tsCode: string, startDate: string, endDate: string) {
  const filters = { ts_code: tsCode, start_date: startDate, end_date: endDate }
  return oldestFirst((await queryOrNothing('index_daily', filters, tsCode)).map(readIndexRow))
}

/** Rejects when the service fails; the built-in calendar then serves. */
export async function fetchTradeCal(exchange: 'SSE' | 'HKEX', startDate: string, endDate: string) {
  const filters = { exchange, start_date: startDate, end_date: endDate }
  const rows = await queryReferenceDataset('trade_cal', filters)
  // Number() lets both 1 and "1" mean open, and any other value means closed. The days stay in the
  // order of the answer.
  return rows.map((row) => ({ calDate: trimmedText(row['cal_date']), isOpen: Number(row['is_open']) === 1 }))
}

function addDay(bars: RecentDays, row: ReferenceRow): void {
  const parts = trimmedText(row['ts_code']).split('.')
  // "600000.SH" is filed under "600000". A blank code, or one without exactly one dot, is skipped.
  if (parts.length !== 2) return
  const days = bars.get(parts[0]!) ?? []
  days.push(readDailyRow(row))
  bars.set(parts[0]!, days)
}

/**
 * The map, its lists and each bar are all copied, so a caller may sort or change what it gets
 * without touching the kept batch. A bar holds only plain values, so a shallow copy of it is
 * enough.
 */
function copyOf(bars: RecentDays): RecentDays {
  return new Map([...bars].map(([code, days]) => [code, days.map((day) => ({ ...day }))]))
}
