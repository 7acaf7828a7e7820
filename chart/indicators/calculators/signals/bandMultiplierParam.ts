/*
 * Looks up the band multiplier under three accepted spellings of its parameter name.
 */
import { numberParamFromKeys, type CalculatorParams } from '#chart/indicators/math/params.ts'

export function bandMultiplierParam(params: CalculatorParams): number {
  return numberParamFromKeys(params, ['bbMult', 'bandMultiplier', 'bbMultiplier'], 2, 0)
}
