export interface SarState {
  /** The stop lies below the price: a long phase. */
  isBelow: boolean
  /** The stop price. */
  result: number
  /** The highest high of a long phase, the lowest low of a short one. */
  maxMin: number
  /** The acceleration factor. */
  af: number
}

interface SarBar {
  high: number
  low: number
  close: number
  prevHigh: number
  prevLow: number
  prevClose: number
  /** NaN where there is no bar two back. */
  prevPrevHigh: number
  prevPrevLow: number
}

/** The acceleration factor's first value, increment and cap. */
interface SarSettings {
  start: number
  inc: number
  max: number
}

/** One bar of the parabolic stop and reverse. Without a previous state a new series begins. */
export function sarStep(previous: SarState | undefined, bar: SarBar, settings: SarSettings): SarState {
  let { isBelow, result, maxMin, af } = previous ?? firstState(bar, settings)
  result += af * (maxMin - result)

  if (isBelow ? result > bar.low : result < bar.high) {
    result = isBelow ? Math.max(bar.high, maxMin) : Math.min(bar.low, maxMin)
    maxMin = isBelow ? bar.low : bar.high
    af = settings.start
    isBelow = !isBelow
  } else if (isBelow ? bar.high > maxMin : bar.low < maxMin) {
    maxMin = isBelow ? bar.high : bar.low
    af = Math.min(af + settings.inc, settings.max)
  }

  // The stop never enters the range of the two bars before.
  result = isBelow ? Math.min(result, bar.prevLow) : Math.max(result, bar.prevHigh)
  if (isBelow && bar.prevPrevLow < result) result = bar.prevPrevLow
  if (!isBelow && bar.prevPrevHigh > result) result = bar.prevPrevHigh
  return { isBelow, result, maxMin, af }
}

function firstState(bar: SarBar, { start }: SarSettings): SarState {
  return bar.close > bar.prevClose
    ? { isBelow: true, result: bar.prevLow, maxMin: bar.high, af: start }
    : { isBelow: false, result: bar.prevHigh, maxMin: bar.low, af: start }
}
