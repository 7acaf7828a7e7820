import type { CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { calculateHalfTrend } from './calculateHalfTrend.ts'
import { calculateRangeFilter } from './calculateRangeFilter.ts'
import { calculateSqueeze } from './calculateSqueeze.ts'
import { calculateWaddah } from './calculateWaddah.ts'

export const signalSystemCalculators: CalculatorGroup = {
  WADDAH: calculateWaddah,
  SQUEEZE: calculateSqueeze,
  HALFTREND: calculateHalfTrend,
  RANGEFILTER: calculateRangeFilter,
}
