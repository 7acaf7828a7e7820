import type { HostedChart } from '#chart/host/HostedChart.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { OVERLAY_INDICATOR_TYPE_SET } from '#packages/core/indicators/indicatorMeta.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isAdvancedIndicatorType } from '#state/workspace/charts/indicatorLists.ts'

/** Returns the workspace's indicators, without those that are restricted to other timeframes than the chart's. */
export function indicatorsOnChart({ session }: HostedChart): IndicatorConfig[] {
  return useAppStore.getState().indicators.filter((config) => !timeframesWith(config, session.timeframe))
}

/** The timeframes of an indicator that is to show on this one as well. Undefined when it does already. */
export function timeframesWith(
  { visibleTimeframes: only = [] }: Pick<IndicatorConfig, 'visibleTimeframes'>,
  timeframe: string,
): string[] | undefined {
  const isShown = only.length === 0 || only.some((other) => normalizeTimeframe(other) === timeframe)
  return isShown ? undefined : [...only, timeframe]
}

/** Whether an indicator is drawn over the bars, and has no panel of its own. */
export function isOverlayIndicator({ type }: IndicatorConfig): boolean {
  return isAdvancedIndicatorType(type) || OVERLAY_INDICATOR_TYPE_SET.has(type)
}
