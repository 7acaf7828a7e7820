import type { Translate } from '#app/i18n/i18n.ts'
import { formatCompactAmount } from '#app/i18n/numbers/magnitudes.ts'
import { dragonSeatCategory, shortSeatName } from '#packages/core/markets/dragonSeats.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { MISSING_NUMBER, type MaybeNumber } from '#packages/core/numbers/decimals.ts'
import type { DragonSeatRow } from '#packages/core/wire/dragonTiger.ts'
import type { DailyEntryView } from './dailyEntries.ts'

const FOUR_DIGITS = /^\d{4}/

/** In yuan, short enough for a narrow column: four digits need no decimals. */
export function formatDragonAmount(amount: MaybeNumber): string {
  if (!isFiniteNumber(amount)) return MISSING_NUMBER
  const text = formatCompactAmount(amount, 1)
  return FOUR_DIGITS.test(text) ? formatCompactAmount(amount, 0) : text
}

/** +3.4M, and −3.4M for what was sold. */
export function signedDragonAmount(amount: MaybeNumber): string {
  if (!isFiniteNumber(amount)) return MISSING_NUMBER
  return (amount >= 0 ? '+' : '−') + formatDragonAmount(Math.abs(amount))
}

/** The trader who is known to act through a seat, or else the seat, without what all brokers have in their names. */
export function seatText({ exalter, subject }: DragonSeatRow, t: Translate): string {
  return subject.entityType === 'hot_money' ? subject.displayName : seatNameText(exalter, t)
}

export function seatNameText(name: string, t: Translate): string {
  switch (dragonSeatCategory(name)) {
    case 'core-inst':
      return t('panelExtras.dragonDaily.seatFund')
    case 'inst':
      return t('panelExtras.dragonDaily.seatInstitution')
    case 'connect':
      return t('panelExtras.dragonDaily.seatConnect')
    default:
      return shortSeatName(name)
  }
}

/** Buyers and sellers, the largest of each side first. */
export function splitSeats(seats: readonly DragonSeatRow[]): { buyers: DragonSeatRow[]; sellers: DragonSeatRow[] } {
  return {
    buyers: seats.filter(({ netBuy }) => !(netBuy < 0)).sort((a, b) => b.netBuy - a.netBuy),
    sellers: seats.filter(({ netBuy }) => netBuy < 0).sort((a, b) => a.netBuy - b.netBuy),
  }
}

/** The buyers' part of what the listed seats traded, from 0 to 1. Undefined when nobody can tell. */
export function buyShareOf({ list: { lAmount, netAmount }, insts }: DailyEntryView): number | undefined {
  const share = (lAmount + netAmount) / 2 / lAmount
  if (lAmount > 0 && share >= 0 && share <= 1) return share
  const [bought, sold] = [sumOf(insts, 'buy'), sumOf(insts, 'sell')]
  return bought + sold > 0 ? bought / (bought + sold) : undefined
}

function sumOf(seats: readonly DragonSeatRow[], field: 'buy' | 'sell'): number {
  return seats.reduce((sum, seat) => sum + seat[field], 0)
}
