// What the Wyckoff analysis finds. Every time is the open time of a bar.
import type {
  WYCKOFF_CONFIDENCE_KEYS,
  WYCKOFF_VOLUME_CLASS_KEYS,
  WyckoffEventType,
  WyckoffKind,
  WyckoffLabelMode,
  WyckoffPhase,
  WyckoffState,
} from './wyckoffVocabulary.ts'

export interface WyckoffEvent {
  type: WyckoffEventType
  t: number
  p: number
  major: boolean
  /** The bar's volume over the mean of the 20 before it, and its range in ATR. */
  volumeRatio: number
  spreadAtr: number
  /** Absent where the bars have no volume. */
  volumeClass?: keyof typeof WYCKOFF_VOLUME_CLASS_KEYS
}

export interface WyckoffStructure {
  id: string
  kind: WyckoffKind
  /** The kind is not proven yet. */
  hypothesis: boolean
  phase: WyckoffPhase
  state: WyckoffState
  /** No test has confirmed the range yet. */
  unproven: boolean
  /** The range broke without a spring or an upthrust. */
  springMissing: boolean
  confidence: keyof typeof WYCKOFF_CONFIDENCE_KEYS
  /** The first bar with which the range could be known. */
  detectedAt: number
  /** `endT` is 0 while the range is open. */
  range: { startT: number; endT: number; support: number; resistance: number }
  /** `toT` is 0 while the phase lasts. */
  phases: { phase: WyckoffPhase; fromT: number; toT: number }[]
  events: WyckoffEvent[]
  /** 0 stands for a level that is not known. */
  levels: { invalidation: number; measured1: number; measured2: number }
  /** The targets of a point-and-figure count. */
  pnf?: { columns: number; box: number; reversal: number; conservative: number; aggressive: number }
}

export interface WyckoffResult {
  /** The last bar that was looked at. */
  asOf: number
  structures: WyckoffStructure[]
}

/** What a chart shows of the analysis. */
export interface WyckoffOverlay {
  structures: readonly WyckoffStructure[]
  showAllEvents: boolean
  labelMode: WyckoffLabelMode
  /** Structures that are neither this one nor the selected one are faded. */
  primaryId: string | null
  selectedId: string | null
  /** The event that was picked in the panel. */
  highlight: { structureId: string; t: number } | null
}
