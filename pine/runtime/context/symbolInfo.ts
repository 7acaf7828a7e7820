// What a script learns about its instrument through `syminfo.*`. The host names the instrument only briefly; the rest
// comes from the defaults of its market.
import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { EDITION_COUNTRY_STOCK_MARKETS } from '#packages/core/markets/edition.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import { MARKET_CURRENCIES } from '#packages/core/markets/marketCurrencies.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { defaultSessionString } from '#packages/core/markets/sessions/sessionString.ts'
import { marketTimeZoneForMarket } from '#packages/core/markets/zones/marketTimeZone.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import type { PineSymbolInfo } from '#pine/PineExecuteOptions.ts'

interface MarketSymbolDefaults {
  currency: string
  basecurrency: string
  mintick: number
  pointvalue: number
  volumetype: 'base' | 'tick'
}

interface ResolvedSymbolInfo extends MarketSymbolDefaults {
  session: string
  timezone: string
  pricescale: number
  minmove: number
}

/** Each field is the `syminfo` variable of the same name. */
export interface ScriptSymbol extends ResolvedSymbolInfo {
  ticker: string
  tickerid: string
  root: string
  prefix: string
  type: string
  description: string
  minmove2: number
}

const DEFAULT_MINTICK = 0.01
const FOREX_MINTICK = 0.00001
const FUND_MINTICK = 0.001
/** Here ETFs and bonds are quoted in `FUND_MINTICK`. */
const FUND_TICK_MARKETS: ReadonlySet<MarketCode> = new Set(['SH', 'SZ', 'BJ', 'CSI', 'HK'])

/** The usual price steps. That of FX is for the shares that it lists, and not for its pairs. */
const MARKET_MINTICKS: Record<MarketCode, number> = {
  SH: DEFAULT_MINTICK,
  SZ: DEFAULT_MINTICK,
  BJ: DEFAULT_MINTICK,
  CSI: DEFAULT_MINTICK,
  HK: DEFAULT_MINTICK,
  US: DEFAULT_MINTICK,
  JP: 1,
  KR: 1,
  IN: 0.05,
  TW: DEFAULT_MINTICK,
  FUTURES: DEFAULT_MINTICK,
  FX: DEFAULT_MINTICK,
}

export function describeScriptSymbol(info: PineSymbolInfo = {}): ScriptSymbol {
  const { ticker = '', tickerId, prefix = '', type = 'stock', description = '' } = info
  const symbol = {
    ...resolvePineSymbolInfo(info.market, ticker || undefined, type),
    ticker,
    tickerid: tickerId || ticker,
    root: ticker,
    prefix,
    type,
    description,
    minmove2: 0,
  }
  setMintick(symbol, info.mintick)
  return symbol
}

/** Undefined for a pair or a future whose own tick the host has not named: the usual one fits few of them. */
export function knownMintickOf({ market, type, mintick }: PineSymbolInfo, symbol: ScriptSymbol): number | undefined {
  const isUsual = market !== undefined && type !== 'crypto' && type !== 'futures'
  return isUsual || positiveOr(mintick, 0) > 0 ? symbol.mintick : undefined
}

/** A tick that is not above 0 changes nothing. */
export function setMintick(symbol: ResolvedSymbolInfo, mintick: number | undefined): void {
  symbol.mintick = positiveOr(mintick, symbol.mintick)
  symbol.pricescale = priceScaleOf(symbol.mintick)
}

/** Without a market the trading hours are unknown, and there is no instrument. */
export function sessionInstrumentOf(info: PineSymbolInfo = {}): SessionInstrument | undefined {
  const { ticker, tickerId, market, type, sessionProfile } = info
  return market || sessionProfile ? { symbol: ticker || tickerId, market, type, sessionProfile } : undefined
}

export function resolvePineSymbolInfo(market?: string, symbol?: string, assetType?: string): ResolvedSymbolInfo {
  const code = normalizeMarketCode(market) ?? 'SH'
  const defaults = marketSymbolDefaults(code, symbol, assetType)
  const isFund = FUND_TICK_MARKETS.has(code) && (assetType === 'etf' || assetType === 'bond')
  const mintick = isFund ? FUND_MINTICK : defaults.mintick
  return {
    ...defaults,
    session: defaultSessionString(code, symbol, assetType),
    timezone: marketTimeZoneForMarket(code),
    mintick,
    pricescale: priceScaleOf(mintick),
    minmove: 1,
  }
}

function marketSymbolDefaults(code: MarketCode, symbol?: string, assetType?: string): MarketSymbolDefaults {
  if (code === 'FX' && assetType !== 'stock') return pairDefaults(symbol, assetType)
  // Where the edition doesn't offer Taiwan's market, scripts see its shares in yuan.
  const isInYuan = code === 'TW' && !EDITION_COUNTRY_STOCK_MARKETS.has(code)
  const currency = isInYuan ? 'CNY' : MARKET_CURRENCIES[code]
  return { currency, basecurrency: currency, mintick: MARKET_MINTICKS[code], pointvalue: 1, volumetype: 'base' }
}

function pairDefaults(symbol = '', assetType = 'forex'): MarketSymbolDefaults {
  const { base, quote } = splitPairSymbol(symbol)
  const currency = quote ?? 'USD'
  const common = { currency, mintick: DEFAULT_MINTICK, pointvalue: 1 }
  if (assetType === 'crypto') return { ...common, basecurrency: base ?? currency, volumetype: 'base' }
  if (assetType === 'futures') return { ...common, basecurrency: currency, volumetype: 'base' }
  const mintick = assetType === 'forex' ? FOREX_MINTICK : DEFAULT_MINTICK
  return { ...common, basecurrency: base ?? 'USD', mintick, volumetype: 'tick' }
}

/** "BTC/USDT.X" has the base BTC and the quote USDT. */
function splitPairSymbol(symbol: string): { base?: string; quote?: string } {
  const [, base, quote] = /^([^/]*)(?:\/([^.]*))?/.exec(symbol.trim().toUpperCase())!
  return { base: base || undefined, quote: quote || undefined }
}

function priceScaleOf(mintick: number): number {
  return Math.max(1, Math.round(1 / mintick))
}
