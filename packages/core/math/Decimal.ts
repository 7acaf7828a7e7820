import { Decimal as UnconfiguredDecimal } from 'decimal.js'

/** The one decimal type for money, prices and scores: 20 significant digits, rounded half up. */
export const Decimal = UnconfiguredDecimal.clone({ precision: 20, rounding: UnconfiguredDecimal.ROUND_HALF_UP })
export type Decimal = UnconfiguredDecimal
