import { AnalysisEngines } from '#analysis/worker/AnalysisEngines.ts'
import type { AnalysisTask } from '#analysis/worker/messages.ts'
import { detectDivergences } from '#analysis/divergence/detectDivergences.ts'
import type { ChartController } from '#chart/engine/ChartController.ts'
import { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import { ADVANCED_INDICATOR_CATALOG } from '#chart/indicators/catalogue/advancedIndicatorCatalog.ts'
import { indicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { sampleContext } from '#packages/core/agent/samples.testing.ts'
import { EMPTY_RESONANCE_SNAPSHOT } from '#packages/core/analysis/resonance.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { DEFAULT_VOLUME_PROFILE_PARAMS } from '#packages/core/indicators/VolumeProfileParams.ts'
import type { ClientResearchSources } from './collectClientResearch.ts'

/** A chart of these bars with all research tools on it, each with what it finds there. */
export function openResearchChart(candles: readonly Candle[]) {
  const bars = new ChartBars(candles)
  const engines = new AnalysisEngines('local-main')
  // Calls the engines directly, so the results are at hand as soon as each call returns. The last
  // argument is a callback that does nothing.
  const calculate = (task: AnalysisTask) => engines.calculate(task, bars, task.type, () => {})
  const results = {
    chanlun: calculate({ type: 'chanlun', params: {} }),
    smc: calculate({ type: 'smc', params: {} }),
    mainforce: calculate({ type: 'mainforce', params: { scoreThreshold: 40 } }),
    dowtheory: calculate({ type: 'dowtheory', params: {} }),
  }
  engines.stopRebuild('chanlun')
  // The cast hides that just these getters exist. A builder that calls another method of the
  // controller would throw, and the collector would log that and drop its result, so a new getter
  // has to be added here.
  const chart = {
    getTimeframe: () => '1d',
    getContext: () => ({ priceDecimals: 2, volumeProfileParams: DEFAULT_VOLUME_PROFILE_PARAMS }),
    getViewport: () => ({ getAllCandles: () => bars }),
    getChanLunResult: () => results.chanlun,
    getChanLunParams: () => ({}),
    getSMCResult: () => results.smc,
    getMainForceResult: () => results.mainforce,
    getShowMainForce: () => true,
    getDowTheoryResult: () => results.dowtheory,
  } as unknown as ChartController
  // The last 200 bars count as visible. The series needs at least that many, because at(-200)
  // gives undefined on a shorter one and the assertion merely silences the type checker.
  const context = sampleContext({ visibleFromMs: bars.time.at(-200)!, visibleToMs: bars.time.at(-1)! })
  const indicatorValues = { RSI: indicatorEngine.calculate('RSI', bars, {}).values }
  // Divergences are searched for in RSI alone, over the same bars that the chart returns, so their
  // indexes and start prices fit.
  const { records } = detectDivergences({ config: { enabledIndicatorTypes: ['RSI'] }, candles: bars, indicatorValues })
  const sources: ClientResearchSources = {
    currentContext: () => context,
    chart: () => chart,
    toolStates: () => ADVANCED_INDICATOR_CATALOG.map(({ type }) => ({ tool: type, state: 'open' })),
    // The identity key equals what seriesSymbolKey returns below. If the two differ, the collector
    // leaves the resonance result out.
    resonance: () => ({
      ...EMPTY_RESONANCE_SNAPSHOT,
      state: 'bull',
      longVotes: 2,
      totalEnabledIndicators: 2,
      votes: [{ type: 'MACD', bias: 'long' }],
      dataStart: bars.time[0],
      dataEnd: bars.time.at(-1),
      productIdentityKey: 'moutai',
    }),
    seriesSymbolKey: () => 'moutai',
    divergence: () => records,
    // The clock stands still at the last bar's time, which makes the capture time the same on each
    // run.
    now: () => bars.time.at(-1)!,
  }
  return { bars, chart, context, results, sources }
}
