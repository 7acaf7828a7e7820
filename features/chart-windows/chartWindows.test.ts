/*
 * Tests how chart windows and the main window work together, without a desktop host. Each test
 * puts a partial bridge on the global object, opens a workspace from stored data, runs the real
 * commands and then checks the store or what reached the bridge. Both windows live in one page, so
 * a test plays them one after the other.
 */
import { expect, onTestFinished, test } from 'vitest'
import type { ChartWatchlistEdit, ChartWindowView } from '#packages/core/desktop/chartWindows.ts'
import type { HostBridge } from '#packages/core/desktop/HostBridge.ts'
import { handleCreateGroup } from '#features/watchlist/groups/groupCommands.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { deviceWith, openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { requestChartWindowOpen } from './openChartWindow.ts'
import { startChartWatchlistSnapshotSync } from './watchlistOfChartWindows.ts'
import { installChartWindowWatchlistProxy } from './watchlistProxy.ts'

/**
 * Removes the bridge when the test ends, so that the next one doesn't inherit it.
 */
function provideBridge(bridge: Partial<HostBridge>): void {
  globalThis.desktopBridge = bridge
  onTestFinished(() => (globalThis.desktopBridge = undefined))
}

test('a new window shows what the active chart shows, not the first one', async () => {
  const views: ChartWindowView[] = []
  provideBridge({
    chartWindowOpen: async (view) => {
      views.push(view)
      return { ok: true, windowId: 1 }
    },
  })
  // The stored instrument and timeframe differ from the overrides of cell 1, so a window opened
  // from the workspace's main values would report FIRST and 1d and fail.
  await openWorkspace(deviceWith({ currentSymbol: usStock('FIRST'), timeframe: '1d' }))
  workspace().setChartLayout({ rows: 1, cols: 2 })
  workspace().setChartOverride(1, usStock('SECOND'))
  workspace().setChartTimeframeOverride(1, '1h')
  workspace().setActiveChartIndex(1)
  await requestChartWindowOpen()
  expect(views).toMatchObject([{ symbol: { code: 'SECOND' }, timeframe: '1h' }])
})

// The target index counts after the row has been taken out: B removed from A B C D leaves A C D,
// and index 3 puts it last.
test.each([
  { from: 1, to: 3, order: ['A', 'C', 'D', 'B'] },
  { from: 3, to: 1, order: ['A', 'D', 'B', 'C'] },
])('a row dragged from $from to $to in a chart window lands there in both windows', async ({ from, to, order }) => {
  const edits: ChartWatchlistEdit[] = []
  // Does nothing until the main window's sync registers its listener, which replaces it.
  let carryOut = (_edit: ChartWatchlistEdit) => {}
  provideBridge({
    chartWatchlistEdit: (edit) => void edits.push(edit),
    chartWatchlistSnapshot: () => {},
    onChartWatchlistEdit: (listener) => {
      carryOut = listener
      return () => {}
    },
  })
  const shown = () => workspace().watchlist.map(({ code }) => code)
  const stored = { watchlist: ['A', 'B', 'C', 'D'].map((code) => usStock(code)) }

  await openWorkspace(deviceWith(stored))
  installChartWindowWatchlistProxy()
  workspace().reorderWatchlist(from, to)
  expect(shown()).toEqual(order)

  // The main window.
  await openWorkspace(deviceWith(stored))
  // The sync starts at once, and only its release waits for the end of the test. It has to run
  // before the edits are replayed, because it sets carryOut.
  onTestFinished(startChartWatchlistSnapshotSync())
  edits.forEach(carryOut)
  expect(shown()).toEqual(order)
})

test('a group that is made in a chart window is the active one as soon as the main window lists it', async () => {
  // The edit goes nowhere, so the new group can't appear until the test lists it.
  provideBridge({ chartWatchlistEdit: () => {} })
  const [old, created] = ['Old', 'New'].map((name) => ({ id: name, name, color: '#123456' }))
  await openWorkspace(deviceWith({ watchlistGroups: [old] }))
  installChartWindowWatchlistProxy()
  const before = workspace().watchlistActiveGroup
  handleCreateGroup('New')
  expect(workspace().watchlistActiveGroup).toBe(before)
  // Stands for the main window's answer. Only now does the group exist in the list, and the
  // pending choice takes effect.
  useAppStore.setState({ watchlistGroups: [old!, created!] })
  expect(workspace().watchlistActiveGroup).toBe('New')
})
