import type { DayReport } from './readDay.ts'

/** The money that flowed into a stock on a day, in whole yuan: what buyers took, less what sellers gave. */
export function netFlowOf({ turnover, boughtTurnover }: DayReport): number {
  return 2 * boughtTurnover - turnover
}
