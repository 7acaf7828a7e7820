// What a chart needs to know of an instrument: its hours, its time zone and its smallest price step.
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import { quotedDecimals } from '#packages/core/instruments/prices/quotedDecimals.ts'
import {
  priceScaleOfTick,
  resolvePriceScale,
  type PriceScale,
} from '#packages/core/instruments/prices/resolvePriceScale.ts'
import { normalizeCodeForMarket } from '#packages/core/instruments/spelling/normalizeCodeForMarket.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { AssetType } from '#packages/core/markets/assetType.ts'
import {
  isCnIndexInstrument,
  isConvertibleBondCode,
  isEtfCode,
} from '#packages/core/markets/codes/mainlandInstruments.ts'
import { refineFxAssetType } from '#packages/core/markets/codes/normalizeAssetType.ts'
import {
  isAShareMarket,
  marketFromSymbol,
  normalizeMarketCode,
} from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { beforeFirstDot } from '#packages/core/markets/codes/splitSuffix.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import { defaultSessionString } from '#packages/core/markets/sessions/sessionString.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { BAR_INTERVALS } from '#packages/core/wire/bars.ts'
import { isTimeframeSupported } from './isTimeframeSupported.ts'

const SLASHED_PAIR = /^[A-Z\d_]+\/[A-Z\d_]+$/
const CURRENCY = 'USD|EUR|GBP|JPY|CNH|CNY|AUD|CAD|CHF|NZD|HKD|SGD|XAU|XAG'
/**
 * The lookahead refuses a currency paired with itself: EURUSD matches, USDUSD does not.
 */
const JOINED_PAIR = new RegExp(`^(${CURRENCY})(?!\\1)(?:${CURRENCY})$`)
const SHANGHAI_INDEX_AS_CSI = /^(000\d{3})\.CSI$/

/**
 * One price step is minmov / pricescale, both of which come from PriceScale.
 */
export interface ChartSymbolInfo extends StockInfo, PriceScale {
  /** The trading hours, such as "0930-1130,1300-1500". */
  session: string
  timezone: string
  hasIntraday: boolean
  supportedResolutions: string[]
  volumePrecision: 0
  dataStatus: string
}

/** Returns null for a text that shows no market. A bare ticker such as AAPL is one of those. */
export function parseSymbolText(text: string): { code: string; market: MarketCode } | null {
  const trimmed = text.trim()
  const upper = trimmed.toUpperCase()
  const market = marketFromSymbol(trimmed)
  // Pairs and loosely written suffixes get a turn only when the symbol reader finds no market.
  // Code taken from a dotted text keeps its letter case here, while a pair is returned in
  // capitals.
  if (!market) {
    if (SLASHED_PAIR.test(upper) || JOINED_PAIR.test(upper)) return { code: upper, market: 'FX' }
    const [code, marketText, ...rest] = trimmed.split('.')
    const named = normalizeMarketCode(marketText)
    // A second dot leaves something in "rest", so A.B.C gives null, as does a text with nothing
    // before its dot.
    return code && named && rest.length === 0 ? { code, market: named } : null
  }
  // Has to precede the general path, which would keep the market found for the suffix: 000300.CSI
  // becomes 000300 in SH.
  const shanghaiIndex = SHANGHAI_INDEX_AS_CSI.exec(upper)?.[1]
  if (shanghaiIndex) return { code: shanghaiIndex, market: 'SH' }
  const code = normalizeCodeForMarket(trimmed, market, 'compact')
  return code ? { code, market } : null
}

export function inferInstrumentType(code: string, market: MarketCode): AssetType {
  if (market === 'FUTURES') return 'futures'
  // This market holds more than currencies: ETH/BTC comes out as crypto.
  if (market === 'FX') return refineFxAssetType(code, 'forex')
  if (market === 'CSI') return 'index'
  if (!isAShareMarket(market)) return 'stock'
  const base = beforeFirstDot(code)
  // The market has to go with the digits: 000300 in SH is an index, whereas 000001 in SZ is a
  // stock. Bonds are recognised by code alone and are tried before funds; what matches nothing is
  // a stock.
  if (market !== 'BJ' && isCnIndexInstrument(market, base)) return 'index'
  return isConvertibleBondCode(base) ? 'bond' : isEtfCode(market, base) ? 'etf' : 'stock'
}

/** The record of an instrument of which only the code is known. */
export function buildSymbolInfo(code: string, market: MarketCode): ChartSymbolInfo {
  // The code stands in for the name. The record has no tick, so its price step is derived from
  // market, code and type.
  return withChartFields({ code, name: code, market, type: inferInstrumentType(code, market) }, 'endofday')
}

export function buildChartSymbolInfo(stock: StockInfo, dataStatus = 'endofday'): ChartSymbolInfo {
  // A record that cannot be normalized is used as it came.
  return withChartFields(normalizeStockInfo(stock, { codeStyle: 'compact' }) ?? stock, dataStatus)
}

/** The record's own tick where it has one. Otherwise the step of its kind, but never coarser than it is quoted. */
function priceScaleOf({ market, code, type, tickSize }: StockInfo): PriceScale {
  // A tick of 0 counts as none, so it never reaches the conversion.
  if (tickSize) return priceScaleOfTick(tickSize)
  const scale = resolvePriceScale(market, code, type)
  const pricescale = 10 ** quotedDecimals(market, code)
  // Three quoted decimals give 10 ** 3 = 1000, which beats a kind's scale of 100 and makes the
  // step 1 / 1000. On a tie the kind's scale stays, and with it a minmov other than 1, such as the
  // 2 in 2 / 10.
  return pricescale > scale.pricescale ? { minmov: 1, pricescale } : scale
}

function withChartFields(stock: StockInfo, dataStatus: string): ChartSymbolInfo {
  // Worked out first because hasIntraday depends on it: an instrument with no 1m bars, or with an
  // empty list like the bond 113050.SH, has no intraday chart.
  const supportedResolutions = BAR_INTERVALS.filter((timeframe) => isTimeframeSupported(stock, timeframe))
  return {
    ...stock,
    session: defaultSessionString(stock.market, stock.code, stock.type),
    timezone: marketTimeZone(stock),
    ...priceScaleOf(stock),
    hasIntraday: supportedResolutions.includes('1m'),
    supportedResolutions,
    volumePrecision: 0,
    dataStatus,
  }
}
