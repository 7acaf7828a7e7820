import type { CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { calculateCvd } from './flow/calculateCvd.ts'
import { calculateAutoFib } from './profiles/calculateAutoFib.ts'
import { calculateTpo } from './profiles/calculateTpo.ts'

export const flowProfileCalculators: CalculatorGroup = {
  CVD: calculateCvd,
  TPO: calculateTpo,
  AUTOFIB: calculateAutoFib,
}
