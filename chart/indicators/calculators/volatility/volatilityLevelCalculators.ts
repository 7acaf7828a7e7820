import type { CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { calculateChandeKroll } from './levels/calculateChandeKroll.ts'
import { calculateFractal } from './levels/calculateFractal.ts'
import { calculateOpenRange } from './levels/calculateOpenRange.ts'
import { calculatePivot } from './levels/calculatePivot.ts'
import { calculateZigZag } from './levels/calculateZigZag.ts'
import { calculateChaikinVol } from './measures/calculateChaikinVol.ts'
import { calculateChopZone } from './measures/calculateChopZone.ts'
import { calculateHistVol } from './measures/calculateHistVol.ts'
import { calculateHurst } from './measures/calculateHurst.ts'
import { calculateMassIndex } from './measures/calculateMassIndex.ts'
import { calculateRelVolIdx } from './measures/calculateRelVolIdx.ts'
import { calculateStdDev } from './measures/calculateStdDev.ts'
import { calculateTrendStrength } from './measures/calculateTrendStrength.ts'
import { calculateUlcer } from './measures/calculateUlcer.ts'
import { calculateZScore } from './measures/calculateZScore.ts'

export const volatilityLevelCalculators: CalculatorGroup = {
  OPENRANGE: calculateOpenRange,
  CHANDEKROLL: calculateChandeKroll,
  STDDEV: calculateStdDev,
  HISTVOL: calculateHistVol,
  CHAIKINVOL: calculateChaikinVol,
  MASSINDEX: calculateMassIndex,
  HURST: calculateHurst,
  PIVOT: calculatePivot,
  ZIGZAG: calculateZigZag,
  FRACTAL: calculateFractal,
  CHOPZONE: calculateChopZone,
  TRENDSTRENGTH: calculateTrendStrength,
  RELVOLIDX: calculateRelVolIdx,
  ULCER: calculateUlcer,
  ZSCORE: calculateZScore,
}
