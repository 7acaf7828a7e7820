import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { mix, uniform } from '#local-services/market/random.ts'
import { dateOfDay, dayOfDate, type Day } from '#packages/core/markets/zones/days.ts'
import { instantOnDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { inventTraits, type CompanyTraits } from './inventTraits.ts'
import { closeQuarter, openingBalance, quarterNumberOf, yearOfQuarter, type Balance, type Quarter } from './Quarter.ts'

/** What a company gives its shareholders on an ex-date, for each share. */
export interface Payout {
  /** The year whose profit is paid out. */
  year: number
  /** The board proposes it together with the annual report, the shareholders consent, and a notice names the dates. */
  proposedDay: Day
  approvedDay: Day
  datedDay: Day
  recordDay: Day
  exDay: Day
  /** In the company's currency. */
  cash: number
  newShares: number
}

export interface ShareCounts {
  total: number
  /** Those that may be traded. */
  float: number
  /** The part of the float that no large holder keeps. */
  free: number
}

/** A part of the first shares that may be traded from a day on. */
export interface Unlock {
  day: Day
  part: number
}

/** Reports and notices come out in the evening, in minutes after midnight of the company's own market. */
const ANNOUNCED_AT = 18 * 60

/** When the report on each quarter may come out, from one day to another. The one on the fourth is that of the year. */
const REPORTING = [
  { month: 4, from: 21, to: 30 },
  { month: 8, from: 12, to: 31 },
  { month: 10, from: 14, to: 31 },
  { month: 3, from: 5, to: 50 },
]
const PAYOUTS = { month: 5, from: 8, to: 85, noticeDays: 5, consentDays: 7 }
/** A mainland company that adds new shares does so once in a few years. */
const NEW_SHARES = { chance: 0.35, ratios: [0.2, 0.3, 0.4, 0.5] }

/** On the mainland, more than half of the shares are locked at the listing. They are unlocked after so many years. */
const UNLOCKS = [
  { years: 1, part: 0.15 },
  { years: 3, part: 0.25 },
  ...[5, 7, 9, 11, 13, 15, 17, 19].map((years) => ({ years, part: 0.02 })),
]

const known = new WeakMap<Instrument, Books>()

/** Only companies have books: of each other instrument, `sharesOutstanding` is undefined. */
export function booksOf(company: Instrument): Books {
  let books = known.get(company)
  if (!books) known.set(company, (books = new Books(company)))
  return books
}

/**
 * The books of one company, from the quarter of its listing on. They know the future too: whoever shows them holds back
 * what has not been announced by then.
 */
export class Books {
  /** The days on which locked shares become tradable, oldest first. */
  readonly unlocks: readonly Unlock[]
  readonly traits: CompanyTraits
  private readonly firstNumber: number
  private readonly opening: Balance
  private readonly quarters: Quarter[] = []
  private readonly payouts = new Map<number, Payout | undefined>()

  constructor(readonly company: Instrument) {
    this.traits = inventTraits(company)
    this.firstNumber = quarterNumberOf(company.listedDay)
    this.opening = openingBalance(this.traits, this.firstNumber - 1)
    this.unlocks = company.assetClass === 'cn-stock' ? unlocksOf(company) : []
  }

  /** Undefined before the listing. */
  quarter(number: number): Quarter | undefined {
    while (this.firstNumber + this.quarters.length <= number) this.addQuarter()
    return this.quarters[number - this.firstNumber]
  }

  /** The balance with which a quarter begins. */
  balanceBefore(number: number): Balance {
    return this.quarter(number - 1) ?? this.opening
  }

  /** The trading day at whose 18:00 the report on a quarter comes out. */
  announcedDay(number: number): Day {
    const { month, from, to } = REPORTING[number % 4]!
    const year = yearOfQuarter(number) + (number % 4 === 3 ? 1 : 0)
    return this.tradingDayUpTo(dayOfDate(year, month, from + Math.floor(this.chance(21, number) * (to - from))))
  }

  isAnnounced(day: Day, nowMs: number): boolean {
    return nowMs >= this.eveningOf(day)
  }

  /** When a company announces something on a day. */
  eveningOf(day: Day): number {
    return instantOnDay(day, ANNOUNCED_AT, this.company.schedule.profile.timezone)
  }

  /** The quarters whose reports come out on a day, the earlier one first. */
  quartersReportedOn(day: Day): number[] {
    const newest = quarterNumberOf(day) - 1
    return [newest - 1, newest].filter(
      (number) => this.quarter(number) && this.announcedDay(number) === day && day <= this.lastReportDay,
    )
  }

  /** When the report on a quarter comes out. */
  announcedMs(number: number): number {
    return this.eveningOf(this.announcedDay(number))
  }

  /** The quarters whose reports are out, newest first. */
  reportedQuarters(nowMs: number): Quarter[] {
    const quarters: Quarter[] = []
    const newest = quarterNumberOf(Math.min(this.company.schedule.tradingDayOf(nowMs), this.lastReportDay)) - 1
    for (let number = newest; number >= this.firstNumber; number--) {
      const day = this.announcedDay(number)
      if (quarters.length > 0 || (this.isAnnounced(day, nowMs) && day <= this.lastReportDay))
        quarters.push(this.quarter(number)!)
    }
    return quarters
  }

  /** The newest quarter whose report came out before a day; undefined until there is one. */
  lastReportedBefore(day: Day): Quarter | undefined {
    let number = quarterNumberOf(day) - 1
    while (number >= this.firstNumber && this.announcedDay(number) >= day) number--
    return this.quarter(number)
  }

  /** The payout of a year's profit, if there is one. It follows in the year after. */
  payoutFor(year: number): Payout | undefined {
    if (!this.payouts.has(year)) this.payouts.set(year, this.planPayout(year))
    return this.payouts.get(year)
  }

  payoutOn(day: Day): Payout | undefined {
    if (!this.company.dividends) return undefined
    const payout = this.payoutFor(dateOfDay(day).year - 1)
    return payout?.exDay === day ? payout : undefined
  }

  /** How many shares there are of each one at the listing. */
  sharesPerFirstShare(day: Day): number {
    const { dividends, listedDay } = this.company
    if (dividends !== 'cashAndShares') return 1
    let count = 1
    for (let year = dateOfDay(listedDay).year; year < dateOfDay(day).year; year++) {
      const payout = this.payoutFor(year)
      if (payout && payout.exDay <= day) count *= 1 + payout.newShares
    }
    return count
  }

  sharesOn(day: Day): ShareCounts {
    const total = Math.round(this.company.sharesOutstanding! * this.sharesPerFirstShare(day))
    const locked = this.unlocks.reduce((sum, unlock) => (unlock.day > day ? sum + unlock.part : sum), 0)
    const float = Math.round(total * (1 - locked))
    return { total, float, free: Math.round(float * (0.35 + 0.4 * this.chance(22, 0))) }
  }

  /** A company goes on reporting while it is suspended, but not once it has been delisted. */
  private get lastReportDay(): Day {
    return this.company.isSuspended ? Infinity : this.company.lastDay
  }

  private addQuarter(): void {
    const number = this.firstNumber + this.quarters.length
    const payout = this.payoutFor(yearOfQuarter(number) - 1)
    const isPaidNow = payout && quarterNumberOf(payout.exDay) === number
    const dividends = isPaidNow ? Math.round(payout.cash * this.sharesOn(payout.recordDay).total) : 0
    const before = this.quarters.at(-1) ?? this.opening
    const lastYear = [this.opening, ...this.quarters].slice(-4)
    const usualEquity = lastYear.reduce((sum, { equity }) => sum + equity, 0) / lastYear.length
    this.quarters.push(closeQuarter(this.traits, number, before, { dividends, usualEquity }))
  }

  private planPayout(year: number): Payout | undefined {
    const { dividends, listedDay, lastDay, schedule } = this.company
    if (!dividends || year < dateOfDay(listedDay).year) return undefined
    const { month, from, to, noticeDays, consentDays } = PAYOUTS
    const planned = dayOfDate(year + 1, month, from + Math.floor(this.chance(23, year) * (to - from)))
    const exDay = schedule.nextTradingDay(planned - 1)
    if (exDay > lastDay) return undefined
    const datedDay = this.tradingDayUpTo(exDay - noticeDays)
    const recordDay = schedule.previousTradingDay(exDay)
    const profit = [0, 1, 2, 3].reduce((sum, i) => sum + (this.quarter(4 * year + i)?.netIncome ?? 0), 0)
    const addsShares = dividends === 'cashAndShares' && this.chance(24, year) < NEW_SHARES.chance
    return {
      year,
      proposedDay: this.announcedDay(4 * year + 3),
      approvedDay: this.tradingDayUpTo(datedDay - consentDays),
      datedDay,
      recordDay,
      exDay,
      cash: roundTo((this.traits.paidOut * profit) / this.sharesOn(dayOfDate(year, 12, 31)).total, 3),
      newShares: addsShares ? NEW_SHARES.ratios[Math.floor(this.chance(25, year) * NEW_SHARES.ratios.length)]! : 0,
    }
  }

  private tradingDayUpTo(day: Day): Day {
    return this.company.schedule.previousTradingDay(day + 1)
  }

  private chance(series: number, index: number): number {
    return uniform(mix(this.traits.key, series), index)
  }
}

function unlocksOf({ listedDay, schedule }: Instrument): Unlock[] {
  const { year, month, day } = dateOfDay(listedDay)
  return UNLOCKS.map(({ years, part }) => ({
    day: schedule.nextTradingDay(dayOfDate(year + years, month, day) - 1),
    part,
  }))
}
