/*
 * Switches the grid of charts for an operation and can take the switch back. Applying returns the
 * former grid and active chart, and the undo needs this snapshot together with the name of the
 * grid that was set. Both work on the workspace store and compare its present grid with a name
 * like 2x2 before they write.
 */
import { ChartOpError } from '#agent/actions/chart-ops/ChartOpError.ts'
import { providedAgentPanels } from '#agent/registry/agentPanels.ts'
import type { CHART_GRIDS } from '#packages/core/agent/actions/ChartOp.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartCountOf, type ChartLayout } from '#state/workspace/symbols/chartSlots.ts'

type GridName = (typeof CHART_GRIDS)[number]

export interface GridSnapshot extends ChartLayout {
  activeChartIndex: number
}

const workspace = useAppStore.getState

export function applyLayoutOp(layout: GridName): GridSnapshot {
  const { chartLayout, activeChartIndex } = workspace()
  const { showsOneChart } = providedAgentPanels()
  if (showsOneChart && layout !== '1x1') throw new ChartOpError('layout_unavailable')
  // Where one chart is shown, only 1x1 gets this far, and it changes nothing.
  if (showsOneChart || isGrid(layout)) throw new ChartOpError('view_no_change')
  workspace().setChartLayout(toLayout(layout))
  if (!isGrid(layout)) throw new ChartOpError('layout_unavailable')
  return { ...chartLayout, activeChartIndex }
}

/** Another grid by now is the user's. The former one is there when an earlier undo was interrupted. */
export function undoLayoutOp({ rows, cols, ...before }: GridSnapshot, layout: GridName): void {
  if (isGrid(`${rows}x${cols}`)) return
  if (!isGrid(layout)) throw new ChartOpError('chart_changed')
  const { activeChartIndex } = workspace()
  // Going from 2x2 to 1x2 keeps 2 charts. If chart 3 was active before, it becomes active again;
  // if it was chart 1, the present choice stays.
  const [keptCount, count] = [chartCountOf(toLayout(layout)), rows * cols]
  workspace().setChartLayout({ rows, cols })
  // The chart that had the keys may have been one of those that were gone.
  const active = before.activeChartIndex >= keptCount ? before.activeChartIndex : activeChartIndex
  workspace().setActiveChartIndex(Math.min(active, count - 1))
}

function isGrid(layout: string): boolean {
  const { rows, cols } = workspace().chartLayout
  return `${rows}x${cols}` === layout
}

export function toLayout(layout: GridName): ChartLayout {
  const [rows, cols] = layout.split('x').map(Number)
  return { rows: rows!, cols: cols! }
}
