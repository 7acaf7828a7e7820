/*
 * Lists the shares, funds and indices that a request selects, one row each, as they stand on the
 * day of the request's clock. `listing` builds the columns that all three have in common, adds
 * those of the class, and then filters by the finished columns. `boardOf` also gives the screener
 * its board.
 */
import { nameOf } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { compactDate } from '#local-services/data/dates.ts'
import { selectInstruments, type Dataset } from '#local-services/data/reference/Dataset.ts'
import { readText } from '#local-services/http/readRequest.ts'
import { statusOn, type Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'

const BOARDS: Record<string, { key: string; name: string }> = {
  'main-board': { key: 'main', name: '主板' },
  chinext: { key: 'chinext', name: '创业板' },
  star: { key: 'star', name: '科创板' },
  bse: { key: 'bse', name: '北交所' },
}
/** Invented companies are at home where they are listed. `connect` is their channel to Hong Kong, "N" for none. */
const HOMES: Record<string, { area: string; connect: string }> = {
  SSE: { area: '上海', connect: 'H' },
  SZSE: { area: '深圳', connect: 'S' },
  BSE: { area: '北京', connect: 'N' },
}

/**
 * A share that is no longer listed stays in the table as "D", and its `delist_date` is the day
 * after its last one. The channel to Hong Kong is given only while a share is listed and not new.
 * Its exchange must have an entry in `HOMES`.
 */
export const stockBasics = listing('cn-stock', (share, isListed) => ({
  symbol: share.displaySymbol.split('.')[0],
  fullname: `${share.names.zh}股份有限公司`,
  enname: share.names.en,
  area: HOMES[share.exchange]!.area,
  industry: share.industry,
  market: boardOf(share).name,
  exchange: share.exchange,
  list_status: isListed ? 'L' : 'D',
  delist_date: isListed ? null : compactDate(share.lastDay + 1),
  is_hs: isListed && !share.isNewListing ? HOMES[share.exchange]!.connect : 'N',
}))

/** Market "E" means exchange-traded, as opposed to over the counter. */
export const fundBasics = listing('cn-etf', (fund) => ({ fund_type: fund.marketGroup, market: 'E', status: 'L' }))

export const indexBasics = listing('cn-index', (index) => ({ category: index.marketGroup, market: index.exchange }))

/**
 * Only for shares, whose `marketGroup` must be a key of `BOARDS`; for other groups the result
 * would be undefined despite its type.
 */
export function boardOf({ marketGroup }: Instrument) {
  return BOARDS[marketGroup]!
}

/** A row for each instrument of a class. Every column is also a filter. */
function listing(assetClass: string, columnsOf: (instrument: Instrument, isListed: boolean) => ReferenceRow): Dataset {
  return (request) => {
    const today = request.market.catalogueAt(request.nowMs).day
    const rows = selectInstruments(request, assetClass).map((instrument): ReferenceRow => ({
      ts_code: instrument.displaySymbol,
      name: nameOf(instrument),
      list_date: compactDate(instrument.listedDay),
      ...columnsOf(instrument, statusOn(instrument, today) !== 'inactive'),
    }))
    // The first row stands for all, so `columnsOf` must give the same columns for every
    // instrument. A parameter that names no column is ignored, and `ts_code` is left to
    // `selectInstruments`.
    const filters = Object.keys(rows[0] ?? {})
      .filter((column) => column !== 'ts_code' && request.query[column])
      .map((column) => ({ column, wanted: upperText(readText(column, request.query[column])) }))
    // Compares whole values, with both sides through `upperText`. Unlike in `marketRows`, commas
    // do not separate alternatives.
    const passes = (row: ReferenceRow) => filters.every(({ column, wanted }) => upperText(row[column]) === wanted)
    return { rows: rows.filter(passes) }
  }
}
