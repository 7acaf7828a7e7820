import type { Day } from '#packages/core/markets/zones/days.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import type { Figures, PricesAndLots } from './Figures.ts'

const FIELDS = 8
const DAYS_AT_FIRST = 256

/** An instrument's days in one typed array: thousands of records would take five times the memory. */
export class DaySeries {
  length = 0
  private numbers = new Float64Array(FIELDS * DAYS_AT_FIRST)

  push(
    day: Day,
    { open, high, low, close, lots }: PricesAndLots,
    { turnover, boughtTurnover }: Pick<Figures, 'turnover' | 'boughtTurnover'>,
  ): void {
    if (FIELDS * (this.length + 1) > this.numbers.length) this.grow()
    const { numbers } = this
    const at = FIELDS * this.length++
    numbers[at] = day
    numbers[at + 1] = open
    numbers[at + 2] = high
    numbers[at + 3] = low
    numbers[at + 4] = close
    numbers[at + 5] = lots
    numbers[at + 6] = turnover
    numbers[at + 7] = boughtTurnover
  }

  dayAt(index: number): Day {
    return this.numbers[FIELDS * index]!
  }

  figuresAt(index: number): Figures {
    const [numbers, at] = [this.numbers, FIELDS * index]
    const [lots, turnover, boughtTurnover] = [numbers[at + 5]!, numbers[at + 6]!, numbers[at + 7]!]
    return {
      open: numbers[at + 1]!,
      high: numbers[at + 2]!,
      low: numbers[at + 3]!,
      close: numbers[at + 4]!,
      lots,
      turnover,
      // Over a day, buyers and sellers pay the same average price.
      boughtLots: Math.round((lots * boughtTurnover) / turnover),
      boughtTurnover,
    }
  }

  /** The index of the last trading day up to `day`; −1 before the first. */
  indexUpTo(day: Day): number {
    return lastIndexWhere(this.length, (index) => this.dayAt(index) <= day)
  }

  private grow(): void {
    const larger = new Float64Array(FIELDS * Math.ceil(this.length * 1.25))
    larger.set(this.numbers)
    this.numbers = larger
  }
}
