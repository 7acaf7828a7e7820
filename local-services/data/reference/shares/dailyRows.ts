// Units are those of the columns' names in the mainland's datasets: `vol` in lots and `amount` in thousands of yuan,
// share counts and market values in ten thousands, rates in percent. Only the auction counts shares and yuan.
import { nameOf } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { compactDate } from '#local-services/data/dates.ts'
import type { InstrumentDay } from '#local-services/data/reference/rowsByDay.ts'
import { booksOf } from '#local-services/market/companies/Books.ts'
import { valueCompany } from '#local-services/market/companies/valuation.ts'
import type { DayReport } from '#local-services/market/readings/readDay.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { boardOf } from './listings.ts'

/**
 * Serves both as the unit of share counts and market values, and in `rounded` as the factor for
 * four decimals.
 */
const TEN_THOUSAND = 10_000
const AVERAGED_DAYS = 5
/** Clients ask only whether a listing is in its first five days. */
const MAX_COUNTED_LISTING_DAYS = 6
/**
 * Four hours of trading. It turns a day's volume into that of a minute here, and bounds the number
 * of minute bars that `limitRow` reads.
 */
export const SESSION_MINUTES = 240

/**
 * Gives no row where the market has no report for the day. A close of 10.5 after 10 gives a
 * `change` of 0.5 and a `pct_chg` of 5.
 */
export function dailyRow(at: InstrumentDay): ReferenceRow | undefined {
  const report = reportOf(at)
  if (!report) return undefined
  const { open, high, low, close, previousClose } = report
  return {
    ...keyOf(at),
    open,
    high,
    low,
    close,
    pre_close: previousClose,
    change: rounded(close - previousClose),
    pct_chg: changePercent(report),
    vol: report.volume / at.instrument.lotSize,
    amount: report.turnover / 1000,
  }
}

/**
 * The return type is inferred, which keeps the column names that `screenerRow` reads from the
 * result.
 */
export function dailyBasicRow(at: InstrumentDay) {
  const report = reportOf(at)
  if (!report) return undefined
  const { close, volume } = report
  const value = valueCompany(at.instrument, at.day, close)
  const { total, float, free } = value.shares
  // Null without earlier days, and possibly 0. The `&&` below passes both on as they are, so the
  // ratio is never divided by zero.
  const usualVolume = averageVolumeBefore(at)
  return {
    ...keyOf(at),
    close,
    turnover_rate: percent(volume, float),
    turnover_rate_f: percent(volume, free),
    volume_ratio: usualVolume && rounded(volume / usualVolume),
    pe: roundedOrNull(value.priceEarnings),
    pe_ttm: roundedOrNull(value.priceEarningsTtm),
    pb: roundedOrNull(value.priceBook),
    ps: roundedOrNull(value.priceSales),
    ps_ttm: roundedOrNull(value.priceSalesTtm),
    dv_ratio: rounded(value.dividendYield),
    dv_ttm: rounded(value.dividendYield),
    total_share: total / TEN_THOUSAND,
    float_share: float / TEN_THOUSAND,
    free_share: free / TEN_THOUSAND,
    total_mv: rounded(value.marketValue / TEN_THOUSAND),
    circ_mv: rounded((close * float) / TEN_THOUSAND),
  }
}

/** `avgVolume5d` is in lots, of the five days before. */
export function screenerRow(at: InstrumentDay): ReferenceRow | undefined {
  // Both are derived from the same day's report, so the columns taken from either agree with each
  // other.
  const [report, basics] = [reportOf(at), dailyBasicRow(at)]
  if (!report || !basics) return undefined
  const { instrument } = at
  // The day itself counts as 1 and at most five earlier ones are added, so 6 stands for the sixth
  // day and for any later one.
  const listingTradingDays = 1 + reportsBefore(at, MAX_COUNTED_LISTING_DAYS - 1).length
  // Still in shares here. An average of 1,230,000 shares in lots of 100 becomes 12,300 in
  // `avgVolume5d`.
  const usualVolume = averageVolumeBefore(at)
  return {
    symbol: instrument.displaySymbol,
    name: nameOf(instrument),
    market: instrument.market,
    listingBoard: boardOf(instrument).key,
    sector: instrument.concepts?.[0],
    industry: instrument.industry,
    listDate: compactDate(instrument.listedDay),
    listingTradingDays,
    close: report.close,
    pctChg: changePercent(report),
    peTtm: basics.pe_ttm,
    pb: basics.pb,
    psTtm: basics.ps_ttm,
    dvTtm: basics.dv_ttm,
    totalMv: basics.total_mv,
    circMv: basics.circ_mv,
    turnoverRate: basics.turnover_rate,
    volumeRatio: basics.volume_ratio,
    floatShare: basics.float_share,
    avgVolume5d: usualVolume && rounded(usualVolume / instrument.lotSize),
  }
}

