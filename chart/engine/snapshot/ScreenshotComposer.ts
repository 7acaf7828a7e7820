import { t } from '#app/i18n/i18n.ts'
import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { isBlindForSymbol } from '#chart/engine/axes/time/trainingBlind.ts'
import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import type { ChartClock } from '#chart/engine/context/ChartClock.ts'
import { timeAxisHeight } from '#chart/engine/frames/layout/panelSizes.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import { calendarDateKey } from '#packages/core/markets/zones/days.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'

/** The caption's sizes in CSS px. `right` and `bottom` are distances from those edges. */
const CAPTION = {
  right: 12,
  bottom: 10,
  clearance: 10,
  light: 'rgba(36, 39, 48, 0.55)',
  dark: 'rgba(180, 180, 180, 0.45)',
}
const WORDMARK = {
  right: 72,
  bottom: 24,
  minLeft: 12,
  buttonGap: 8,
  widthShare: 0.1,
  minWidth: 88,
  maxWidth: 140,
  alpha: 0.82,
}

interface ChartScreenshot {
  blob: Blob
  dataUrl: string
}

interface ChartCanvasElements {
  main: HTMLCanvasElement
  overlay: HTMLCanvasElement
  container: HTMLElement
  /** Returns the canvases from bottom to top. */
  getLayers(): HTMLCanvasElement[]
}

interface Picture {
  ctx: CanvasRenderingContext2D
  width: number
  height: number
}

/** A screenshot waits at most this long for its wordmark. */
const LOAD_TIMEOUT_MS = 800

/** The images must come from the page's own origin, because a cross-origin image would make the canvas unreadable. */
export const chartWatermarkImages = {
  /** The wordmark for dark themes. */
  dark: `${import.meta.env.BASE_URL}brand/wordmark-on-dark.svg`,
  light: `${import.meta.env.BASE_URL}brand/wordmark-on-light.svg`,
  /** The image's height divided by its width. */
  aspect: 96 / 400,
  /** The wordmark's share of its nominal width. */
  widthRatio: 792 / 1177,
} as const

/** Puts the chart's canvases together into one PNG, with a caption and the product's wordmark. */
export class ScreenshotComposer {
  constructor(private readonly context: ChartContext) {}

  getCanvasElements(): ChartCanvasElements {
    const { canvasManager, container } = this.context
    const { main, overlay } = canvasManager
    return { main: main.canvas, overlay: overlay.canvas, container, getLayers: () => canvasManager.getLayers() }
  }

  /** Shows the chart as it is at the call, whatever happens to it while the wordmark loads. */
  async captureScreenshot(): Promise<ChartScreenshot> {
    const { theme, clock, renderPipeline, workerBridge } = this.context
    // A frame that is still due would leave the old theme, or the dates of a blind question, under the new caption.
    renderPipeline.drawDueFrame()
    const mode = isLightTheme(theme) ? 'light' : 'dark'
    const picture = this.composeLayers()
    const { ctx, width, height } = picture
    const caption = this.caption()
    const place = this.placeWordmark(picture)
    if (workerBridge) drawBeneath(ctx, await workerBridge.capture())
    ctx.font = canvasFont(14)
    this.clearTimeAxis(picture, width - CAPTION.right - ctx.measureText(caption).width)
    ctx.fillStyle = CAPTION[mode]
    ctx.textBaseline = 'bottom'
    ctx.textAlign = 'right'
    ctx.fillText(caption, width - CAPTION.right, height - CAPTION.bottom)
    drawWordmark(ctx, place, await loadBrandWordmark(chartWatermarkImages[mode], clock))

    const blob = await new Promise<Blob | null>((resolve) => ctx.canvas.toBlob(resolve, 'image/png'))
    if (!blob) throw new Error('Failed to create screenshot blob')
    return { blob, dataUrl: ctx.canvas.toDataURL('image/png') }
  }

  /** A worker's canvas is left out, because it may still show an earlier state. */
  private composeLayers(): Picture {
    const { container, canvasManager, pixelRatio, workerBridge } = this.context
    const { clientWidth: width, clientHeight: height } = container
    const canvas = container.ownerDocument.createElement('canvas')
    canvas.width = Math.round(width * pixelRatio)
    canvas.height = Math.round(height * pixelRatio)
    const ctx = canvas.getContext('2d')
    if (!ctx) throw new Error('Cannot create 2d context for screenshot')
    // The layers are copied in device pixels: at a ratio of 1.25 the scaled size is a fraction off, which would blur
    // every line. Some of them are larger than the chart.
    for (const layer of canvasManager.getLayers().slice(workerBridge ? 1 : 0))
      if (layer.width > 0 && layer.height > 0) ctx.drawImage(layer, 0, 0)
    ctx.scale(pixelRatio, pixelRatio)
    return { ctx, width, height }
  }

