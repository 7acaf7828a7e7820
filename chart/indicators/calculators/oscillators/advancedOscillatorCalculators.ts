import type { CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { calculateNormDist } from './deviation/calculateNormDist.ts'
import { calculatePpo } from './deviation/calculatePpo.ts'
import { calculateWoodiesCci } from './deviation/calculateWoodiesCci.ts'
import { calculatePmo } from './momentum/calculatePmo.ts'
import { calculateRci } from './momentum/calculateRci.ts'
import { calculateSmiErgodic } from './momentum/calculateSmiErgodic.ts'
import { calculateTsi } from './momentum/calculateTsi.ts'
import { calculateBop } from './pressure/calculateBop.ts'
import { calculateChoppiness } from './pressure/calculateChoppiness.ts'
import { calculateRvi } from './pressure/calculateRvi.ts'
import { calculateUltOsc } from './pressure/calculateUltOsc.ts'
import { calculateConnorsRsi } from './rsi/calculateConnorsRsi.ts'
import { calculateQqe } from './rsi/calculateQqe.ts'
import { calculateQqeMod } from './rsi/calculateQqeMod.ts'
import { calculateFisher } from './stochastic/calculateFisher.ts'
import { calculateSmi } from './stochastic/calculateSmi.ts'

export const advancedOscillatorCalculators: CalculatorGroup = {
  ULTOSC: calculateUltOsc,
  PPO: calculatePpo,
  FISHER: calculateFisher,
  CONNORSRSI: calculateConnorsRsi,
  TSI: calculateTsi,
  RVI: calculateRvi,
  QQE: calculateQqe,
  QQE_MOD: calculateQqeMod,
  NORMDIST: calculateNormDist,
  SMIERGODIC: calculateSmiErgodic,
  BOP: calculateBop,
  CHOPPINESS: calculateChoppiness,
  SMI: calculateSmi,
  PMO: calculatePmo,
  WOODIES_CCI: calculateWoodiesCci,
  RCI: calculateRci,
}
