import { lastClose } from '#local-services/data/dates.ts'
import { invalid } from '#local-services/http/Refusal.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { daysOf, readDay, selectInstruments, type Dataset, type DatasetRequest, type DayRange } from './Dataset.ts'

/** The most rows of one request, about 10 MB: the whole market for a quarter, or the full history of a few instruments. */
const MAX_INSTRUMENT_DAYS = 30_000
const DEFAULT_SPAN_DAYS = 365

export interface InstrumentDay {
  market: SimulatedMarket
  instrument: Instrument
  day: Day
  nowMs: number
}

/**
 * A dataset with a row for each instrument and day, newest day first. It takes `ts_code`, and `trade_date` or
 * `start_date` and `end_date`. Without dates it gives the last closed day, or for chosen codes the last year.
 */
export function rowsByDay(assetClass: string, rowOf: (at: InstrumentDay) => ReferenceRow | undefined): Dataset {
  return (request) => {
    const { market, nowMs } = request
    const instruments = selectInstruments(request, assetClass)
    const range = readRange(request)
    const listedSince = Math.min(...instruments.map(({ listedDay }) => listedDay))
    const days = daysOf({
      first: Math.max(range.first, listedSince),
      last: Math.min(range.last, market.catalogueAt(nowMs).day),
    })
    if (days.length * instruments.length > MAX_INSTRUMENT_DAYS) {
      throw invalid(
        `The days from start_date to end_date times the codes of ts_code may be ${MAX_INSTRUMENT_DAYS} at most.`,
      )
    }
    function* rows() {
      for (const day of days.reverse())
        for (const instrument of instruments) yield rowOf({ market, instrument, day, nowMs })
    }
    return { rows: rows(), range }
  }
}

function readRange({ query, market, nowMs }: DatasetRequest): DayRange {
  const day = readDay(query, 'trade_date')
  if (day !== undefined) return { first: day, last: day }
  const [first, last] = [readDay(query, 'start_date'), readDay(query, 'end_date')]
  if (first !== undefined) return { first, last: last ?? market.catalogueAt(nowMs).day }
  const end = last ?? lastClose(tradingScheduleOf({ market: 'SH' }), nowMs).day
  return { first: query['ts_code'] ? end - DEFAULT_SPAN_DAYS : end, last: end }
}
