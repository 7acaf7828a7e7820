/*
 * Runs the pattern, divergence and resonance engines on the bars a chart holds and hands back
 * their results. Nothing is kept between calls: each one fetches the candles and computes afresh,
 * so a caller that wants stable results must hold on to them. Divergences and resonance need
 * indicator values first, and both get them through the same helper.
 */
import { detectDivergences } from '#analysis/divergence/detectDivergences.ts'
import { recognizePatterns } from '#analysis/patterns/recognizePatterns.ts'
import { computeResonanceValues, computeResonanceVotes } from '#analysis/resonance/computeResonanceVotes.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { indicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import type { PatternOverlay } from '#packages/core/analysis/patterns.ts'
import { buildDefaultMountedIndicators } from '#packages/core/analysis/resonance.ts'
import { DEFAULT_RESONANCE_THRESHOLD } from '#packages/core/analysis/resonanceThreshold.ts'
import { sliceBars } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'

const LOOKBACK_BARS = 500
const DIVERGING_TYPES = ['MACD', 'RSI']

export type EngineFindings = ReturnType<typeof engineFindings>

/** What the engines find on a chart's bars. Each function reads the bars as they are when it is called. */
export function engineFindings(context: PassContext) {
  const barsNow = () => context.viewport.getAllCandles()
  const calculate = (type: string, params: IndicatorParams = {}) => indicatorEngine.calculate(type, barsNow(), params)
  return {
    patterns(): PatternOverlay {
      // Leaves out the last bar, which may still be forming, so that patterns don't come and go
      // with its ticks.
      const closed = sliceBars(barsNow(), 0, barsNow().length - 1)
      const result = recognizePatterns(closed, { lookback: LOOKBACK_BARS })
      // Any other status counts as no findings and gives empty lists.
      const { structures, candles } = result.status === 'ok' ? result : { structures: [], candles: [] }
      return { structures, candles, selectedId: null }
    },
    divergences() {
      const config = { enabledIndicatorTypes: DIVERGING_TYPES, lookback: LOOKBACK_BARS }
      // Built from the same list as `enabledIndicatorTypes`, so each enabled type has its values
      // under its own name.
      const indicatorValues = Object.fromEntries(DIVERGING_TYPES.map((type) => [type, calculate(type).values]))
      return detectDivergences({ config, candles: barsNow(), indicatorValues }).records
    },
    resonance() {
      const mountedIndicators = buildDefaultMountedIndicators()
      const config = { enabled: true, threshold: DEFAULT_RESONANCE_THRESHOLD, mountedIndicators }
      const indicatorValues = computeResonanceValues(config, calculate)
      return computeResonanceVotes({ config, candles: barsNow(), indicatorValues }).bars
    },
  }
}
