/*
 * Turns the query of a bars request into a checked `BarsRequest`, with defaults for what is left
 * out. The interval is checked before the instrument is looked up, so a request that is wrong in
 * both gets the 400 and not the 404.
 */
import { readChoice, readText, readWhole, type Query } from '#local-services/http/readRequest.ts'
import { notFound, Refusal } from '#local-services/http/Refusal.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { ADJUSTMENTS, isBarInterval, MAX_BARS_PER_PAGE, type Adjustment } from '#packages/core/wire/bars.ts'
import type { Series } from './Series.ts'

const DEFAULT_LIMIT = 500

/** The newest `limit` bars that start from `fromMs` up to, not including, `beforeMs`. */
export interface BarsRequest {
  series: Series
  adjustment: Adjustment
  prepost: boolean
  fromMs: number
  beforeMs: number
  limit: number
}

export function readBarsRequest(query: Query, catalogue: Catalogue): BarsRequest {
  const instrumentId = readText('instrument_id', query['instrument_id'])
  const interval = readText('interval', query['interval'])
  if (!isBarInterval(interval)) throw new Refusal(400, 'unsupported_timeframe', `There are no ${interval} bars.`)
  const instrument = catalogue.find(instrumentId)
  if (!instrument) throw notFound(`instrument ${instrumentId}`)
  // `to_ms` includes its own instant and `beforeMs` does not, hence the 1 added below. With
  // `to_ms` 1000 and no `before_ms` the bound is 1001, and with `before_ms` 900 it is 900. Without
  // either it stays infinite.
  const toMs = readWhole('to_ms', query['to_ms']) ?? Infinity
  return {
    series: { instrument, instrumentId, interval },
    adjustment: readChoice('adjustment', query['adjustment'] ?? 'raw', ADJUSTMENTS),
    prepost: readChoice('prepost', query['prepost'] ?? 'false', ['true', 'false']) === 'true',
    fromMs: readWhole('from_ms', query['from_ms']) ?? 0,
    beforeMs: Math.min(readWhole('before_ms', query['before_ms']) ?? Infinity, toMs + 1),
    limit: readWhole('limit', query['limit'], 1, MAX_BARS_PER_PAGE) ?? DEFAULT_LIMIT,
  }
}
