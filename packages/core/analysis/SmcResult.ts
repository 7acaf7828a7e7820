/** 1 marks a low pivot or a bullish event, -1 a high pivot or a bearish event. */
export type SmcBias = 1 | -1
type SmcBreakType = 'BOS' | 'CHoCH'
type SmcPivotType = 'HH' | 'HL' | 'LH' | 'LL'

export interface SmcPivot {
  index: number
  /** The bar at which the pivot became known. */
  confirmedIndex: number
  time: number
  price: number
  bias: SmcBias
  isInternal: boolean
  type: SmcPivotType
  label: string
}

/** A close beyond a pivot: a break of structure with the trend, a change of character against it. */
export interface SmcStructure {
  type: SmcBreakType
  bias: SmcBias
  level: number
  /** The bar of the broken pivot. */
  startIndex: number
  /** The breaking bar, whose time is `time`. */
  endIndex: number
  time: number
  isInternal: boolean
  label: string
}

export interface SmcOrderBlock {
  bias: SmcBias
  high: number
  low: number
  /** The block's own bar, whose time is `time`. */
  startIndex: number
  /** The index of the bar that made the break. */
  endIndex: number
  time: number
  mitigated: boolean
  isInternal: boolean
  structureType: SmcBreakType
}

export interface SmcFairValueGap {
  bias: SmcBias
  top: number
  bottom: number
  startIndex: number
  /** The last of the gap's three bars, whose time is `time`. */
  endIndex: number
  time: number
  mitigated: boolean
}

export interface SmcEqualLevel {
  type: 'EQH' | 'EQL'
  /** The mean of the two pivots. */
  price: number
  startIndex: number
  endIndex: number
  time: number
  /** The tolerance that was applied, as a price distance. */
  threshold: number
  label: string
}

export interface SmcPremiumDiscountZone {
  top: number
  bottom: number
  equilibrium: number
  startIndex: number
  endIndex: number
}

/** Mitigated order blocks and gaps are left out. */
export interface SmcResult {
  structures: SmcStructure[]
  orderBlocks: SmcOrderBlock[]
  fairValueGaps: SmcFairValueGap[]
  equalHLs: SmcEqualLevel[]
  swingPoints: (SmcPivot & { broken: boolean })[]
  premiumDiscountZone: SmcPremiumDiscountZone | null
  /** The trend of the swing level; 0 before its first break. */
  trend: SmcBias | 0
  strongHigh: SmcPivot | null
  weakHigh: SmcPivot | null
  strongLow: SmcPivot | null
  weakLow: SmcPivot | null
}
