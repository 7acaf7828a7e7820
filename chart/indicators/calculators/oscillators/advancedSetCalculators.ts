import type { CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { calculateAcc } from './deviation/calculateAcc.ts'
import { calculateAo } from './deviation/calculateAo.ts'
import { calculateMacdV } from './deviation/calculateMacdV.ts'
import { calculateWaveTrend } from './deviation/calculateWaveTrend.ts'
import { calculateCoppock } from './momentum/calculateCoppock.ts'
import { calculateKst } from './momentum/calculateKst.ts'
import { calculateBullBear } from './pressure/calculateBullBear.ts'
import { calculateVortex } from './pressure/calculateVortex.ts'
import { calculateDivergence } from './rsi/calculateDivergence.ts'
import { calculateAroon } from './stochastic/calculateAroon.ts'
import { calculateAroonOsc } from './stochastic/calculateAroonOsc.ts'
import { calculateSchaff } from './stochastic/calculateSchaff.ts'

export const advancedSetCalculators: CalculatorGroup = {
  MACDV: calculateMacdV,
  SCHAFF: calculateSchaff,
  WAVETREND: calculateWaveTrend,
  VORTEX: calculateVortex,
  KST: calculateKst,
  AROON: calculateAroon,
  AROON_OSC: calculateAroonOsc,
  COPPOCK: calculateCoppock,
  AO: calculateAo,
  ACC: calculateAcc,
  BULLBEAR: calculateBullBear,
  DIVERGENCE: calculateDivergence,
}
