import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { barDateAt, barTimeOfDate } from '#chart/engine/bars/barDates.ts'
import type {
  PatternArrowMarker,
  PatternCircleHighlight,
  PatternDirection,
  PatternGuideLabel,
} from '#chart/engine/highlights/highlights.ts'
import { setExternalCrosshair } from '#chart/engine/input/pointer/crosshair.ts'
import { lastAtOrBefore } from '#chart/engine/time/slotMapping.ts'
import type { ChartViewport } from '#chart/engine/viewport/ChartViewport.ts'
import type { SlotWindow } from '#chart/engine/viewport/window/placeWindow.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { ArrowFlash } from './ArrowFlash.ts'

type ReplayCursorPlacement = 'kept' | 'followed' | 'centered'

const LOAD_MORE_THROTTLE_MS = 80
/**
 * Earlier bars are requested when the view is this close to the oldest one: a share of the slots in view, within
 * limits.
 */
const LOAD_MORE_BARS = { share: 0.55, least: 30, most: 200 }

/**
 * Moves the view when the host asks for it, and points at bars. It also reports every change of the view to the host,
 * whatever caused it, and asks for earlier bars when the view nears the oldest one.
 */
export class ChartInteraction extends Owner {
  private readonly flash = this.own(new Slot<ArrowFlash>())
  /** The timer that takes the latest arrow away. */
  private readonly arrowEnd = this.own(new Slot())
  private isExternalMove = false
  private lastRangeSignature = ''
  private lastLoadMoreMs = -Infinity

  constructor(private readonly context: ChartContext) {
    super()
  }

  /**
   * Call this after every change of the window. It redraws, reports the zoom and then the range, and asks for earlier
   * bars if needed.
   */
  showViewChange(): void {
    this.context.redraw()
    this.notifyViewportChange()
  }

  notifyZoom(): void {
    const { host, viewport } = this.context
    if (!host.onZoomChange || this.lastIndex < 0) return
    const baseWidth = viewport.getZoomBaseCandleWidth()
    if (baseWidth > 0) host.onZoomChange(Math.round((viewport.getCandleWidth() / baseWidth) * 100))
  }

  /** Reports the range, unless the same slots show at the same width and `force` is off. */
  notifyViewportChange({ force = false } = {}): void {
    const { host, viewport } = this.context
    const signature = `${viewport.getStartIndex()}:${viewport.getEndIndex()}:${viewport.getCandleWidth()}`
    if (this.lastIndex < 0 || (signature === this.lastRangeSignature && !force)) return
    this.lastRangeSignature = signature
    host.onViewportChange?.(viewport.getRange())
    this.ensureEarlierHistory()
  }

  getLoadMoreThreshold(): number {
    const { share, least, most } = LOAD_MORE_BARS
    return clamp(Math.floor(share * this.context.viewport.getVisibleCandleCount()), least, most)
  }

  /** Asks the host for earlier bars when the view is near the oldest one, and not again until `resetLoadMore`. */
  ensureEarlierHistory(): void {
    const { context } = this
    const nowMs = context.clock.now()
    if (!context.host.onLoadMore || context._loadMoreRequested || context._noMoreHistory) return
    if (nowMs - this.lastLoadMoreMs < LOAD_MORE_THROTTLE_MS) return
    if (!context.viewport.isAtLeftEdge(this.getLoadMoreThreshold())) return
    this.lastLoadMoreMs = nowMs
    context._loadMoreRequested = true
    if (context.host.onLoadMore() === false) context._loadMoreRequested = false
  }

  /** Zooms while keeping the right edge in place. Each step widens the candles by 5 %. */
  zoomByDelta(steps: number): void {
    this.navigate((viewport) => viewport.zoom(steps))
  }

  resetView(): void {
    this.navigate((viewport) => viewport.resetView())
  }

  scrollToLatest(): void {
    this.navigate((viewport) => viewport.scrollToLatest())
  }

  /** Scrolls so that the bar is in the centre. */
  scrollToIndex(index: number): void {
    if (Number.isNaN(index)) return
    const { start, end } = centredWindow(this.context.viewport, clamp(index, 0, this.lastIndex))
    this.navigate((viewport) => viewport.setRangePreserveZoom(start, end))
  }

