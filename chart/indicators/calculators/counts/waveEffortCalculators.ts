/*
 * Gathers the two volume-effort calculators under the type names they write into their results.
 */
import type { CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { calculateEffortResult } from './calculateEffortResult.ts'
import { calculateWeisWave } from './calculateWeisWave.ts'

export const waveEffortCalculators: CalculatorGroup = {
  WEIS_WAVE: calculateWeisWave,
  EFFORT_RESULT: calculateEffortResult,
}
