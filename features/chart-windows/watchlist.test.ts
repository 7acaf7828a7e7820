/*
 * Plays one drag through both sides of the chart window watchlist in a single process. A fake
 * bridge records the edit that the proxy sends, then the same stored list is opened again as the
 * main window, which carries that edit out. The order must be the same after both halves.
 */
import { expect, onTestFinished, test } from 'vitest'
import type { HostBridge } from '#packages/core/desktop/HostBridge.ts'
import type { ChartWatchlistEdit } from '#packages/core/desktop/chartWindows.ts'
import { deviceWith, openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { startChartWatchlistSnapshotSync } from './watchlistOfChartWindows.ts'
import { installChartWindowWatchlistProxy } from './watchlistProxy.ts'

test.each([
  { from: 1, to: 3, order: 'ACDB' },
  { from: 3, to: 1, order: 'ADBC' },
])(
  'a row that is dragged from $from to $to in a chart window lands there in both windows',
  async ({ from, to, order }) => {
    const edits: ChartWatchlistEdit[] = []
    // Starting the sync puts the real listener here, so the recorded edits have to be replayed
    // after that.
    let carryOut = (_edit: ChartWatchlistEdit) => {}
    globalThis.desktopBridge = {
      chartWatchlistEdit: (edit) => void edits.push(edit),
      chartWatchlistSnapshot: () => {},
      onChartWatchlistEdit: (listener) => {
        carryOut = listener
        return () => {}
      },
    } satisfies Partial<HostBridge>
    onTestFinished(() => (globalThis.desktopBridge = undefined))
    const shown = () =>
      workspace()
        .watchlist.map(({ code }) => code)
        .join('')
    const stored = { watchlist: ['A', 'B', 'C', 'D'].map((code) => usStock(code)) }

    await openWorkspace(deviceWith(stored))
    installChartWindowWatchlistProxy()
    // From 1 to 3, B leaves A, C, D and goes in at index 3, which gives ACDB.
    workspace().reorderWatchlist(from, to)
    expect(shown()).toBe(order)

    // The main window.
    await openWorkspace(deviceWith(stored))
    onTestFinished(startChartWatchlistSnapshotSync())
    edits.forEach(carryOut)
    expect(shown()).toBe(order)
  },
)
