import type { CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { calculateAdx } from './direction/calculateAdx.ts'
import { calculateDma } from './direction/calculateDma.ts'
import { calculateDmi } from './direction/calculateDmi.ts'
import { calculateMacd } from './direction/calculateMacd.ts'
import { calculateAlligator } from './ribbons/calculateAlligator.ts'
import { calculateGator } from './ribbons/calculateGator.ts'
import { calculateIchimoku } from './ribbons/calculateIchimoku.ts'
import { calculateSar } from './stops/calculateSar.ts'
import { calculateSuperTrend } from './stops/calculateSuperTrend.ts'
import { calculateUtBot } from './stops/calculateUtBot.ts'
import { calculateVolStop } from './stops/calculateVolStop.ts'

export const trendSystemCalculators: CalculatorGroup = {
  MACD: calculateMacd,
  DMI: calculateDmi,
  SAR: calculateSar,
  ICHIMOKU: calculateIchimoku,
  SUPERTREND: calculateSuperTrend,
  UTBOT: calculateUtBot,
  VOLSTOP: calculateVolStop,
  ALLIGATOR: calculateAlligator,
  GATOR: calculateGator,
  ADX: calculateAdx,
  DMA: calculateDma,
}
