import type { ChartController } from '#chart/engine/ChartController.ts'
import type { ViewportRange } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { WindowViewportSync } from '#packages/core/desktop/HostBridge.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'

/** A bit mask of what a chart leads and follows. Zoom has no effect of its own: each chart keeps its candle width. */
export const ChartSyncType = { Scroll: 1, Zoom: 2, Crosshair: 4, All: 7 } as const

/** The time of a crosshair event whose crosshair was cleared. */
const NO_TIME = -1

/** What a chart that follows another one should show. */
export type LinkedRange = Omit<WindowViewportSync, 'candleWidth'>

export interface ChartSyncEntry {
  controller: ChartController
  syncTypes: number
  /** Runs whenever the chart has followed another one. Its bars may begin after the range. */
  onFollow?: ((range: LinkedRange) => void) | undefined
  /** What the chart has last broadcast. The same is not sent twice in a row. */
  viewportSignature?: string | undefined
  crosshairTime?: number | undefined
}

export interface ViewportSyncEvent {
  range: ViewportRange
  /** The date of the last bar. Charts of a day or longer go by it, and others by the time. */
  endDate: Day | undefined
  candleWidth: number
}

export interface CrosshairSyncEvent {
  time: number
  date?: Day | undefined
}

interface Subscriber<Event> {
  id: string
  callback: (sourceId: string, event: Event) => void
}

const log = createLogger('ChartSyncManager')

/**
 * The page's charts by id. While linking is on, it passes one chart's time range and crosshair to the others. Whatever
 * a chart reports while it follows is dropped, so nothing echoes.
 */
export class ChartSyncManager {
  private readonly charts = new Map<string, ChartSyncEntry>()
  private viewportSubscribers: Subscriber<ViewportSyncEvent>[] = []
  private crosshairSubscribers: Subscriber<CrosshairSyncEvent>[] = []
  private _enabled = false
  private isBroadcasting = false

  get enabled(): boolean {
    return this._enabled
  }

  setEnabled(isOn: boolean): void {
    const wasOn = this._enabled
    this._enabled = isOn
    if (wasOn && !isOn) this.clearAllCrosshairs()
  }

  register(
    id: string,
    controller: ChartController,
    syncTypes: number = ChartSyncType.All,
    onFollow?: ChartSyncEntry['onFollow'],
  ): void {
    this.unregister(id)
    this.charts.set(id, { controller, syncTypes, onFollow })
  }

  unregister(id: string): void {
    // A chart that goes while the pointer is over it would leave its crosshair on the others.
    if (this.charts.get(id)?.crosshairTime !== undefined) this.broadcastCrosshairClear(id)
    this.charts.delete(id)
    this.removeSubscriber(id)
  }

  getChartCount(): number {
    return this.charts.size
  }

  hasChart(id: string): boolean {
    return this.charts.has(id)
  }

  controllerOf(id: string): ChartController | undefined {
    return this.charts.get(id)?.controller
  }

  forEachChart(visit: (entry: ChartSyncEntry, id: string) => void): void {
    for (const [id, entry] of this.charts) visit(entry, id)
  }

  setSyncTypes(id: string, syncTypes: number): void {
    const entry = this.charts.get(id)
    if (entry) entry.syncTypes = syncTypes
  }

  onViewportChange(id: string, callback: Subscriber<ViewportSyncEvent>['callback']): void {
    this.viewportSubscribers.push({ id, callback })
  }

  onCrosshairChange(id: string, callback: Subscriber<CrosshairSyncEvent>['callback']): void {
    this.crosshairSubscribers.push({ id, callback })
  }

  removeSubscriber(id: string): void {
    this.viewportSubscribers = this.viewportSubscribers.filter((subscriber) => subscriber.id !== id)
    this.crosshairSubscribers = this.crosshairSubscribers.filter((subscriber) => subscriber.id !== id)
  }

  broadcastViewportChange(sourceId: string): void {
    const source = this.leader(sourceId)
    if (!source || source.controller.isApplyingExternalViewport()) return
    const viewport = source.controller.getViewport()
    const range = viewport.getRange()
    const { startTime, endTime } = range
    const event = { range, endDate: source.controller.barDateAt(endTime), candleWidth: viewport.getCandleWidth() }
    const signature = `${startTime}:${endTime}:${event.candleWidth}`
    if (!(startTime > 0 && endTime > 0) || signature === source.viewportSignature) return
    source.viewportSignature = signature
    this.broadcast(source, ChartSyncType.Scroll, (target) =>
      this.applyViewportToChart(target, { startTime, endTime, endDate: event.endDate }),
    )
    this.tell(this.viewportSubscribers, sourceId, event, 'viewport')
  }

  broadcastCrosshair(sourceId: string, time: number): void {
    const source = this.leader(sourceId, ChartSyncType.Crosshair)
    if (!source || time === source.crosshairTime) return
    source.crosshairTime = time
    const date = source.controller.barDateAt(time)
    this.broadcast(source, ChartSyncType.Crosshair, ({ controller }) =>
      controller.setExternalCrosshairByTime(time, date),
    )
    this.tell(this.crosshairSubscribers, sourceId, { time, date }, 'crosshair')
  }

  broadcastCrosshairClear(sourceId: string): void {
    const source = this.leader(sourceId, ChartSyncType.Crosshair)
    if (!source) return
    source.crosshairTime = undefined
    this.broadcast(source, ChartSyncType.Crosshair, ({ controller }) => controller.clearExternalCrosshair())
    this.tell(this.crosshairSubscribers, sourceId, { time: NO_TIME }, 'crosshair clear')
  }

  applyViewportToChart(entry: ChartSyncEntry, range: LinkedRange): void {
    // The chart leaves the range of its own last broadcast. When the user brings it back, the others must follow.
    entry.viewportSignature = undefined
    entry.controller.setExternalRangeByTime(range.startTime, range.endTime, range.endDate)
    entry.onFollow?.(range)
  }

  clearAllCrosshairs(): void {
    for (const [chartId, entry] of this.charts) {
      entry.crosshairTime = undefined
      try {
        entry.controller.clearExternalCrosshair()
      } catch (err) {
        log.warn('clearAllCrosshairs: failed for chart', { chartId, err })
      }
    }
  }

  dispose(): void {
    this.clearAllCrosshairs()
    this.charts.clear()
    this.viewportSubscribers = []
    this.crosshairSubscribers = []
  }

  /** Returns the chart if it may broadcast now. */
  private leader(id: string, needs = 0): ChartSyncEntry | undefined {
    const entry = this._enabled && !this.isBroadcasting ? this.charts.get(id) : undefined
    return entry && (entry.syncTypes & needs) === needs ? entry : undefined
  }

  private broadcast(source: ChartSyncEntry, syncType: number, apply: (target: ChartSyncEntry) => void): void {
    this.isBroadcasting = true
    try {
      for (const target of this.charts.values()) {
        if (target !== source && source.syncTypes & target.syncTypes & syncType) apply(target)
      }
    } finally {
      this.isBroadcasting = false
    }
  }

  private tell<Event>(subscribers: Subscriber<Event>[], sourceId: string, event: Event, subject: string): void {
    this.isBroadcasting = true
    for (const { id, callback } of subscribers) {
      try {
        if (id !== sourceId) callback(sourceId, event)
      } catch (err) {
        log.warn(`${subject} subscriber callback failed`, { subId: id, err })
      }
    }
    this.isBroadcasting = false
  }
}

export const chartSyncManager = new ChartSyncManager()

onStartFresh(() => chartSyncManager.setEnabled(false))
