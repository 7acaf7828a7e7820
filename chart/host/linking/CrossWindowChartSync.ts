import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import type { WindowCrosshairSync, WindowViewportSync } from '#packages/core/desktop/HostBridge.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { ChartSyncEntry, ChartSyncManager } from './ChartSyncManager.ts'

const SUBSCRIBER_ID = '__cross_window_bridge__'

const log = createLogger('ChartSyncManager')

/**
 * Links the page's charts with those of the other desktop windows, until it is disposed. At most one range and one
 * crosshair leave the page in a frame. What arrives goes straight to the charts, so it is never sent back. In a browser,
 * whose bridge has no other windows, it does nothing.
 */
export class CrossWindowChartSync extends Owner {
  private pendingViewport: WindowViewportSync | undefined
  /** A time of 0 or less asks to clear the crosshair. */
  private pendingCrosshair: WindowCrosshairSync | undefined
  private frame: number | undefined

  constructor(
    private readonly syncManager: ChartSyncManager,
    private readonly bridge = getDesktopBridge(),
  ) {
    super()
    const { onWindowSyncViewport, onWindowSyncCrosshair, onWindowSyncCrosshairClear } = bridge
    const canSend = bridge.syncWindowViewport && bridge.syncWindowCrosshair && bridge.syncWindowCrosshairClear
    if (!canSend || !onWindowSyncViewport || !onWindowSyncCrosshair || !onWindowSyncCrosshairClear) return

    this.own(
      onWindowSyncViewport((range) =>
        this.apply('viewport sync', (chart) => syncManager.applyViewportToChart(chart, range)),
      ),
    )
    this.own(
      onWindowSyncCrosshair((crosshair) => this.apply('crosshair sync', (chart) => showCrosshair(chart, crosshair))),
    )
    this.own(
      onWindowSyncCrosshairClear(() => this.apply('crosshair clear', (chart) => showCrosshair(chart, { time: 0 }))),
    )
    syncManager.onViewportChange(SUBSCRIBER_ID, (_, { range: { startTime, endTime }, endDate, candleWidth }) => {
      this.pendingViewport = { startTime, endTime, endDate, candleWidth }
      this.scheduleSend()
    })
    syncManager.onCrosshairChange(SUBSCRIBER_ID, (_, crosshair) => {
      this.pendingCrosshair = crosshair
      this.scheduleSend()
    })
    this.own(() => {
      syncManager.removeSubscriber(SUBSCRIBER_ID)
      if (this.frame !== undefined) cancelAnimationFrame(this.frame)
    })
  }

  private apply(subject: string, follow: (chart: ChartSyncEntry) => void): void {
    if (!this.syncManager.enabled) return
    this.syncManager.forEachChart((chart, chartId) => {
      try {
        follow(chart)
      } catch (err) {
        log.warn(`cross-window ${subject} failed`, { chartId, err })
      }
    })
  }

  private scheduleSend(): void {
    this.frame ??= requestAnimationFrame(() => this.send())
  }

  private send(): void {
    const { bridge, pendingViewport: viewport, pendingCrosshair: crosshair } = this
    this.frame = this.pendingViewport = this.pendingCrosshair = undefined
    if (viewport) bridge.syncWindowViewport?.(viewport)
    if (!crosshair) return
    if (crosshair.time > 0) bridge.syncWindowCrosshair?.(crosshair)
    else bridge.syncWindowCrosshairClear?.()
  }
}

function showCrosshair({ controller }: ChartSyncEntry, { time, date }: WindowCrosshairSync): void {
  if (time > 0) controller.setExternalCrosshairByTime(time, date)
  else controller.clearExternalCrosshair()
}
