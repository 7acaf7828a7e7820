import { isJsonObject, isOneOf, type Fields } from '#packages/core/records/readFields.ts'
import {
  explicitFieldsOf,
  normalizeBacktestConfig,
  readBacktestRange,
  TRADE_DIRECTIONS,
  type BacktestConfig,
  type BacktestRange,
  type BacktestTradeDirection,
} from './BacktestConfig.ts'

/** The keys under which the script studio stores how strategies are tested. */
export const BACKTEST_SETTING_KEYS = [
  'backtestConfig',
  'explicitBacktestConfigFields',
  'tradeDirection',
  'backtestComputeRange',
  'backtestComputeStartDate',
  'backtestComputeEndDate',
  'backtestRange',
  'backtestStartDate',
  'backtestEndDate',
] as const

export interface StoredBacktestSettings {
  /** These three are undefined where nothing sound was stored. */
  backtestConfig: BacktestConfig | undefined
  explicitFields: string[] | undefined
  tradeDirection: BacktestTradeDirection | undefined
  range: BacktestRange
  /** Of the range "custom". */
  startDate: string
  endDate: string
}

/** The studio and the agent read the settings here, so that both get the same return for a strategy. */
export function readBacktestSettings(stored: Fields): StoredBacktestSettings {
  const text = (...keys: string[]) => keys.map((key) => stored[key]).find((value) => typeof value === 'string')
  const { backtestConfig, explicitBacktestConfigFields: explicit, tradeDirection } = stored
  const config = isJsonObject(backtestConfig) ? normalizeBacktestConfig(backtestConfig) : undefined
  const named = Array.isArray(explicit) ? explicit.filter((name) => typeof name === 'string') : undefined
  return {
    backtestConfig: config,
    explicitFields: config && (named ?? explicitFieldsOf(config)),
    tradeDirection: isOneOf(tradeDirection, TRADE_DIRECTIONS) ? tradeDirection : undefined,
    range: readBacktestRange(text('backtestComputeRange', 'backtestRange')) ?? 'all',
    startDate: text('backtestComputeStartDate', 'backtestStartDate') ?? '',
    endDate: text('backtestComputeEndDate', 'backtestEndDate') ?? '',
  }
}
