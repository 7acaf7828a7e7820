/*
 * Turns a stock, a timeframe and a bar count into the request that the page loader reads from, and
 * decides which price adjustment that request really gets. buildCandleRequest copies the
 * identifying fields through requestedInstrumentOf and adds the page options that are set. From
 * such a request, sessionInstrumentOf takes the part that trading sessions are looked up by, and
 * resolveEffectiveAdjustment weighs the wish against the instrument. The functions keep no state
 * between calls.
 */
import { isCanonicalInstrumentId } from '#market-data/instruments/instrumentLookup.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { isAShareMarket } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import type { Adjustment } from '#packages/core/wire/bars.ts'
import type { DataPlane } from './BarsPage.ts'

/**
 * Matched against a lower-cased id, hence no i flag. The closing dot keeps a longer type name that
 * merely starts with "stock" or "etf" from matching.
 */
const MAINLAND_ADJUSTABLE_ID = /^cn\.(?:stock|etf)\./
const US_ADJUSTABLE_ID = /^global\.us-(?:stock|etf)\./
const A_SHARE_SYMBOL = /^\d{6}\.(?:SH|SZ|BJ)$/i

/** Forward-adjusted, backward-adjusted or unadjusted prices. The service calls the last "raw", the caches "none". */
export type PriceAdjustment = Adjustment | 'none'

export interface PageOptions {
  prepost?: boolean | undefined
  adjust?: PriceAdjustment | undefined
  /** Only bars that start before this time are returned. */
  to?: number | undefined
  dataPlane?: DataPlane | undefined
}

type CopiedField =
  | 'instrumentId'
  | 'displaySymbol'
  | 'kind'
  | 'productType'
  | 'sessionProfile'
  | 'catalogSource'
  | 'klineSource'
  | 'adjustmentSupported'

interface RequestedInstrument extends Pick<StockInfo, CopiedField> {
  /** The qualified code, which is also what log lines call the instrument. */
  symbol: string
  market?: string
  assetType?: string
}

/** What the page loader is asked for. */
export interface CandleRequest extends RequestedInstrument, PageOptions {
  timeframe: string
  /** The number of bars, including the forming one. */
  countBack: number
  signal?: AbortSignal | undefined
}

export function buildCandleRequest(
  stock: StockInfo,
  timeframe: string,
  countBack: number,
  signal: AbortSignal | undefined,
  { prepost, adjust, to, dataPlane }: PageOptions = {},
): CandleRequest {
  // Options that are off or empty leave no key behind. The time is compared with undefined
  // instead, so that a "to" of 0 still counts as a limit.
  return {
    ...requestedInstrumentOf(stock),
    timeframe,
    countBack,
    signal,
    ...(prepost && { prepost }),
    ...(adjust && { adjust }),
    ...(to !== undefined && { to }),
    ...(dataPlane && { dataPlane }),
  }
}

export function requestedInstrumentOf(stock: StockInfo): RequestedInstrument {
  return {
    instrumentId: stock.instrumentId,
    symbol: toQualifiedCode(stock),
    displaySymbol: stock.displaySymbol,
    market: stock.market,
    assetType: stock.type,
    kind: stock.kind,
    productType: stock.productType,
    sessionProfile: stock.sessionProfile,
    catalogSource: stock.catalogSource,
    klineSource: stock.klineSource,
    adjustmentSupported: stock.adjustmentSupported,
  }
}

export function sessionInstrumentOf({
  symbol,
  market,
  assetType,
  kind,
  sessionProfile,
}: CandleRequest): SessionInstrument {
  return { symbol, market, type: assetType, kind, sessionProfile }
}

/** Returns the adjustment asked for when the instrument has adjusted prices, and "none" when it has not. */
export function resolveEffectiveAdjustment(
  request: RequestedInstrument & Pick<PageOptions, 'adjust'>,
): PriceAdjustment {
  // A request that names no adjustment counts as a wish for "qfq", the same default that the
  // loader reports as the requested one.
  const { adjust = 'qfq' } = request
  return adjust !== 'raw' && isAdjustable(request) ? adjust : 'none'
}

/**
 * A canonical id decides first. Mainland stocks and ETFs are adjustable unless flagged false, Hong
 * Kong stocks need the flag to be true, and for the rest the US pattern decides without the flag.
 * Without such an id, the flag, the product type and the market with its symbol are tried in that
 * order.
 */
function isAdjustable(instrument: RequestedInstrument): boolean {
  const { instrumentId, adjustmentSupported, productType, market, assetType = 'stock' } = instrument
  if (isCanonicalInstrumentId(instrumentId)) {
    const id = lowerText(instrumentId)
    if (MAINLAND_ADJUSTABLE_ID.test(id)) return adjustmentSupported !== false
    return id.startsWith('global.hk-stock.') ? adjustmentSupported === true : US_ADJUSTABLE_ID.test(id)
  }
  if (adjustmentSupported !== undefined) return adjustmentSupported
  if (productType) return productType === 'stock' || productType === 'etf'
  // The symbol can stand in for a missing market: "600519.SH" counts as an A share without one.
  // Under market CSI the same shape of code proves nothing, so it is not tried there.
  const isAShare = isAShareMarket(market) || (market !== 'CSI' && A_SHARE_SYMBOL.test(instrument.symbol))
  return isAShare && (assetType === 'stock' || assetType === 'etf')
}
