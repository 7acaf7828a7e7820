// The variables that every script has. A run sets only those that its script mentions.
import type { ScriptSymbol } from '#pine/runtime/context/symbolInfo.ts'
import { fromNumber, type PineValue } from '#pine/runtime/values/PineValue.ts'
import { ACCOUNT_FIGURES } from '#pine/strategy/StrategyRuntime.ts'
import type { PineRun } from './run/PineRun.ts'

/**
 * Takes the run afresh on every call and keeps nothing between calls, so `VariableStore` can hold
 * one reader per variable and call it again whenever the value must be renewed. A null result is
 * na.
 */
type ReadVariable = (run: PineRun) => PineValue

/**
 * Each entry serves twice: as the key read from the run's symbol and, behind `syminfo.`, as the
 * name a script writes. The two spellings therefore cannot differ here.
 */
const SYMBOL_FIELDS: readonly (keyof ScriptSymbol)[] = [
  'ticker',
  'tickerid',
  'root',
  'prefix',
  'type',
  'description',
  'currency',
  'basecurrency',
  'pointvalue',
  'session',
  'timezone',
  'volumetype',
  'mintick',
  'pricescale',
  'minmove',
  'minmove2',
]

/**
 * Keys are whole names, dots included, because lookups compare the full text and never split it.
 */
const BAR_VARIABLES: Record<string, ReadVariable> = {
  open: ({ bar }) => fromNumber(bar.open),
  high: ({ bar }) => fromNumber(bar.high),
  low: ({ bar }) => fromNumber(bar.low),
  close: ({ bar }) => fromNumber(bar.close),
  volume: ({ bar }) => fromNumber(bar.volume),
  time: ({ bar }) => fromNumber(bar.time),
  hl2: ({ bar }) => fromNumber((bar.high + bar.low) / 2),
  hlc3: ({ bar }) => fromNumber((bar.high + bar.low + bar.close) / 3),
  ohlc4: ({ bar }) => fromNumber((bar.open + bar.high + bar.low + bar.close) / 4),
  // The close counts twice: high 12, low 8 and close 11 give 42 / 4 = 10.5, where `hlc3` gives 31
  // / 3, about 10.33.
  hlcc4: ({ bar }) => fromNumber((bar.high + bar.low + bar.close + bar.close) / 4),
  bar_index: (run) => run.barIndex,
  // Counts from zero like `bar_index`, so a run of 500 bars gives 499.
  last_bar_index: (run) => run.barCount - 1,
  // Goes by the run's bar count, not by the length of the time column, and needs at least one bar.
  last_bar_time: ({ candles, barCount }) => fromNumber(candles.time[barCount - 1]!),

  'barstate.isfirst': (run) => run.barIndex === 0,
  'barstate.islast': ({ barState }) => barState.isLast,
  'barstate.ishistory': ({ barState }) => barState.isHistory,
  'barstate.isrealtime': ({ barState }) => barState.isRealtime,
  'barstate.isconfirmed': ({ barState }) => barState.isConfirmed,
  'barstate.isnew': ({ barState }) => barState.isNew,
  'barstate.islastconfirmedhistory': ({ barState }) => barState.isLastConfirmedHistory,

  'timeframe.period': ({ timeframe }) => timeframe.periodText,
  'timeframe.multiplier': ({ timeframe }) => timeframe.multiplier,
  'timeframe.isseconds': ({ timeframe }) => timeframe.unit === 'seconds',
  'timeframe.isminutes': ({ timeframe }) => timeframe.unit === 'minutes',
  'timeframe.isdaily': ({ timeframe }) => timeframe.unit === 'days',
  'timeframe.isweekly': ({ timeframe }) => timeframe.unit === 'weeks',
  'timeframe.ismonthly': ({ timeframe }) => timeframe.unit === 'months',
  'timeframe.isintraday': ({ timeframe }) => timeframe.isIntraday,
  'timeframe.isdwm': ({ timeframe }) => !timeframe.isIntraday,
}

/**
 * Order matters: a later entry replaces an earlier one of the same name, so the special reader for
 * the average price must stay behind the account figures. Without a strategy runtime the figures
 * read 0, but the average price reads na. A short position has a negative size, which still counts
 * as open.
 */
export const BUILTIN_VARIABLES: ReadonlyMap<string, ReadVariable> = new Map<string, ReadVariable>([
  ...Object.entries(BAR_VARIABLES),
  ...SYMBOL_FIELDS.map((field): [string, ReadVariable] => [`syminfo.${field}`, ({ symbol }) => symbol[field]]),
  ...ACCOUNT_FIGURES.map((figure): [string, ReadVariable] => [
    `strategy.${figure}`,
    ({ strategyRuntime }) => fromNumber(strategyRuntime?.[figure] ?? 0),
  ]),
  // The books say 0 while flat. A script must read na, or `limit = price * 1.05` would sell every purchase at once.
  [
    'strategy.position_avg_price',
    ({ strategyRuntime: account }) => (account?.position_size ? fromNumber(account.position_avg_price) : null),
  ],
])

/** Built-in functions whose bare name is also a variable: it holds what a call without arguments returns. */
export const BUILTIN_PROPERTY_NAMES: ReadonlySet<string> = new Set([
  'timenow',
  'time_close',
  'year',
  'month',
  'weekofyear',
  'dayofmonth',
  'dayofweek',
  'hour',
  'minute',
  'second',
])

/**
 * False for names such as `ta.obv`, although `VariableStore` can read those too. The answer
 * decides whether a library shares the run's variable or gets a key of its own, and whether a
 * function that reads a name before declaring it reaches the global one.
 */
export function isBuiltinVariable(name: string): boolean {
  return BUILTIN_VARIABLES.has(name) || BUILTIN_PROPERTY_NAMES.has(name)
}
