import type { CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { calculateMktBreadth } from './calculateMktBreadth.ts'

export const marketBreadthCalculators: CalculatorGroup = {
  MKTBREADTH: calculateMktBreadth,
}
