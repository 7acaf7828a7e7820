import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import type { SubPanelLayoutEntry } from '#chart/engine/frames/layout/SubPanel.ts'
import type { IndicatorLegendSnapshot } from '#chart/engine/snapshot/LegendSnapshotBuilder.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'

const THROTTLE_MS = 50

interface ChartLegendState {
  /** These records are keyed by chart id. */
  snapshots: Record<string, IndicatorLegendSnapshot>
  subPanelLayouts: Record<string, SubPanelLayoutEntry[]>
  /** How many rows the comparisons take that the engine itself draws. */
  comparisonRows: Record<string, number>
  /** Null removes the chart's entry. */
  setSnapshot: (chartId: string, snapshot: IndicatorLegendSnapshot | null) => void
  setSubPanelLayout: (chartId: string, layout: SubPanelLayoutEntry[] | null) => void
  setComparisonRows: (chartId: string, count: number) => void
}

/** What the legends and panel titles that are page elements need to know of each chart. */
export const ChartLegendStore = create<ChartLegendState>()((set, get) => ({
  snapshots: {},
  subPanelLayouts: {},
  comparisonRows: {},
  setSnapshot: (chartId, snapshot) => set({ snapshots: withEntry(get().snapshots, chartId, snapshot) }),
  setSubPanelLayout: (chartId, layout) => set({ subPanelLayouts: withEntry(get().subPanelLayouts, chartId, layout) }),
  setComparisonRows: (chartId, count) => set({ comparisonRows: withEntry(get().comparisonRows, chartId, count) }),
}))
storeStartsFresh(ChartLegendStore)

/** Copies one chart's legend values into the store, at most once in each interval however fast the pointer moves. */
export class LegendRefresh extends Owner {
  private readonly timer = new Timer()
  private lastReadAt = -Infinity

  constructor(private readonly chart: HostedChart) {
    super()
    this.own(() => {
      this.timer.clear()
      ChartLegendStore.getState().setSnapshot(chart.chartId, null)
      ChartLegendStore.getState().setSubPanelLayout(chart.chartId, null)
      ChartLegendStore.getState().setComparisonRows(chart.chartId, 0)
    })
  }

  refresh({ force = false } = {}): void {
    const waitMs = this.lastReadAt + THROTTLE_MS - performance.now()
    if (force || waitMs <= 0) this.read()
    else if (!this.timer.isPending) this.timer.start(waitMs, () => this.read())
  }

  private read(): void {
    if (this.isDisposed) return
    this.timer.clear()
    this.lastReadAt = performance.now()
    ChartLegendStore.getState().setSnapshot(this.chart.chartId, this.chart.controller.getIndicatorLegendSnapshot())
  }
}

function withEntry<Value>(record: Record<string, Value>, key: string, value: Value | null): Record<string, Value> {
  const { [key]: _previous, ...others } = record
  return value ? { ...others, [key]: value } : others
}
