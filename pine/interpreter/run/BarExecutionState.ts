import type { RealtimeLastBarMode } from '#pine/PineExecuteOptions.ts'

/** What the `barstate.*` variables show during one execution of a bar. */
export interface BarExecutionState {
  readonly phase: 'historical' | 'realtime_open' | 'realtime_mid' | 'realtime_close'
  readonly isHistory: boolean
  readonly isRealtime: boolean
  /** This execution sees the bar's final prices. */
  readonly isConfirmed: boolean
  /** This is the bar's first execution. */
  readonly isNew: boolean
  readonly isLast: boolean
  readonly isLastConfirmedHistory: boolean
}

export const HISTORICAL_STATE: BarExecutionState = {
  phase: 'historical',
  isHistory: true,
  isRealtime: false,
  isConfirmed: true,
  isNew: true,
  isLast: false,
  isLastConfirmedHistory: false,
}

/** With a mode, the last bar is live and the one before it ends the confirmed history. */
export function buildBarExecutionState(barCount: number, index: number, mode?: RealtimeLastBarMode): BarExecutionState {
  const isLast = index === barCount - 1
  if (mode && isLast) {
    const isNew = mode === 'stream_new_bar'
    const phase = isNew ? 'realtime_open' : 'realtime_mid'
    return { ...HISTORICAL_STATE, phase, isHistory: false, isRealtime: true, isConfirmed: false, isNew, isLast }
  }
  const isLastConfirmedHistory = index === barCount - (mode ? 2 : 1)
  return isLastConfirmedHistory ? { ...HISTORICAL_STATE, isLast, isLastConfirmedHistory } : HISTORICAL_STATE
}
