import type { CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { calculateBias } from './deviation/calculateBias.ts'
import { calculateCci } from './deviation/calculateCci.ts'
import { calculateMom } from './momentum/calculateMom.ts'
import { calculateRoc } from './momentum/calculateRoc.ts'
import { calculateSroc } from './momentum/calculateSroc.ts'
import { calculateArBr } from './pressure/calculateArBr.ts'
import { calculateCr } from './pressure/calculateCr.ts'
import { calculatePsy } from './pressure/calculatePsy.ts'
import { calculateCmo } from './rsi/calculateCmo.ts'
import { calculateMfi } from './rsi/calculateMfi.ts'
import { calculateRsi } from './rsi/calculateRsi.ts'
import { calculateKdj } from './stochastic/calculateKdj.ts'
import { calculateSlowKd } from './stochastic/calculateSlowKd.ts'
import { calculateStoch } from './stochastic/calculateStoch.ts'
import { calculateStochRsi } from './stochastic/calculateStochRsi.ts'
import { calculateWillR } from './stochastic/calculateWillR.ts'

export const oscillatorCalculators: CalculatorGroup = {
  RSI: calculateRsi,
  KDJ: calculateKdj,
  SLOWKD: calculateSlowKd,
  CCI: calculateCci,
  WILLR: calculateWillR,
  ROC: calculateRoc,
  BIAS: calculateBias,
  STOCHRSI: calculateStochRsi,
  MFI: calculateMfi,
  STOCH: calculateStoch,
  CMO: calculateCmo,
  MOM: calculateMom,
  PSY: calculatePsy,
  CR: calculateCr,
  ARBR: calculateArBr,
  SROC: calculateSroc,
}
