import { t } from '#app/i18n/i18n.ts'
import { clamp } from '#packages/core/math/clamp.ts'

const DEFAULT_IN_SAMPLE_RATIO = 0.7
const DEFAULT_WINDOW_COUNT = 5
const MAX_WINDOW_COUNT = 20
const MIN_BARS = 100
const MAX_BARS = 200_000

export interface WindowOptions {
  /** The in-sample part's share of a window. */
  inSampleRatio: number
  numWindows: number
  /** Every in-sample part starts at the first bar. */
  anchored: boolean
}

/** Bar indexes, both ends included. */
export interface WalkForwardWindow {
  inSampleStart: number
  inSampleEnd: number
  outOfSampleStart: number
  outOfSampleEnd: number
  windowIndex: number
}

export function normalizeWindowOptions({ inSampleRatio, numWindows, anchored }: Partial<WindowOptions>): WindowOptions {
  return {
    inSampleRatio: clamp(finiteOr(inSampleRatio, DEFAULT_IN_SAMPLE_RATIO), 0.3, 0.9),
    numWindows: clamp(Math.floor(finiteOr(numWindows, DEFAULT_WINDOW_COUNT)), 1, MAX_WINDOW_COUNT),
    anchored: anchored ?? false,
  }
}

/**
 * Cuts the bars into windows whose out-of-sample parts follow one another up to the last bar. Within the limits on bars
 * and windows, all the windows asked for always fit. Throws a message for the user when the bars are outside them.
 */
export function splitWalkForwardWindows(barCount: number, options: Partial<WindowOptions> = {}): WalkForwardWindow[] {
  if (!(barCount >= MIN_BARS)) throw new Error(t('sweepUi.backtest.wfMinBars', { min: MIN_BARS }))
  if (barCount > MAX_BARS) throw new Error(t('sweepUi.backtest.wfMaxBars', { max: MAX_BARS }))
  const { inSampleRatio, numWindows, anchored } = normalizeWindowOptions(options)
  const inSamplePerOutOfSample = inSampleRatio / (1 - inSampleRatio)
  const outOfSampleLength = Math.floor(barCount / (numWindows + inSamplePerOutOfSample))
  const inSampleLength = Math.floor(outOfSampleLength * inSamplePerOutOfSample)
  const windows = Array.from({ length: numWindows }, (_, windowIndex) => {
    const start = inSampleLength + windowIndex * outOfSampleLength
    return {
      inSampleStart: anchored ? 0 : start - inSampleLength,
      inSampleEnd: start - 1,
      outOfSampleStart: start,
      outOfSampleEnd: windowIndex === numWindows - 1 ? barCount - 1 : start + outOfSampleLength - 1,
      windowIndex,
    }
  }).filter((window) => inSampleBarCount(window) >= 2)
  if (windows.length === 0) throw new Error(t('sweepUi.backtest.wfNoWindow'))
  return windows
}

export function inSampleBarCount({ inSampleStart, inSampleEnd }: WalkForwardWindow): number {
  return inSampleEnd - inSampleStart + 1
}

export function outOfSampleBarCount({ outOfSampleStart, outOfSampleEnd }: WalkForwardWindow): number {
  return outOfSampleEnd - outOfSampleStart + 1
}

function finiteOr(value: number | undefined, fallback: number): number {
  return value !== undefined && Number.isFinite(value) ? value : fallback
}