/** The volume ratio compares the auction's volume with that of an average minute. */
export function auctionRow(at: InstrumentDay): ReferenceRow | undefined {
  // Reads the auction and not the day's report, so the row depends only on whether the market has
  // an auction to show at `nowMs`.
  const auction = at.market.auction(at.instrument, at.day, at.nowMs)
  if (!auction) return undefined
  const { float } = booksOf(at.instrument).sharesOn(at.day)
  // Taken from earlier days only. With a usual 2,400,000 shares a day, an average minute has
  // 10,000, so an auction of 50,000 shares gives a ratio of 5.
  const usualVolume = averageVolumeBefore(at)
  return {
    ...keyOf(at),
    price: auction.price,
    pre_close: auction.previousClose,
    vol: auction.volume,
    amount: auction.turnover,
    turnover_rate: percent(auction.volume, float),
    volume_ratio: usualVolume && rounded((auction.volume * SESSION_MINUTES) / usualVolume),
    float_share: float / TEN_THOUSAND,
  }
}

/**
 * The two columns that identify a row. The row builders spread them first, and `limitRow` shares
 * them.
 */
export function keyOf({ instrument, day }: InstrumentDay) {
  return { ts_code: instrument.displaySymbol, trade_date: compactDate(day) }
}

export function reportOf({ market, instrument, day, nowMs }: InstrumentDay): DayReport | undefined {
  return market.day(instrument, day, nowMs)
}

/** Newest first; fewer where the listing is younger. */
export function reportsBefore(at: InstrumentDay, count: number): DayReport[] {
  // Collected newest first, and the order matters: the last element is where the next step back
  // begins, and `limitRow` counts its run of days from the front.
  const reports: DayReport[] = []
  while (reports.length < count) {
    // Starts from `at.day` while nothing is collected, so the day itself is never among the
    // reports. `nowMs` stays the same for all of them.
    const report = reportOf({ ...at, day: at.instrument.schedule.previousTradingDay(reports.at(-1)?.day ?? at.day) })
    // The first day without a report ends the search, even if older days had one.
    if (!report) break
    reports.push(report)
  }
  return reports
}

/**
 * Measured against the previous close, not the day's open: 11 after 10 gives 10.
 */
export function changePercent({ close, previousClose }: DayReport): number {
  return percent(close - previousClose, previousClose)
}

/**
 * In shares, without the day itself, so that a ratio compares the day with what came before it.
 */
function averageVolumeBefore(at: InstrumentDay): number | null {
  const reports = reportsBefore(at, AVERAGED_DAYS)
  // Divides by the number of reports found, so a listing with two earlier days is averaged over
  // two. Without any, null avoids dividing zero by zero.
  return reports.length > 0 ? reports.reduce((sum, { volume }) => sum + volume, 0) / reports.length : null
}

/**
 * `whole` must not be zero. One part of three gives 33.3333.
 */
function percent(part: number, whole: number): number {
  return rounded((100 * part) / whole)
}

/**
 * A ratio that the valuation leaves undefined becomes null, so its column stays in the row with an
 * explicit empty value.
 */
function roundedOrNull(value: number | undefined): number | null {
  return value === undefined ? null : rounded(value)
}

/**
 * Keeps four decimals: 12.34567 becomes 123456.7, then 123457, then 12.3457.
 */
function rounded(value: number): number {
  return Math.round(value * TEN_THOUSAND) / TEN_THOUSAND
}
