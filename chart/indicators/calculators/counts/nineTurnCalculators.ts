/*
 * Makes the nine-turn calculator available under its type name.
 */
import type { CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { calculateNineTurn } from './calculateNineTurn.ts'

export const nineTurnCalculators: CalculatorGroup = {
  NINE_TURN: calculateNineTurn,
}
