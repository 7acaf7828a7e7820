import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'

/** A training question hides which instrument is shown, and when. */
export interface TrainingBlindState {
  active: boolean
  questionNo: number
  /** The time of the bar at which the question is asked. */
  anchorTime: number | null
  /** The chart's index in the workspace. The engine does not read it. */
  chartIndex?: number
  symbolCode: string | null
}

interface BlindChart {
  readonly viewport: Pick<ReadonlyViewport, 'timeToIndex' | 'getAllCandles'>
  readonly trainingBlind: TrainingBlindState | null
  readonly currentSymbolCode: string
}

/** Whether a blind question hides this symbol. A question that names no symbol hides all of them. */
export function isBlindForSymbol(state: TrainingBlindState | null, { symbolCode }: { symbolCode: string }): boolean {
  return !!state?.active && (!state.symbolCode || state.symbolCode === symbolCode)
}

/**
 * Returns the label that replaces a date in blind training: the distance in bars from the question's bar, such as T−12,
 * T or T+3.
 */
export function blindTimeLabel(chart: BlindChart, time: number): string | null {
  const distance = blindDistance(chart, time)
  return distance === null ? null : blindDistanceLabel(distance)
}

export function blindDistanceLabel(distance: number): string {
  return distance === 0 ? 'T' : `T${distance < 0 ? '−' : '+'}${Math.abs(distance)}`
}

/** How many bars the time lies after the question's bar. Null while nothing is hidden. */
export function blindDistance(chart: BlindChart, time: number): number | null {
  const { viewport, trainingBlind, currentSymbolCode: symbolCode } = chart
  if (!isBlindForSymbol(trainingBlind, { symbolCode })) return null
  const anchorTime = trainingBlind?.anchorTime ?? viewport.getAllCandles().time[0] ?? time
  return viewport.timeToIndex(time) - viewport.timeToIndex(anchorTime)
}
