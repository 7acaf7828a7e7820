// What follows from the equity of each bar alone: drawdowns, and the returns of months and years.
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import type { MonthlyReturn, YearlyReturn } from './BacktestResult.ts'

const MONTH_OFFSET_MS = 8 * HOUR_MS

/** The deepest fall in money and the deepest as a fraction of its peak, which may be different falls. */
export function computeMaxDrawdown(values: ArrayLike<number>, firstPeak: number) {
  let peak = firstPeak
  let amount = 0
  let fraction = 0
  for (let i = 0; i < values.length; i++) {
    const value = values[i]!
    if (value > peak) peak = value
    const fall = peak - value
    if (fall > amount) amount = fall
    if (peak > 0 && fall / peak > fraction) fraction = fall / peak
  }
  return { amount, fraction }
}

/** The capital is the first peak, so that the costs of a fill on the first bar count as a drawdown. */
export function buildDrawdownCurve(equity: ArrayLike<number>, initialCapital: number): Float64Array {
  let peak = initialCapital
  const curve = new Float64Array(equity.length)
  for (let i = 0; i < equity.length; i++) {
    const value = equity[i]!
    if (value > peak) peak = value
    curve[i] = peak > 0 && value < peak ? -((peak - value) / peak) * 100 : 0
  }
  return curve
}

export function computeMonthlyReturns(
  equity: ArrayLike<number>,
  { time }: Pick<BarColumns, 'time'>,
  startingEquity = equity[0] ?? 0,
): MonthlyReturn[] {
  const months: MonthlyReturn[] = []
  const count = Math.min(equity.length, time.length)
  let startEquity = startingEquity
  for (let bar = 0; bar < count;) {
    const date = new Date(time[bar]! + MONTH_OFFSET_MS)
    const [year, month] = [date.getUTCFullYear(), date.getUTCMonth()]
    const nextMonthTime = Date.UTC(year, month + 1) - MONTH_OFFSET_MS
    do bar++
    while (bar < count && time[bar]! < nextMonthTime)
    const endEquity = bar < count ? equity[bar - 1]! : equity[equity.length - 1]!
    months.push({ year, month, ...periodReturn(startEquity, endEquity) })
    startEquity = endEquity
  }
  return months
}

export function computeYearlyReturns(months: readonly MonthlyReturn[]): YearlyReturn[] {
  const years = new Map<number, YearlyReturn>()
  for (const { year, startEquity, endEquity } of months) {
    years.set(year, { year, ...periodReturn(years.get(year)?.startEquity ?? startEquity, endEquity) })
  }
  return [...years.values()]
}

function periodReturn(startEquity: number, endEquity: number) {
  const returnPct = startEquity > 0 ? ((endEquity - startEquity) / startEquity) * 100 : 0
  return { returnPct, startEquity, endEquity }
}
