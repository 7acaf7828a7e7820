import type { Query } from '#local-services/http/readRequest.ts'
import { invalid } from '#local-services/http/Refusal.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'

export interface DatasetRequest {
  market: SimulatedMarket
  query: Query
  nowMs: number
}

/** A range of days, including both ends. */
export interface DayRange {
  first: Day
  last: Day
}

interface Table {
  /** A long table works each row out when it is asked for, and gives undefined where a step found no row. */
  rows: Iterable<ReferenceRow | undefined>
  range?: DayRange
}

export type Dataset = (request: DatasetRequest) => Table

/** The instruments of a class; of those, the ones that `ts_code` lists, if it is given. */
export function selectInstruments({ market, query, nowMs }: DatasetRequest, assetClass: string): Instrument[] {
  const codes = query['ts_code'] ? new Set(query['ts_code'].split(',').map(upperText)) : undefined
  return market
    .catalogueAt(nowMs)
    .ofClass(assetClass)
    .filter(({ displaySymbol }) => codes?.has(displaySymbol) ?? true)
}

export function readDay(query: Query, name: string): Day | undefined {
  const text = query[name]
  if (!text) return undefined
  const day = dayOfDateKey(text)
  if (Number.isNaN(day)) throw invalid(`${name} must be a date, written YYYYMMDD.`)
  return day
}

/** Returns the days of the range, oldest first. */
export function daysOf({ first, last }: DayRange): Day[] {
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => first + i)
}
