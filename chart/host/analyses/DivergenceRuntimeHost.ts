/*
 * Recomputes divergences from the chart's candles and hands the result to the shared panel store
 * and to the engine's annotations. followBars is given a compute step and a publish step, and the
 * feed is rebuilt when the panel's config or the indicator list changes. A separate effect, bound
 * only to the chart, handles label clicks and the final clean-up. Records are stored per chart,
 * while the hit rates are one shared value that only the owning chart writes.
 */
import { useCallback, useEffect } from 'react'
import { detectDivergences } from '#analysis/divergence/detectDivergences.ts'
import { measureDivergenceHitRate } from '#analysis/divergence/grouping.ts'
import { useChartFeed, useHostedChart, type HostedChart } from '#chart/host/HostedChart.ts'
import { timeframesWith } from '#chart/host/indicators/indicatorsOnChart.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { calculateIndicatorsParallel } from '#chart/indicators/pool/calculateIndicatorsParallel.ts'
import {
  visibleDivergenceRecords,
  type DivergenceHitRate,
  type DivergencePanelConfig,
  type DivergenceRecord,
} from '#packages/core/analysis/divergence.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { DivergencePanelStore } from '#state/analyses/DivergencePanelStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { followBars, ownsStoreRuntime } from './followBars.ts'

/**
 * The hit rate has its own window of 500 bars, independent of the lookback configured for the
 * panel.
 */
const HIT_RATE = { lookbackBars: 500, horizonBars: 10, minSamples: 5 }

/** Finds the divergences on the surrounding chart's bars while it is mounted. */
export function DivergenceRuntimeHost(): null {
  const chart = useHostedChart()
  const config = DivergencePanelStore((state) => state.config)
  const indicators = useAppStore((state) => state.indicators)
  // useChartFeed restarts whenever its function changes identity, so useCallback limits restarts
  // to a new config or indicator list, whose values the feed closes over.
  useChartFeed(
    chart,
    useCallback((hosted: HostedChart) => followDivergences(hosted, config, indicators), [config, indicators]),
  )
  useEffect(() => {
    chart.controller.setOnDivergenceLabelClick((type) => showPanelOf(chart, type))
    return () => {
      // The store outlives the engine, so the entry goes even when the chart is already disposed;
      // only the controller calls after it need a living chart.
      publishToStore(chart, undefined)
      if (chart.isDisposed) return
      chart.controller.setOnDivergenceLabelClick(null)
      chart.controller.setDivergenceAnnotations([], false)
    }
  }, [chart])
  return null
}

function followDivergences(chart: HostedChart, config: DivergencePanelConfig, indicators: readonly IndicatorConfig[]) {
  // A disabled panel does not stop the feed: it runs with an empty list, hence without indicator
  // jobs.
  const types = config.enabled ? config.enabledIndicatorTypes : []
  return followBars(chart, {
    failureMessage: '背离面板计算失败，降级为空',
    async compute(candles, signal) {
      const jobs = types.map((type) => ({
        type,
        candles,
        params: indicators.find((entry) => entry.type === type)?.params ?? {},
        symbol: chart.session.symbol?.code ?? '',
      }))
      const results = await calculateIndicatorsParallel(jobs, signal)
      // Values are matched to types by position, so results must come back in the order of the
      // jobs.
      const indicatorValues = Object.fromEntries(results.map(({ values }, i) => [types[i]!, values]))
      const detect = (lookback: number) =>
        detectDivergences({ config: { ...config, lookback }, candles, indicatorValues }).records
      // Only the owning chart publishes hit rates, so the others skip this second detection and
      // measure an empty history.
      const history = ownsStoreRuntime(chart) ? visibleDivergenceRecords(detect(HIT_RATE.lookbackBars), config) : []
      return {
        records: detect(config.lookback),
        winRates: measureDivergenceHitRate(
          history,
          candles,
          HIT_RATE.horizonBars,
          HIT_RATE.minSamples,
          config.pivotWindow,
        ),
      }
    },
    publish(result) {
      publishToStore(chart, result)
      // The store received all records; the chart draws only the visible ones. Without a result
      // the list is empty, which also turns drawing off. The opacity setting is a percentage, so
      // 40 reaches the engine as 0.4.
      const shown = visibleDivergenceRecords(result?.records ?? [], config)
      chart.controller.setDivergenceAnnotations(
        shown,
        config.drawOnChart && shown.length > 0,
        config.idleOpacityPercent / 100,
      )
    },
  })
}

interface Divergences {
  records: DivergenceRecord[]
  winRates: DivergenceHitRate[]
}

/** Without a result, the store must not go on telling the old one. */
function publishToStore(chart: HostedChart, result: Divergences | undefined): void {
  const store = DivergencePanelStore.getState()
  if (result) store.setChartRuntime(chart.chartId, result.records)
  else store.clearChartRuntime(chart.chartId)
  if (ownsStoreRuntime(chart)) store.setRuntimeWinRates(result?.winRates ?? [])
}

/**
 * Adds the indicator if the workspace lacks it. Otherwise it makes the existing one visible, for
 * the session's current timeframe too, and expands its panel. The session is read at the moment of
 * the click.
 */
function showPanelOf({ controller, session }: HostedChart, type: string): void {
  const { indicators, addIndicator, updateIndicator } = useAppStore.getState()
  const shown = indicators.find((entry) => entry.type === type)
  if (!shown) return addIndicator(createIndicatorInstance(type))
  const visibleTimeframes = timeframesWith(shown, session.timeframe)
  updateIndicator(type, { visible: true, ...(visibleTimeframes && { visibleTimeframes }) })
  controller.expandPanel(type)
}
