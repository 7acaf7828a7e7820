import type { CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { calculateDpo } from './direction/calculateDpo.ts'
import { calculateLinRegSlope } from './direction/calculateLinRegSlope.ts'
import { calculateTrix } from './direction/calculateTrix.ts'
import { calculateHamming } from './lines/calculateHamming.ts'
import { calculateLinearReg } from './lines/calculateLinearReg.ts'
import { calculateMesa } from './lines/calculateMesa.ts'
import { calculateVwap } from './lines/calculateVwap.ts'
import { calculateAvgPrice } from './prices/calculateAvgPrice.ts'
import { calculateHeikinAshi } from './prices/calculateHeikinAshi.ts'
import { calculateMedPrice } from './prices/calculateMedPrice.ts'
import { calculateRenkoInd } from './prices/calculateRenkoInd.ts'
import { calculateTypPrice } from './prices/calculateTypPrice.ts'
import { calculateEmaCross } from './ribbons/calculateEmaCross.ts'
import { calculateGmma } from './ribbons/calculateGmma.ts'
import { calculateMaCross } from './ribbons/calculateMaCross.ts'
import { calculateMaEmaCross } from './ribbons/calculateMaEmaCross.ts'
import { calculateRainbow } from './ribbons/calculateRainbow.ts'
import { calculateVegas } from './ribbons/calculateVegas.ts'

export const trendOverlayCalculators: CalculatorGroup = {
  VWAP: calculateVwap,
  VEGAS: calculateVegas,
  LINEARREG: calculateLinearReg,
  HAMMING: calculateHamming,
  GMMA: calculateGmma,
  MACROSS: calculateMaCross,
  EMACROSS: calculateEmaCross,
  MAEMACROSS: calculateMaEmaCross,
  RAINBOW: calculateRainbow,
  MESA: calculateMesa,
  AVGPRICE: calculateAvgPrice,
  MEDPRICE: calculateMedPrice,
  TYPPRICE: calculateTypPrice,
  LINREGSLOPE: calculateLinRegSlope,
  DPO: calculateDpo,
  TRIX: calculateTrix,
  RENKO_IND: calculateRenkoInd,
  HEIKIN_ASHI: calculateHeikinAshi,
}
