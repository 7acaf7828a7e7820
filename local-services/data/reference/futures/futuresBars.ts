// How the tables of futures find their contracts, and read the bars up to a day.
import { readDay, type DatasetRequest } from '#local-services/data/reference/Dataset.ts'
import { invalid } from '#local-services/http/Refusal.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { normalizeFuturesExchange } from '#packages/core/markets/futures/futuresExchanges.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import type { BarInterval } from '#packages/core/wire/bars.ts'

const MAX_SPAN_DAYS = 400
const DEFAULT_SPAN_DAYS = 90

/** Also finds an exchange's other spelling, such as RB9999.SHFE. */
export function findFuture({ market, nowMs }: DatasetRequest, symbol: string): Instrument | undefined {
  const [contract, exchange = ''] = symbol.split('.')
  const found = market.catalogueAt(nowMs).findBySymbol(`${contract}.${normalizeFuturesExchange(exchange)}`)
  return found?.futures && found
}

export function barsUpTo(
  { market, nowMs }: DatasetRequest,
  instrument: Instrument,
  interval: BarInterval,
  limit: number,
  day?: Day,
) {
  const beforeMs = day === undefined ? undefined : instrument.schedule.dailyBarTime(day + 1)
  return market.bars(instrument, { interval, limit, nowMs, ...(beforeMs !== undefined && { beforeMs }) }).bars
}

/** The closed days from `start_date` to `end_date`, oldest first, each with the one before. */
export function dailyBars(request: DatasetRequest, instrument: Instrument) {
  const { market, query, nowMs } = request
  const last = readDay(query, 'trade_date') ?? readDay(query, 'end_date') ?? market.catalogueAt(nowMs).day
  const first = readDay(query, 'trade_date') ?? readDay(query, 'start_date') ?? last - DEFAULT_SPAN_DAYS
  if (last - first > MAX_SPAN_DAYS) throw invalid(`end_date may lie ${MAX_SPAN_DAYS} days after start_date at most.`)
  const bars = barsUpTo(request, instrument, '1d', last - first + 2, last)
  return bars.flatMap((bar, i) => {
    const day = instrument.schedule.dayOfDailyBar(bar.startMs)
    return bar.isFinal && i > 0 && day >= first ? [{ day, bar, before: bars[i - 1]! }] : []
  })
}
