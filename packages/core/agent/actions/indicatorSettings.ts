// What the agent can set of an indicator. The service refuses anything else and says what would do, so that no answer
// claims a change that the page, which checks it again, can't make.
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import {
  getIndicatorMeta,
  INDICATOR_OUTPUT_LINE_NAMES,
  type IndicatorMeta,
  type IndicatorParamMeta,
} from '#packages/core/indicators/indicatorMeta.ts'
import { PRICE_SOURCES } from '#packages/core/indicators/priceSources.ts'
import { splitCustomTimeframe } from '#packages/core/markets/timeframes/customTimeframe.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { BUILTIN_TIMEFRAME_IDS } from '#packages/core/markets/timeframes/timeframeMenuModel.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isFlag } from '#packages/core/records/guards.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import type { IndicatorStyleChange } from './ChartOp.ts'

const MAX_PERIODS = 10
const MAX_LINES = 8
const COLOR = /^#[\da-f]{6}(?:[\da-f]{2})?$/i
const LINE_STYLES = ['solid', 'dashed', 'dotted'] as const
const MAX_LINE_WIDTH = 4

type ParamsMeta = Pick<IndicatorMeta, 'paramsMeta' | 'defaultParams'>

type ChangedParams =
  | { ok: true; params: IndicatorParams }
  | { ok: false; reason: 'unknownParam' | 'outOfRange'; key: string }

/** Returns the parameters with the changes. After the first bad value nothing counts. */
export function changeIndicatorParams(
  { paramsMeta, defaultParams }: ParamsMeta,
  current: Readonly<IndicatorParams>,
  changes: Readonly<Record<string, unknown>>,
): ChangedParams {
  const changed = new Map(Object.entries(current))
  for (const [key, value] of Object.entries(changes)) {
    const meta = paramsMeta.find((param) => param.key === key)
    const initial = Object.hasOwn(defaultParams, key) ? defaultParams[key] : undefined
    if (!meta && initial === undefined) return { ok: false, reason: 'unknownParam', key }
    const isList = meta ? meta.type === 'multi-period' : Array.isArray(initial)
    if (!(isList ? isPeriodList(value, meta) : isAcceptable(value, meta)))
      return { ok: false, reason: 'outOfRange', key }
    changed.set(key, Array.isArray(value) ? [...(value as number[])] : (value as number))
  }
  return { ok: true, params: Object.fromEntries(changed) }
}

/** One line for a language model, such as "periods: list of 1 to 10 numbers, each 1 to 9999". */
export function describeIndicatorParams({ paramsMeta }: ParamsMeta): string {
  const rules = paramsMeta.map(({ key, type, min, max, decimals }) => {
    const range = `${min} to ${max}${decimals === undefined ? '' : ', with decimals'}`
    return `${key}: ${type === 'multi-period' ? `list of 1 to ${MAX_PERIODS} numbers, each ${range}` : range}`
  })
  return rules.join('; ') || 'none'
}

function isPeriodList(value: unknown, meta: IndicatorParamMeta | undefined): value is number[] {
  return (
    Array.isArray(value) &&
    value.length >= 1 &&
    value.length <= MAX_PERIODS &&
    value.every((period) => isAcceptable(period, meta))
  )
}

function isAcceptable(value: unknown, meta: IndicatorParamMeta | undefined): value is number {
  const { min = -Infinity, max = Infinity, decimals } = meta ?? {}
  return isFiniteNumber(value) && value >= min && value <= max && (decimals !== undefined || Number.isInteger(value))
}

const isColor = (value: unknown) => typeof value === 'string' && COLOR.test(value)
const isWidth = (value: unknown) => isFiniteNumber(value) && value > 0 && value <= MAX_LINE_WIDTH

/** Tells whether a field can be set like this. The entries of a list stand for the lines. */
const STYLE_FIELDS: Record<keyof IndicatorStyleChange, (value: unknown) => boolean> = {
  colors: listOf(isColor),
  lineStyles: listOf((value) => isOneOf(value, LINE_STYLES)),
  lineWidth: isWidth,
  lineWidths: listOf(isWidth),
  lineVisibility: listOf(isFlag),
}

export function isValidIndicatorStyle(style: IndicatorStyleChange): boolean {
  const given = Object.entries(style).filter(([, value]) => value !== undefined)
  return (
    given.length > 0 &&
    given.every(([name, value]) => STYLE_FIELDS[name as keyof IndicatorStyleChange]?.(value) === true)
  )
}

/** How many lines of a type have a width and can be hidden. */
export function styledLineCount(type: string): number {
  return INDICATOR_OUTPUT_LINE_NAMES.get(type)?.length ?? 0
}

export function fitsIndicatorLines(type: string, { lineWidths, lineVisibility }: IndicatorStyleChange): boolean {
  return Math.max(lineWidths?.length ?? 0, lineVisibility?.length ?? 0) <= styledLineCount(type)
}

function listOf(isItem: (value: unknown) => boolean) {
  return (value: unknown) =>
    Array.isArray(value) && value.length <= MAX_LINES && value.every((item) => item === null || isItem(item))
}

/**
 * Reads what an indicator of this type is to be computed from: a price, or the type of another indicator, which must be on
 * the chart.
 */
export function readIndicatorSource(
  type: string,
  source: string,
): { price: string } | { indicatorType: string } | undefined {
  if (getIndicatorMeta(type)?.supportsSource === false) return undefined
  if (isOneOf(source, PRICE_SOURCES)) return { price: source }
  const indicatorType = source.split('@')[0]!
  return indicatorType === type ? undefined : { indicatorType }
}

/** Returns the timeframes under their own names, each once, or undefined when one of them doesn't exist. */
export function readIndicatorTimeframes(given: readonly string[]): string[] | undefined {
  const ids = [...new Set(given.map(normalizeTimeframe))]
  return ids.every((id) => BUILTIN_TIMEFRAME_IDS.includes(id) || splitCustomTimeframe(id)) ? ids : undefined
}