  /** Clears the time axis under the caption. It clears up to a gap between labels, so that none is cut in half. */
  private clearTimeAxis({ ctx, width, height }: Picture, captionX: number): void {
    const { theme, mobile, pixelRatio } = this.context
    const top = height - timeAxisHeight(mobile)
    const x = findBlankBefore(ctx, captionX * pixelRatio, top * pixelRatio, CAPTION.clearance * pixelRatio) / pixelRatio
    ctx.fillStyle = theme.colors.background
    ctx.fillRect(x, top, width - x, height - top)
  }

  /** Places the wordmark at the bottom right, but left of the buttons of a panel whose header lies that low. */
  private placeWordmark({ width, height }: Picture): Rect {
    const { widthRatio, aspect } = chartWatermarkImages
    const markWidth = clamp(width * WORDMARK.widthShare, WORDMARK.minWidth, WORDMARK.maxWidth) * widthRatio
    const markHeight = markWidth * aspect
    const y = height - WORDMARK.bottom - markHeight
    let right = width - WORDMARK.right
    for (const { collapseBtn: button } of this.context.subPanels) {
      if (button && button.y + button.size > y) right = Math.min(right, button.x - WORDMARK.buttonGap)
    }
    return { x: Math.max(WORDMARK.minLeft, right - markWidth), y, width: markWidth, height: markHeight }
  }

  private caption(): string {
    const today = new Date(this.context.clock.dateNow())
    return `${this.subject()}  ${calendarDateKey(today.getFullYear(), today.getMonth() + 1, today.getDate())}`.trim()
  }

  private subject(): string {
    const { trainingBlind, currentSymbolName: name, currentSymbolCode: symbolCode } = this.context
    if (trainingBlind && isBlindForSymbol(trainingBlind, { symbolCode }))
      return blindQuestionLabel(trainingBlind.questionNo)
    return name ? `${name} (${symbolCode})` : symbolCode
  }
}

/** Resolves with undefined when the image fails or is late. */
export function loadBrandWordmark(url: string, clock: ChartClock): Promise<HTMLImageElement | undefined> {
  return new Promise((resolve) => {
    const image = new Image()
    const cancelTimeout = clock.setTimer(() => resolve(undefined), LOAD_TIMEOUT_MS)
    const settle = () => {
      cancelTimeout()
      resolve(image.naturalWidth > 0 ? image : undefined)
    }
    image.addEventListener('load', settle)
    image.addEventListener('error', settle)
    image.src = url
    if (image.complete) settle()
  })
}

/**
 * Returns where the nearest stretch begins, left of `x`, in which nothing is drawn from `top` to the canvas's bottom.
 * All in device pixels.
 */
export function findBlankBefore(ctx: CanvasRenderingContext2D, x: number, top: number, blankWidth: number): number {
  const width = Math.floor(x)
  const height = ctx.canvas.height - Math.ceil(top)
  if (width <= 0 || height <= 0) return 0
  const pixels = new Uint32Array(ctx.getImageData(0, Math.ceil(top), width, height).data.buffer)
  const isBlank = (column: number) => {
    for (let row = 1; row < height; row++) if (pixels[row * width + column] !== pixels[column]) return false
    return true
  }
  let run = 0
  for (let column = width - 1; column > 0; column--) {
    run = isBlank(column) ? run + 1 : 0
    if (run >= blankWidth) return column
  }
  return 0
}

function drawBeneath(ctx: Picture['ctx'], image: ImageBitmap): void {
  ctx.save()
  ctx.resetTransform()
  ctx.globalCompositeOperation = 'destination-over'
  ctx.drawImage(image, 0, 0, ctx.canvas.width, ctx.canvas.height)
  ctx.restore()
  image.close()
}

function blindQuestionLabel(questionNo: number): string {
  return t('renderUi.canvas.blindQuestion', { n: questionNo })
}

/** Draws the image or, without one, the brand's name in the caption's font. */
function drawWordmark(ctx: Picture['ctx'], { x, y, width, height }: Rect, image: HTMLImageElement | undefined): void {
  if (image) {
    ctx.globalAlpha = WORDMARK.alpha
    ctx.drawImage(image, x, y, width, height)
  } else {
    ctx.textAlign = 'left'
    ctx.fillText(t('renderUi.canvas.watermarkBrand'), x, y + height)
  }
}
