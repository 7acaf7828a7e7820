import type { CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { calculateBeta } from './calculateBeta.ts'
import { calculateCorr } from './calculateCorr.ts'
import { calculateRs } from './calculateRs.ts'

export const relativeStrengthCalculators: CalculatorGroup = {
  RS: calculateRs,
  CORR: calculateCorr,
  BETA: calculateBeta,
}
