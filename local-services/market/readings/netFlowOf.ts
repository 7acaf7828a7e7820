import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { hashText, mix, uniform } from '#local-services/market/random.ts'
import type { DayReport } from './readDay.ts'

const MAX_SHARE_OF_TURNOVER = 0.15
/** A move of this size draws the largest flow. */
const FULL_MOVE = 0.03
/** The part of a flow that has nothing to do with the day's move. */
const CHANCE = 0.25

/** The money that flowed into a stock on a day, in whole yuan. It mostly has the sign of the day's change. */
export function netFlowOf(seed: number, { instrumentId }: Instrument, report: DayReport): number {
  const move = Math.tanh((report.close / report.previousClose - 1) / FULL_MOVE)
  const chance = 2 * uniform(mix(hashText(`flow:${instrumentId}`), seed), report.day) - 1
  return Math.trunc(report.turnover * MAX_SHARE_OF_TURNOVER * ((1 - CHANCE) * move + CHANCE * chance))
}
