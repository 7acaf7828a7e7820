import { t as globalT, type Translate } from '#app/i18n/i18n.ts'
import { mainNetOf } from '#market-data/reference/trading/tradingStatistics.ts'
import type { MoneyFlowRow } from './useMoneyFlowSeries.ts'

/** In 万元 (10,000 yuan), like all amounts of these rows. */
export interface MoneyFlowBucket {
  key: 'superLarge' | 'large' | 'medium' | 'small'
  label: string
  buyAmount: number
  sellAmount: number
}

export interface DailyFlow {
  /** YYYYMMDD. */
  label: string
  value: number
}

const SIZES = [
  ['superLarge', 'Elg'],
  ['large', 'Lg'],
  ['medium', 'Md'],
  ['small', 'Sm'],
] as const

/** What was bought and sold by orders of each size, the largest first. A size with an unknown side is left out. */
export function moneyFlowBuckets(row: MoneyFlowRow, t: Translate = globalT): MoneyFlowBucket[] {
  return SIZES.flatMap(([key, size]) => {
    const [buyAmount, sellAmount] = [row[`buy${size}Amount`], row[`sell${size}Amount`]]
    if (buyAmount === null || sellAmount === null) return []
    return [
      { key, label: t(`marketIntel.common.bucket${key[0]!.toUpperCase()}${key.slice(1)}`), buyAmount, sellAmount },
    ]
  })
}

export function dailyFlowsOf(rows: readonly MoneyFlowRow[]): DailyFlow[] {
  return rows.flatMap((row) => {
    const value = mainNetOf(row)
    return value === null ? [] : [{ label: row.tradeDate, value }]
  })
}

/** The month and the day of a date in either writing. */
export function dayLabel(label: string): string {
  if (label.includes('-') && label.length >= 10) return label.slice(5, 10)
  return label.length >= 8 && !label.includes('-') ? `${label.slice(4, 6)}-${label.slice(6, 8)}` : label.slice(-5)
}

/** How many of the last days in a row money flowed in (positive) or out (negative). A single day is no run. */
export function flowStreak(newestFirst: readonly (number | null)[]): number {
  const sign = Math.sign(newestFirst[0] ?? 0)
  const end = newestFirst.findIndex((net) => Math.sign(net ?? 0) !== sign)
  const days = end < 0 ? newestFirst.length : end
  return days >= 2 ? sign * days : 0
}
