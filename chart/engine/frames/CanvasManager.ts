import { localeStore, t } from '#app/i18n/i18n.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { clearSurface } from './Surface.ts'

interface CanvasLayer {
  readonly canvas: HTMLCanvasElement
  readonly ctx: CanvasRenderingContext2D
}

interface Size {
  width: number
  height: number
}

/** The canvases that lie between the main canvas and the overlay, from bottom to top. Only worker mode has annotations. */
const OPTIONAL_LAYERS = ['annotation', 'drawing'] as const
type OptionalLayer = (typeof OPTIONAL_LAYERS)[number]

/**
 * A canvas above the main one keeps its pixels while the chart needs fewer, up to this many times fewer. New pixels cost
 * the page about 10 ms in each of the next three frames, just when a pane opens and wants to show its figures. The part
 * beyond the chart is blank, and the container clips it.
 */
const MAX_SPARE_FACTOR = 2

const STACKED = { display: 'block', position: 'absolute', top: '0', left: '0' }

/**
 * Creates, stacks and resizes the canvases of one chart. Each costs megabytes and a compositing step, so the optional
 * ones are created when first needed.
 */
export class CanvasManager extends Owner {
  /**
   * In worker mode its `ctx` belongs to the annotation canvas above it, because a canvas that has a context cannot be
   * transferred.
   */
  readonly main: CanvasLayer
  readonly overlay: CanvasLayer
  /** The two cache canvases are not in the page. `MainCanvasPainter` sizes them. */
  readonly staticCache: CanvasLayer
  readonly glideCache: CanvasLayer

  private readonly optional = new Map<OptionalLayer, CanvasLayer>()
  private size = { width: 0, height: 0, pixelRatio: 1 }

  constructor(
    private readonly container: HTMLElement,
    private readonly options: { useWorker: boolean },
  ) {
    // Everything that can throw happens before anything is added to the page.
    const create = () => container.ownerDocument.createElement('canvas')
    const canvas = create()
    const { ctx } = options.useWorker
      ? toLayer(create(), 'Failed to get annotation 2D context')
      : toLayer(canvas, 'Failed to get 2D context')
    const overlay = toLayer(create(), 'Failed to get overlay 2D context')
    const staticCache = toLayer(create(), 'Failed to get static cache 2D context')
    const glideCache = toLayer(create(), 'Failed to get static cache 2D context')
    super()
    this.main = { canvas, ctx }
    this.overlay = overlay
    this.staticCache = staticCache
    this.glideCache = glideCache

    const { position } = getComputedStyle(container)
    if ((position || container.style.position || 'static') === 'static') container.style.position = 'relative'
    container.style.overflow = 'clip'
    Object.assign(canvas.style, STACKED, {
      cursor: 'grab',
      touchAction: 'none',
      userSelect: 'none',
      webkitTapHighlightColor: 'transparent',
    })
    canvas.setAttribute('role', 'img')
    const label = () => canvas.setAttribute('aria-label', t('renderUi.canvas.mainAria'))
    label()
    this.own(localeStore.subscribe(label))
    container.append(canvas, asDecoration(overlay.canvas))
    this.own(() => this.getLayers().forEach((layer) => layer.remove()))
  }

  /** The canvases in the page, bottom to top. */
  getLayers(): HTMLCanvasElement[] {
    const optional = OPTIONAL_LAYERS.flatMap((name) => this.optional.get(name) ?? [])
    return [this.main, ...optional, this.overlay].map(({ canvas }) => canvas)
  }

  ensureLayer(name: OptionalLayer): CanvasLayer {
    const known = this.optional.get(name)
    if (known) return known
    const layer =
      name === 'annotation'
        ? { canvas: this.main.ctx.canvas, ctx: this.main.ctx }
        : toLayer(this.container.ownerDocument.createElement('canvas'), `Failed to get ${name} 2D context`)
    this.optional.set(name, layer)
    const layers = this.getLayers()
    layers[layers.indexOf(layer.canvas) + 1]!.before(asDecoration(layer.canvas))
    this.fit(layer)
    return layer
  }

  /** Resizes the canvases and clears them. Afterwards every context draws in CSS px. */
  resizeCanvases(width: number, height: number, pixelRatio: number): void {
    this.size = { width, height, pixelRatio }
    if (this.options.useWorker) this.setDisplaySize(this.main.canvas)
    else this.fit(this.main)
    for (const layer of [this.overlay, ...this.optional.values()]) this.fit(layer)
  }

  private fit(layer: CanvasLayer): void {
    const { canvas, ctx } = layer
    const { width, height, pixelRatio } = this.size
    const needed = { width: Math.round(width * pixelRatio), height: Math.round(height * pixelRatio) }
    if (layer === this.main || !hasRoomFor(canvas, needed)) Object.assign(canvas, needed)
    this.setDisplaySize(canvas, {
      width: width + (canvas.width - needed.width) / pixelRatio,
      height: height + (canvas.height - needed.height) / pixelRatio,
    })
    clearSurface(ctx, pixelRatio)
  }

  private setDisplaySize({ style }: HTMLCanvasElement, { width, height }: Size = this.size): void {
    style.width = `${width}px`
    style.height = `${height}px`
  }
}

function hasRoomFor(canvas: HTMLCanvasElement, { width, height }: Size): boolean {
  const isLargeEnough = canvas.width >= width && canvas.height >= height
  return isLargeEnough && canvas.width * canvas.height <= MAX_SPARE_FACTOR * width * height
}

function toLayer(canvas: HTMLCanvasElement, failure: string): CanvasLayer {
  const ctx = canvas.getContext('2d')
  if (!ctx) throw new Error(failure)
  return { canvas, ctx }
}

function asDecoration(canvas: HTMLCanvasElement): HTMLCanvasElement {
  Object.assign(canvas.style, STACKED, { pointerEvents: 'none' })
  canvas.setAttribute('aria-hidden', 'true')
  return canvas
}
