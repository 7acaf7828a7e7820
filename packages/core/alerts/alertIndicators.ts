// What an alert can watch on bars. The editor offers these rows, and the service computes them.
import { DIVERGENCE_SOURCES, type DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import type { AlertIndicatorParams } from './Alert.ts'

export const ALERT_TIMEFRAMES = ['1m', '5m', '15m', '30m', '1h', '2h', '4h', '6h', '8h', '12h', '1d', '1w'] as const
export const DEFAULT_ALERT_TIMEFRAME = '1d'
export const MAX_ALERT_PERIOD = 500
export const DEFAULT_MA_CROSS = { fast: 5, slow: 20 }

export type AlertTimeframe = (typeof ALERT_TIMEFRAMES)[number]

export const ALERT_INDICATORS = ['MACD', 'KDJ', 'RSI', 'BOLL', 'MA', 'EMA', 'CCI', 'WR', 'BIAS'] as const
export type AlertIndicator = (typeof ALERT_INDICATORS)[number]

interface AlertIndicatorSpec {
  lines: (period: number) => string[]
  params: (period: number) => AlertIndicatorParams
  /** Absent for an indicator without a single period. */
  defaultPeriod?: number
  /** The indicator engine's name for it, where that is another. */
  engineType?: string
  /** The engine's name for its only line, where a rule's name for it also holds the period. */
  engineLine?: string
}

const onePeriod = (period: number) => ({ period })
const periodList = (period: number) => ({ periods: [period] })

export const ALERT_INDICATOR_SPECS: Record<AlertIndicator, AlertIndicatorSpec> = {
  MACD: { lines: () => ['dif', 'dea', 'histogram'], params: () => ({ fast: 12, slow: 26, signal: 9 }) },
  KDJ: { lines: () => ['k', 'd', 'j'], params: onePeriod, defaultPeriod: 9 },
  RSI: { lines: (period) => [`rsi${period}`], params: onePeriod, defaultPeriod: 14, engineLine: 'rsi' },
  BOLL: { lines: () => ['upper', 'middle', 'lower'], params: (period) => ({ period, stdDev: 2 }), defaultPeriod: 20 },
  MA: { lines: (period) => [`ma${period}`], params: periodList, defaultPeriod: 20 },
  EMA: { lines: (period) => [`ema${period}`], params: periodList, defaultPeriod: 20 },
  CCI: { lines: () => ['cci'], params: onePeriod, defaultPeriod: 20 },
  WR: { lines: () => ['willr'], params: onePeriod, defaultPeriod: 14, engineType: 'WILLR' },
  BIAS: { lines: (period) => [`bias${period}`], params: onePeriod, defaultPeriod: 6, engineLine: 'bias' },
}

/** Where an indicator begins to count as overbought, when it rises to the first level, and as oversold. */
export const OVER_LEVELS: Partial<Record<string, { rises_to: number; falls_to: number }>> = {
  RSI: { rises_to: 80, falls_to: 20 },
  KDJ: { rises_to: 80, falls_to: 20 },
  CCI: { rises_to: 100, falls_to: -100 },
  WR: { rises_to: -20, falls_to: -80 },
}

export const CROSS_PAIRS = ['ma_fast_slow', 'macd_dif_dea', 'kdj_k_d'] as const
export type CrossPair = (typeof CROSS_PAIRS)[number]
export const CROSS_PAIR_INDICATORS: Record<CrossPair, AlertIndicator> = {
  ma_fast_slow: 'MA',
  macd_dif_dea: 'MACD',
  kdj_k_d: 'KDJ',
}
export const CROSS_DIRECTIONS = ['golden', 'death', 'both'] as const

export const DIVERGENCE_INDICATORS = DIVERGENCE_SOURCES.map(({ type }) => type.toLowerCase())
/** The kinds, in the order in which they are stored and shown. */
export const DIVERGENCE_KINDS = ['bullish', 'bearish', 'hidden_bullish', 'hidden_bearish'] as const
export type DivergenceKind = (typeof DIVERGENCE_KINDS)[number]

const ALIASES: Record<string, AlertIndicator> = { WILLR: 'WR', EXPMA: 'EMA' }

/** Returns the table's name for an indicator type of any spelling, or undefined when alerts don't support it. */
export function alertIndicatorOf(indicatorType = ''): AlertIndicator | undefined {
  const name = indicatorType.toUpperCase()
  return isOneOf(name, ALERT_INDICATORS) ? name : ALIASES[name]
}

export function divergenceKindOf({ kind, direction }: DivergenceRecord): DivergenceKind {
  const plain = direction === 'bull' ? 'bullish' : 'bearish'
  return kind === 'hidden' ? `hidden_${plain}` : plain
}

export function isAlertPeriod(value: unknown): value is number {
  return Number.isInteger(value) && (value as number) >= 1 && (value as number) <= MAX_ALERT_PERIOD
}