  /**
   * Keeps a replay's bar in view. With `follow` the view only ever moves forward, and never jumps. `roomPx` stay free at
   * the right of the bar.
   */
  placeReplayCursor(index: number, follow = false, roomPx = 0): ReplayCursorPlacement {
    if (this.lastIndex < 0 || Number.isNaN(index)) return 'kept'
    const { viewport } = this.context
    const { startIndex, endIndex } = viewport.getRange()
    const end = endIndex - Math.ceil(roomPx / (viewport.getCandleWidth() + viewport.getCandleSpacing()))
    const cursor = clamp(index, 0, this.lastIndex)
    const shift = replayShift({ start: startIndex, end }, cursor, follow) ?? (roomPx > 0 ? cursor - end : undefined)
    if (shift === 0) return 'kept'
    if (shift === undefined) {
      this.scrollToIndex(index)
      return 'centered'
    }
    this.navigateExternally((viewport) => viewport.setRangePreserveZoom(startIndex + shift, endIndex + shift, true))
    return 'followed'
  }

  /**
   * Follows another chart at this chart's own candle width. The same range seldom fits at that width, so its end stands
   * at the right edge and the plot stays full. `endDate` is that of the other chart's last bar, if its bars are dated.
   */
  setExternalRangeByTime(startTime: number, endTime: number, endDate?: Day): void {
    if (this.lastIndex < 0 || !isTime(startTime) || !isTime(endTime)) return
    const { start, end } = windowEndingAt(
      this.context.viewport,
      this.ownTimeOf({ time: Math.max(startTime, endTime), date: endDate }),
    )
    this.navigateExternally((viewport) => viewport.setRangePreserveZoom(start, end))
    // A chart that is held at its oldest bar does not move, and so would never ask for earlier ones again.
    this.ensureEarlierHistory()
  }

  /** Whether the change being reported is not the user's own move. The host must not pass it on to linked charts. */
  isApplyingExternalViewport(): boolean {
    return this.isExternalMove
  }

  /** Puts the last bar at or before `time` at the right edge. False when too few bars precede it to fill the plot. */
  restoreRightEdgeByTime(time: number, candleWidth: number): boolean {
    if (!isTime(time)) return false
    let fits = false
    this.navigateExternally((viewport) => {
      fits = viewport.setRightEdgeWithCandleWidth(rightEdgeIndex(viewport, time), candleWidth)
    })
    return fits
  }

  /** The date of the bar at `time`, for linked charts. Undefined on an intraday chart. */
  barDateAt(time: number): Day | undefined {
    return barDateAt(this.context, time)
  }

  /** `date` is that of the other chart's bar, if its bars are dated. */
  setExternalCrosshairByTime(time: number, date?: Day): void {
    if (this.lastIndex < 0 || !Number.isFinite(time)) return
    setExternalCrosshair(this.context, this.ownTimeOf({ time, date }))
    this.context.render('overlay')
  }

  clearExternalCrosshair(): void {
    if (!this.context.mousePosition) return
    setExternalCrosshair(this.context, null)
    this.context.render('overlay')
  }

  isPriceAutoScale(): boolean {
    return this.context.viewport.getAutoScale()
  }

  setPriceAutoScale(isAuto: boolean): void {
    if (isAuto === this.isPriceAutoScale()) return
    this.context.viewport.setAutoScale(isAuto)
    this.context.redraw()
  }

  /** Fits the price range at once, also where it was set by hand or still narrows after a pan. */
  resetPriceScale(): void {
    this.context.viewport.resetPriceScale()
    this.context.redraw()
  }

  /** Toggles the automatic price range, and returns whether it is now on. */
  togglePriceAutoScale(): boolean {
    this.setPriceAutoScale(!this.isPriceAutoScale())
    return this.isPriceAutoScale()
  }

  setPatternArrowMarker(marker: PatternArrowMarker | null): void {
    this.context.patternArrowMarker = marker
    this.context.redraw()
  }

