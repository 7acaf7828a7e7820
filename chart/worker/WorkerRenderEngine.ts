import { LOCALE_LANGUAGE_TAGS, type Locale } from '#app/i18n/locale.ts'
import {
  createChartRenderers,
  type ChartRenderers,
  type FrameContext,
  type PainterFactories,
  type RedrawAfter,
} from '#chart/engine/assembly/createChartRenderers.ts'
import { MAIN_LAYERS } from '#chart/engine/assembly/layers.ts'
import { MainCanvasPainter } from '#chart/engine/assembly/MainCanvasPainter.ts'
import { markLiveBarDirty } from '#chart/engine/bars/live/tickRegions.ts'
import type { ChartClock } from '#chart/engine/context/ChartClock.ts'
import { ChartState, instrumentOf } from '#chart/engine/context/ChartState.ts'
import { DirtyRegionTracker } from '#chart/engine/frames/DirtyRegionTracker.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import { HighLowMarkPass } from '#chart/engine/patterns/HighLowMarkPass.ts'
import { prepareDerivedDisplay } from '#chart/engine/series/derived/derivedAxis.ts'
import { LazyAnalysesPainter } from '#chart/indicators/analyses/LazyAnalysesPainter.ts'
import type { FrameLayout, FrameRequest, PostedViewport, RenderStateSnapshot, Surroundings } from './messages.ts'
import { WorkerViewport } from './WorkerViewport.ts'

/**
 * The painters of higher folders that draw on the main canvas. `ChartWorker` loads those of indicators and scripts when
 * they are first needed. One that is missing in both draws only on the page.
 */
const WORKER_PAINTERS: PainterFactories = {
  analysesRenderer: (context, redrawAfter) => new LazyAnalysesPainter(context, redrawAfter),
  highLowPass: (context) => new HighLowMarkPass(context),
}

interface Stage {
  canvas: OffscreenCanvas
  context: FrameContext
  painter: MainCanvasPainter
}

/**
 * Draws a chart's main canvas from what the page has posted. It holds a copy of the chart's state, bars and viewport,
 * and draws them with the page's own renderers, layers and painter, so that both threads give the same pixels. The
 * canvas and the first state may arrive in either order; nothing is drawn until both are there.
 */
export class WorkerRenderEngine {
  /** `buildWorkerRenderContext` extends this very object, so the passes see each update at once. */
  private readonly state = new ChartState()
  private readonly viewport = new WorkerViewport()
  private readonly dirtyTracker = new DirtyRegionTracker()
  private readonly surroundings: Partial<Surroundings> = {}
  private readonly clock: ChartClock
  private stage: Stage | undefined
  private dateNowMs = 0
  private firstLocale: Locale | undefined

  constructor(
    clock: ChartClock,
    private readonly redrawAfter: RedrawAfter,
  ) {
    this.clock = {
      now: () => clock.now(),
      requestFrame: (callback) => clock.requestFrame(callback),
      setTimer: (callback, delayMs) => clock.setTimer(callback, delayMs),
      dateNow: () => this.dateNowMs,
      prefersReducedMotion: () => this.surroundings.prefersReducedMotion ?? false,
    }
  }

  init(canvas: OffscreenCanvas): void {
    const ctx = canvas.getContext('2d')
    const [groundCache, glideCache] = [1, 2].map(() => new OffscreenCanvas(1, 1).getContext('2d'))
    if (!ctx || !groundCache || !glideCache)
      throw new Error('WorkerRenderEngine: failed to get 2d context from OffscreenCanvas')
    const context = this.buildWorkerRenderContext(ctx)
    this.stage = { canvas, context, painter: new MainCanvasPainter(context, MAIN_LAYERS, groundCache, glideCache) }
    this.syncRendererState(this.surroundings)
  }

  addPainters(add: (context: FrameContext) => void): void {
    if (this.stage) add(this.stage.context)
  }

  /** Whether an update that keeps this many bars fits the bars held here. */
  holdsBars(baseLength: number, baseLastTime: number | undefined): boolean {
    const { length, time } = this.viewport.getAllCandles()
    return this.viewport.hasSnapshot && baseLength <= length && time[baseLength - 1] === baseLastTime
  }

  /** Without a `baseLength` the buffer holds a new series. */
  updateState(
    { viewport, state, surroundings }: RenderStateSnapshot,
    candleBuffer: Float64Array,
    baseLength?: number,
  ): void {
    Object.assign(this.state, state)
    Object.assign(this.surroundings, surroundings)
    this.viewport.getAllCandles().unpack(candleBuffer, baseLength)
    this.viewport.update(viewport)
    this.syncRendererState(surroundings)
    if (baseLength !== undefined) return
    // The page sends a new series with every change of the instrument or the timeframe.
    this.viewport.setMarketContext(instrumentOf(this.state), this.state.currentTimeframe)
    this.stage?.context.renderers.candlestickRenderer.resetTailMotion()
  }

