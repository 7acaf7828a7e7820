import type { ChartClock } from '#chart/engine/context/ChartClock.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

/** "all" means the main canvas and the overlay. */
export type RenderLayer = 'all' | 'overlay'

interface FramePainter {
  /** Returns false to drop this frame, because preparing it has drawn one already, or has asked for a later one. */
  prepare(): boolean
  drawMain(): void
  drawOverlay(): void
}

const RETRY_DELAYS_MS = [200, 400, 800]

const log = createLogger('RenderPipeline')

/** Merges any number of render requests into one animation frame, and retries a frame that has failed. */
export class FrameScheduler extends Owner {
  private readonly frame = this.own(new Slot())
  private readonly retry = this.own(new Slot())
  private isDue = false
  private isMainDue = false
  private isPaused = false
  private isDrawing = false
  private failures = 0

  constructor(
    private readonly clock: ChartClock,
    private readonly painter: FramePainter,
  ) {
    super()
  }

  get isFrameDue(): boolean {
    return this.isDue
  }

  request(layer: RenderLayer): void {
    if (layer === 'all') this.isMainDue = true
    this.isDue = true
    this.schedule()
  }

  /**
   * While it is paused, requests wait, and only `drawNow` draws. What waited is drawn at once afterwards, so that a chart
   * which is seen again never shows an old frame first.
   */
  setPaused(isPaused: boolean): void {
    const wasPaused = this.isPaused
    this.isPaused = isPaused
    if (isPaused) this.frame.clear()
    else if (wasPaused && this.isDue) this.drawNow('overlay')
  }

  /** Draws at once. When it is called from inside a frame, it only asks for the next one. */
  drawNow(layer: RenderLayer): void {
    if (this.isDrawing) return this.request(layer)
    if (layer === 'all') this.isMainDue = true
    this.flush()
  }

  private schedule(): void {
    if (this.frame.current || this.isPaused || this.isDisposed) return
    this.frame.set(this.clock.requestFrame(() => this.flush()))
  }

  private cancel(): void {
    this.isDue = false
    this.frame.clear()
  }

  private flush(): void {
    this.cancel()
    if (this.isDisposed || !this.painter.prepare()) return
    // The flag is cleared before drawing, so that a request made while drawing gets a frame of its own.
    const withMain = this.isMainDue
    this.isMainDue = false
    this.isDrawing = true
    try {
      if (withMain) this.painter.drawMain()
      if (!this.isDisposed) this.painter.drawOverlay()
      if (withMain) this.recover()
    } catch (error) {
      log.error(withMain ? 'render error:' : 'overlay render error:', error)
      if (withMain) this.scheduleRetry()
    } finally {
      this.isDrawing = false
    }
  }

  private recover(): void {
    this.failures = 0
    this.retry.clear()
  }

  private scheduleRetry(): void {
    // An animating live bar has already requested its next frame. That is cancelled, or it would fail on every refresh.
    this.cancel()
    const delayMs = RETRY_DELAYS_MS[this.failures++]
    if (delayMs === undefined) log.warn('连续渲染失败 3 次，停止重试，等待下次数据变更')
    else this.retry.set(this.clock.setTimer(() => this.request('all'), delayMs))
  }
}
