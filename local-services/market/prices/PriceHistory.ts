import { busiestMonth, expiryDay, volumeShare } from '#local-services/market/catalogue/deliveryMonths.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { booksOf } from '#local-services/market/companies/Books.ts'
import { hashText, mix, uniform, wave } from '#local-services/market/random.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { DailyWalk, type PriceLimits } from './DailyWalk.ts'
import { DayPath, stretchOf } from './DayPath.ts'
import { DaySeries } from './DaySeries.ts'
import type { Stretch } from './easeBetween.ts'
import type { Figures, PricesAndLots } from './Figures.ts'

/** A year's premium of a dated contract, at most, in daily deviations. */
const MAX_CARRY = 5
const OPEN_INTEREST_IN_DAYS = 1.6

/** By how much a day's buyers outweigh its sellers, or the reverse, as a share of the turnover. */
const FLOW = {
  max: 0.15,
  /** A move of this size draws the largest flow. */
  fullMove: 0.03,
  /** The part that has nothing to do with the day's move. */
  chance: 0.25,
}

/** The first day after a payout. */
interface ExDay {
  index: number
  /** The last close, lowered by the payout, in ticks. */
  previousClose: number
  /** All payouts up to this one, by which prices from here on are multiplied to continue those of the first day. */
  factor: number
}

/** The first day on which a main contract stands for another dated one. */
interface ContractChange {
  index: number
  /** What the new contract was settled at on the day before, in ticks. */
  previousSettlement: number
}

/**
 * The price history of one instrument, including the part of today that has not happened yet. It extends the daily
 * series with a `DailyWalk` as far as it is asked, and builds a `DayPath` for a day that is read within the day.
 */
export class PriceHistory {
  readonly days = new DaySeries()
  /** The turnover of one lot for one tick of price. */
  private readonly tickValue: number
  private readonly ticksToPrice: { numerator: number; denominator: number }
  /** The key of every random number about this instrument. */
  readonly key: number
  private readonly walk: DailyWalk
  private walkedUntil: Day
  private lastClose = 0
  private readonly flowKey: number
  private lastPath: { index: number; path: DayPath } | undefined
  /** The payouts so far, oldest first. */
  readonly exDays: ExDay[] = []
  private readonly contractChanges: ContractChange[] = []
  /** The figures of the last day that was walked, before any contract's premium. */
  private lastWalked: { day: Day; figures: PricesAndLots } | undefined

  constructor(
    readonly instrument: Instrument,
    seed: number,
  ) {
    const { model, tickSize, lotSize, multiplier } = instrument
    this.tickValue = tickSize * lotSize * multiplier
    this.ticksToPrice = asFraction(tickSize)
    this.key = mix(seed, hashText(`${model.key} course`))
    this.flowKey = mix(this.key, -3)
    this.walk = new DailyWalk(instrument, seed)
    this.walkedUntil = model.firstDay - 1
  }

  /** The index of the last trading day up to `day`; −1 before the first. */
  indexUpTo(day: Day): number {
    const { schedule, listedDay, lastDay, dividends } = this.instrument
    while (this.walkedUntil < Math.min(day, lastDay)) {
      const next = ++this.walkedUntil
      if (!schedule.isTradingDay(next)) continue
      if (dividends) this.payOut(next)
      const figures = this.walk.next(next)
      if (next >= listedDay) {
        this.changeContract(next)
        this.addDay(next, this.asContract(figures, next))
      }
      this.lastWalked = { day: next, figures }
    }
    return this.days.indexUpTo(day)
  }

  /** Undefined for a day without trading. */
  indexOf(day: Day): number | undefined {
    const index = this.indexUpTo(day)
    return index >= 0 && this.days.dayAt(index) === day ? index : undefined
  }

  pathAt(index: number): DayPath {
    if (this.lastPath?.index === index) return this.lastPath.path
    const { schedule } = this.instrument
    const day = this.days.dayAt(index)
    const isContinuous = schedule.dayKind === 'utc'
    const path = new DayPath({
      figures: this.days.figuresAt(index),
      windows: schedule.windowsOf(day),
      neighbours: isContinuous ? { before: this.stretchOn(day - 1), after: this.stretchOn(day + 1) } : {},
      isContinuous,
      key: mix(this.key, day),
      tickValue: this.tickValue,
    })
    this.lastPath = { index, path }
    return path
  }

  /** What the prices of a day are multiplied by to continue those of the first day, as if nothing had been paid out. */
  factorAt(index: number): number {
    return this.exDays.findLast((exDay) => exDay.index <= index)?.factor ?? 1
  }

  /**
   * Returns the previous day's close in ticks, lowered by what has been paid out since. Before the first day it is the
   * issue price, or a future's first open.
   */
  closeBefore(index: number): number {
    const exDay = this.exDays.findLast((known) => known.index <= index)
    if (exDay?.index === index) return exDay.previousClose
    if (index > 0) return this.days.figuresAt(index - 1).close
    return this.instrument.futures && this.days.length > 0 ? this.days.figuresAt(0).open : this.walk.issuePrice
  }

