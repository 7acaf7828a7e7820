// What the ChanLun engine finds in a series. Indices are positions in that series, times are the bars' own.
import type { ChanLunDivergence, ChanLunRuntimeInfo, ChanLunSignal } from './ChanLunSignal.ts'

export type ChanLunDirection = 'up' | 'down'

/** Neighbouring bars of which one contains the other, taken as one. */
export interface ChanLunMergedKline {
  index: number
  startIndex: number
  endIndex: number
  high: number
  highIndex: number
  low: number
  lowIndex: number
  /** The direction is 0 only for the first merged K-line. */
  direction: 1 | -1 | 0
  klineCount: number
}

/** A fractal: a merged K-line that lies above, or below, both of its neighbours. */
export interface ChanLunFenxing {
  type: 'top' | 'bottom'
  mergedIndex: number
  /** The bar of the extreme. */
  index: number
  price: number
  time: number
  /** True once at least two merged K-lines follow it. */
  isSure: boolean
}

/** A stroke from one fractal to the next of the other type. Only the last stroke can be unsure. */
export interface ChanLunBi {
  /** The stroke's position in `bis`. */
  id: number
  direction: ChanLunDirection
  startFx: ChanLunFenxing
  endFx: ChanLunFenxing
  high: number
  low: number
  mergedKlineCount: number
  isSure: boolean
  status: 'sealed' | 'confirmed' | 'provisional'
}

/** The move after the last stroke, up to the extreme it has reached so far. */
export interface ChanLunUnfinishedBi {
  direction: ChanLunDirection
  startFx: ChanLunFenxing
  currentEndPrice: number
  currentEndIndex: number
  currentEndTime: number
  mergedKlineCount: number
  reachedMinKlines: boolean
}

/** A segment: three or more strokes. It takes the direction of the first. */
export interface ChanLunXianDuan {
  /** The segment's position in `xianDuans`. */
  id: number
  direction: ChanLunDirection
  startBi: ChanLunBi
  endBi: ChanLunBi
  high: number
  low: number
  biCount: number
  isSure: boolean
  breakType?: 'type1_nogap' | 'type1_gap' | 'type2'
}

/** "bi" and "bi_expanded" pivots are made of strokes, "xd" pivots of segments. */
type ChanLunZhongShuLevel = 'bi' | 'bi_expanded' | 'xd'

/** A pivot: the zone in which three or more consecutive movements overlap. */
export interface ChanLunZhongShu {
  id: number
  /** The top and the bottom of the core. */
  zg: number
  zd: number
  /** The highest and the lowest price. */
  gg: number
  dd: number
  startBiId: number
  endBiId: number
  /** The strokes of the three movements that formed the core. */
  coreStartBiId: number
  coreEndBiId: number
  biCount: number
  level: ChanLunZhongShuLevel
  /** The direction of its first movement. */
  direction: ChanLunDirection
  /** The segment in which a scan by segment found it; -1 after the last segment. */
  segmentId?: number
  /** A further overlap of three strokes inside a longer pivot. It carries no signals. */
  isLocalCore?: true
  /** Where this pivot lies relative to the previous one of its family. */
  channelDirection?: ChanLunDirection | 'consolidation'
}

export interface ChanLunTrendSegment {
  type: 'uptrend' | 'downtrend' | 'consolidation'
  zhongShuIds: number[]
  startBiId: number
  endBiId: number
  high: number
  low: number
}

export interface ChanLunDiagnostic {
  code: 'ok' | 'invalid-data' | 'insufficient-data' | 'calculation-error' | 'no-zhongshu' | 'insufficient-bis'
  message: string
}

/** A failed calculation has only the required fields, with empty lists. Readers never write to a result. */
export interface ChanLunResult {
  mergedKlines: ChanLunMergedKline[]
  fenxings: ChanLunFenxing[]
  bis: ChanLunBi[]
  xianDuans: ChanLunXianDuan[]
  zhongShus: ChanLunZhongShu[]
  /** The pivot that the last stroke will form once it is sure. */
  previewZhongShu?: ChanLunZhongShu
  trendSegments?: ChanLunTrendSegment[]
  unfinishedBi?: ChanLunUnfinishedBi
  /** These two are the lists of the active mode. */
  buySellPoints: ChanLunSignal[]
  divergences: ChanLunDivergence[]
  activeSignalMode?: string
  theoryBuySellPoints?: ChanLunSignal[]
  theoryDivergences?: ChanLunDivergence[]
  assistedBuySellPoints?: ChanLunSignal[]
  assistedDivergences?: ChanLunDivergence[]
  diagnostic: ChanLunDiagnostic
  runtime?: ChanLunRuntimeInfo
}
