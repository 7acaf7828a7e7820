import { useEffect } from 'react'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { startChartWindowDrawingsMerger } from './drawingsMerger.ts'
import { getMaxChartWindows, isChartWindowSupported, requestChartWindowRestore } from './openChartWindow.ts'
import { startChartWatchlistSnapshotSync } from './watchlistOfChartWindows.ts'

/**
 * What the main window does for the chart windows: it feeds their watchlist, keeps their drawings and reopens them. The
 * workbench is mounted anew for every user.
 */
export function useChartWindowMainHost(): void {
  useEffect(() => {
    if (!isChartWindowSupported()) return undefined
    const release = releaseAll(startChartWatchlistSnapshotSync(), startChartWindowDrawingsMerger())
    requestChartWindowRestore(getMaxChartWindows())
    return release
  }, [])
}
