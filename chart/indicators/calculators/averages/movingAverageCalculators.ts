/*
 * Ties each moving-average type name to the function that computes it, so a caller needs just the
 * key, the bars and the parameters. The functions share one signature and keep no state between
 * calls, which makes them interchangeable behind the table.
 */
import type { CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { calculateDema } from './recursive/calculateDema.ts'
import { calculateEma } from './recursive/calculateEma.ts'
import { calculateKama } from './recursive/calculateKama.ts'
import { calculateMcGinley } from './recursive/calculateMcGinley.ts'
import { calculateT3 } from './recursive/calculateT3.ts'
import { calculateTema } from './recursive/calculateTema.ts'
import { calculateAlma } from './windowed/calculateAlma.ts'
import { calculateBbi } from './windowed/calculateBbi.ts'
import { calculateHma } from './windowed/calculateHma.ts'
import { calculateLsma } from './windowed/calculateLsma.ts'
import { calculateMa } from './windowed/calculateMa.ts'
import { calculateSma } from './windowed/calculateSma.ts'
import { calculateVwma } from './windowed/calculateVwma.ts'
import { calculateWma } from './windowed/calculateWma.ts'

/**
 * A key must equal the type string its calculator hands to toResult, as KAMA does. Keys here are
 * plain strings to the compiler, so a mismatch would pass type checking.
 */
export const movingAverageCalculators: CalculatorGroup = {
  MA: calculateMa,
  EMA: calculateEma,
  SMA: calculateSma,
  WMA: calculateWma,
  HMA: calculateHma,
  VWMA: calculateVwma,
  ALMA: calculateAlma,
  KAMA: calculateKama,
  T3: calculateT3,
  BBI: calculateBbi,
  DEMA: calculateDema,
  TEMA: calculateTema,
  LSMA: calculateLsma,
  MCGINLEY: calculateMcGinley,
}
