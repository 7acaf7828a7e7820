/*
 * Measures how much longer an agent's action takes than the plain store calls that have the same
 * effect, on a mounted chart with 100,000 bars. The setup signs a user in, replaces the loading of
 * drawings and waits for the chart. Each round then times executeChartOps and makeCalls with the
 * same turn, and timeToFrame puts the chart back after both. The figure reported is the median of
 * the ratios.
 */
import { toAgentDrawing } from '#agent/chart-layer/agentDrawing.ts'
import { putOnLayer, takeOffLayer } from '#agent/chart-layer/layerCommands.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { isDrawingSnapshotReady } from '#chart/host/drawings/saving/DrawingSync.ts'
import { drawingsOfChart } from '#chart/host/linking/mountedCharts.ts'
import { COIN, mountChart } from '#chart/host/mountChart.testing.tsx'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { applyReceipt, type ActionReceipt } from '#packages/core/agent/actions/ActionReceipt.ts'
import { actionIdOf, layerIdOf, shapeIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import type { AgentShape, ChartOp } from '#packages/core/agent/actions/ChartOp.ts'
import { turnStatusForActionState } from '#packages/core/agent/actions/planTurn.ts'
import { hashAgentContext } from '#packages/core/agent/AgentChartContext.ts'
import { sampleContext, sampleRequest, sampleTurn } from '#packages/core/agent/samples.testing.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { reloadUserStores } from '#state/persistence/userStores.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { executeChartOps } from './chartOps.ts'

const INSTRUMENT_ID = 'global.crypto.btc-usdt'
const INDICATORS = ['MACD', 'RSI', 'BOLL']
const SETTINGS = { scaleType: 'log', chartType: 'line', showVolume: false } as const
const bars = generateBars({ count: 100_000, intervalMs: MINUTE_MS })
const workspace = useAppStore.getState

// The namespace and the credentials are in place before the user's stores are loaded again for
// them.
persistenceManager.setNamespace('ann')
adoptCredentials('ann', 'token')
await reloadUserStores()
// Replaces the request for saved drawings: it reports success and gives an empty list, so the wait
// for the snapshot below can end without a service.
useDrawingsStore.setState({
  fetchDrawingsForSymbol: async (_code, _market, _source, { onResolution } = {}) => {
    onResolution?.(true)
    return []
  },
})
// Set before the chart is mounted, as the bars are one minute apart.
workspace().setTimeframe('1m')
const { controller } = await mountChart(bars)
workspace().setCurrentSymbol({ ...COIN, instrumentId: INSTRUMENT_ID })
// The rounds draw lines, so they begin once the chart's drawings count as loaded for this
// instrument.
while (!isDrawingSnapshotReady(drawingsOfChart(0)!, INSTRUMENT_ID)) await nextFrame()

const atOnceMs: number[] = []
const ratios: number[] = []
for (let round = 0; round < 12; round++) {
  const turn = turnOf(crypto.randomUUID())
  // Both runs use the same turn id and so draw the same shapes. They can follow one another
  // because timeToFrame clears the chart in between.
  const actionMs = await timeToFrame(() => executeChartOps(turn, { confirmed: true }), turn.id)
  const callsMs = await timeToFrame(() => makeCalls(turn.id), turn.id)
  // The first three rounds warm up the code and the caches. Nine are counted.
  if (round < 3) continue
  atOnceMs.push(callsMs)
  // The ratio is taken within a round, so that a slow spell of the machine tends to weigh on both
  // sides. 30 ms against 25 ms gives 1.2.
  ratios.push(actionMs / callsMs)
}
reportFigure({
  name: `eight operations on 100,000 bars until they are painted, against their store calls (${median(atOnceMs).toFixed(0)} ms)`,
  value: median(ratios),
  goal: 1.5,
  unit: '×',
})

/** Starts right after a frame, and ends with the first one that shows everything. Then all is put back. */
async function timeToFrame(run: () => unknown, turnId: string): Promise<number> {
  await nextFrame()
  const startMs = performance.now()
  // Not awaited yet: the chart can show everything before the action has settled, and the time on
  // screen is what counts.
  const done = run()
  while (!isPainted()) await nextFrame()
  // Draws at once what is still due, so that the painting is part of the measured time.
  controller.getContext().renderPipeline.renderSync()
  const ms = performance.now() - startMs
  // The action has to end before the cleanup, or its last steps could write into the chart that is
  // being put back.
  await done
  useAppStore.setState({ indicators: [] })
  workspace().updateChartSettings({ scaleType: 'linear', chartType: 'candle', showVolume: true })
  useDrawingsStore.getState().setMagnetMode('off')
  const ids = shapesOf(turnId).map(({ id }) => id)
  takeOffLayer({ chartIndex: 0, layerId: layerIdOf(turnId) }, ids)
  // The panes go some frames later than the store's entries. If they were still there, the next
  // run would count them as its own.
  while (controller.getContext().subIndicators.length > 0) await nextFrame()
  return ms
}

/** The workers have computed the indicators, too. */
function isPainted(): boolean {
  const { overlayIndicators, subIndicators } = controller.getContext()
  const shown = [...overlayIndicators, ...subIndicators].length
  // Three indicators and six lines, as makeCalls and turnOf put them there. A change of either
  // number has to be made here too, or the wait in timeToFrame does not end.
  return shown === INDICATORS.length && drawingsOfChart(0)!.getDrawings().length === 6
}

/**
 * The yardstick: the same indicators, settings, magnet mode and lines as in turnOf, set directly.
 * The two have to stay alike for the ratio to mean anything.
 */
function makeCalls(turnId: string): void {
  for (const type of INDICATORS) workspace().addIndicator(createIndicatorInstance(type))
  workspace().updateChartSettings(SETTINGS)
  useDrawingsStore.getState().setMagnetMode('strong')
  const drawings = shapesOf(turnId).map((shape) => toAgentDrawing(turnId, shape, 0))
  putOnLayer({ chartIndex: 0, layerId: layerIdOf(turnId) }, drawings)
}

/**
 * Gives the same six shapes for the same turn, with ids from 1 to 6. The cleanup relies on this
 * when it asks again for the ids to remove. The levels start at the close of the tenth bar from
 * the end and lie 1 apart.
 */
function shapesOf(turnId: string): AgentShape[] {
  return Array.from({ length: 6 }, (_, at) => ({
    id: shapeIdOf(turnId, at + 1),
    type: 'horizontalLine',
    points: [{ timeMs: bars.at(-10)!.time, price: bars.at(-10)!.close + at }],
    tone: 'support',
    text: `Level ${at}`,
  }))
}

/**
 * Builds the turn with its eight operations: three indicators, four display settings and one
 * drawing of six lines. It also replaces the service's receipt call with one that answers for this
 * turn, so a turn has to be run before the next is built.
 */
function turnOf(id: string): Turn {
  const chartOps: ChartOp[] = [
    ...INDICATORS.map((indicatorId) => ({ kind: 'indicator', indicator: { op: 'open', indicatorId } }) as const),
    { kind: 'display', op: 'set_scale', scale: SETTINGS.scaleType },
    { kind: 'display', op: 'set_chart_type', chartType: SETTINGS.chartType },
    { kind: 'display', op: 'set_volume_pane', volumePane: SETTINGS.showVolume },
    { kind: 'display', op: 'set_magnet', magnet: 'strong' },
    { kind: 'draw', shapes: shapesOf(id) },
  ]
  const context = sampleContext({ instrumentId: INSTRUMENT_ID, interval: '1m', adjustment: 'raw' })
  // The action carries the hash of its own context, since an action with that of another one is
  // refused.
  const contextHash = hashAgentContext(context)
  const turn = sampleTurn(sampleRequest({ context }), {
    id,
    status: 'pending_action',
    createdAt: new Date().toISOString(),
    action: {
      type: 'chart_ops',
      id: actionIdOf(id),
      state: 'pending',
      contextHash,
      requiresConfirmation: false,
      authority: { basis: 'question', quote: 'How does it stand?', reasons: [] },
      chartOps,
    },
  })
  chartAgentApi.actionReceipt = async (_id, receipt) => {
    const action = applyReceipt(turn.action!, receipt as ActionReceipt)
    return { ...turn, action, status: turnStatusForActionState(action.state) }
  }
  return turn
}

function nextFrame(): Promise<unknown> {
  return new Promise(requestAnimationFrame)
}
