// The daily statistics of mainland stocks: valuation, turnover and share counts.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isAShareMarket } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { dateKeyOfDay, dayOfDateKey, HOUR_MS, MINUTE_MS, type Day } from '#packages/core/markets/zones/days.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { isUnanswered } from '#services/http/readThroughOutage.ts'
import {
  dateDaysAgo,
  newestFirst,
  nullableNumber,
  nullableNumbers,
  number,
  oldestFirst,
  recordReader,
  text,
  warnUnavailable,
} from '#market-data/reference/columns.ts'
import { RECENT_DAYS } from '#market-data/reference/recentDays.ts'
import { fetchReferenceDataset, queryReferenceDataset, toTradeDate } from '#market-data/reference/referenceClient.ts'
import { toTsCode } from '#market-data/reference/toTsCode.ts'

/** The service takes at most so many codes in one request. */
const CODES_PER_READ = 100

const PUBLISHING_MS = 5 * MINUTE_MS
const LATEST_PUBLISHING_MS = 4 * HOUR_MS

export type DailyBasic = ReturnType<typeof readDailyBasicRow>

/** The share counts are in units of 10,000. */
export const readDailyBasicRow = recordReader({
  tradeDate: text('trade_date'),
  close: number('close'),
  ...nullableNumbers({
    turnoverRate: 'turnover_rate',
    turnoverRateF: 'turnover_rate_f',
    volumeRatio: 'volume_ratio',
    pe: 'pe',
    peTtm: 'pe_ttm',
    pb: 'pb',
    ps: 'ps',
    psTtm: 'ps_ttm',
    dvRatio: 'dv_ratio',
    dvTtm: 'dv_ttm',
    totalShare: 'total_share',
    floatShare: 'float_share',
    freeShare: 'free_share',
    totalMv: 'total_mv',
    circMv: 'circ_mv',
  }),
})

const readPoint = recordReader({
  tradeDate: text('trade_date'),
  /** The turnover rate in percent. */
  turnoverRate: nullableNumber('turnover_rate'),
  volumeRatio: nullableNumber('volume_ratio'),
})

const SHARES_PER_UNIT = 10_000

/** Whether the quote is of a later day than the statistics, which come after the close. */
export function isBehindQuote(
  { tradeDate }: Pick<DailyBasic, 'tradeDate'>,
  quote: Pick<Quote, 'timestamp'> | null | undefined,
): boolean {
  if (!quote?.timestamp) return false
  return toTradeDate(dateKeyOfDay(zonedDay(quote.timestamp, BEIJING_TIME_ZONE))) > toTradeDate(tradeDate)
}

/**
 * The activity of the quote's day. Statistics come after the close, so until then the turnover rate is computed, and there
 * is no volume ratio.
 */
export function activityOf(
  daily: DailyBasic,
  quote: Pick<Quote, 'volume' | 'timestamp'> | null | undefined,
): Pick<DailyBasic, 'turnoverRate' | 'volumeRatio'> {
  const { turnoverRate, volumeRatio, floatShare } = daily
  if (!quote || !isBehindQuote(daily, quote)) return { turnoverRate, volumeRatio }
  const isKnown = quote.volume !== null && !!floatShare
  return {
    turnoverRate: isKnown ? (100 * quote.volume!) / (floatShare * SHARES_PER_UNIT) : null,
    volumeRatio: null,
  }
}

export function hasDailyBasics({ market, type }: StockInfo): boolean {
  return type === 'stock' && isAShareMarket(market)
}

/** When newer statistics may be out than those of `tradeDate`: after a close, and soon again while they are late. */
export function nextDailyBasicAtMs(tradeDate: string | undefined, nowMs: number): number {
  const schedule = tradingScheduleOf({ market: 'SH', type: 'stock' })
  const day = schedule.lastOpenedDay(nowMs)
  const closeOf = (tradingDay: Day) => schedule.windowsOf(tradingDay).at(-1)!.endMs
  if (nowMs < closeOf(day)) return closeOf(day) + PUBLISHING_MS
  // A suspended share has none for that day, and waits for the next one.
  const isLate = dayOfDateKey(tradeDate ?? '') !== day && nowMs < closeOf(day) + LATEST_PUBLISHING_MS
  return isLate ? nowMs + PUBLISHING_MS : closeOf(schedule.nextTradingDay(day)) + PUBLISHING_MS
}

/** The latest day's statistics, or those of the latest day up to the given one. Rejects when the service is away. */
export async function fetchDailyBasicWithFallback(symbol: StockInfo, date?: string): Promise<DailyBasic | null> {
  const tsCode = toTsCode(symbol)
  const last = date && toTradeDate(date)
  try {
    const filters = { ts_code: tsCode, start_date: last ? undefined : dateDaysAgo(RECENT_DAYS), end_date: last }
    const latest = newestOf(await queryReferenceDataset('daily_basic', filters), tsCode)
    if (latest) return latest
  } catch (error) {
    warnUnavailable('daily_basic projection', symbol.code, error)
  }
  const newestDay = dayOfDateKey(last || dateDaysAgo(0))
  for (let back = 0; back < RECENT_DAYS; back++) {
    const tradeDate = toTradeDate(dateKeyOfDay(newestDay - back))
    try {
      const found = newestOf(await fetchReferenceDataset('daily_basic', tradeDate), tsCode)
      if (found) return found
    } catch (error) {
      if (isUnanswered(error)) throw error
      warnUnavailable('daily_basic', symbol.code, error)
      return null
    }
  }
  return null
}

/** The dates are YYYYMMDD. Returns the days oldest first, and rejects when the service fails. */
export async function fetchDailyBasicSeriesWithFallback(
  symbol: StockInfo,
  startDate: string,
  endDate: string,
  signal?: AbortSignal,
) {
  const tsCode = toTsCode(symbol)
  const filters = { ts_code: tsCode, start_date: startDate, end_date: endDate }
  const rows = await queryReferenceDataset('daily_basic', filters, { signal })
  const points = rows.filter((row) => row['ts_code'] === tsCode).map(readPoint)
  return oldestFirst(points.filter(({ tradeDate }) => /^\d{8}$/.test(tradeDate)))
}

/** The latest statistics of each instrument, by ts code. Rejects when the service fails. */
export async function fetchDailyBasicBatchWithFallback(
  symbols: readonly StockInfo[],
): Promise<Map<string, DailyBasic>> {
  const codes = [...new Set(symbols.map(toTsCode))]
  const found = new Map<string, DailyBasic>()
  for (let from = 0; from < codes.length; from += CODES_PER_READ) {
    const some = codes.slice(from, from + CODES_PER_READ)
    const filters = { ts_code: some.join(','), start_date: dateDaysAgo(RECENT_DAYS) }
    const rows = await queryReferenceDataset('daily_basic', filters)
    for (const tsCode of some) {
      const latest = newestOf(rows, tsCode)
      if (latest) found.set(tsCode, latest)
    }
  }
  return found
}

function newestOf(rows: readonly ReferenceRow[], tsCode: string): DailyBasic | undefined {
  return newestFirst(rows.filter((row) => trimmedText(row['ts_code']) === tsCode).map(readDailyBasicRow))[0]
}
