/*
 * Computes indicator votes for the chart's bars and delivers them to two places: a snapshot in the
 * panel store and marks on the chart. followBars decides when to compute and when a result no
 * longer fits, and followVotes supplies the computation and the delivery. A change of the settings
 * used here builds a new feed, while leaving the chart clears both places.
 */
import { useCallback, useEffect } from 'react'
import {
  computeResonanceVotes,
  expandMaPeriodsForResonance,
  summarizeResonanceVotes,
  type ResonanceConfig,
} from '#analysis/resonance/computeResonanceVotes.ts'
import { useChartFeed, useHostedChart, type HostedChart } from '#chart/host/HostedChart.ts'
import { calculateIndicatorsParallel } from '#chart/indicators/pool/calculateIndicatorsParallel.ts'
import { EMPTY_RESONANCE_SNAPSHOT, RESONANCE_DAILY_LOOKBACK_BARS } from '#packages/core/analysis/resonance.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { ResonancePanelStore } from '#state/analyses/ResonancePanelStore.ts'
import { followBars } from './followBars.ts'

const ALGORITHM_VERSION = 'resonance-1'

const log = createLogger('Resonance')

/** Lets the indicators vote on the surrounding chart's bars, for its lamp and its markers. */
export function useResonanceMarks(): void {
  const chart = useHostedChart()
  const enabled = ResonancePanelStore(({ config }) => config.enabled)
  const threshold = ResonancePanelStore(({ config }) => config.threshold)
  const mountedIndicators = ResonancePanelStore(({ config }) => config.mountedIndicators)
  const hasMarkers = ResonancePanelStore(({ config }) => config.canvasMarkers.enabled)
  // The four values are the whole of what a feed depends on. A new `start` is made when one of
  // them changes, and it carries them as fixed values for the feed's lifetime.
  const start = useCallback(
    (hosted: HostedChart) => followVotes(hosted, { enabled, threshold, mountedIndicators }, hasMarkers),
    [enabled, threshold, mountedIndicators, hasMarkers],
  )
  useChartFeed(chart, start)
  // Depends on the chart alone, so a change of settings does not wipe the snapshot and marks that
  // followBars leaves standing until the next result.
  useEffect(
    () => () => {
      ResonancePanelStore.getState().clearChartRuntimeSnapshot(chart.chartId)
      if (!chart.isDisposed) chart.controller.setResonanceMarks([], false)
    },
    [chart],
  )
}

function followVotes(chart: HostedChart, config: ResonanceConfig, hasMarkers: boolean) {
  const { threshold } = config
  return followBars(chart, {
    failureMessage: '共振面板计算失败，降级为空',
    async compute(bars, signal) {
      // Read before the first await, at the moment the bars were copied. A symbol chosen during
      // the computation cannot end up as the label of these votes.
      const { symbol, seriesSymbolKey, timeframe } = chart.session
      const code = symbol?.code ?? ''
      // The data service votes on as many daily bars, so the lamp agrees with the watchlist's tags.
      const start = timeframe === '1d' ? Math.max(0, bars.length - RESONANCE_DAILY_LOOKBACK_BARS) : 0
      // If a daily chart has 50 bars more than the lookback, `start` is 50 and the sample begins
      // at the chart's bar 50. Other timeframes use all their bars.
      const sample = sliceBars(bars, start, bars.length)
      // A shorter series under the same name would push the chart's own results out of the cache.
      const votes = await voteOn(sample, start > 0 ? `${code}:sample` : code, config, signal)
      // The sample covers just the tail of a long daily chart, but markers belong on the earlier
      // bars too. The second vote is skipped when there are no markers or the sample is already
      // the whole series.
      const marks = hasMarkers && start > 0 ? await voteOn(bars, code, config, signal) : votes
      // The summary comes from the sample's votes even if the marks were computed over more bars.
      const snapshot = {
        ...summarizeResonanceVotes(votes, threshold),
        algorithmVersion: ALGORITHM_VERSION,
        sampleSize: sample.length,
        dataStart: sample.time[0],
        dataEnd: sample.time[sample.length - 1],
        productIdentityKey: seriesSymbolKey ?? undefined,
        timeframe,
      }
      return { snapshot, marks: hasMarkers ? marks.bars : [] }
    },
    publish(result) {
      // An undefined result, from a failure or from bars that no longer fit, becomes an empty
      // snapshot with the current threshold and no marks, so the old ones are overwritten.
      const { snapshot = { ...EMPTY_RESONANCE_SNAPSHOT, threshold }, marks = [] } = result ?? {}
      ResonancePanelStore.getState().setChartRuntimeSnapshot(chart.chartId, snapshot)
      chart.controller.setResonanceMarks(marks, marks.length > 0, threshold)
    },
  })
}

/** Each indicator is a batch of its own, so that one that fails only votes neutral. */
async function voteOn(candles: BarColumns, symbol: string, config: ResonanceConfig, signal: AbortSignal) {
  // With the panel switched off there are no voters, and the votes are computed from an empty set
  // of values.
  const voters = config.mountedIndicators.filter(({ enabled }) => enabled && config.enabled)
  const entries = voters.map(async ({ type, ruleOverrides }) => {
    try {
      const [result] = await calculateIndicatorsParallel(
        [{ type, candles, symbol, params: expandMaPeriodsForResonance(type, ruleOverrides) }],
        signal,
      )
      return [type, result!.values] as const
    } catch (error) {
      // An abort is passed on rather than counted as a failed indicator. It ends the whole vote,
      // and followBars drops the outcome without a warning.
      signal.throwIfAborted()
      log.warn('共振面板指标计算失败，跳过', { type, error })
      // Without values this indicator has nothing to vote with, while the results of the others
      // are kept.
      return [type, {}] as const
    }
  })
  return computeResonanceVotes({ config, candles, indicatorValues: Object.fromEntries(await Promise.all(entries)) })
}
