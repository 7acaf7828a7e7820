import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isOneOf, type Fields } from '#packages/core/records/readFields.ts'
import type { CommissionType } from '#packages/core/scripts/PineScriptResult.ts'
import { defaultStrategyPolicy as broker } from '#pine/strategy/StrategyPolicy.ts'

export const TRADE_DIRECTIONS = ['both', 'long_only', 'short_only'] as const
export type BacktestTradeDirection = (typeof TRADE_DIRECTIONS)[number]

/** The ranges that outlast a reload. The short ones, which only minute bars offer, are read back as "3m". */
const BACKTEST_RANGES = ['3m', '6m', '1y', '3y', 'all', 'custom'] as const
export type BacktestRange = (typeof BACKTEST_RANGES)[number] | '1d' | '5d' | '1mo'

const LEGACY_RANGES = new Map<unknown, BacktestRange>(
  Object.entries({ '1d': '3m', '5d': '3m', '1mo': '3m', '3mo': '3m', '6mo': '6m', ytd: '1y', '5y': '3y' } as const),
)

/** The settings with which a backtest's report is worked out. */
export interface BacktestProjectionConfig {
  initialCapital: number
  /** A fraction of the traded value for the type "percent", otherwise an amount. */
  commission: number
  commissionType: CommissionType
  /** Ticks. */
  slippage: number
  processOrdersOnClose: boolean
  lotSize: number
  marketSimMode: 'off'
  /** A fraction of the equity. With 0 the script sizes its own orders. */
  positionSizePct: number
  allowShort: boolean
  riskFreeRate: number
  tickSize?: number
  pointValue?: number
  qtyStep?: number
  minQty?: number
  /** Percent. */
  marginLong: number
  marginShort: number
  fillLimitsAssumptionTicks: number
  symbolCode?: string
  market?: string
  onProgress?: (fraction: number) => void
}

/** The user's own settings. */
export type BacktestConfig = Partial<BacktestProjectionConfig>

/** These are the broker's, or a report would name settings that never ran. Idle cash earns nothing there. */
export const DEFAULT_BACKTEST_CONFIG: Readonly<BacktestProjectionConfig> = {
  initialCapital: broker.initialCapital,
  commission: broker.commission,
  commissionType: broker.commissionType,
  slippage: broker.slippage,
  processOrdersOnClose: broker.processOrdersOnClose,
  lotSize: broker.lotSize,
  marketSimMode: 'off',
  positionSizePct: 0,
  allowShort: true,
  riskFreeRate: 0,
  marginLong: broker.marginLong,
  marginShort: broker.marginShort,
  fillLimitsAssumptionTicks: broker.fillLimitsAssumptionTicks,
}

/** The settings that win over a script's own once the user has set them. */
export const OVERRIDING_FIELDS = [
  'initialCapital',
  'commission',
  'slippage',
  'processOrdersOnClose',
  'positionSizePct',
] as const

const STEP_FIELDS = ['tickSize', 'pointValue', 'qtyStep', 'minQty']
const COMMISSION_TYPES: CommissionType[] = ['percent', 'cash_per_contract', 'cash_per_order']

/** Keeps the known settings that have a value of their kind. */
export function normalizeBacktestConfig(stored: Fields): BacktestConfig {
  const isValid = ([name, value]: [string, unknown]) => {
    if (name === 'commissionType') return isOneOf(value, COMMISSION_TYPES)
    const kind = STEP_FIELDS.includes(name) ? 'number' : typeof DEFAULT_BACKTEST_CONFIG[name as keyof BacktestConfig]
    return kind === 'number' ? isFiniteNumber(value) && value >= 0 : kind === 'boolean' && typeof value === kind
  }
  return Object.fromEntries(Object.entries(stored).filter(isValid))
}

/** For settings that were stored without that list: what differs from the default, the user must have set. */
export function explicitFieldsOf(config: BacktestConfig): string[] {
  return OVERRIDING_FIELDS.filter((field) => ![undefined, DEFAULT_BACKTEST_CONFIG[field]].includes(config[field]))
}

/** Also reads the ranges of older versions. */
export function readBacktestRange(stored: unknown): BacktestRange | undefined {
  return isOneOf(stored, BACKTEST_RANGES) ? stored : LEGACY_RANGES.get(stored)
}
