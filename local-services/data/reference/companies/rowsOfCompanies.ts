/*
 * Turns a function that makes one company's rows into a whole dataset. It reads the codes and the
 * limit from the query, finds each company in the catalogue of the moment, and passes it on with
 * its books. The limit and the `ts_code` column are handled here, so `rowsOf` needs only to yield
 * its rows newest first.
 */
import type { Dataset } from '#local-services/data/reference/Dataset.ts'
import { readTexts, readWhole } from '#local-services/http/readRequest.ts'
import { invalid } from '#local-services/http/Refusal.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { booksOf, type Books } from '#local-services/market/companies/Books.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'

const MAX_CODES = 20
/** More than any company has. */
const MAX_ROWS = 1000

export interface CompanyRequest {
  company: Instrument
  books: Books
  market: SimulatedMarket
  nowMs: number
}

/**
 * A dataset about chosen companies, newest row first. It takes `ts_code`, and `limit` for the newest rows of each. A
 * code that names no company has no rows.
 */
export function rowsOfCompanies(
  rowsOf: (request: CompanyRequest) => Iterable<ReferenceRow>,
  isCovered = (_company: Instrument) => true,
): Dataset {
  // A bad query throws at once, while the rows are made only as they are read, because `rows` is a
  // generator.
  return ({ market, query, nowMs }) => {
    if (!query['ts_code']) throw invalid('ts_code is needed.')
    const codes = readTexts('ts_code', query['ts_code'].split(','), MAX_CODES)
    const limit = readWhole('limit', query['limit'], 1, MAX_ROWS) ?? MAX_ROWS
    const catalogue = market.catalogueAt(nowMs)
    function* rows() {
      // The Set keeps a code that is given twice from repeating its rows.
      for (const code of new Set(codes)) {
        const company = catalogue.findBySymbol(code)
        if (!company?.sharesOutstanding || !isCovered(company)) continue
        let count = 0
        for (const row of rowsOf({ company, books: booksOf(company), market, nowMs })) {
          // With a limit of 2, the third row raises the count to 3 and ends the loop unsent.
          if (++count > limit) break
          yield { ts_code: company.displaySymbol, ...row }
        }
        yield undefined
      }
    }
    return { rows: rows() }
  }
}

export function isMainland({ assetClass }: Instrument): boolean {
  return assetClass === 'cn-stock'
}
