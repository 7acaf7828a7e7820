export type LevelTier = 'A' | 'B' | 'C'

export interface SupportResistanceLine {
  price: number
  /** The zone around the line; 0.2 % to either side unless given. */
  priceMin?: number
  priceMax?: number
  type: 'support' | 'resistance'
  /** "A" is the strongest. A level without one looks like "B" and lies under the others. */
  tier?: LevelTier
  /** Support that has become resistance, or the reverse. */
  isRoleReversed?: boolean
  /** Several timeframes agree on it. */
  isConfluence?: boolean
  /** Makes it pulse. */
  nearCurrent?: boolean
  isDimmed?: boolean
  /** From 0 to 100; 50 unless given. */
  strength?: number
  /** The weight of its timeframe; 1 unless given. */
  tfWeight?: number
  touches?: number
  /** The price unless given. */
  label?: string
  /** Of line and label; the zone keeps the colour of its type. */
  color?: string
}
