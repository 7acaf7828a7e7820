/*
 * Lays a style change over the style that an indicator has, writes the result and returns the step
 * that undoes it. The merge builds a new object with new lists, because the step keeps the old
 * style to go back to. Lists are matched by the index of the line, and null in a given list leaves
 * that line as it is.
 */
import { changeInstance } from '#agent/indicators/indicatorInstances.ts'
import type { IndicatorStyleChange } from '#packages/core/agent/actions/ChartOp.ts'
import { styledLineCount } from '#packages/core/agent/actions/indicatorSettings.ts'
import type { IndicatorConfig, IndicatorLineStyle, IndicatorStyle } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import type { IndicatorStep } from './IndicatorStep.ts'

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
  const lineCount = styledLineCount(type)
  const { colors = [], lineStyles, lineWidth, lineWidths, lineVisibility } = change
  const style: IndicatorStyle = { ...before, colors: [...before.colors] }
  // In lower case, so that "#FF0000" over a stored "#ff0000" isn't taken for a change.
  for (const [line, color] of colors.entries()) if (color !== null) style.colors[line] = color.toLowerCase()
  if (lineStyles) {
    // The length is that of the given list and not the line count, so lines beyond the given and
    // the current styles get no entry.
    style.lineStyles = overLines<IndicatorLineStyle>(
      lineStyles as (IndicatorLineStyle | null)[],
      before.lineStyles,
      lineStyles.length,
      () => 'solid',
    )
  }
  if (lineWidth !== undefined) {
    // One width for all lines also replaces the widths of single lines. It must come before
    // `lineWidths`, which builds on the result: width 2 with [null, 3] over [1, 1] gives [2, 3]
    // for two lines.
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
  // No list gets shorter. With three lines, [null, false] given and nothing current, visibility
  // becomes [true, false, true]; `??` lets the false stand.
  const length = Math.max(lineCount, given.length, current.length)
  return Array.from({ length }, (_, line) => given[line] ?? current[line] ?? defaultOf(line))
}
