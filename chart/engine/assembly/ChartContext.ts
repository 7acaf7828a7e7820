import { localeStore } from '#app/i18n/i18n.ts'
import { ChartDataManager } from '#chart/engine/bars/ChartDataManager.ts'
import {
  INITIAL_SETTINGS,
  type ChartCallbacks,
  type ChartControllerOptions,
  type OptionalPartName,
  type ChartParts,
} from '#chart/engine/ChartControllerOptions.ts'
import { SYSTEM_CLOCK, toInertiaWindow, type ChartClock } from '#chart/engine/context/ChartClock.ts'
import { ChartState } from '#chart/engine/context/ChartState.ts'
import { guardCallbacks } from '#chart/engine/context/guardCallbacks.ts'
import { findPriceDecimals, priceAxisWidth } from '#chart/engine/context/priceFormat.ts'
import { CanvasManager } from '#chart/engine/frames/CanvasManager.ts'
import { DirtyRegionTracker } from '#chart/engine/frames/DirtyRegionTracker.ts'
import type { RenderLayer } from '#chart/engine/frames/FrameScheduler.ts'
import type { LabelBox } from '#chart/engine/frames/getPlotClipRect.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import { watchContainer, type ChartDisplay } from '#chart/engine/frames/watchContainer.ts'
import { ChartDragController } from '#chart/engine/input/gestures/Gesture.ts'
import { ChartEventHandler } from '#chart/engine/input/mouse/ChartEventHandler.ts'
import { RangeSelectController } from '#chart/engine/input/range/RangeSelectController.ts'
import type {
  AgentNoteHoverTarget,
  AnnotationHitArea,
  BarMarkHitArea,
  DivergenceHoverTarget,
} from '#chart/engine/input/targets/hitAreas.ts'
import { TouchHandler } from '#chart/engine/input/touch/TouchHandler.ts'
import { ChartInteraction } from '#chart/engine/navigation/ChartInteraction.ts'
import type {
  AnalysesPart,
  DrawingsPart,
  IndicatorManagerPart,
  MarksPart,
  RenderWorkerPart,
  ScriptsPart,
} from '#chart/engine/parts.ts'
import { ChartViewport } from '#chart/engine/viewport/ChartViewport.ts'
import type { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { createChartRenderers, type ChartRenderers, type FrameContext } from './createChartRenderers.ts'
import { DrawingLayer } from './DrawingLayer.ts'
import { RenderPipeline } from './RenderPipeline.ts'

const log = createLogger('ChartController')
const marksLog = createLogger('MarksProvider')

/**
 * The object that all parts of a chart share: it holds the chart's state and the parts themselves. The parts are built
 * here in dependency order, and disposed of in reverse. They import this class as a type only.
 */
export class ChartContext extends ChartState implements FrameContext {
  readonly container: HTMLElement
  readonly clock: ChartClock
  readonly display: ChartDisplay
  readonly useWorker: boolean
  /** The host's callbacks, wrapped so that none throws. The record is emptied when the chart is destroyed. */
  host: ChartCallbacks

  readonly canvasManager: CanvasManager
  /** The main canvas, which takes the pointer's events. */
  readonly canvas: HTMLCanvasElement
  ctx: Surface
  readonly dirtyTracker = new DirtyRegionTracker()
  labelBoxes: LabelBox[] = []

  readonly viewport: ChartViewport
  readonly renderers: ChartRenderers
  readonly drawingLayer: DrawingLayer
  readonly renderPipeline: RenderPipeline
  readonly dataManager: ChartDataManager
  readonly interaction: ChartInteraction
  readonly rangeSelect: RangeSelectController
  readonly drag: ChartDragController
  readonly eventHandler: ChartEventHandler

  marks?: MarksPart
  drawingManager?: DrawingsPart
  indicatorManager?: IndicatorManagerPart
  analyses?: AnalysesPart
  scripts?: ScriptsPart
  readonly workerBridge?: RenderWorkerPart

  /** The passes of the last frame record these hit areas for the pointer. The first area under it wins. */
  barMarkHitAreas: BarMarkHitArea[] = []
  annotationHitAreas: AnnotationHitArea[] = []
  divergenceHoverTargets: DivergenceHoverTarget[] = []
  agentNoteHoverTargets: AgentNoteHoverTarget[] = []

  /** True while earlier bars have been requested and have not arrived. */
  _loadMoreRequested = false
  _noMoreHistory = false

  private priceFormatKey = ''
  private readonly parts: ChartParts
  private readonly reportedOperations = new Set<string>()

  constructor(
    options: ChartControllerOptions,
    private readonly owner: Owner,
  ) {
    super()
    const { container, parts = {} } = options
    const own = <Part extends { dispose(): void } | undefined>(part: Part) => (part ? owner.own(part) : part)
    for (const name of INITIAL_SETTINGS) Object.assign(this, { [name]: options[name] ?? this[name] })
    this.parts = parts
    this.theme = options.theme
    this.mobile = options.mobile ?? false
    this.subPanelTitlesInDom = options.subPanelTitlesInDom ?? false
    this.useWorker = options.useWorker ?? false
    this.container = container
    this.clock = options.clock ?? SYSTEM_CLOCK
    this.display = options.display ?? window
    this.host = guardCallbacks(options)

    this.canvasManager = own(new CanvasManager(container, { useWorker: this.useWorker && !!parts.workerBridge }))
    this.canvas = this.canvasManager.main.canvas
    this.ctx = this.canvasManager.main.ctx
    this.viewport = own(new ChartViewport({ window: toInertiaWindow(this.clock) }))
    // This is registered before the parts and so runs after them: a part may still read the data while it is disposed
    // of.
    owner.own(() => this.dropData())
    this.renderers = createChartRenderers(this, parts, (load) => void load.then(() => this.redraw()))
    this.drawingLayer = new DrawingLayer(this)
    this.renderPipeline = own(new RenderPipeline(this))
    this.dataManager = own(new ChartDataManager(this))
    this.interaction = own(new ChartInteraction(this))
    this.rangeSelect = own(new RangeSelectController(this))
    this.drag = own(new ChartDragController(this))
    this.eventHandler = own(new ChartEventHandler(this))
    own(new TouchHandler(this))

    this.marks = own(parts.marks?.(this))
    this.drawingManager = own(parts.drawingManager?.(this))
    this.indicatorManager = own(parts.indicatorManager?.(this))
    this.analyses = own(parts.analyses?.(this))
    this.scripts = own(parts.scripts?.(this))
    if (this.useWorker) this.workerBridge = own(setupWorkerRendering(this, parts, owner))

    connectMarksProviders(this, options, owner)
    owner.own(watchContainer(container, this.display, this.clock, () => this.resize()))
    owner.own(localeStore.subscribe(() => this.redraw()))
    // This is registered last and so runs first: a part that ends a gesture on disposal must not call the host.
    owner.own(() => {
      this.host = {}
      this.mousePosition = null
    })
  }

  get _destroyed(): boolean {
    return this.owner.isDisposed
  }

  /** Asks for a frame: a full one, unless the caller has just marked a rectangle. */
  render(layer: RenderLayer = 'all'): void {
    if (this._destroyed) return
    this.syncPriceFormat()
    this.renderPipeline.render(layer)
    if (layer === 'all') this.interaction.notifyZoom()
  }

  /** Asks for a full frame, whatever was marked. */
  redraw(): void {
    this.dirtyTracker.markFullDirty()
    this.render()
  }

  resize(): void {
    if (this.renderPipeline.resize()) this.interaction.notifyZoom()
  }

  /** Takes a part whose code has finished loading. A chart that was destroyed meanwhile disposes of it at once. */
  adoptPart<Name extends OptionalPartName>(name: Name, part: NonNullable<ChartContext[Name]>): void {
    Object.assign(this, { [name]: this.owner.own(part) })
    this.redraw()
  }

  /** Logs once for each operation that the host has forgotten to hand in its part. A part that is loading is no error. */
  reportMissingPart(name: OptionalPartName, operation: string): void {
    if (this.parts[name] || this.reportedOperations.has(operation)) return
    this.reportedOperations.add(operation)
    log.error(`${operation} does nothing, because the chart was built without parts.${name}`)
  }

  /** The host may keep the handle of a destroyed chart. That must not keep bars, results, marks or levels in memory. */
  private dropData(): void {
    Object.assign(this, new ChartState())
    this.barMarkHitAreas = []
    this.annotationHitAreas = []
    this.divergenceHoverTargets = []
    this.agentNoteHoverTargets = []
    this.viewport.setSupplementalPriceSources([])
    this.viewport.setScriptPriceSources([])
    this.viewport.setComparePriceSources([])
    this.viewport.setCandles([])
  }

  /**
   * Updates the decimals and the axis width once for each series. Doing it at each tick would change the labels'
   * width.
   */
  private syncPriceFormat(): void {
    const bars = this.viewport.getAllCandles()
    const key = `${bars.generation}|${bars.length > 0}|${this.currentMarket}|${this.currentSymbolCode}`
    if (key === this.priceFormatKey) return
    this.priceFormatKey = key
    this.priceDecimals = findPriceDecimals(bars, this)
    if (this.viewport.setPriceAxisWidth(priceAxisWidth(bars, this))) this.renderPipeline.updateLayout()
  }
}

function setupWorkerRendering(context: ChartContext, parts: ChartParts, owner: Owner): RenderWorkerPart | undefined {
  let hasFailed = false
  // The call is deferred: the host responds by destroying the controller, which it does not have during construction.
  function onFatalError(): void {
    if (!hasFailed) owner.own(context.clock.setTimer(() => context.host.onWorkerFallback?.(), 0))
    hasFailed = true
  }

  const bridge = parts.workerBridge?.(context, {
    onFatalError,
    // The drawings' labels and the crosshair's bubbles depend on where the worker has put the axis labels and the badge.
    onRenderComplete() {
      context.drawingLayer.syncDrawingLayer()
      if (context.mousePosition) context.render('overlay')
    },
  })
  if (!bridge) onFatalError()
  else if (!hasFailed) log.info('Performance Boost Mode (Worker) Enabled')
  return bridge
}

/** A provider that fails to register is logged, and the chart goes on without its marks. */
function connectMarksProviders(context: ChartContext, options: ChartControllerOptions, owner: Owner): void {
  const { extraMarksProviders = [] } = options
  if (!context.marks || extraMarksProviders.length === 0) return
  try {
    context.marks.registerProviders(extraMarksProviders)
    if (options.subscribeMarksStateChange) owner.own(options.subscribeMarksStateChange(() => context.render()))
  } catch (error) {
    marksLog.warn('注册失败:', error)
  }
}
