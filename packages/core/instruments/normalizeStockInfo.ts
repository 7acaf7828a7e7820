/*
 * Turns a loosely shaped instrument record into a `StockInfo` whose code, market and type agree
 * with each other. Fields are read under either of two names, an exchange-first futures symbol is
 * converted, and `identify` then settles the market, the code and the type in that order, since
 * each step builds on the one before. A record whose market or code cannot be settled gives null.
 * Watchlist rows take the same path, but end in a plain fallback instead of null.
 */
import type { AssetType } from '#packages/core/markets/assetType.ts'
import { isEtfCode } from '#packages/core/markets/codes/mainlandInstruments.ts'
import { normalizeAssetType, refineFxAssetType } from '#packages/core/markets/codes/normalizeAssetType.ts'
import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { beforeFirstDot } from '#packages/core/markets/codes/splitSuffix.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { readStockDetails, readTexts, withoutEmptyFields } from './readStockDetails.ts'
import { withNamedExchange } from './spelling/futuresCodes.ts'
import { normalizeCodeForMarket, type CodeStyle } from './spelling/normalizeCodeForMarket.ts'
import { fixedQualifiedCode, hkIndexCode } from './spelling/specialCodes.ts'
import { tqsdkSymbolToCode } from './spelling/tqsdkSymbols.ts'
import type { StockInfo } from './StockInfo.ts'

/**
 * The suffix is required: 000300.SH matches, while a bare 000300 does not and so leaves the market
 * at CSI.
 */
const SHANGHAI_INDEX = /^000\d{3}\.SH$/

type Identity = Pick<StockInfo, 'code' | 'market' | 'type'>

/** What a watchlist stores about an instrument. */
type WatchedInstrument = { symbol: string; tickSize?: number; availabilityStatus?: StockInfo['availabilityStatus'] } & {
  [Field in WatchedField]?: string | null | undefined
}
type WatchedField =
  | 'displaySymbol'
  | 'stockName'
  | 'stockMarket'
  | 'stockType'
  | 'stockKind'
  | 'instrumentId'
  | 'catalogSource'
  | 'marketGroup'
  | 'sessionProfile'

/**
 * Checks and normalises an instrument from a catalogue, stored state, an address, a script or a user. Returns null when
 * `raw` names no instrument.
 */
export function normalizeStockInfo(raw: unknown, options: { codeStyle?: CodeStyle } = {}): StockInfo | null {
  if (!isRecord(raw)) return null
  // An empty first field counts as absent, so a record with an empty `code` and the `symbol` AAPL
  // is read as AAPL.
  const read = (field: string, olderField: string) => trimmedText(raw[field]) || trimmedText(raw[olderField])
  const rawCode = read('code', 'symbol')
  const converted = tqsdkSymbolToCode(rawCode)
  // A converted symbol is spelled with `preserve` whatever style the caller asked for, so that its
  // exchange stays in the code.
  const identity = identify(
    { code: converted ?? rawCode, market: read('market', 'stockMarket'), type: read('type', 'stockType') },
    converted ? 'preserve' : (options.codeStyle ?? 'compact'),
  )
  if (!identity) return null

  const { code, market, type } = identity
  // Falls back to the normalised code, so the name is not empty. Aliases that repeat it are
  // dropped below.
  const name = read('name', 'stockName') || code
  // The details can be spread last because `readStockDetails` returns none of the fields set
  // before it.
  return {
    code,
    ...withoutEmptyFields({
      displaySymbol: trimmedText(raw['displaySymbol']) || (converted ? code : ''),
      tqsdkSymbol: trimmedText(raw['tqsdkSymbol']) || (converted ? rawCode : ''),
    }),
    name,
    ...withoutEmptyFields({
      aliases: readTexts(raw['aliases'] ?? raw['aliasNames']).filter((alias) => alias !== name),
    }),
    market,
    type,
    ...readStockDetails(raw),
  }
}

/** Never returns null, so that a row stays on the user's list even if its code is not recognised. */
export function stockFromWatchlistItem(item: WatchedInstrument): StockInfo {
  const { symbol, displaySymbol, stockType, stockKind, instrumentId, catalogSource, marketGroup } = item
  const name = item.stockName || symbol
  const details = {
    instrumentId,
    catalogSource,
    marketGroup,
    sessionProfile: item.sessionProfile,
    tickSize: item.tickSize,
  }
  const raw = { symbol, displaySymbol, name, stockType, stockKind, ...details }
  // The stored market is tried first. Where it clashes with the code, the second try omits it and
  // the market has to come from the code. The last resort carries only symbol and name.
  const stock: StockInfo = normalizeStockInfo({ ...raw, market: item.stockMarket }, { codeStyle: 'preserve' }) ??
    normalizeStockInfo(raw, { codeStyle: 'preserve' }) ?? { code: symbol, name, market: 'SH', type: 'stock' }
  // Added afterwards so that the status also reaches the last resort, which does not pass through
  // `readStockDetails`.
  return item.availabilityStatus ? { ...stock, availabilityStatus: item.availabilityStatus } : stock
}

function identify(given: Record<keyof Identity, string>, style: CodeStyle): Identity | null {
  // Index codes of Hong Kong are settled before anything else, and the given type is ignored for
  // them.
  const indexCode = hkIndexCode(given.code, given.market)
  if (indexCode) return { code: indexCode, market: 'HK', type: 'index' }

  const givenMarket = normalizeMarketCode(given.market, fixedQualifiedCode(given.code) ?? given.code)
  // Takes the market text as given, because it may name an exchange: AU9999 with SHFE can become
  // AU9999.SHFE, whereas the normalised FUTURES would tell nothing.
  const code = givenMarket && normalizeCodeForMarket(withNamedExchange(given.code, given.market), givenMarket, style)
  if (!code) return null
  // In the `preserve` style a broad CSI index may be spelled with .SH. Its market then becomes SH,
  // so that suffix and market agree.
  const market = givenMarket === 'CSI' && SHANGHAI_INDEX.test(code) ? 'SH' : givenMarket
  return { code, market, type: refineType(normalizeAssetType(given.type), market, code) }
}

/** Older versions stored "stock" for an unknown type, so that value is replaced by the type that the code shows. */
function refineType(type: AssetType, market: MarketCode, code: string): AssetType {
  if (market === 'FX') return refineFxAssetType(code, type)
  // Outside FX a more specific type stands as given, and only "stock" is open to correction.
  if (type !== 'stock') return type
  if (market === 'FUTURES') return 'futures'
  // The code may or may not carry a suffix, depending on the style, so 510300.SH and 510300 are
  // both tested as 510300.
  return isEtfCode(market, beforeFirstDot(code)) ? 'etf' : type
}
