import { isChartFeatureOn, type ChartFeatureKey } from '#packages/core/chart/chartUiFeatures.ts'

/** Whether a switchable part of the chart surfaces is on. The answer holds for the life of the page. */
export function useChartFeature(key: ChartFeatureKey | undefined): boolean {
  return isChartFeatureOn(key)
}
