// Two official series of the mainland, invented month by month, and the days on which their figures come out.
import { hashText, uniform, wave } from '#local-services/market/random.ts'
import { dayOfDate } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'

const FIRST_YEAR = 2015
const PRICES_OUT = { dayOfMonth: 9, minute: 9 * 60 + 30 }
const OUTPUT_OUT = { dayOfMonth: 17, minute: 10 * 60 }

/** The parts of the output, in 亿元 for the first quarter of 2015, with their yearly growth and their quarters' rhythm. */
const SECTORS = {
  pi: { start: 7800, growth: 0.036, quarters: [1, 1.7, 2.6, 3.3] },
  si: { start: 60300, growth: 0.049, quarters: [1, 1.16, 1.17, 1.27] },
  ti: { start: 89000, growth: 0.053, quarters: [1, 1.02, 1.04, 1.09] },
}
type Sector = keyof typeof SECTORS

export interface PriceFigures {
  year: number
  month: number
  /** The changes in percent: from the year before, from the month before, and this year so far from the last. */
  yearly: number
  monthly: number
  thisYear: number
}

export interface OutputFigures {
  year: number
  quarter: number
  /** From January to the end of the quarter, in 亿元, with the change from the year before in percent. */
  total: { value: number; yearly: number }
  sectors: Record<Sector, { value: number; yearly: number }>
}

export type Release = { atMs: number } & (
  | { kind: 'prices'; figures: PriceFigures }
  | { kind: 'output'; figures: OutputFigures }
)

/** The releases of a calendar month, in time order. */
export function releasesIn(year: number, month: number): Release[] {
  const at = ({ dayOfMonth, minute }: { dayOfMonth: number; minute: number }) =>
    instantOnDay(dayOfDate(year, month, dayOfMonth), minute, BEIJING_TIME_ZONE)
  const before = month === 1 ? { year: year - 1, month: 12 } : { year, month: month - 1 }
  const prices: Release = { kind: 'prices', atMs: at(PRICES_OUT), figures: pricesOf(before.year, before.month) }
  if (before.month % 3 !== 0) return [prices]
  return [prices, { kind: 'output', atMs: at(OUTPUT_OUT), figures: outputOf(before.year, before.month / 3) }]
}

/** Every release up to a time, oldest first. */
export function releasesUntil(nowMs: number): Release[] {
  const releases: Release[] = []
  for (let year = FIRST_YEAR + 1; ; year++) {
    for (let month = 1; month <= 12; month++) {
      const due = releasesIn(year, month).filter(({ atMs }) => atMs <= nowMs)
      if (due.length === 0) return releases
      releases.push(...due)
    }
  }
}

function pricesOf(year: number, month: number): PriceFigures {
  const level = (ofYear: number, ofMonth: number) => priceLevel(ofYear * 12 + ofMonth)
  const changeSince = (now: number, before: number) => roundTo(100 * (now / before - 1), 1)
  const averageOf = (ofYear: number) =>
    Array.from({ length: month }, (_, i) => level(ofYear, i + 1)).reduce((sum, one) => sum + one, 0)
  return {
    year,
    month,
    yearly: changeSince(level(year, month), level(year - 1, month)),
    monthly: changeSince(level(year, month), level(year, month - 1)),
    thisYear: changeSince(averageOf(year), averageOf(year - 1)),
  }
}

/** Prices rise slowly, in waves, and stand higher each winter. */
function priceLevel(monthNumber: number): number {
  const key = hashText('consumer prices')
  const season = 0.004 * Math.max(0, 2 - Math.abs((monthNumber % 12) - 1))
  return 1.0011 ** monthNumber * (1 + 0.012 * wave(key, monthNumber, 17) + season + 0.002 * uniform(key, monthNumber))
}

function outputOf(year: number, quarter: number): OutputFigures {
  const sumOf = (sector: Sector, ofYear: number) => {
    const { start, growth, quarters } = SECTORS[sector]
    const pace = 1 + 0.004 * wave(hashText(sector), ofYear * 4 + quarter, 7)
    return (
      quarters.slice(0, quarter).reduce((sum, part) => sum + part, 0) * start * (1 + growth) ** (ofYear - 2015) * pace
    )
  }
  const compare = (value: number, before: number) => ({
    value: roundTo(value, 1),
    yearly: roundTo(100 * (value / before - 1), 1),
  })
  const totalOf = (ofYear: number) => sumOf('pi', ofYear) + sumOf('si', ofYear) + sumOf('ti', ofYear)
  const sectorOf = (sector: Sector) => compare(sumOf(sector, year), sumOf(sector, year - 1))
  return {
    year,
    quarter,
    total: compare(totalOf(year), totalOf(year - 1)),
    sectors: { pi: sectorOf('pi'), si: sectorOf('si'), ti: sectorOf('ti') },
  }
}
