/*
 * Gives tests a live chart with nothing pending, so that a question can go at once; `changes` are
 * spread last and replace single methods for other cases.
 */
import { sampleContext } from '#packages/core/agent/samples.testing.ts'
import type { AskedCharts } from './AskedCharts.ts'

/** A chart that can be asked about. */
export function chartsOfTest(changes: Partial<AskedCharts> = {}): AskedCharts {
  return {
    prepare: () => undefined,
    captureContext: () => sampleContext(),
    captureChartContext: () => sampleContext(),
    isSelectionPending: () => false,
    isIdentityPending: () => false,
    activeChartIndex: () => 0,
    activeSymbol: () => '600519',
    chartState: () => ({ kind: 'live' }),
    isTurnUsable: () => true,
    ...changes,
  }
}
