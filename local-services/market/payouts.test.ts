/*
 * Checks how payouts show up in the reports, quotes and bars of a simulated market, which is built
 * once and shared by the tests. `exDaysOf` ties each ex-date to its payout and to the reports on
 * both sides of it, and the tests recompute from these what the market should return. They go from
 * who pays and when, through the lowered previous close, to adjusted daily bars and the longer
 * periods made of them.
 */
import { expect, test } from 'vitest'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { CALENDAR_PERIODS, periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'
import type { Adjustment, BarInterval } from '#packages/core/wire/bars.ts'
import type { Instrument } from './catalogue/Instrument.ts'
import { booksOf } from './companies/Books.ts'
import { SimulatedMarket } from './SimulatedMarket.ts'

/**
 * Fixed, so that each run sees the same history; in late December the payout months of the year
 * have passed.
 */
const NOW_MS = Date.parse('2026-12-22T10:40:07+08:00')

const market = new SimulatedMarket()
const catalogue = market.catalogueAt(NOW_MS)
const payers = catalogue.instruments.filter(({ dividends }) => dividends)
const barsOf = (share: Instrument, interval: BarInterval, adjustment: Adjustment, nowMs = NOW_MS) =>
  market.bars(share, { interval, limit: 5000, nowMs, adjustment }).bars

/** Each ex-date of a share, with the reports of that day and of the one before. */
function exDaysOf(share: Instrument) {
  return market.exDates(share, NOW_MS).map(({ startMs, openingMs }) => {
    const day = share.schedule.dayOfDailyBar(startMs)
    // The day before is the previous trading day, not `day - 1`, which for a Monday would be a
    // Sunday without a report.
    const [before, report] = [share.schedule.previousTradingDay(day), day].map((at) => market.day(share, at, NOW_MS)!)
    return { day, openingMs, payout: booksOf(share).payoutOn(day)!, before: before!, report: report! }
  })
}

test('a third of the A-shares and half of the shares of Hong Kong and New York pay once a year, from May to July', () => {
  const partOf = (assetClass: string) => {
    const shares = catalogue.ofClass(assetClass)
    return shares.filter(({ dividends }) => dividends).length / shares.length
  }
  // One digit of precision allows a difference below 0.05, so about 28% to 38% passes.
  expect(partOf('cn-stock')).toBeCloseTo(1 / 3, 1)
  expect([partOf('hk-stock'), partOf('us-stock')].map((part) => Math.abs(part - 0.5) < 0.1)).toEqual([true, true])
  expect(['600519.SH', '000001.SZ'].map((symbol) => catalogue.findBySymbol(symbol)!.dividends)).toEqual([
    'cash',
    'cash',
  ])

  const exDays = payers.flatMap((share) => exDaysOf(share).map(({ day }) => ({ share, day })))
  const months = new Set(exDays.map(({ day }) => new Date(day * DAY_MS).getUTCMonth() + 1))
  // Equality needs each of the three months to occur, besides ruling out others.
  expect([...months].sort((a, b) => a - b)).toEqual([5, 6, 7])
  const years = exDays.map(({ share, day }) => `${share.displaySymbol} ${new Date(day * DAY_MS).getUTCFullYear()}`)
  // A share that paid twice in a year would give the same string twice and make the set smaller.
  expect(new Set(years).size).toBe(years.length)
})

test('each payout lowers the previous close, on which the day’s limits and changes rest', () => {
  let newShareCount = 0
  const faults = payers.flatMap((share) =>
    exDaysOf(share).flatMap(({ openingMs, payout: { cash, newShares }, before, report }) => {
      if (newShares > 0) newShareCount++
      // A close of 10.00 with 0.50 in cash and 0.2 new shares gives 9.50 / 1.2 = 7.9167, reported
      // as 7.92 at a tick of 0.01.
      const lowered = (before.close - cash) / (1 + newShares)
      const quote = market.quote(share, openingMs)
      // The first condition keeps the cash below 30% of the close. The second allows half a tick
      // for rounding, plus a little for floating point. A day without limits passes the last.
      const isSound =
        lowered > 0.7 * (before.close / (1 + newShares)) &&
        Math.abs(report.previousClose - lowered) <= share.tickSize * 0.5001 &&
        quote.previousClose === report.previousClose &&
        (!report.limits || (report.high <= report.limits.up && report.low >= report.limits.down))
      return isSound ? [] : `${share.displaySymbol}: ${before.close} − ${cash}, ${newShares} → ${report.previousClose}`
    }),
  )
  expect(faults).toEqual([])
  // Without enough payouts in shares, the division by `1 + newShares` would go untested.
  expect(newShareCount).toBeGreaterThan(50)
})

test('adjusted prices move by the day’s change alone, keep their newest or oldest price, and the volume stays', () => {
  for (const share of payers.slice(0, 40)) {
    const [raw, forward, backward] = (['raw', 'qfq', 'hfq'] as const).map((how) => barsOf(share, '1d', how))
    const days = raw!.map(({ startMs }) => market.day(share, share.schedule.dayOfDailyBar(startMs), NOW_MS))
    for (const adjusted of [forward!, backward!]) {
      expect(adjusted.map(({ volume }) => volume)).toEqual(raw!.map(({ volume }) => volume))
      const steps = adjusted.slice(1).map(({ close }, i) => close / adjusted[i]!.close)
      // `previousClose` is already lowered, so the payout drops out: from 10.00 lowered to 7.92, a
      // close of 8.00 is a change of 1.0101, though the raw closes give 0.8.
      const changes = days.slice(1).map((day) => day && day.close / day.previousClose)
      // Rounding weighs more on a low price, so the tolerance is divided by it: 3e-5 at 10, 6e-4
      // at 0.5. A day without a report is compared with itself and passes.
      expect(steps.filter((step, i) => Math.abs(step - (changes[i] ?? step)) > 3e-4 / adjusted[i]!.close)).toEqual([])
    }
    expect([forward!.at(-1)!.close, backward![0]!.close]).toEqual([raw!.at(-1)!.close, raw![0]!.close])
  }
})

test('a week, month, quarter or year across an ex-date holds its adjusted days, on any day of it', () => {
  // A share that pays in both ways puts cash and new shares into the adjustment.
  const share = catalogue.instruments.find(({ dividends }) => dividends === 'cashAndShares')!
  for (const { openingMs } of exDaysOf(share).slice(-3)) {
    // Just before the ex-date opens, at its opening and three days later, so the period is also
    // read while unfinished.
    for (const nowMs of [openingMs - 1, openingMs, openingMs + 3 * DAY_MS]) {
      const days = barsOf(share, '1d', 'qfq', nowMs)
      for (const interval of CALENDAR_PERIODS) {
        const bar = barsOf(share, interval, 'qfq', nowMs).at(-1)!
        const startOf = (startMs: number) => periodStartDay(share.schedule.dayOfDailyBar(startMs), interval)
        // Daily bars belong to the period if they share its start day, which also holds when its
        // bar starts on a later day.
        const own = days.filter(({ startMs }) => startOf(startMs) === startOf(bar.startMs))
        expect(bar, `${interval} at ${new Date(nowMs).toISOString()}`).toMatchObject({
          open: own[0]!.open,
          high: Math.max(...own.map(({ high }) => high)),
          low: Math.min(...own.map(({ low }) => low)),
          close: own.at(-1)!.close,
          volume: own.reduce((sum, { volume }) => sum + volume, 0),
        })
      }
    }
  }
})
