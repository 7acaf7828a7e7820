// How the catalogue is asked for an instrument, and which of its rows a text names.
import { normalizeInstrumentId } from '#packages/core/instruments/instrumentId.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { isAShareMarket, normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { lowerText, trimmedText } from '#packages/core/records/trimmedText.ts'
import type { CatalogInstrument } from '#packages/core/wire/catalogue.ts'

/** A `StockInfo` fits, and so does a record with nothing but a code or an identifier. */
export interface InstrumentIdentity {
  instrumentId?: string | null | undefined
  code?: string | undefined
  displaySymbol?: string | undefined
  market?: string | null | undefined
  type?: string | undefined
  availabilityStatus?: string | undefined
}

/** Region, asset class, venue and code. The code may hold further points, as `brk.a-us` does. */
const INSTRUMENT_ID = /^(?:cn|hk|global)\.[a-z][a-z-]*\.[a-z\d-]+\.[a-z\d][\w.&-]*$/
const HK_STOCK_CODE = /^\d{1,4}\.HK$/
const HK_STOCK_CODE_LENGTH = '00700.HK'.length

const LISTED_TYPES = ['stock', 'etf', 'index']
const FX_ASSET_CLASSES: Record<string, string> = { forex: 'fx', crypto: 'crypto-spot' }

/** The ways in which a text can name a row, the most binding first. */
const SPELLINGS: ((row: CatalogInstrument) => string[])[] = [
  (row) => [row.instrumentId, row.displaySymbol],
  (row) => [...row.aliases, row.name, ...Object.values(row.localizedNames)],
]

export function isCanonicalInstrumentId(value: unknown): value is string {
  return INSTRUMENT_ID.test(lowerText(value))
}

/** Returns the record's symbol as the catalogue writes it, or the empty text when the record has none. */
export function instrumentLookupOf({ displaySymbol, code, market }: InstrumentIdentity): string {
  const lookup = toQualifiedCode({ code: trimmedText(displaySymbol) || code, market })
  return HK_STOCK_CODE.test(lookup) ? lookup.padStart(HK_STOCK_CODE_LENGTH, '0') : lookup
}

export function catalogAssetClassOf({ market: marketText, code, type = 'stock' }: InstrumentIdentity): string | null {
  const market = normalizeMarketCode(marketText, code)
  if (!market) return null
  if (market === 'FUTURES') return 'cn-futures'
  if (market === 'CSI') return 'cn-index'
  if (market === 'FX') return FX_ASSET_CLASSES[type] ?? null
  return LISTED_TYPES.includes(type) ? `${isAShareMarket(market) ? 'cn' : market.toLowerCase()}-${type}` : null
}

/** Returns the one row that the lookup names outright. A search also finds rows that merely resemble it. */
export function pickCatalogMatch(
  rows: readonly CatalogInstrument[],
  lookup: string,
): CatalogInstrument | 'not_found' | 'ambiguous' {
  const text = normalizeInstrumentId(lookup)
  for (const spellingsOf of SPELLINGS) {
    const [match, another] = rows.filter((row) => spellingsOf(row).some((spelling) => lowerText(spelling) === text))
    if (match) return another ? 'ambiguous' : match
  }
  return 'not_found'
}
