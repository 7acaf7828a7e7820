// The indicators on the charts, and the lines that each of them draws.
import type { IndicatorStyleChange } from '#packages/core/agent/actions/ChartOp.ts'
import { styledLineCount } from '#packages/core/agent/actions/indicatorSettings.ts'
import type { AgentIndicators } from '#packages/core/agent/workspaceState.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { Look } from '#local-services/operations/agent/requests/RequestedAction.ts'

export type ShownIndicator = AgentIndicators['active'][number]

export function shownOfType(indicators: AgentIndicators | undefined, type: string): ShownIndicator[] {
  return indicators?.active.filter(({ id, instanceId }) => id === type || instanceId === type) ?? []
}

/** The name by which the page finds it: its type, or its own if the chart has several of that. */
export function nameOf({ id, instanceId }: ShownIndicator, indicators: AgentIndicators | undefined): string {
  return id && shownOfType(indicators, id).length === 1 ? id : instanceId
}

/** Of the averages that share an indicator. Undefined for any other. */
export function periodsOf({ params }: Pick<ShownIndicator, 'params'>): number[] | undefined {
  const periods = params['periods']
  return Array.isArray(periods) ? periods : undefined
}

/** Whether several averages share this type of indicator. */
export function hasPeriods(type: string): boolean {
  return Array.isArray(getIndicatorMeta(type)?.defaultParams['periods'])
}

/** The places of the lines with these periods, or of all lines. */
export function linesOf(
  shown: Pick<ShownIndicator, 'id' | 'params' | 'colors'>,
  numbers?: readonly number[],
): number[] {
  const periods = periodsOf(shown)
  const count = periods?.length ?? shown.colors?.length ?? Math.max(1, styledLineCount(shown.id ?? ''))
  const all = Array.from({ length: count }, (_, line) => line)
  return numbers?.length && periods ? all.filter((line) => numbers.includes(periods[line]!)) : all
}

/** How these lines are to look. The others stay as they are. */
export function styleOf(
  { color, lineStyle, lineWidth }: Look,
  lines: readonly number[],
  shown: Pick<ShownIndicator, 'id' | 'params' | 'colors'>,
): IndicatorStyleChange {
  // A width of all lines would also hold for the averages that come later.
  const areAll = lines.length === linesOf(shown).length && (lines.length > 1 || !periodsOf(shown))
  return withoutUndefined<IndicatorStyleChange>({
    colors: color && ofLines(lines, color),
    lineStyles: lineStyle && ofLines(lines, lineStyle),
    ...(areAll ? { lineWidth } : { lineWidths: lineWidth && ofLines(lines, lineWidth) }),
  } as IndicatorStyleChange)
}

/** The value for those lines, and null for others. */
export function ofLines<Value>(lines: readonly number[], value: Value): (Value | null)[] {
  return Array.from({ length: Math.max(...lines) + 1 }, (_, line) => (lines.includes(line) ? value : null))
}
