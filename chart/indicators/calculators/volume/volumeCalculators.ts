import type { CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { calculateNetVol } from './activity/calculateNetVol.ts'
import { calculatePocketVol } from './activity/calculatePocketVol.ts'
import { calculateRelVolTime } from './activity/calculateRelVolTime.ts'
import { calculateVol } from './activity/calculateVol.ts'
import { calculateVolOsc } from './activity/calculateVolOsc.ts'
import { calculateVr } from './activity/calculateVr.ts'
import { calculateAd } from './flow/calculateAd.ts'
import { calculateChaikin } from './flow/calculateChaikin.ts'
import { calculateCmf } from './flow/calculateCmf.ts'
import { calculateElderForce } from './flow/calculateElderForce.ts'
import { calculateKlinger } from './flow/calculateKlinger.ts'
import { calculateNviPvi } from './flow/calculateNviPvi.ts'
import { calculateObv } from './flow/calculateObv.ts'
import { calculatePvt } from './flow/calculatePvt.ts'
import { calculateAdr } from './movement/calculateAdr.ts'
import { calculateAsi } from './movement/calculateAsi.ts'
import { calculateEmv } from './movement/calculateEmv.ts'
import { calculateEom } from './movement/calculateEom.ts'

export const volumeCalculators: CalculatorGroup = {
  VOL: calculateVol,
  OBV: calculateObv,
  AD: calculateAd,
  CMF: calculateCmf,
  CHAIKIN: calculateChaikin,
  PVT: calculatePvt,
  ELDERFORCE: calculateElderForce,
  KLINGER: calculateKlinger,
  VOLOSC: calculateVolOsc,
  NETVOL: calculateNetVol,
  EOM: calculateEom,
  EMV: calculateEmv,
  ASI: calculateAsi,
  ADR: calculateAdr,
  POCKETVOL: calculatePocketVol,
  NVI_PVI: calculateNviPvi,
  RELVOL_TIME: calculateRelVolTime,
  VR: calculateVr,
}
