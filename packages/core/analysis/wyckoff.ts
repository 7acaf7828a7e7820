// What the Wyckoff analysis finds. Every time is the open time of a bar.
import type {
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
}

export interface WyckoffStructure {
  id: string
  kind: WyckoffKind
  /** The kind is not proven yet. */
  hypothesis: boolean
  phase: WyckoffPhase
  state: WyckoffState
  /** `endT` is 0 while the range is open. */
  range: { startT: number; endT: number; support: number; resistance: number }
  /** `toT` is 0 while the phase lasts. */
  phases: { phase: WyckoffPhase; fromT: number; toT: number }[]
  events: WyckoffEvent[]
  /** 0 stands for a level that is not known. */
  levels: { invalidation: number; measured1: number; measured2: number }
  /** The targets of a point-and-figure count. */
  pnf?: { conservative: number; aggressive: number }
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
