/*
 * Keeps the chosen instrument in the query of an address. Reading needs a code and takes the
 * details as optional; writing and removing return a new address as text and navigate nowhere. All
 * three share the same keys, so no detail of an earlier symbol stays behind.
 */
import { normalizeAssetType } from '#packages/core/markets/codes/normalizeAssetType.ts'
import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { withoutEmptyFields } from './readStockDetails.ts'
import type { StockInfo } from './StockInfo.ts'

const CODE_KEY = 'symbol'
const DETAIL_KEYS = ['name', 'market', 'type', 'instrumentId'] as const
const MAX_NAME_LENGTH = 100
/**
 * At most 128 characters. An id of another form is dropped, and the rest of the symbol is still
 * read.
 */
const INSTRUMENT_ID = /^[a-z\d][a-z\d.-]{0,127}$/i

type UrlSymbol = Pick<StockInfo, 'code'> & Partial<Pick<StockInfo, (typeof DETAIL_KEYS)[number]>>

export function readSymbolFromUrl(location: { search: string }): UrlSymbol | null {
  const query = new URLSearchParams(location.search)
  const read = (key: string) => trimmedText(query.get(key))
  const code = read(CODE_KEY)
  if (!code) return null
  return {
    code,
    ...withoutEmptyFields({
      name: read('name').slice(0, MAX_NAME_LENGTH),
      market: normalizeMarketCode(read('market'), code) ?? undefined,
      type: read('type') ? normalizeAssetType(read('type')) : undefined,
      instrumentId: INSTRUMENT_ID.exec(read('instrumentId'))?.[0],
    }),
  }
}

/** The address from its path on, with the symbol replaced and all other parameters kept. */
export function writeSymbolToUrl(
  location: { pathname: string; search: string; hash: string },
  symbol: UrlSymbol | string,
): string {
  // A bare code has no details, so the loop deletes those in the address: writing TSLA over
  // ?symbol=AAPL&market=US leaves ?symbol=TSLA.
  const record: UrlSymbol = typeof symbol === 'string' ? { code: symbol } : symbol
  const query = new URLSearchParams(location.search)
  query.set(CODE_KEY, record.code)
  for (const key of DETAIL_KEYS) {
    const value = record[key]
    if (value) query.set(key, value)
    else query.delete(key)
  }
  return `${location.pathname}?${query.toString()}${location.hash}`
}

export function removeSymbolFromUrl(location: { pathname: string; search: string; hash: string }): string {
  const query = new URLSearchParams(location.search)
  for (const key of [CODE_KEY, ...DETAIL_KEYS]) query.delete(key)
  // The question mark stays only when other parameters do: ?symbol=AAPL leaves the bare path,
  // ?symbol=AAPL&tab=news leaves ?tab=news.
  return `${location.pathname}${query.size > 0 ? '?' : ''}${query.toString()}${location.hash}`
}
