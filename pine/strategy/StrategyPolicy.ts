import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import type { CommissionType, DefaultQtyType } from '#packages/core/scripts/PineScriptResult.ts'
import type { BacktestMode } from '#packages/core/scripts/StrategyExecutionReport.ts'
import type { DeclarationArguments } from '#pine/interpreter/declaration.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import type { MarketSimMode } from './account/marketSimModels.ts'
import type { StrategyRunConfig } from './StrategyRunConfig.ts'

/** The settings of one run's broker. */
export interface StrategyPolicy {
  initialCapital: number
  /** A fraction of the traded value for the type "percent", otherwise an amount. */
  commission: number
  commissionType: CommissionType
  /** The slippage in ticks. */
  slippage: number
  tickSize: number
  /** The most entries in one direction. */
  pyramiding: number
  defaultQtyType: DefaultQtyType
  defaultQtyValue: number
  processOrdersOnClose: boolean
  calcOnEveryTick: boolean
  calcOnOrderFills: boolean
  backtestMode: BacktestMode
  /** Percent. Only a value between 0 and 100 gives leverage. */
  marginLong: number
  marginShort: number
  /** How far the price must trade through a limit before the order fills. */
  fillLimitsAssumptionTicks: number
  lotSize: number
  marketSimMode: MarketSimMode
  allowedEntryDirection: NonNullable<StrategyRunConfig['allowedEntryDirection']>
  liquidateAtEnd: boolean
  /** The script runs on these first bars, but its commands are dropped. */
  warmupBars: number
  /** The value of one price unit of one contract. */
  pointValue: number
  /** 0 means that there is no minimum. */
  minQty: number
  /** 0 means that `lotSize` is the step. */
  qtyStep: number
  symbolCode?: string
  pointValueMissing?: boolean
}

export const defaultStrategyPolicy: Readonly<StrategyPolicy> = {
  initialCapital: 100_000,
  commission: 0,
  commissionType: 'percent',
  slippage: 0,
  tickSize: 0.01,
  pyramiding: 1,
  defaultQtyType: 'fixed',
  defaultQtyValue: 1,
  processOrdersOnClose: false,
  calcOnEveryTick: false,
  calcOnOrderFills: false,
  backtestMode: 'ohlc_approx',
  marginLong: 100,
  marginShort: 100,
  fillLimitsAssumptionTicks: 0,
  lotSize: 1,
  marketSimMode: 'off',
  allowedEntryDirection: 'both',
  liquidateAtEnd: false,
  warmupBars: 0,
  pointValue: 1,
  minQty: 0,
  qtyStep: 0,
}

/** The script and the host can both set these, under the same names. */
const SHARED_FIELDS = [
  'initialCapital',
  'commission',
  'commissionType',
  'slippage',
  'pyramiding',
  'defaultQtyType',
  'processOrdersOnClose',
] as const
const SCRIPT_FIELDS = [
  ...SHARED_FIELDS,
  'defaultQtyValue',
  'marginLong',
  'marginShort',
  'fillLimitsAssumptionTicks',
] as const
const HOST_FIELDS = [
  ...SHARED_FIELDS,
  'calcOnEveryTick',
  'calcOnOrderFills',
  'allowedEntryDirection',
  'liquidateAtEnd',
  'pointValueMissing',
] as const
const POSITIVE_HOST_FIELDS = ['lotSize', 'pointValue', 'minQty', 'qtyStep'] as const

const TICK_GUESS = { bars: 200, minDecimals: 2, maxDecimals: 8 }

/** Lays the script's declaration, as the interpreter computed it, over the defaults, and the host's settings over both. */
export function parseStrategyDeclaration(
  { meta, options, candles }: PineRun,
  args: DeclarationArguments,
): StrategyPolicy {
  const { strategyConfig: host = {}, symbolInfo } = options
  const policy: StrategyPolicy = {
    ...defaultStrategyPolicy,
    ...pickDefined(meta, SCRIPT_FIELDS),
    calcOnEveryTick: args.get('calc_on_every_tick') === true,
    calcOnOrderFills: args.get('calc_on_order_fills') === true,
    backtestMode: args.get('use_bar_magnifier') === true ? 'replay' : 'ohlc_approx',
    ...pickDefined(host, HOST_FIELDS),
  }
  if (host.marketSimMode === 'ashare') policy.marketSimMode = 'ashare'
  for (const field of POSITIVE_HOST_FIELDS) policy[field] = positiveOr(host[field], policy[field])
  policy.defaultQtyValue = host.defaultQty ?? policy.defaultQtyValue
  if (host.positionSizePct !== undefined && host.positionSizePct > 0) {
    policy.defaultQtyType = 'percent_of_equity'
    policy.defaultQtyValue = host.positionSizePct * 100
  }
  policy.symbolCode = host.symbolCode || symbolInfo?.tickerId || symbolInfo?.ticker
  policy.tickSize = positiveOr(host.tickSize, positiveOr(symbolInfo?.mintick, guessPriceTick(candles)))
  policy.warmupBars = tradeStartIndex(candles, host.tradeStartTime)
  return policy
}

/** The smallest power of ten in which the first bars' prices are written, from 0.01 down. */
export function guessPriceTick({ open, high, low, close }: BarColumns): number {
  let decimals = TICK_GUESS.minDecimals
  const fits = (price: number) => Math.abs(price * 10 ** decimals - Math.round(price * 10 ** decimals)) <= 1e-6
  for (const column of [open, high, low, close]) {
    for (const price of column.subarray(0, TICK_GUESS.bars)) {
      while (positiveOr(price, 0) > 0 && decimals < TICK_GUESS.maxDecimals && !fits(price)) decimals++
    }
  }
  return Number(`1e-${decimals}`)
}

/** The first bar that may trade, or the number of bars when the window starts after all of them. */
export function tradeStartIndex(candles: BarColumns, tradeStartTime = NaN): number {
  if (!Number.isFinite(tradeStartTime)) return 0
  const index = candles.time.findIndex((time) => time >= tradeStartTime)
  return index < 0 ? candles.length : index
}

function pickDefined<Source, Key extends keyof Source>(source: Source, keys: readonly Key[]) {
  const picked: Partial<Pick<Source, Key>> = {}
  for (const key of keys) if (source[key] !== undefined) picked[key] = source[key]
  return picked
}
