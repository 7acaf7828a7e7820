import { ChartOpError } from '#agent/actions/chart-ops/ChartOpError.ts'
import { changeInstance } from '#agent/indicators/indicatorInstances.ts'
import { t } from '#app/i18n/i18n.ts'
import type { IndicatorStyleChange } from '#packages/core/agent/actions/ChartOp.ts'
import type { IndicatorConfig, IndicatorLineStyle, IndicatorStyle } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta, INDICATOR_OUTPUT_LINE_NAMES } from '#packages/core/indicators/indicatorMeta.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isFlag } from '#packages/core/records/guards.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import type { IndicatorStep } from './IndicatorStep.ts'

const MAX_LINES = 8
const COLOR = /^#[\da-f]{6}(?:[\da-f]{2})?$/i
const LINE_STYLES = ['solid', 'dashed', 'dotted'] as const
const MAX_LINE_WIDTH = 4

const isColor = (value: unknown) => typeof value === 'string' && COLOR.test(value)
const isWidth = (value: unknown) => isFiniteNumber(value) && value > 0 && value <= MAX_LINE_WIDTH

/** Tells whether a field can be set like this. The entries of a list stand for the lines. */
const FIELDS: Record<keyof IndicatorStyleChange, (value: unknown) => boolean> = {
  colors: listOf(isColor),
  lineStyles: listOf((value) => isOneOf(value, LINE_STYLES)),
  lineWidth: isWidth,
  lineWidths: listOf(isWidth),
  lineVisibility: listOf(isFlag),
}

export function isValidIndicatorStyle(style: IndicatorStyleChange): boolean {
  const given = Object.entries(style).filter(([, value]) => value !== undefined)
  return (
    given.length > 0 && given.every(([name, value]) => FIELDS[name as keyof IndicatorStyleChange]?.(value) === true)
  )
}

/** Returns nothing when the indicator looks like that already. */
export function applyIndicatorStyle(
  { type, style: before }: IndicatorConfig,
  instanceId: string,
  change: IndicatorStyleChange,
): IndicatorStep | undefined {
  const style = mergeStyle(type, before, change)
  if (isSameJson(style, before)) return undefined
  changeInstance(instanceId, { style })
  return { kind: 'style_builtin', type, instanceId, style: before, set: style }
}

function mergeStyle(type: string, before: IndicatorStyle, change: IndicatorStyleChange): IndicatorStyle {
  const lineCount = INDICATOR_OUTPUT_LINE_NAMES.get(type)?.length ?? 0
  const { colors = [], lineStyles, lineWidth, lineWidths, lineVisibility } = change
  if (Math.max(lineWidths?.length ?? 0, lineVisibility?.length ?? 0) > lineCount) {
    throw new ChartOpError('invalid_params', t('chartAgent.chartActions.styleInvalid'))
  }
  const style: IndicatorStyle = { ...before, colors: [...before.colors] }
  for (const [line, color] of colors.entries()) if (color !== null) style.colors[line] = color.toLowerCase()
  if (lineStyles) {
    style.lineStyles = overLines<IndicatorLineStyle>(
      lineStyles as (IndicatorLineStyle | null)[],
      before.lineStyles,
      lineStyles.length,
      () => 'solid',
    )
  }
  if (lineWidth !== undefined) {
    style.lineWidth = lineWidth
    if (before.lineWidths) style.lineWidths = before.lineWidths.map(() => lineWidth)
  }
  if (lineWidths) {
    const defaults = getIndicatorMeta(type)?.defaultLineWidths
    style.lineWidths = overLines(lineWidths, style.lineWidths, lineCount, (line) => defaults?.[line] ?? style.lineWidth)
  }
  if (lineVisibility) style.lineVisibility = overLines(lineVisibility, before.lineVisibility, lineCount, () => true)
  return style
}

/** What is given for a line, else what it has, else its default. */
function overLines<Value>(
  given: readonly (Value | null)[],
  current: readonly Value[] = [],
  lineCount: number,
  defaultOf: (line: number) => Value,
): Value[] {
  const length = Math.max(lineCount, given.length, current.length)
  return Array.from({ length }, (_, line) => given[line] ?? current[line] ?? defaultOf(line))
}

function listOf(isItem: (value: unknown) => boolean) {
  return (value: unknown) =>
    Array.isArray(value) && value.length <= MAX_LINES && value.every((item) => item === null || isItem(item))
}