  setPatternGuideLabel(label: PatternGuideLabel | null): void {
    this.context.patternGuideLabel = label
    this.context.redraw()
  }

  setPatternCircleHighlight(circle: PatternCircleHighlight | null): void {
    this.context.patternCircleHighlight = circle
    this.context.redraw()
  }

  startPatternHighlightAnim(): void {
    this.context.patternHighlightAnimStart = this.context.clock.now()
    this.context.redraw()
  }

  /** Clears the highlights. It also stops a flash, whose arrow would otherwise appear a moment later. */
  clearPatternEnhancements(): void {
    const { context } = this
    this.cleanupFlashArrow()
    this.arrowEnd.clear()
    context.patternArrowMarker = context.patternGuideLabel = context.patternCircleHighlight = null
    context.patternHighlightAnimStart = null
    context.redraw()
  }

  /**
   * An arrow pulses at the bar three times, and then stays there, in the place of an earlier one. `stayMs` counts from now.
   * Without it the arrow stays until `clearPatternEnhancements`.
   */
  flashArrowAtIndex(
    index: number,
    direction: PatternDirection,
    { color, stayMs }: { color?: string | undefined; stayMs?: number } = {},
  ): void {
    this.cleanupFlashArrow()
    if (!(Number.isInteger(index) && index >= 0 && index <= this.lastIndex)) return
    const { clock } = this.context
    const marker = { index, direction, color }
    this.arrowEnd.clear()
    if (clock.prefersReducedMotion?.()) this.setPatternArrowMarker(marker)
    else this.flash.set(new ArrowFlash(this.context, marker))
    if (stayMs === undefined) return
    const end = () => {
      // A hidden page draws no frames, so the flash may not have ended yet, and would then leave its arrow.
      this.cleanupFlashArrow()
      this.setPatternArrowMarker(null)
    }
    this.arrowEnd.set(clock.setTimer(end, stayMs))
  }

  cleanupFlashArrow(): void {
    this.flash.clear()
  }

  /** Moves the view and reports it. It stops any coasting first, which would carry the chart away from its target. */
  navigate(move: (viewport: ChartViewport) => void): void {
    if (this.lastIndex < 0) return
    this.context.viewport.stopInertia()
    move(this.context.viewport)
    this.showViewChange()
  }

  private ownTimeOf({ time, date }: { time: number; date: Day | undefined }): number {
    return (date === undefined ? undefined : barTimeOfDate(this.context, date)) ?? time
  }

  private get lastIndex(): number {
    return this.context.viewport.getAllCandles().length - 1
  }

  private navigateExternally(move: (viewport: ChartViewport) => void): void {
    this.isExternalMove = true
    this.navigate(move)
    this.isExternalMove = false
  }
}

function isTime(time: number): boolean {
  return Number.isFinite(time) && time > 0
}

function centredWindow(viewport: ChartViewport, index: number): SlotWindow {
  const slots = viewport.getVisibleCandleCount()
  const start = Math.max(0, index - Math.floor(slots / 2))
  return { start, end: start + slots - 1 }
}

/**
 * Returns by how many slots the window follows a replay's cursor; none when the cursor has jumped too far to be
 * followed.
 */
function replayShift({ start, end }: SlotWindow, cursor: number, follow: boolean): number | undefined {
  if (cursor > end) return follow || cursor === end + 1 ? cursor - end : undefined
  if (cursor >= start || follow) return 0
  return cursor === start - 1 ? -1 : undefined
}

/** A time after the bars goes no further than the margin that the chart has at its latest bar. */
function windowEndingAt(viewport: ChartViewport, time: number): SlotWindow {
  const slots = Math.max(1, viewport.getVisibleCandleCount())
  const latestEnd = viewport.getAllCandles().length - 1 + viewport.getRightOffsetBars()
  const end = Math.min(Math.max(viewport.timeToIndex(time), slots - 1), latestEnd)
  return { start: Math.max(0, end - slots + 1), end }
}

/** Returns the last bar at or before the time, or −1 before the first bar. */
function rightEdgeIndex(viewport: ChartViewport, time: number): number {
  return lastAtOrBefore(viewport.getAllCandles().time, time)
}
