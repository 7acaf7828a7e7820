import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { resolveFuturesProductCode } from '#packages/core/markets/codes/futuresSymbols.ts'
import { productByCode } from '#packages/core/markets/futures/futuresProducts.ts'
import { DEFAULT_CRYPTO_QTY_STEP } from '#packages/core/markets/tradingProfiles.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import type { BacktestConfig, BacktestTradeDirection } from './BacktestConfig.ts'

export type TradedInstrument = Pick<StockInfo, 'code' | 'market' | 'type' | 'tickSize' | 'lotSize'> & {
  qtyStep?: number
  minQty?: number
}

/** What decides how an instrument's orders are filled. A step or a minimum of 0 means that there is none. */
export interface TradeRule {
  market: string
  tickSize: number
  /** The value of one price point of one unit. */
  pointValue: number
  /** The instrument is a contract whose multiplier is not known, and `pointValue` is 1 in its place. */
  pointValueMissing: boolean
  qtyStep: number
  minQty: number
}

export function resolveTradeRule(symbol: TradedInstrument | null): TradeRule {
  const market = symbol?.market ?? ''
  const product = market === 'FUTURES' ? productByCode.get(resolveFuturesProductCode(symbol?.code) ?? '') : undefined
  const coinStep = symbol?.type === 'crypto' ? positiveOr(symbol.lotSize, DEFAULT_CRYPTO_QTY_STEP) : 0
  return {
    market,
    tickSize: positiveOr(symbol?.tickSize, product?.priceTick ?? 0),
    pointValue: product?.multiplier ?? 1,
    pointValueMissing: !product && (market === 'FUTURES' || symbol?.type === 'futures'),
    qtyStep: positiveOr(symbol?.qtyStep, coinStep),
    minQty: positiveOr(symbol?.minQty, 0),
  }
}

/** The instrument decides its steps, except for a tick size that the user gave. */
export function withTradeRule(
  config: BacktestConfig,
  { market, tickSize, pointValue, qtyStep, minQty }: TradeRule,
  tradeDirection: BacktestTradeDirection,
): BacktestConfig {
  return {
    ...config,
    market,
    tickSize: positiveOr(config.tickSize, positiveOr(tickSize, 0)) || undefined,
    pointValue,
    qtyStep,
    minQty,
    allowShort: tradeDirection !== 'long_only',
    marketSimMode: 'off',
  }
}
