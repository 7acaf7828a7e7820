/*
 * Sorts an instrument into a broad asset family, trusting the most explicit evidence first. A
 * known kind wins over a known asset type, then futures are split by market or symbol, then an
 * exchange market decides. Only when these say nothing is the symbol's own text examined, and
 * "unknown" is the last resort.
 */
import { CRYPTO_BASE_SYMBOLS } from '#packages/core/markets/codes/cryptoSymbols.ts'
import { isFuturesSymbol } from '#packages/core/markets/codes/futuresSymbols.ts'
import { pairBaseOf, SPOT_COMMODITY_BASES } from '#packages/core/markets/codes/normalizeAssetType.ts'
import {
  isCnMarketCode,
  isFuturesMarketCode,
  normalizeMarketCode,
} from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { invertGroups } from '#packages/core/records/invertGroups.ts'
import { lowerText, upperText } from '#packages/core/records/trimmedText.ts'

/** "us" stands for everything that trades on an exchange with sessions, whatever its country. */
type AssetFamily = 'crypto' | 'forex' | 'commodity' | 'us' | 'unknown'

const FAMILY_BY_KIND = invertGroups({
  crypto: ['crypto', 'crypto-spot', 'usd-m-perp', 'equity-perp', 'commodity-perp', 'index-perp'],
  forex: ['forex'],
  commodity: ['otc-spot', 'cme-futures'],
  us: ['etf', 'us-stock'],
})
const FAMILY_BY_TYPE = invertGroups({
  crypto: ['crypto'],
  forex: ['forex', 'fx'],
  commodity: ['commodity'],
  us: 'stock a_share equity index indices benchmark etf fund lof mutual_fund bond cbond debt'.split(' '),
})
const COMMODITY_CODES = new Set([...SPOT_COMMODITY_BASES, ...'GC1 SI1 HG1 CL1 HO1 NG1 ZC1 ZS1 ZW1'.split(' ')])
const COIN_PREFIX_LENGTHS = [4, 3, 2]

export function classifyAssetFamily(
  instrument: Partial<Record<'assetType' | 'market' | 'symbol' | 'kind', unknown>>,
): AssetFamily {
  const { market, symbol } = instrument
  const assetType = lowerText(instrument.assetType)
  const named = FAMILY_BY_KIND.get(lowerText(instrument.kind)) ?? FAMILY_BY_TYPE.get(assetType)
  if (named) return named
  if (assetType === 'futures') return isFuturesMarketCode(market) || isFuturesSymbol(symbol) ? 'us' : 'commodity'
  // A missing or unrecognised market code counts as FX, which proves nothing, so the symbol has to
  // decide.
  const isExchangeMarket = isCnMarketCode(market) || (normalizeMarketCode(market) ?? 'FX') !== 'FX'
  return isExchangeMarket ? 'us' : classifySymbolFamily(upperText(symbol))
}

function classifySymbolFamily(symbol: string): AssetFamily {
  const base = pairBaseOf(symbol)
  // A pair is judged by its base alone, and a base that is neither coin nor commodity makes it
  // forex: EUR/USD ends there.
  if (base !== null) return CRYPTO_BASE_SYMBOLS.has(base) ? 'crypto' : COMMODITY_CODES.has(base) ? 'commodity' : 'forex'
  if (COMMODITY_CODES.has(symbol)) return 'commodity'
  // The symbol must be longer than the prefix, so a coin code does not match itself, only
  // something that follows it.
  const beginsWithCoin = (length: number) => symbol.length > length && CRYPTO_BASE_SYMBOLS.has(symbol.slice(0, length))
  return COIN_PREFIX_LENGTHS.some(beginsWithCoin) ? 'crypto' : 'unknown'
}
