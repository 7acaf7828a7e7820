/*
 * Lets the speed of two averages follow the phase of the price cycle. phaseDegrees first works
 * through the whole price column, and each cycle length it measures sets the filter gain of the
 * next bar. The main loop then turns each phase step into a smoothing factor, which moves the
 * leader towards the price and the follower towards the leader.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { medianPrice } from '#chart/indicators/math/prices.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { blendStep } from '#packages/core/indicators/steps/smoothingSteps.ts'
import { clamp } from '#packages/core/math/clamp.ts'

/** The Hilbert filter looks this far back; everything before counts as 0. */
const FIRST_BAR = 6
const MIN_CYCLE_BARS = 6
const MAX_CYCLE_BARS = 50
const SMOOTHING = 0.2

/** Ehlers' adaptive average and its follower: the slower the phase of the price cycle turns, the faster they move. */
export function calculateMesa(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const fastLimit = paramOrDefault(params.fastLimit, 0.5)
  const slowLimit = paramOrDefault(params.slowLimit, 0.05)
  const price = medianPrice(bars)
  const phase = phaseDegrees(price)
  const mama = emptyColumn(bars.length)
  const fama = emptyColumn(bars.length)
  let leader = 0
  let follower = 0
  for (let i = FIRST_BAR; i < bars.length; i++) {
    // At the default limits a phase drop of 5 degrees gives 0.5 / 5 = 0.1. A rise, or a drop below
    // 1, counts as 1 and gives 0.5; a drop of 20 gives 0.025, which is raised to 0.05.
    const alpha = clamp(fastLimit / Math.max(1, phase[i - 1]! - phase[i]!), slowLimit, fastLimit)
    // A leader of 0 means not started, so both averages begin at the price and need not climb from
    // 0.
    if (leader === 0) leader = follower = price[i]!
    mama[i] = leader = blendStep(leader, price[i]!, alpha)
    fama[i] = follower = blendStep(follower, leader, alpha / 2)
  }
  return toResult('MESA', { mama, fama })
}

/** A homodyne discriminator measures the cycle's length, which in turn tunes the filter that gives the phase. */
function phaseDegrees(price: Column): Column {
  const zeros = () => new Float64Array(price.length)
  const [smooth, detrended, inPhase, quadrature, phase] = [zeros(), zeros(), zeros(), zeros(), zeros()]
  let phasorI = 0
  let phasorQ = 0
  let real = 0
  let imaginary = 0
  let cycleBars = 0
  for (let i = FIRST_BAR; i < price.length; i++) {
    // This is the length found on the bar before: 0 at first, for a gain of 0.54, and 2.04 at 20
    // bars.
    const gain = 0.075 * cycleBars + 0.54
    smooth[i] = (4 * price[i]! + 3 * price[i - 1]! + 2 * price[i - 2]! + price[i - 3]!) / 10
    detrended[i] = hilbert(smooth, i) * gain
    quadrature[i] = hilbert(detrended, i) * gain
    inPhase[i] = detrended[i - 3]!
    phase[i] = (Math.atan2(quadrature[i]!, inPhase[i]!) * 180) / Math.PI

    const nextI = blendStep(phasorI, inPhase[i]! - hilbert(quadrature, i) * gain, SMOOTHING)
    const nextQ = blendStep(phasorQ, quadrature[i]! + hilbert(inPhase, i) * gain, SMOOTHING)
    // Both products need the old phasor beside the new one, so it is replaced only after them.
    real = blendStep(real, nextI * phasorI + nextQ * phasorQ, SMOOTHING)
    imaginary = blendStep(imaginary, nextI * phasorQ - nextQ * phasorI, SMOOTHING)
    phasorI = nextI
    phasorQ = nextQ
    cycleBars = nextCycleBars(cycleBars, real, imaginary)
  }
  return phase
}

function hilbert(values: Column, index: number): number {
  return 0.0962 * (values[index]! - values[index - 6]!) + 0.5769 * (values[index - 2]! - values[index - 4]!)
}

function nextCycleBars(previous: number, real: number, imaginary: number): number {
  // The angle is the turn made in one bar: a quarter turn gives a cycle of 4 bars. With both parts
  // 0 the angle is 0 and the division would give Infinity.
  const measured = real === 0 && imaginary === 0 ? 0 : (2 * Math.PI) / Math.atan2(imaginary, real)
  // From 20 bars, a measured 40 is cut to 30 and blended to 22. From the initial 0, both clamps
  // lift the result to 6.
  const plausible = clamp(clamp(measured, 0.67 * previous, 1.5 * previous), MIN_CYCLE_BARS, MAX_CYCLE_BARS)
  return clamp(blendStep(previous, plausible, SMOOTHING), MIN_CYCLE_BARS, MAX_CYCLE_BARS)
}
