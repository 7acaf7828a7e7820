// Margin trading and block trades. Both come out in the evening of their day.
import type { InstrumentDay } from '#local-services/data/reference/rowsByDay.ts'
import { booksOf } from '#local-services/market/companies/Books.ts'
import { isPublished, MAINLAND, PUBLISHED_AT } from '#local-services/market/days/MarketDays.ts'
import { BRANCHES, pick } from '#local-services/market/dragon-tiger/seats.ts'
import { hashText, mix, uniform, wave } from '#local-services/market/random.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { ANONYMOUS_SEATS } from '#packages/core/markets/dragonSeats.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { keyOf, reportOf } from './dailyRows.ts'

/** What is usually owed for a share, and lent of it, as parts of its float; and what is newly borrowed of a day's trade. */
const MARGIN = { owed: 0.02, lent: 0.0006, boughtOfTurnover: 0.08, soldOfVolume: 0.002, swing: 0.25, span: 30 }
const BLOCK = { chance: 0.04, least: 0.002, most: 0.06, discount: 0.08 }

/** Amounts are in yuan and volumes in shares. Each balance is the one before, plus what was borrowed, less what was paid back. */
export function marginRow(at: InstrumentDay): ReferenceRow | undefined {
  const report = isPublished(at.day, PUBLISHED_AT.moneyFlow, at.nowMs) ? reportOf(at) : undefined
  if (!report) return undefined
  const { instrument, day } = at
  const books = booksOf(instrument)
  const usualValue = instrument.sharesOutstanding! * instrument.model.referencePrice
  const key = hashText(`${instrument.displaySymbol} margin`)
  const levelOn = (series: number, on: Day) => 1 + MARGIN.swing * wave(mix(key, series), on, MARGIN.span)
  const owedOn = (on: Day) => {
    const { float, total } = books.sharesOn(on)
    return Math.round(usualValue * (float / total) * MARGIN.owed * levelOn(1, on))
  }
  const lentOn = (on: Day) => Math.round((books.sharesOn(on).float * MARGIN.lent * levelOn(2, on)) / 100) * 100
  const before = MAINLAND.previousTradingDay(day)
  // Whoever pays back more than is newly borrowed brings the balance down, and nobody pays back less than nothing.
  const bought = Math.max(Math.round(report.turnover * MARGIN.boughtOfTurnover), owedOn(day) - owedOn(before))
  const sold = Math.max(Math.round((report.volume * MARGIN.soldOfVolume) / 100) * 100, lentOn(day) - lentOn(before))
  const lentValue = Math.round(lentOn(day) * report.close)
  return {
    ...keyOf(at),
    rzye: owedOn(day),
    rzmre: bought,
    rzche: owedOn(before) + bought - owedOn(day),
    rqye: lentValue,
    rqyl: lentOn(day),
    rqmcl: sold,
    rqchl: lentOn(before) + sold - lentOn(day),
    rzrqye: owedOn(day) + lentValue,
  }
}

/** Deals outside the order book, at a price within the day's limits. Volumes are in shares, and amounts in yuan. */
export function blockTradeRow(at: InstrumentDay): ReferenceRow | undefined {
  const key = mix(hashText(`${at.instrument.displaySymbol} blocks`), at.day)
  if (uniform(key, 0) >= BLOCK.chance || !isPublished(at.day, PUBLISHED_AT.dragonTiger, at.nowMs)) return undefined
  const report = reportOf(at)
  if (!report) return undefined
  const { close, volume, limits } = report
  const asked = close * (1 - BLOCK.discount * uniform(key, 1) ** 2)
  const price = roundTo(clamp(asked, limits?.down ?? 0, limits?.up ?? Infinity), 2)
  const traded = Math.ceil((volume * (BLOCK.least + (BLOCK.most - BLOCK.least) * uniform(key, 2) ** 3)) / 100) * 100
  return {
    ...keyOf(at),
    price,
    vol: traded,
    amount: Math.round(traded * price),
    buyer: uniform(key, 3) < 0.4 ? ANONYMOUS_SEATS.institution : pick(BRANCHES, key, 4).name,
    seller: pick(BRANCHES, key, 5).name,
  }
}
