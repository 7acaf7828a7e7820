import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { decimalsToTell } from '#packages/core/numbers/decimals.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'

const MAX_QUANTITY_DECIMALS = 8
/** Division leaves 1999.9999999999998 of an exact 2000, and rounding that down would lose a whole lot. */
const LOT_SLACK = 1 + 1e-12

export interface PositionConfig {
  /** The distance to the target over the distance to the stop. */
  riskRewardRatio: number
  accountSize: number
  /** The percentage of the account that is lost at the stop. */
  riskPercent: number
  /** The quantity is a multiple of it. */
  lotSize: number
  /** Below 1 it counts as 1. */
  leverage: number
  quantityPrecision: number
}

export const DEFAULT_POSITION_CONFIG: Readonly<PositionConfig> = {
  riskRewardRatio: 2,
  accountSize: 100_000,
  riskPercent: 1,
  lotSize: 1,
  leverage: 1,
  quantityPrecision: 0,
}

/** A field that is missing or unusable is taken from `fallback`. */
export function normalizePositionConfig(raw: unknown, fallback = DEFAULT_POSITION_CONFIG): PositionConfig {
  const fields = fieldsOf(raw)
  const positive = (name: keyof PositionConfig) => {
    const value = fields[name]
    return isFiniteNumber(value) && value > 0 ? value : fallback[name]
  }
  const decimals = fields['quantityPrecision']
  return {
    riskRewardRatio: positive('riskRewardRatio'),
    accountSize: positive('accountSize'),
    riskPercent: positive('riskPercent'),
    lotSize: positive('lotSize'),
    leverage: positive('leverage'),
    quantityPrecision:
      isFiniteNumber(decimals) && decimals >= 0
        ? Math.min(MAX_QUANTITY_DECIMALS, Math.round(decimals))
        : fallback.quantityPrecision,
  }
}

/** The settings with which a position begins on an instrument that trades in such lots. */
export function sizingForLot(lotSize: number): Pick<PositionConfig, 'lotSize' | 'quantityPrecision'> {
  return { lotSize, quantityPrecision: decimalsToTell(lotSize, 0) }
}

/** The least distance between two prices of a position. It follows the price, so that cheap coins work. */
export function priceEpsilon(entryPrice: number): number {
  return Math.max(Math.abs(entryPrice) * 1e-9, 1e-12)
}

/**
 * The most whole lots that both the risk and the margin allow, rounded down to the decimals that are shown. Null when the
 * prices give no answer.
 */
export function computePositionQuantity(config: PositionConfig, entryPrice: number, stopPrice: number): number | null {
  const riskPerUnit = Math.abs(entryPrice - stopPrice)
  // A stop that was pushed off the entry lies one epsilon away, give or take the rounding.
  if (!(entryPrice > 0 && riskPerUnit > 2 * priceEpsilon(entryPrice))) return null
  const { lotSize, quantityPrecision } = config
  const byRisk = (config.accountSize * config.riskPercent) / 100 / riskPerUnit
  const byMargin = (config.accountSize * Math.max(1, config.leverage)) / entryPrice
  const quantity = lotSize * Math.floor((Math.min(byRisk, byMargin) / lotSize) * LOT_SLACK)
  const rounded = Number(quantity.toFixed(quantityPrecision))
  // A stored position may have a lot with more decimals than it shows.
  const isRoundedUp = rounded > quantity * LOT_SLACK
  return isRoundedUp ? Number((rounded - 10 ** -quantityPrecision).toFixed(quantityPrecision)) : rounded
}