  updateViewport(snapshot: PostedViewport, mousePosition: ChartState['mousePosition']): void {
    if (!this.viewport.hasSnapshot) return
    this.viewport.update(snapshot)
    this.state.mousePosition = mousePosition
  }

  /** The regions add up until a frame has drawn them. */
  prepareFrame({ dateNowMs, dirtyRegions }: FrameRequest): void {
    if (!this.viewport.hasSnapshot) return
    const { width, height } = this.viewport.getConfig()
    this.dateNowMs = dateNowMs
    this.dirtyTracker.setCanvasSize(width, height)
    for (const region of dirtyRegions) this.dirtyTracker.markDirty(region)
  }

  /** Makes the next frame a full one. */
  invalidate(): void {
    this.dirtyTracker.markFullDirty()
  }

  /** Draws one frame. It returns undefined when there is nothing to draw yet. */
  render(): FrameLayout | undefined {
    if (!this.stage || !this.viewport.hasSnapshot) return undefined
    const { canvas, context, painter } = this.stage
    const { width, height } = this.viewport.getConfig()
    if (!(width > 0 && height > 0)) return undefined
    this.resize(canvas, Math.round(width * context.pixelRatio), Math.round(height * context.pixelRatio))
    prepareDerivedDisplay(context)
    painter.paint()
    const { gridRenderer, priceLinePass } = context.renderers
    return {
      priceAxisLabels: gridRenderer.getPriceAxisLabels(),
      timeAxisLabels: gridRenderer.getTimeAxisLabels(),
      priceLineBoxes: priceLinePass.shownBoxes(),
      labelBoxes: context.labelBoxes,
    }
  }

  /** Returns whether the live bar is still gliding. If so, it has marked the bar for the next frame. */
  continueMotion(): boolean {
    const context = this.stage?.context
    if (!context?.renderers.candlestickRenderer.hasActiveRealtimeMotion()) return false
    markLiveBarDirty(context)
    return true
  }

  /** Whether another frame of the live bar's glide would look like the last one. */
  isTailStill(): boolean {
    const context = this.stage?.context
    return !!context?.renderers.candlestickRenderer.isTailStill(context.pixelRatio)
  }

  takePicture(): Promise<ImageBitmap> {
    if (!this.stage) throw new Error('WorkerRenderEngine: there is no canvas to take a picture of')
    return createImageBitmap(this.stage.canvas)
  }

  /** Resizing empties a canvas, so it happens only in the frame that fills it again. */
  private resize(canvas: OffscreenCanvas, widthDevicePx: number, heightDevicePx: number): void {
    if (canvas.width === widthDevicePx && canvas.height === heightDevicePx) return
    canvas.width = widthDevicePx
    canvas.height = heightDevicePx
    this.invalidate()
  }

  /**
   * The language chooses among Chinese, Japanese and Korean glyphs. The canvas keeps the one that the page had when it was
   * handed over. A later one must be set after every `save`, because Chromium drops a context's `lang` there.
   */
  private followLanguage(ctx: Surface, locale: Locale): void {
    this.firstLocale ??= locale
    Reflect.deleteProperty(ctx, 'save')
    if (locale === this.firstLocale) return
    const save = ctx.save.bind(ctx)
    ctx.save = () => {
      save()
      Object.assign(ctx, { lang: LOCALE_LANGUAGE_TAGS[locale] })
    }
  }

  private buildWorkerRenderContext(ctx: Surface): FrameContext {
    const { viewport, clock, dirtyTracker } = this
    const context = Object.assign(this.state, {
      ctx,
      viewport,
      clock,
      dirtyTracker,
      labelBoxes: [],
      renderers: {} as ChartRenderers,
    })
    context.renderers = createChartRenderers(context, WORKER_PAINTERS, this.redrawAfter)
    return context
  }

  /** The two series renderers keep their own theme and options. All others read the context. */
  private syncRendererState(changes: Partial<Surroundings>): void {
    if (!this.stage) return
    if (changes.locale) this.followLanguage(this.stage.context.ctx, changes.locale)
    const { candlestickRenderer: series, pointFigureRenderer } = this.stage.context.renderers
    series.setTheme(this.state.theme)
    pointFigureRenderer.setTheme(this.state.theme)
    if (changes.renkoOptions) series.setRenkoOptions(changes.renkoOptions)
    if (changes.rangeOptions) series.setRangeOptions(changes.rangeOptions)
    if (changes.kagiOptions) series.setKagiOptions(changes.kagiOptions)
    if (changes.lineBreakOptions) series.setLineBreakOptions(changes.lineBreakOptions)
    if (changes.baselineOptions) series.setBaselineOptions(changes.baselineOptions)
    if (changes.scriptBarcolors !== undefined) series.setScriptBarcolors(changes.scriptBarcolors)
    if (changes.pointFigureConfig) pointFigureRenderer.setConfig(changes.pointFigureConfig)
  }
}
