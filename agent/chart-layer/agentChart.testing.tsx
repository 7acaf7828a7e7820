/*
 * Sets up a mounted chart with a signed-in user for tests, and builds shapes that fit its bars.
 * The chart, the instrument id and the shapes share the same constants, so a shape made here has
 * its anchor on a bar of the default chart. Opening ends only when the drawings of the instrument
 * are ready, so a test can draw right away.
 */
import { expect } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import type { ChartContainerProps } from '#chart/host/ChartContainer.tsx'
import { isDrawingSnapshotReady } from '#chart/host/drawings/saving/DrawingSync.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { drawingsOfChart } from '#chart/host/linking/mountedCharts.ts'
import { COIN, mountChart } from '#chart/host/mountChart.testing.tsx'
import { shapeIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import type { AgentShape } from '#packages/core/agent/actions/ChartOp.ts'
import { TURN_ID } from '#packages/core/agent/samples.testing.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { reloadUserStores } from '#state/persistence/userStores.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

export const INSTRUMENT_ID = 'global.crypto.btc-usdt'
export const BARS: Candle[] = generateBars({ count: 300, intervalMs: DAY_MS })

/** Shows a chart to a user who is signed in, and waits for its drawings. */
export async function openAgentChart(props: ChartContainerProps = {}, bars = BARS): Promise<HostedChart> {
  // The namespace is set before the user's stores are reloaded, so that they load under it.
  persistenceManager.setNamespace('ann')
  adoptCredentials('ann', 'token')
  await reloadUserStores()
  // The service has no drawings of this instrument, and says so at once.
  useDrawingsStore.setState({
    fetchDrawingsForSymbol: async (_code, _market, _source, { onResolution } = {}) => {
      // Reports success before returning the empty list, so that having no drawings counts as an
      // answer and not as a failed fetch.
      onResolution?.(true)
      return []
    },
  })
  const chart = await mountChart(bars, props)
  useAppStore.getState().setCurrentSymbol({ ...COIN, instrumentId: INSTRUMENT_ID })
  // The chart may be mounted before its drawings exist or are ready for this instrument, hence
  // both conditions.
  await expect
    .poll(() => {
      const drawings = drawingsOfChart(chart.chartIndex)
      return !!drawings && isDrawingSnapshotReady(drawings, INSTRUMENT_ID)
    })
    .toBe(true)
  return chart
}

/** A labelled level at a price, on the tenth bar from the end. */
export function levelShape(number: number, price = 100 + number, changes: Partial<AgentShape> = {}): AgentShape {
  // The defaults give each number its own id and price: 1 lies at 101, 2 at 102. The changes are
  // spread last, so they can replace any field, even the id.
  return {
    id: shapeIdOf(TURN_ID, number),
    type: 'horizontalLine',
    points: [{ timeMs: BARS.at(-10)!.time, price }],
    tone: 'support',
    text: `Level ${number}`,
    lineStyle: 'dashed',
    ...changes,
  }
}
