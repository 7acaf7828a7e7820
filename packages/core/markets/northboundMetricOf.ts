import { dayOfDate, dayOfDateKey } from './zones/days.ts'

/** From this day the exchanges tell only how much the northbound channel traded, not what it bought and sold. */
const NET_FLOWS_ENDED = dayOfDate(2024, 8, 19)

/** What the northbound figure of a trade date means. The date is written YYYYMMDD or YYYY-MM-DD. */
export function northboundMetricOf(tradeDate: string): 'net_flow' | 'turnover' {
  return dayOfDateKey(tradeDate) < NET_FLOWS_ENDED ? 'net_flow' : 'turnover'
}
