// The two analyses that the data service recognises. Each store has display parameters, which follow the account, and
// the first chart's result with what the user has selected in it.
import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import type { PatternScanResult } from '#packages/core/analysis/patterns.ts'
import type { WyckoffOverlay, WyckoffResult } from '#packages/core/analysis/wyckoff.ts'
import type { WyckoffLabelMode } from '#packages/core/analysis/wyckoffVocabulary.ts'
import { fieldsOf, isOneOf } from '#packages/core/records/readFields.ts'
import { registerUserStore, userStoreOptions } from '#state/persistence/userStores.ts'

/**
 * "unsupported" is about the timeframe, the instrument or a replay; "unavailable" says that the service declines, and
 * "signedOut" that it answers only users.
 */
export type AnalysisRuntimeStatus =
  | 'idle'
  | 'loading'
  | 'ready'
  | 'unsupported'
  | 'insufficient'
  | 'error'
  | 'unavailable'
  | 'signedOut'

export interface AnalysisRuntime<Result> {
  status: AnalysisRuntimeStatus
  result: Result | null
  /** The series that was asked about. */
  source: { instrumentId: string; timeframe: string; adjustment: string } | null
}

export const IDLE_RUNTIME: AnalysisRuntime<never> = { status: 'idle', result: null, source: null }

export interface PatternParams {
  showStructures: boolean
  showCandles: boolean
  showHistory: boolean
}

interface WyckoffParams {
  labelMode: WyckoffLabelMode
  showAllEvents: boolean
  showEnded: boolean
}

interface RecognitionState<Params, Result> extends AnalysisRuntime<Result> {
  params: Params
  selectedId: string | null
  /** The event of a Wyckoff structure that was picked in its card. */
  highlight: WyckoffOverlay['highlight']
  updateParams: (patch: Partial<Params>) => void
  resetParams: () => void
  setRuntime: (runtime: AnalysisRuntime<Result>) => void
  select: (id: string | null) => void
  setHighlight: (highlight: WyckoffOverlay['highlight']) => void
}

export const PatternRecognitionStore = createRecognitionStore<PatternParams, PatternScanResult>(
  'pattern-recognition-params',
  (stored) => ({
    showStructures: stored['showStructures'] !== false,
    showCandles: stored['showCandles'] !== false,
    showHistory: stored['showHistory'] === true,
  }),
)

export const WyckoffStructureStore = createRecognitionStore<WyckoffParams, WyckoffResult>(
  'wyckoff-structure-params',
  (stored) => ({
    labelMode: isOneOf(stored['labelMode'], ['L2', 'L3'] as const) ? stored['labelMode'] : 'L1',
    showAllEvents: stored['showAllEvents'] === true,
    showEnded: stored['showEnded'] === true,
  }),
)

function createRecognitionStore<Params, Result>(name: string, readParams: (stored: Record<string, unknown>) => Params) {
  const store = create<RecognitionState<Params, Result>>()(
    persist(
      (set, get) => ({
        ...IDLE_RUNTIME,
        params: readParams({}),
        selectedId: null,
        highlight: null,
        updateParams: (patch) => set({ params: { ...get().params, ...patch } }),
        resetParams: () => set({ params: readParams({}) }),
        setRuntime(runtime) {
          // Ids come from bar times, so another series could hold the same one.
          const [before, next] = [get().source, runtime.source]
          const isSameSeries = before?.instrumentId === next?.instrumentId && before?.timeframe === next?.timeframe
          set(isSameSeries ? runtime : { ...runtime, selectedId: null, highlight: null })
        },
        select: (selectedId) => set({ selectedId, highlight: null }),
        setHighlight: (highlight) => set({ highlight }),
      }),
      {
        ...userStoreOptions<{ params: Params }>(name),
        partialize: ({ params }) => ({ params }),
        merge: (stored, state) => ({ ...state, params: readParams(fieldsOf(fieldsOf(stored)['params'])) }),
      },
    ),
  )
  registerUserStore(store)
  return store
}
