import { createContext, useContext, useEffect } from 'react'
import { createStore } from 'zustand'
import { ChartController } from '#chart/engine/ChartController.ts'
import type { ContextMenuRequest } from '#chart/engine/ChartControllerOptions.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import { Owner, type Releasable, type Release } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf, type ChartSession } from '#state/workspace/sessions/ChartSession.ts'
import type { Unreached } from './bars/loadBackTo.ts'
import { HistoryPaging, type ChanLunRecalcReport, type HistoryLoadState } from './bars/HistoryPaging.ts'
import { chartCallbacks } from './controller/chartCallbacks.ts'
import { chartParts } from './controller/chartParts.ts'
import { currentChartTheme } from './controller/followWorkspace.ts'
import type { DrawingEditor } from './drawings/DrawingEditor.ts'
import { LegendRefresh } from './legend/ChartLegendStore.ts'
import { createMarksSource } from './marksSource.ts'
import { useMousePositionStore } from '#state/workspace/useMousePositionStore.ts'
import { chartSyncManager, ChartSyncType } from './linking/ChartSyncManager.ts'
import { linkedRangeLoader } from './linking/linkedRangeLoader.ts'
import { addMountedChart } from './linking/mountedCharts.ts'

interface HostedChartOptions {
  container: HTMLElement
  chartIndex: number
  useWorker: boolean
  mobile: boolean
  onWorkerFallback: () => void
}

/** What the page elements over a chart show. Nothing in it changes with a tick. */
export interface ChartStatus {
  history: HistoryLoadState
  chanLunRecalc: ChanLunRecalcReport | null
  /** Why the chart can't show the time of the one that it follows. Each move of that one tells it anew. */
  missedLink: { reach: Unreached } | null
  /** The engine has refused the bars. */
  renderError: string | null
  /** CSS px that the price axis takes at the right, and the panels and the time axis at the bottom. */
  insetRight: number
  insetBottom: number
  contextMenu: ContextMenuRequest | null
  /** Null until the code of the drawings has loaded. */
  drawings: DrawingEditor | null
}

const log = createLogger('ChartHost')

/**
 * One chart of the workspace: its engine, and what everything that feeds or decorates that engine shares. It lives as
 * long as the engine, which is built anew only when the render worker fails.
 *
 * A feature gets it from `useHostedChart`, and runs on it with `useChartFeed`. Feeds watch the stores themselves, so a
 * tick renders no component.
 */
export class HostedChart extends Owner {
  readonly chartIndex: number
  readonly chartId: string
  /** The element that holds the canvases. It fills the chart's own element. */
  readonly container: HTMLElement
  readonly controller: ChartController
  readonly history: HistoryPaging
  readonly legend: LegendRefresh
  readonly status = createStore<ChartStatus>(() => ({
    history: { phase: 'idle' },
    chanLunRecalc: null,
    missedLink: null,
    renderError: null,
    insetRight: 0,
    insetBottom: 0,
    contextMenu: null,
    drawings: null,
  }))
  /** The engine's own bars have changed, whether by the session or by a quote. */
  readonly barsChanged = new Listeners<[]>('bars', log)
  private noticedBarsVersion = -1

  constructor({ container, chartIndex, useWorker, mobile, onWorkerFallback }: HostedChartOptions) {
    super()
    this.container = container
    this.chartIndex = chartIndex
    this.chartId = chartIdOf(chartIndex)
    this.legend = this.own(new LegendRefresh(this))
    this.controller = this.own(
      new ChartController({
        ...useAppStore.getState().chartSettings,
        ...chartCallbacks(this),
        ...createMarksSource(this.chartId),
        container,
        theme: currentChartTheme(),
        parts: chartParts(),
        useWorker,
        mobile,
        onWorkerFallback,
      }),
    )
    this.history = this.own(new HistoryPaging(this))
    const loadLinkedRange = linkedRangeLoader(this, () => chartSyncManager.enabled)
    chartSyncManager.register(this.chartId, this.controller, ChartSyncType.All, (range) => void loadLinkedRange(range))
    this.own(() => chartSyncManager.unregister(this.chartId))
    this.own(addMountedChart(this))
    this.own(forgetPointerOf(this.chartIndex))
    this.noticeChanges()
    log.info(`${this.chartId} ChartController 已创建`)
    this.own(() => log.info(`${this.chartId} ChartController 已销毁`))
  }

  /** The live session. During a replay the chart shows other bars: see `shownSessionOf`. */
  get session(): ChartSession {
    return useAppStore.getState().getChartSession(this.chartId)
  }

  /** Looks whether the engine's bars or its layout have changed, and tells those who follow them. */
  noticeChanges(): void {
    const { right: insetRight, bottom: insetBottom } = this.controller.getMainPaneInsets()
    const shown = this.status.getState()
    if (shown.insetRight !== insetRight || shown.insetBottom !== insetBottom) {
      this.status.setState({ insetRight, insetBottom })
    }
    const { version } = this.controller.getViewport().getAllCandles()
    if (version === this.noticedBarsVersion) return
    this.noticedBarsVersion = version
    this.barsChanged.emit()
    this.legend.refresh()
  }
}

/** An engine that goes while the pointer is over it reports no end of that. */
function forgetPointerOf(chartIndex: number): Release {
  return () => {
    const { mousePosition, setMousePosition } = useMousePositionStore.getState()
    if (mousePosition?.chartIndex === chartIndex) setMousePosition(null)
  }
}

export const HostedChartContext = createContext<HostedChart | null>(null)

/** For the children of a `ChartContainer`, which are rendered only while it has a chart. */
export function useHostedChart(): HostedChart {
  const chart = useContext(HostedChartContext)
  if (!chart) throw new Error('useHostedChart was called outside a ChartContainer')
  return chart
}

/** Runs `start` until the component unmounts or the engine is destroyed. Pass a function that never changes. */
export function useChartFeed(chart: HostedChart, start: (chart: HostedChart) => Releasable): void {
  useEffect(() => {
    if (chart.isDisposed) return undefined
    const running = chart.own(new Slot())
    running.set(start(chart))
    return () => running.dispose()
  }, [chart, start])
}

/** Selects from the live session of the surrounding chart. The session changes with every tick, so select narrowly. */
export function useChartSession<Value>(select: (session: ChartSession) => Value): Value {
  const { chartId } = useHostedChart()
  return useAppStore((state) => select(state.getChartSession(chartId)))
}
