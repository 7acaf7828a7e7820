/*
 * Turns partial option records for renko, range, line break, kagi and baseline into complete ones.
 * One table holds a normalizer per chart type, and both the defaults and later changes go through
 * it, so the two follow the same rules. A change is merged over the current record, normalized and
 * compared field by field. Only a real difference puts a new record in the place of the old one.
 */
import { CHART_SETTINGS_DEFAULTS as DEFAULTS, type ChartSettings } from '#packages/core/chart/ChartSettings.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'

export interface RangeOptions {
  mode: ChartSettings['rangeBarSizeMode']
  rangeSize: number
  atrPeriod: number
  atrMultiplier: number
}

export interface LineBreakOptions {
  count: number
}

export interface KagiOptions {
  reversalMode: ChartSettings['kagiReversalMode']
  reversalPercent: number
  reversalAbsolute: number
}

export interface BaselineOptions {
  mode: ChartSettings['baselinePriceMode']
  /** The price of the baseline, or 0 when none is set. */
  price: number
}

/** The options of the chart types that have any. A record is replaced when it changes, so caches may compare it by identity. */
export interface SeriesOptions {
  renko: Readonly<RenkoOptions>
  range: Readonly<RangeOptions>
  lineBreak: Readonly<LineBreakOptions>
  kagi: Readonly<KagiOptions>
  baseline: Readonly<BaselineOptions>
}

const DEFAULT_RANGE_ATR_MULTIPLIER = 1
const MAX_LINE_BREAK_COUNT = 100

/**
 * The mapped type makes the compiler demand a normalizer for each key of SeriesOptions. A mode
 * that is not recognised becomes the one named last in its conditional, such as 'atr' for range.
 */
const NORMALIZERS: { [Type in keyof SeriesOptions]: (given: Partial<SeriesOptions[Type]>) => SeriesOptions[Type] } = {
  renko: normalizeRenkoOptions,
  range: (given) => ({
    mode: given.mode === 'fixed' ? 'fixed' : 'atr',
    rangeSize: positiveOr(given.rangeSize, DEFAULTS.rangeBarSize),
    atrPeriod: countOr(given.atrPeriod, DEFAULTS.rangeAtrPeriod),
    atrMultiplier: positiveOr(given.atrMultiplier, DEFAULT_RANGE_ATR_MULTIPLIER),
  }),
  lineBreak: (given) => ({ count: countOr(given.count, DEFAULTS.lineBreakCount, MAX_LINE_BREAK_COUNT) }),
  kagi: (given) => ({
    reversalMode: given.reversalMode === 'absolute' ? 'absolute' : 'percent',
    reversalPercent: positiveOr(given.reversalPercent, DEFAULTS.kagiReversalPercent),
    reversalAbsolute: positiveOr(given.reversalAbsolute, DEFAULTS.kagiReversalAbsolute),
  }),
  baseline: (given) => ({
    mode: given.mode === 'custom' ? 'custom' : 'auto',
    price: positiveOr(given.price, DEFAULTS.baselineCustomPrice),
  }),
}

export interface RenkoOptions {
  mode: 'atr' | 'fixed' | 'percent'
  /** The fixed brick size. The other modes fall back to it when they yield no size. */
  fixedSize: number
  atrPeriod: number
  atrMultiplier: number
  percentSize: number
  /** When true, one box reverses the trend instead of two. */
  oneStepBack: boolean
  showWicks: boolean
}

export function normalizeSeriesOptions<Type extends keyof SeriesOptions>(
  type: Type,
  given: Partial<SeriesOptions[Type]>,
): SeriesOptions[Type] {
  return NORMALIZERS[type](given)
}

/**
 * An empty record makes each field take its default. Each call builds new records, so two callers
 * share none.
 */
export function defaultSeriesOptions(): SeriesOptions {
  const { renko, range, lineBreak, kagi, baseline } = NORMALIZERS
  return { renko: renko({}), range: range({}), lineBreak: lineBreak({}), kagi: kagi({}), baseline: baseline({}) }
}

/** Merges `changes` into the record of one type, and returns whether that changed anything. */
export function changeSeriesOptions<Type extends keyof SeriesOptions>(
  options: SeriesOptions,
  type: Type,
  changes: Partial<SeriesOptions[Type]>,
): boolean {
  const current = options[type]
  // Normalizing comes after the merge, so a rejected value gives way to the default and not to the
  // current value: a kagi record in 'absolute' mode that is given an unknown mode goes back to
  // 'percent'. A change that is explicitly undefined also overrides the current value in the
  // spread.
  const next = normalizeSeriesOptions<Type>(type, { ...current, ...changes })
  const fields = Object.keys(next) as (keyof typeof next)[]
  // Leaving before the assignment keeps the old record, so caches that compare by identity stay
  // valid. Comparing with === is enough because the fields are plain numbers, strings and
  // booleans.
  if (fields.every((field) => next[field] === current[field])) return false
  options[type] = next
  return true
}

/**
 * The floor comes before the clamp: 0.5 is positive, is floored to 0 and then raised to 1. The
 * fallback goes through the same steps.
 */
export function countOr(value: number | undefined, fallback: number, max = Infinity): number {
  return clamp(Math.floor(positiveOr(value, fallback)), 1, max)
}

const DEFAULT_RENKO_OPTIONS: Readonly<RenkoOptions> = {
  mode: 'atr',
  fixedSize: 1,
  atrPeriod: 14,
  atrMultiplier: 1,
  percentSize: 1,
  oneStepBack: false,
  showWicks: false,
}

/**
 * The flags count as set only when they are exactly true. The ATR period becomes a whole number of
 * at least 1, without an upper bound.
 */
export function normalizeRenkoOptions(options: Partial<RenkoOptions>): RenkoOptions {
  const defaults = DEFAULT_RENKO_OPTIONS
  return {
    mode: options.mode === 'fixed' || options.mode === 'percent' ? options.mode : 'atr',
    fixedSize: positiveOr(options.fixedSize, defaults.fixedSize),
    atrPeriod: Math.max(1, Math.floor(positiveOr(options.atrPeriod, defaults.atrPeriod))),
    atrMultiplier: positiveOr(options.atrMultiplier, defaults.atrMultiplier),
    percentSize: positiveOr(options.percentSize, defaults.percentSize),
    oneStepBack: options.oneStepBack === true,
    showWicks: options.showWicks === true,
  }
}
