import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import type { ChartWindowSymbol } from '#packages/core/desktop/chartWindows.ts'
import { applyDrawingChanges, diffDrawings } from '#packages/core/drawings/drawingLists.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { setDrawingCommitReporter } from '#state/drawings/chartWindowDrawings.ts'
import { drawingSymbolKey } from '#state/drawings/drawingKeys.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { toChartWindowSymbol } from './chartWindowSymbols.ts'

const REPORT_DELAY_MS = 300

/** What the window has changed in the drawings of one instrument. */
interface DrawingChangeTrack {
  symbol: ChartWindowSymbol
  /** The list as it would be without this window. */
  baseline: DrawingRecord[]
  current: DrawingRecord[]
}

/** They count from the page's beginning, so they outlive the surface. */
const tracks = new Map<string, DrawingChangeTrack>()
const timer = new Timer()

/**
 * Tells the desktop host what was drawn in this chart window, which stores nothing itself. Every report holds all
 * changes since the page was loaded and replaces the one before, so none can be lost on the way.
 */
export function startChartWindowDrawingsReporter(): Release {
  if (!getDesktopBridge().chartWindowDrawingsReport) return () => {}
  setDrawingCommitReporter(({ key, previous, next }) => {
    const track = tracks.get(key)
    // The list that the window knew may have been replaced since, by what others drew. That is none of its changes.
    const baseline = track ? applyDrawingChanges(track.baseline, diffDrawings(track.current, previous)) : previous
    tracks.set(key, { symbol: track?.symbol ?? symbolOf(key), baseline, current: next })
    if (!timer.isPending) timer.start(REPORT_DELAY_MS, report)
  })
  return releaseAll(
    flushChartWindowDrawings,
    () => setDrawingCommitReporter(undefined),
    // The host still hears a page that is asked whether it may go, and perhaps not one that has gone.
    ...['beforeunload', 'pagehide'].map((type) => listen(window, type, flushChartWindowDrawings)),
  )
}

/** For a window that is about to close. */
export function flushChartWindowDrawings(): void {
  eventBus.emit('kestrune:drawing-flush-request', {})
  if (timer.isPending) report()
}

function report(): void {
  timer.clear()
  const changes = [...tracks.values()]
    .map(({ symbol, baseline, current }) => ({ symbol, ...diffDrawings(baseline, current) }))
    .filter(({ upserts, deletedIds }) => upserts.length + deletedIds.length > 0)
  const userId = currentUserId()
  getDesktopBridge().chartWindowDrawingsReport?.({ ...(userId && { userId }), changes })
}

function symbolOf(key: string): ChartWindowSymbol {
  const { currentSymbol, watchlist } = useAppStore.getState()
  const known = [currentSymbol, ...watchlist].find(
    (stock) => stock && drawingSymbolKey(stock.code, stock.market) === key,
  )
  return known ? toChartWindowSymbol(known) : { code: key }
}
