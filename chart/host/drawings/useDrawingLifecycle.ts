import { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import { useChartFeed, type HostedChart } from '#chart/host/HostedChart.ts'
import { isReplayStart, replayPlaceOf, replaySituationOf } from '#chart/host/replay/shownSession.ts'
import { watchWorkspace } from '#market-data/charts/chartItems.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { isAShareMarket } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { A_SHARE_PROFILE, DEFAULT_CRYPTO_QTY_STEP } from '#packages/core/markets/tradingProfiles.ts'
import { drawingSettings } from '#state/drawings/drawingSettings.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { externalFeedRegistry } from '#state/workspace/externalFeeds.ts'
import { blindQuestionOf, useTrainingBlindStore } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { recordDrawingSteps } from './commands/recordDrawingSteps.ts'
import { DrawingEditor } from './DrawingEditor.ts'
import { loadCountedBars } from './loadCountedBars.ts'
import { DrawingSync } from './saving/DrawingSync.ts'

const workspace = useAppStore.getState
const drawingsStore = useDrawingsStore.getState

/** Gives a chart its drawings: a manager that is saved, follows the drawing bar, and is undone with the page. */
export function useDrawingLifecycle(chart: HostedChart): void {
  useChartFeed(chart, startDrawings)
}

function startDrawings(chart: HostedChart): Release {
  const context = chart.controller.getContext()
  if (!context.drawingManager) context.adoptPart('drawingManager', new DrawingManager(context, drawingSettings))
  const manager = context.drawingManager as DrawingManager
  const editor = new DrawingEditor(manager)
  const stopRecording = recordDrawingSteps(manager, chart.chartIndex)
  const sync = new DrawingSync(manager, chart.chartIndex, editor)
  let { symbol } = chart.session
  // What the user has drawn on an instrument would give a question away.
  const showInstrument = () => {
    symbol = chart.session.symbol
    manager.setLotSize(symbol ? lotSizeOf(symbol) : 1)
    sync.showInstrument(blindQuestionOf(chart.chartIndex) ? null : symbol)
  }

  manager.setDefaultTimeframeScope(workspace().chartSettings.drawingDefaultTimeframeScope)
  manager.setReplayCursorProvider(() => (workspace().replayIndex >= 0 ? workspace().replayCursorTime : null))
  showInstrument()
  let place = replayPlaceOf(chart.chartIndex)
  const followReplay = () => {
    const previous = place
    place = replayPlaceOf(chart.chartIndex)
    if (isReplayStart(previous, place)) manager.setReplayMode(true)
    if (place.situation !== 'live') manager.followReplayCursor()
  }
  const followTimeframes = () => manager.setOwnTimeframes(workspace().customTimeframes)
  followTimeframes()
  chart.status.setState({ drawings: editor })
  return releaseAll(
    editor,
    stopRecording,
    sync,
    followTool(manager),
    loadCountedBars(chart, manager),
    // Not deferred like the other feeds: a drawing that is added right after a change of instrument is the new one's.
    useAppStore.subscribe(() => chart.session.symbol !== symbol && showInstrument()),
    // The notice about hidden drawings is drawn anew right after the change, and counts by the new list.
    useAppStore.subscribe((state, before) => state.customTimeframes !== before.customTimeframes && followTimeframes()),
    watchWorkspace(() => [replaySituationOf(chart.chartIndex), workspace().replayCursorTime], followReplay),
    externalFeedRegistry.subscribe(showInstrument),
    useTrainingBlindStore.subscribe(showInstrument),
    () => chart.status.setState({ drawings: null }),
  )
}

/** The record of a watchlist's item may lack the lot that the catalogue knows. */
function lotSizeOf({ lotSize, market, type }: StockInfo): number {
  if (lotSize) return lotSize
  if (type === 'crypto') return DEFAULT_CRYPTO_QTY_STEP
  return isAShareMarket(market) && (type === 'stock' || type === 'etf') ? A_SHARE_PROFILE.lotSize : 1
}

function followTool(manager: DrawingManager): Release {
  const apply = () => {
    const { currentTool, magnetMode, stayDrawingMode } = drawingsStore()
    manager.setCurrentTool(currentTool)
    manager.setMagnetMode(magnetMode)
    manager.setStayDrawingMode(stayDrawingMode)
  }
  manager.onToolChange((tool) => drawingsStore().setCurrentTool(tool))
  apply()
  return releaseAll(useDrawingsStore.subscribe(apply), () => manager.onToolChange(null))
}
