import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { createChartWorker } from './createChartWorker.ts'
import type { ChartParts, RenderWorkerEvents } from '#chart/engine/ChartControllerOptions.ts'
import type { RenderWorkerPart } from '#chart/engine/parts.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { FrameLayout, PageMessage, WorkerMessage } from './messages.ts'
import { RenderStateSerializer } from './RenderStateSerializer.ts'

/** A worker that keeps up is one or two frames behind. Beyond this many, changes wait on the page instead of in a queue. */
const MAX_UNSERVED_FRAMES = 4
const MAX_POST_FAILURES = 3

const log = createLogger('ChartWorkerBridge')

interface PendingCapture {
  resolve(picture: ImageBitmap): void
  reject(error: Error): void
}

/** Lets a chart draw in a worker: `new ChartController({ useWorker: true, parts: { ...workerParts(), … }, … })`. */
export function workerParts(createWorker = createChartWorker) {
  return {
    workerBridge: (context, events) => new ChartWorkerBridge(context, events, createWorker),
  } satisfies ChartParts
}

/**
 * The page's side of one chart's render worker. It hands the main canvas to the worker and, in each frame of the page,
 * posts what has changed since the last one. Any failure is final: the bridge logs it, ends the worker and calls
 * `onFatalError`, and the host then builds a chart that draws on the page.
 */
export class ChartWorkerBridge extends Owner implements RenderWorkerPart {
  private readonly serializer: RenderStateSerializer
  private readonly captures: PendingCapture[] = []
  private worker: Worker | undefined
  private postedFrameId = 0
  private servedFrameId = 0
  /** A frame was asked for while the worker was too far behind. */
  private isFrameHeldBack = false
  private postFailures = 0

  constructor(
    private readonly context: ChartContext,
    private readonly events: RenderWorkerEvents,
    createWorker: () => Worker,
  ) {
    super()
    this.serializer = new RenderStateSerializer(context)
    this.own(() => this.terminate())
    this.init(createWorker)
  }

  render(): void {
    if (this.postedFrameId - this.servedFrameId < MAX_UNSERVED_FRAMES) this.updateState()
    else this.isFrameHeldBack = true
  }

  capture(): Promise<ImageBitmap> {
    return new Promise((resolve, reject) => {
      const { workerStandIn } = this.context.renderPipeline
      if (this.isFrameHeldBack || this.postFailures > 0 || workerStandIn.isShowing) this.updateState()
      if (!this.worker || this.postFailures > 0) return reject(new Error('The render worker cannot draw the chart'))
      this.captures.push({ resolve, reject })
      this.post({ type: 'CAPTURE' })
    })
  }

  private init(createWorker: () => Worker): void {
    const { canvas } = this.context
    if (typeof OffscreenCanvas === 'undefined' || !canvas.transferControlToOffscreen)
      return this.fail('warn', '当前环境不支持 OffscreenCanvas / transferControlToOffscreen，降级到主线程渲染')
    try {
      this.worker = createWorker()
    } catch (error) {
      return this.fail('error', 'Failed to create ChartWorker', error)
    }
    this.own(listen(this.worker, 'message', ({ data }: MessageEvent<WorkerMessage>) => this.receive(data)))
    for (const type of ['error', 'messageerror'])
      this.own(listen(this.worker, type, (event: ErrorEvent) => this.handleWorkerError(event)))
    try {
      const offscreen = canvas.transferControlToOffscreen()
      this.post({ type: 'INIT', payload: { canvas: offscreen } }, [offscreen])
    } catch (error) {
      this.fail('warn', 'transferControlToOffscreen 抛错（canvas 可能已被转移），降级到主线程渲染', error)
    }
  }

  private updateState(): void {
    const { dirtyTracker, clock } = this.context
    if (!this.worker) return
    this.isFrameHeldBack = false
    try {
      const update = this.serializer.serializeRenderState()
      const frame = {
        id: this.postedFrameId + 1,
        dateNowMs: clock.dateNow(),
        dirtyRegions: dirtyTracker.getDirtyRegions(),
      }
      // Only the bars are transferred. The indicators' results are shared with the page's caches, and must be copied.
      this.post({ ...update, frame }, 'candleBuffer' in update ? [update.candleBuffer.buffer] : [])
    } catch (error) {
      return this.handlePostFailure(error)
    }
    this.postedFrameId++
    this.postFailures = 0
    dirtyTracker.clear()
  }

  /** It tries again with the next frame even if nothing else changes, or the chart would go on showing an old price. */
  private handlePostFailure(error: unknown): void {
    const text = 'Failed to serialize/send state to Worker'
    if (++this.postFailures >= MAX_POST_FAILURES) return this.fail('error', text, error)
    log.error(text, error)
    this.sendEverythingAgain()
  }

  private sendEverythingAgain(): void {
    this.serializer.reset()
    this.context.redraw()
  }

  private receive(message: WorkerMessage): void {
    if (message.type === 'RENDER_COMPLETE') this.handleRenderComplete(message)
    else if (message.type === 'CAPTURED') this.captures.shift()?.resolve(message.picture)
    else if (message.type === 'EVENT') {
      log.debug(`Worker event: ${message.name}`)
      // The worker has dropped every request since the one that did not fit, and will report no frame for them.
      this.servedFrameId = this.postedFrameId
      this.sendEverythingAgain()
    }
  }

  private handleRenderComplete({ frameId, ...layout }: FrameLayout & { frameId: number }): void {
    this.servedFrameId = Math.max(this.servedFrameId, frameId)
    if (!this.context.renderPipeline.workerStandIn.isShowing) this.adoptLayout(layout)
    if (this.isFrameHeldBack) this.context.render()
  }

  private adoptLayout({ priceAxisLabels, timeAxisLabels, priceLineBoxes, labelBoxes }: FrameLayout): void {
    const { renderers, drawingLayer, renderPipeline } = this.context
    renderers.gridRenderer.adoptLabels(priceAxisLabels, timeAxisLabels)
    renderers.priceLinePass.adoptBoxes(priceLineBoxes)
    if (JSON.stringify(labelBoxes) !== JSON.stringify(this.context.labelBoxes)) {
      this.context.labelBoxes = labelBoxes
      renderPipeline.workerStandIn.drawMarks()
    }
    drawingLayer.followWorkerLayout()
    this.events.onRenderComplete()
  }

  private handleWorkerError(event: ErrorEvent): void {
    // It is handled here. Otherwise the browser would report it again, as an uncaught error of the page.
    event.preventDefault()
    this.fail(
      'error',
      'ChartWorker error, 将降级到主线程渲染',
      event.message ?? `no message with the ${event.type} event`,
    )
  }

  private fail(level: 'warn' | 'error', text: string, ...details: unknown[]): void {
    log[level](text, ...details)
    this.dispose()
    this.events.onFatalError()
  }

  private terminate(): void {
    this.worker?.terminate()
    this.worker = undefined
    for (const capture of this.captures.splice(0)) capture.reject(new Error('The render worker has ended'))
  }

  private post(message: PageMessage, transfer: Transferable[] = []): void {
    this.worker?.postMessage(message, transfer)
  }
}
