import type { CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { calculateAvwap } from './bands/calculateAvwap.ts'
import { calculateBbp } from './bands/calculateBbp.ts'
import { calculateBbw } from './bands/calculateBbw.ts'
import { calculateBoll } from './bands/calculateBoll.ts'
import { calculateEnvelope } from './bands/calculateEnvelope.ts'
import { calculateKeltner } from './bands/calculateKeltner.ts'
import { calculateMac } from './bands/calculateMac.ts'
import { calculateNadaraya } from './bands/calculateNadaraya.ts'
import { calculateStarc } from './bands/calculateStarc.ts'
import { calculateStdErrBands } from './bands/calculateStdErrBands.ts'
import { calculateChandelier } from './levels/calculateChandelier.ts'
import { calculateDonchian } from './levels/calculateDonchian.ts'
import { calculatePriceChannel } from './levels/calculatePriceChannel.ts'
import { calculateWeekHighLow } from './levels/calculateWeekHighLow.ts'
import { calculateAtr } from './measures/calculateAtr.ts'

export const bandCalculators: CalculatorGroup = {
  BOLL: calculateBoll,
  ATR: calculateAtr,
  KELTNER: calculateKeltner,
  ENVELOPE: calculateEnvelope,
  PRICECHANNEL: calculatePriceChannel,
  DONCHIAN: calculateDonchian,
  BBW: calculateBbw,
  BBP: calculateBbp,
  STARC: calculateStarc,
  CHANDELIER: calculateChandelier,
  STDERRBANDS: calculateStdErrBands,
  WEEKHIGHLOW: calculateWeekHighLow,
  NADARAYA: calculateNadaraya,
  AVWAP: calculateAvwap,
  MAC: calculateMac,
}
