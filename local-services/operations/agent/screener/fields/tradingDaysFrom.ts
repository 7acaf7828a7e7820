import { MAINLAND } from '#local-services/market/days/MarketDays.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'

interface DaySpan {
  first: Day
  last: Day
}

/** All stocks of a market ask for the same few spans. */
const known = new LruMap<string, DaySpan>(50)

/** So many trading days of the mainland: those up to a day, itself included, or those after it. */
export function tradingDaysFrom(day: Day, days: number, side: 'past' | 'next'): DaySpan {
  const key = `${day} ${days} ${side}`
  let span = known.get(key)
  if (!span) {
    const others = side === 'past' ? days - 1 : days
    let end = day
    for (let i = 0; i < others; i++)
      end = side === 'past' ? MAINLAND.previousTradingDay(end) : MAINLAND.nextTradingDay(end)
    span = side === 'past' ? { first: end, last: day } : { first: day + 1, last: end }
    known.set(key, span)
  }
  return span
}