  /** Whether something was paid out before the day, so that it doesn't follow from the close of the day before. */
  isExDay(index: number): boolean {
    return this.exDays.some((exDay) => exDay.index === index)
  }

  /** A day without trading, which has the index of the next one, has to be named. */
  limitsAt(index: number, day = this.days.dayAt(index)): PriceLimits | undefined {
    return this.walk.limitsOn(day, this.closeBefore(index))
  }

  /** The day's average price, in ticks. */
  settlementAt(index: number): number {
    return Math.round(this.averagePrice(this.days.figuresAt(index)))
  }

  /**
   * The settlement, in ticks, from which a future's change on a day counts: that of the contract which it stands for on
   * that day. Before the first day it is the first open.
   */
  settlementBefore(index: number): number {
    return this.changedSettlement(index) ?? (index > 0 ? this.settlementAt(index - 1) : this.closeBefore(index))
  }

  /** Only on the first day after a main contract has changed, when it isn't the settlement of the day before. */
  changedSettlement(index: number): number | undefined {
    return this.contractChanges.find((change) => change.index === index)?.previousSettlement
  }

  /** In ticks, with a fraction. */
  averagePrice({ lots, turnover }: Pick<Figures, 'lots' | 'turnover'>): number {
    return turnover / lots / this.tickValue
  }

  openInterestAt(index: number): number {
    const day = this.days.dayAt(index)
    const month = this.deliveryMonthOn(day)
    const share = month === undefined ? 1 : volumeShare(month, day)
    return Math.ceil(
      this.instrument.model.dailyLots * OPEN_INTEREST_IN_DAYS * share * (1 + 0.25 * wave(this.key, day, 18)),
    )
  }

  /**
   * Converts ticks to a price. Dividing whole numbers gives the float nearest to the decimal, which multiplying by 0.01
   * does not.
   */
  toPrice(ticks: number): number {
    return (ticks * this.ticksToPrice.numerator) / this.ticksToPrice.denominator
  }

  private stretchOn(day: Day): Stretch | undefined {
    const index = this.indexOf(day)
    return index === undefined
      ? undefined
      : stretchOf(this.days.figuresAt(index), this.instrument.schedule.windowsOf(day))
  }

  private deliveryMonthOn(day: Day): number | undefined {
    const role = this.instrument.futures
    return role?.kind === 'dated' ? role.deliveryMonth : role?.kind === 'main' ? busiestMonth(day) : undefined
  }

  private changeContract(day: Day): void {
    const month = this.deliveryMonthOn(day)
    if (this.days.length === 0 || !this.lastWalked || month === this.deliveryMonthOn(this.lastWalked.day)) return
    const before = this.asContract(this.lastWalked.figures, this.lastWalked.day, month)
    const previousSettlement = Math.round(this.averagePrice({ ...before, turnover: this.turnoverOf(before) }))
    this.contractChanges.push({ index: this.days.length, previousSettlement })
  }

  /** A dated contract is its product's path times a premium that shrinks to nothing at delivery. */
  private asContract(figures: PricesAndLots, day: Day, month = this.deliveryMonthOn(day)): PricesAndLots {
    if (month === undefined) return figures
    const carry = (2 * uniform(this.key, -2) - 1) * MAX_CARRY * this.instrument.model.volatility
    const price = (ticks: number) => Math.round(ticks * (1 + (carry * (expiryDay(month) - day)) / 365))
    const { open, high, low, close, lots } = figures
    return {
      open: price(open),
      high: price(high),
      low: price(low),
      close: price(close),
      lots: Math.ceil(lots * volumeShare(month, day)),
    }
  }

  private payOut(day: Day): void {
    const payout = booksOf(this.instrument).payoutOn(day)
    if (!payout) return
    const previousClose = this.walk.payOut(payout)
    const factor = ((this.exDays.at(-1)?.factor ?? 1) * this.lastClose) / previousClose
    this.exDays.push({ index: this.days.length, previousClose, factor })
    this.lastClose = previousClose
  }

  private addDay(day: Day, figures: PricesAndLots): void {
    const { open, close, lots } = figures
    const turnover = this.turnoverOf(figures)
    const move = (close / (this.lastClose || open) - 1) / FLOW.fullMove
    const chance = 2 * uniform(this.flowKey, day) - 1
    const balance = FLOW.max * ((1 - FLOW.chance) * (move / Math.sqrt(1 + move * move)) + FLOW.chance * chance)
    const boughtLots = Math.round((lots * (1 + balance)) / 2)
    this.lastClose = close
    this.days.push(day, figures, { turnover, boughtTurnover: Math.round((turnover * boughtLots) / lots) })
  }

  private turnoverOf({ open, high, low, close, lots }: PricesAndLots): number {
    return Math.round(((open + 2 * high + 2 * low + close) / 6) * lots * this.tickValue)
  }
}

function asFraction(tickSize: number): { numerator: number; denominator: number } {
  let denominator = 1
  while (Math.round(tickSize * denominator) / denominator !== tickSize) denominator *= 10
  return { numerator: Math.round(tickSize * denominator), denominator }
}
