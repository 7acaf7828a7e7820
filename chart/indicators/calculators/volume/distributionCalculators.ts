import type { CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { calculateChipDist } from './profiles/calculateChipDist.ts'
import { calculateTwap } from './profiles/calculateTwap.ts'
import { calculateVpvr } from './profiles/calculateVpvr.ts'

export const distributionCalculators: CalculatorGroup = {
  CHIPDIST: calculateChipDist,
  VPVR: calculateVpvr,
  TWAP: calculateTwap,
}
