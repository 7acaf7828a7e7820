import { invalid } from '#local-services/http/Refusal.ts'
import { isPublished, tradingDaysBack, type ShareDay, type Steps } from '#local-services/market/days/MarketDays.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { readDay, type Dataset, type DatasetRequest, type DayRange } from './Dataset.ts'

const MAX_RANGE_DAYS = 400
/** Without dates, the last published day is looked for so far back. */
const MAX_DAYS_BACK = 30

export interface PublishedDay {
  market: SimulatedMarket
  day: Day
  nowMs: number
  shares: readonly ShareDay[]
}

/**
 * A dataset about all A-shares at once, whose rows come out at a minute of their day in Beijing, newest day first. It
 * takes `trade_date`, or `start_date` and `end_date`, else it gives the last day that is out. Every column is a filter.
 */
export function marketRows(
  publishedAtMinute: number,
  rowsOn: (at: PublishedDay) => ReferenceRow[] | Steps<ReferenceRow[]>,
): Dataset {
  return (request) => {
    const { market, query, nowMs } = request
    const range = readRange(request, publishedAtMinute)
    const wanted = Object.entries(query).filter(([name]) => !['trade_date', 'start_date', 'end_date'].includes(name))
    const passes = (row: ReferenceRow) =>
      wanted.every(([name, value]) => !(name in row) || upperText(value).split(',').includes(upperText(row[name])))
    function* rows() {
      for (const day of tradingDaysBack(range.first, range.last)) {
        if (!isPublished(day, publishedAtMinute, nowMs)) continue
        const result = rowsOn({ market, day, nowMs, shares: yield* market.days.on(day, nowMs) })
        yield* (Array.isArray(result) ? result : yield* result).filter(passes)
        yield
      }
    }
    return { rows: rows(), range }
  }
}

function readRange({ market, query, nowMs }: DatasetRequest, publishedAtMinute: number): DayRange {
  const today = market.catalogueAt(nowMs).day
  const day = readDay(query, 'trade_date')
  if (day !== undefined) return { first: day, last: day }
  const [first, last = today] = [readDay(query, 'start_date'), readDay(query, 'end_date')]
  if (first !== undefined && last - first > MAX_RANGE_DAYS)
    throw invalid(`end_date may lie ${MAX_RANGE_DAYS} days after start_date at most.`)
  if (first !== undefined) return { first, last }
  const newest = tradingDaysBack(last - MAX_DAYS_BACK, last).find((one) => isPublished(one, publishedAtMinute, nowMs))
  return { first: newest ?? last, last: newest ?? last }
}
