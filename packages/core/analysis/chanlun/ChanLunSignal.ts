// The turning points and divergences of ChanLun. Their texts are stored in Chinese and translated where they are shown.

export const CHANLUN_SIGNAL_TYPE_ORDER = { '1buy': 1, '1sell': 1, '2buy': 2, '2sell': 2, '3buy': 3, '3sell': 3 }

export type ChanLunSignalType = keyof typeof CHANLUN_SIGNAL_TYPE_ORDER

export interface ChanLunBarRef {
  index: number
  time: number
}

/** The end of the stroke at which a point or a divergence stands, and where it comes from. */
export interface ChanLunMark extends ChanLunBarRef {
  biId: number
  price: number
  origin: 'theory' | 'assisted'
  sourceZhongShuId: number
  sourceZhongShuLevel: 'bi' | 'bi_expanded' | 'xd'
  explain: ChanLunEvidence
}

export interface ChanLunSignal extends ChanLunMark {
  type: ChanLunSignalType
  /** The strength runs from 0 to 1, and is always 1 in theory mode. */
  strength: number
  invalidated?: true
  /** The first close that broke one of the invalidation rules. */
  invalidatedAt?: ChanLunBarRef & { price: number }
  /** The assisted points close by that gave way to this one. */
  alternates?: { type: ChanLunSignalType; strength: number }[]
}

export interface ChanLunDivergence extends ChanLunMark {
  type: 'bottom' | 'top'
  /** The MACD areas of the entering and of the leaving movement. */
  macdArea1: number
  macdArea2: number
  category: 'trend' | 'consolidation'
}

export interface ChanLunInvalidationRule {
  field: 'close'
  operator: 'below' | 'above'
  price: number
  /** How far beyond `price` a close must lie, as a share of it. */
  bufferRatio: number
}

/** Why a signal stands. Every score lies between 0 and 1. */
export interface ChanLunEvidence {
  structureScore: number
  divergenceScore: number
  crossLevelScore: number
  timelinessScore: number
  penaltyScore: number
  totalScore: number
  confidence: 'high' | 'medium' | 'low'
  triggers: string[]
  missing: string[]
  /** The `invalidationRules`, put into words. */
  invalidation: string[]
  invalidationRules: ChanLunInvalidationRule[]
  selectionMeta?: { selectedRank: number; candidates: string[]; discarded: string[] }
  divergenceDetail?: { macdScore: number; slopeScore: number; volumeScore: number; compositeScore: number }
  /** The very record that the result holds. */
  runtime?: ChanLunRuntimeInfo
  /** The bar that first showed the signal. Only a timeline knows it. */
  confirmedAt?: ChanLunBarRef
}

/** Who calculated a result, and from what. */
export interface ChanLunRuntimeInfo {
  source: string
  generatedAt: number
  barsSignature: string
  paramsHash: string
  bars: number
  firstTime: number | null
  lastTime: number | null
  timeframe?: string
  algorithmVersion: string
}
