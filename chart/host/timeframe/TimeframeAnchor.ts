import { t } from '#app/i18n/i18n.ts'
import type { ChartController } from '#chart/engine/ChartController.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { ChartSession } from '#state/workspace/sessions/ChartSession.ts'
import { createTimeframeSwitchOverlay, type FreezeOverlay } from './createTimeframeSwitchOverlay.ts'

/** Each attempt after the first costs a page of history. A moment that lies further back is given up. */
const MAX_ATTEMPTS = 16
const KICK_INTERVAL_MS = 100
/** The frozen picture goes after eight seconds without a page. */
const MAX_IDLE_KICKS = 80

interface Anchor {
  /** The moment that must stand at the right edge. */
  endTime: number
  candleWidth: number
  /** The time of the first visible bar after the last attempt. Another one there means that the user has moved on. */
  expectedStartTime?: number | undefined
  attempts: number
  aligned: boolean
}

const log = createLogger('ChartCandleSync')

/**
 * Keeps the moment at the right edge through a change of timeframe. It freezes the old picture, pages back in the new
 * series until that moment is loaded, puts the view there, and then shows the chart again.
 */
export class TimeframeAnchor extends Owner {
  private anchor: Anchor | undefined
  private overlay: FreezeOverlay | undefined
  private readonly kickTimer = new Timer()
  private readonly controller: ChartController

  constructor(private readonly chart: HostedChart) {
    super()
    this.controller = chart.controller
    this.own(() => this.cancel())
  }

  /** Call it while the engine still shows the old timeframe. A view that reaches the last bar needs no anchor. */
  capture(oldTimeframe: string): void {
    const previous = this.anchor
    // A second switch may come before the first has been restored. The moment meant is then still the first one's.
    const isUnderWay = previous && !previous.aligned && !this.hasUserMoved(previous)
    const moment = isUnderWay ? previous : rightEdgeOf(this.controller, oldTimeframe)
    if (!moment || this.controller.isReplayMode()) return this.finish()
    this.kickTimer.clear()
    this.anchor = { endTime: moment.endTime, candleWidth: moment.candleWidth, attempts: 0, aligned: false }
    this.freeze()
  }

  /** Covers the chart with its present picture, if there is a moment to restore. */
  freeze(): void {
    if (!this.anchor || this.overlay?.hold()) return
    const { container } = this.controller.getCanvasElements()
    this.overlay = createTimeframeSwitchOverlay(container, t('chartUi.chartShell.switchingTimeframe'), {
      onInterrupt: () => this.cancel(),
      // The picture is as large as the chart, and would keep its megabytes until the next switch.
      onRemoved: () => (this.overlay = undefined),
    })
  }

  /** Call it after the engine has been given other bars. */
  restore({ keptPosition }: { keptPosition: boolean }): void {
    const { anchor } = this
    if (!anchor) return
    if (keptPosition && this.hasUserMoved(anchor)) return this.finish()
    anchor.aligned = this.placeRightEdge(anchor)
    anchor.attempts++
    anchor.expectedStartTime = this.firstVisibleTime
    if (anchor.aligned) {
      this.kickTimer.clear()
      this.overlay?.release()
    } else if (anchor.attempts >= MAX_ATTEMPTS || !this.canReachBack) {
      this.giveUp()
    } else {
      this.kick(0)
    }
  }

  /** An aligned anchor stays while the bars are only cached ones, because the service's may replace them. */
  followSession({ candles, error, emptyMessage, loading, freshness }: ChartSession): void {
    if (!this.anchor) return
    if (error || (candles.length === 0 && (emptyMessage || freshness === 'empty'))) this.cancel()
    else if (this.anchor.aligned && !loading && freshness === 'fresh') this.finish()
  }

  /** Forgets the moment, and uncovers the chart at once. */
  cancel(): void {
    this.finish()
    this.overlay?.dispose()
  }

  private finish(): void {
    this.anchor = undefined
    this.kickTimer.clear()
    this.overlay?.release()
  }

  /** The oldest bar so far is neither the moment that was meant nor the newest bar. Only a series that begins there stays. */
  private giveUp(): void {
    if (!this.controller.hasNoMoreHistory()) this.controller.navigate((viewport) => viewport.scrollToLatest())
    this.finish()
  }

  private get canReachBack(): boolean {
    const { phase } = this.chart.status.getState().history
    return phase !== 'exhausted' && !this.controller.hasNoMoreHistory()
  }

  private get firstVisibleTime(): number | undefined {
    const { candles, start } = this.controller.getViewport().getVisibleRange()
    return candles.time[start]
  }

  private hasUserMoved({ expectedStartTime }: Anchor): boolean {
    return expectedStartTime !== undefined && expectedStartTime !== this.firstVisibleTime
  }

  private placeRightEdge({ endTime, candleWidth }: Anchor): boolean {
    try {
      return this.controller.isReplayMode() || this.controller.restoreRightEdgeByTime(endTime, candleWidth)
    } catch (error) {
      log.warn('切周期保位恢复失败，保持默认视口', error)
      return true
    }
  }

  /** While the series is still read no page can be asked for, so this asks again. It loads on any chart, as a jump does. */
  private kick(idleKicks: number): void {
    if (idleKicks >= MAX_IDLE_KICKS || !this.canReachBack) return this.giveUp()
    this.kickTimer.start(KICK_INTERVAL_MS, () => this.kick(idleKicks + 1))
    this.chart.history.loadMore({ isJump: true })
  }
}

function rightEdgeOf(controller: ChartController, timeframe: string): Pick<Anchor, 'endTime' | 'candleWidth'> | null {
  const viewport = controller.getViewport()
  const { candles, end } = viewport.getVisibleRange()
  const [lastTime, nextTime] = [candles.time[end], candles.time[end + 1]]
  if (lastTime === undefined || nextTime === undefined) return null
  // After the last bar of a session the next one begins on another day, which a daily chart would take for the moment.
  const durationMs = getMinutes(timeframe) * MINUTE_MS
  const endsAt = durationMs < DAY_MS ? Math.min(nextTime, lastTime + durationMs) : nextTime
  return { endTime: endsAt - 1, candleWidth: viewport.getCandleWidth() }
}
