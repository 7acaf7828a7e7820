/*
 * Scales the volume bars to the largest value in view and strokes them, with their moving average,
 * in device pixels. `render` takes the scale of the visible range and draws either the bars or a
 * hint. The scale also decides whether volume or turnover is shown, and the bars, the average, the
 * readout and the axis all ask it, so they agree on the metric. It is cached until the range or
 * the data version changes, while the paths are kept under a key of all that shapes them.
 */
import { t } from '#app/i18n/i18n.ts'
import type { VolumeReadout } from '#chart/engine/context/PassContext.ts'
import { VOLUME_PANEL_TYPE } from '#chart/engine/frames/layout/SubPanel.ts'
import { RenderPass } from '#chart/engine/frames/RenderPass.ts'
import { barDeviceWidths } from '#chart/engine/series/primitives/barGeometry.ts'
import {
  crispLineMetrics,
  snapCentre,
  type CrispLineMetrics,
} from '#chart/engine/series/primitives/crispLineMetrics.ts'
import { KeptPaths } from '#chart/engine/series/primitives/KeptPaths.ts'
import { isBullishBar } from '#chart/engine/series/VisibleBars.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { hasNoCentralizedVolume } from '#packages/core/instruments/classifyInstrument.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { formatRgba, parseRgba } from '#packages/core/theme/colorText.ts'

/** The padding in CSS px at the top and the bottom of the band. */
const PADDING = 2
/**
 * In CSS px. Applies to values above 0 only, so that a tiny volume differs from none.
 */
const MIN_BAR_HEIGHT = 0.8
const FILL_ALPHA = 0.42
const UNREADABLE_COLOR = { r: 128, g: 128, b: 128 }
const MA_COLOR = '#f5a623'
const MA_WIDTH = 1.2
const HINT_COLOR = 'rgba(128, 128, 128, 0.55)'
/**
 * In CSS px. A lower panel stays empty.
 */
const HINT_MIN_HEIGHT = 24

/**
 * The scale of the bars from `start` to `end`, both included. `turnover` tells which column `max`
 * was taken from.
 */
interface VolumeScale {
  start: number
  end: number
  dataVersion: number
  max: number
  turnover: boolean
}

/** All that decides where a value stands on the canvas, in device pixels. */
interface Pen {
  pixels: CrispLineMetrics
  bodyDev: number
  /**
   * This and `innerHeight` are still in CSS px, and are converted when a path is built. `xOf`
   * already returns device pixels.
   */
  base: number
  innerHeight: number
  max: number
  readonly xOf: (slot: number) => number
}

/**
 * Draws the volume bars and their average. Others ask it for the scale of the volume panel and for the values at a
 * bar.
 */
export class VolumeRenderer extends RenderPass {
  private cachedScale: VolumeScale | undefined
  private readonly paths = new KeptPaths<Record<'rising' | 'falling', Path2D> & { average?: Path2D | undefined }>()

  /** Returns the plot of the volume panel. Its height is 0 when there is no such panel. */
  getPanelRect(): { top: number; height: number } {
    const panel = this.context.subPanels.find(({ type }) => type === VOLUME_PANEL_TYPE)
    return { top: panel?.plotTop ?? 0, height: panel?.plotHeight ?? 0 }
  }

  /**
   * Undefined means that no average is shown, as for 0, 1 or NaN. Fractions are rounded, so 20.4
   * gives 20.
   */
  getMaPeriod(): number | undefined {
    const period = this.context.volumeMaPeriod
    return Number.isFinite(period) && period > 1 ? Math.round(period) : undefined
  }

  getMaColor(): string {
    return MA_COLOR
  }

  /** Returns the largest metric in view, or 0. */
  scaleMax(): number {
    return this.scale().max
  }

  /**
   * True only while no bar in view has a usable volume but some have a turnover, so scrolling can
   * change the answer.
   */
  showsTurnover(): boolean {
    return this.scale().turnover
  }

  metricOf(bar: Candle): number {
    return usable(this.showsTurnover() ? bar.turnover : bar.volume)
  }

  /**
   * Uses the same `barHeight` as the bars, so an axis label stands level with the top of a bar of
   * that value. Values above the maximum are held at the top of the band.
   */
  volumeToY(value: number): number | undefined {
    const max = this.scaleMax()
    if (max === 0 || !Number.isFinite(value)) return undefined
    const { base, innerHeight } = this.band()
    return base - barHeight(value, max, innerHeight)
  }

  readoutAt(index: number): VolumeReadout | undefined {
    const metrics = this.metrics()
    // The symbol has to be checked here, because `metrics` would still return the raw volumes of
    // such an instrument.
    if (metrics[index] === undefined || hasNoCentralizedVolume({ symbolCode: this.context.currentSymbolCode }))
      return undefined
    const maPeriod = this.getMaPeriod()
    // The first average needs a full window: with a period of 20 it is at index 19, over the bars
    // 0 to 19.
    const ma = maPeriod && index >= maPeriod - 1 ? sumOf(metrics, index - maPeriod + 1, index) / maPeriod : undefined
    return { metric: usable(metrics[index]), ma, maPeriod, turnover: this.showsTurnover() }
  }

  render(): void {
    const scale = this.scale()
    // An empty range draws nothing at all. The hint is for bars that are in view but have no
    // usable figures.
    if (scale.end < scale.start) return
    if (scale.max === 0) return this.drawHint()
    this.drawBars(scale)
  }

  private scale(): VolumeScale {
    const { viewport, currentSymbolCode: symbolCode } = this.context
    const { candles, start, end } = viewport.getVisibleRange()
    // Comes before the cache, whose key does not include the symbol.
    if (hasNoCentralizedVolume({ symbolCode })) return { start, end, dataVersion: NaN, max: 0, turnover: false }
    const dataVersion = viewport.getDataVersion()
    const cached = this.cachedScale
    if (cached?.start === start && cached.end === end && cached.dataVersion === dataVersion) return cached
    const maxVolume = maxOf(candles.volume, start, end)
    // Turnover is searched only if the largest volume is 0. Volumes of 0 with turnovers of 5000
    // give `max` 5000, which exceeds `maxVolume`, so `turnover` is true. With any volume the two
    // are equal and it is false.
    const max = maxVolume || maxOf(candles.turnover, start, end)
    return (this.cachedScale = { start, end, dataVersion, max, turnover: max > maxVolume })
  }

  /**
   * The column is raw. Readers pass its values through `usable`.
   */
  private metrics(): Column {
    const bars = this.context.viewport.getAllCandles()
    return this.showsTurnover() ? bars.turnover : bars.volume
  }

  private band(): { base: number; innerHeight: number } {
    const { top, height } = this.getPanelRect()
    return { base: top + height - PADDING, innerHeight: Math.max(0, height - 2 * PADDING) }
  }

  private drawBars(scale: VolumeScale): void {
    const { ctx, viewport, theme } = this.context
    const { start, end, max } = scale
    const pixels = crispLineMetrics(ctx)
    const { bodyDev } = barDeviceWidths(pixels, viewport.getCandleWidth())
    const { base, innerHeight } = this.band()
    const period = this.getMaPeriod()
    const firstX = viewport.indexToX(start)
    // Measuring to the slot after the last keeps the divisor at 1 or more, even with a single bar
    // in view.
    const step = (viewport.indexToX(end + 1) - firstX) / (end + 1 - start)
    // Slots are evenly spaced, which saves a call of the viewport for each bar.
    const xOf = (slot: number) => (firstX + (slot - start) * step) * pixels.scaleX + pixels.originX
    const pen = { pixels, bodyDev, base, innerHeight, max, xOf }
    const transform = [pixels.scaleX, pixels.scaleY, pixels.originX, pixels.originY]
    // Colours are left out, since they are applied when stroking and a new theme can reuse the
    // paths.
    const key = [scale.dataVersion, scale.turnover, max, base, innerHeight, period, step, bodyDev, ...transform].join()
    const { paths, shiftX } = this.paths.get(key, { start, end, last: lastKnownIndex(viewport), xOf }, (from, to) => ({
      rising: this.barPath(pen, from, to, true),
      falling: this.barPath(pen, from, to, false),
      average: period ? this.averagePath(pen, from, to, period) : undefined,
    }))

    ctx.save()
    // The paths are in device pixels already. A clip set by the caller stays in force.
    ctx.resetTransform()
    // Limits painting to the visible slots, with half a slot on either side for the outermost
    // bars. The clip is set before `translate`, so that `shiftX` moves the paths but not the clip.
    const halfSlot = Math.ceil((step * pixels.scaleX) / 2)
    const left = Math.floor(xOf(start)) - halfSlot
    ctx.beginPath()
    ctx.rect(left, 0, Math.ceil(xOf(end)) + halfSlot - left, ctx.canvas.height)
    ctx.clip()
    ctx.translate(shiftX, 0)
    ctx.lineWidth = bodyDev
    ctx.strokeStyle = toFill(theme.colors.volumeBullish)
    ctx.stroke(paths.rising)
    ctx.strokeStyle = toFill(theme.colors.volumeBearish)
    ctx.stroke(paths.falling)
    if (paths.average) {
      // A line of one device pixel is painted five times as fast as one that is a little wider.
      const { deviceWidth } = pixels.lineWidth(MA_WIDTH)
      ctx.lineWidth = deviceWidth === 1 ? 1 : MA_WIDTH * pixels.scaleX
      ctx.lineJoin = 'bevel'
      ctx.strokeStyle = MA_COLOR
      ctx.stroke(paths.average)
    }
    ctx.restore()
  }

  /**
   * Returns the bars of one direction, each as a stroke as wide as a candle's body. Strokes are recorded twice as fast
   * as rectangles, and thin ones painted five times as fast.
   */
  private barPath({ pixels, bodyDev, base, innerHeight, max, xOf }: Pen, from: number, to: number, isRising: boolean) {
    const { open, close, prevClose } = this.context.viewport.getAllCandles()
    const metrics = this.metrics()
    // Rounded once for all bars, so that they share one bottom edge on the pixel grid.
    const bottom = Math.round(pixels.edgeY(base) * pixels.scaleY + pixels.originY)
    const path = new Path2D()
    for (let i = from; i <= to; i++) {
      if (isBullishBar(open[i]!, close[i]!, prevClose[i]) !== isRising) continue
      const height = barHeight(usable(metrics[i]), max, innerHeight)
      if (height === 0) continue
      const x = snapCentre(xOf(i), bodyDev)
      // At least one device pixel. The minimum of 0.8 CSS px becomes 1 at a ratio of 1 and
      // round(2.4) = 2 at a ratio of 3.
      path.moveTo(x, bottom - Math.max(1, Math.round(height * pixels.scaleY)))
      path.lineTo(x, bottom)
    }
    return path
  }

  /**
   * Keeps a running sum instead of adding up each window. With a period of 20 and `from` 100 it
   * starts with the bars 81 to 100, and at 101 adds bar 101 and drops bar 81.
   */
  private averagePath({ pixels, base, innerHeight, max, xOf }: Pen, from: number, to: number, period: number): Path2D {
    const metrics = this.metrics()
    const first = Math.max(from, period - 1)
    let sum = sumOf(metrics, first - period + 1, Math.min(first, to))
    const path = new Path2D()
    for (let i = first; i <= to; i++) {
      if (i > first) sum += usable(metrics[i]) - usable(metrics[i - period])
      // The window can reach back to larger bars left of the view, so the average may exceed `max`
      // and is capped at the top.
      const y = base - Math.min(1, sum / period / max) * innerHeight
      // Windows without any volume add no point. The first `lineTo` of an empty path acts as a
      // `moveTo`.
      if (sum > 0) path.lineTo(xOf(i), y * pixels.scaleY + pixels.originY)
    }
    return path
  }

  /**
   * Leaves the font, fill and alignment changed; `renderVolumePanel` restores them.
   */
  private drawHint(): void {
    const { ctx, viewport } = this.context
    const { top, height } = this.getPanelRect()
    if (height < HINT_MIN_HEIGHT) return
    ctx.font = canvasFont(12)
    ctx.fillStyle = HINT_COLOR
    ctx.textAlign = 'center'
    ctx.textBaseline = 'middle'
    ctx.fillText(t('renderUi.chart.noVolumeOtc'), viewport.getConfig().width / 2, top + height / 2)
  }
}

/**
 * Turns undefined, NaN, negative and infinite values into 0, so that one bad bar cannot spoil a
 * maximum or a sum.
 */
function usable(value = 0): number {
  return value > 0 && value < Infinity ? value : 0
}

function maxOf(metrics: Column, start: number, end: number): number {
  let max = 0
  for (let i = start; i <= end; i++) max = Math.max(max, usable(metrics[i]))
  return max
}

function sumOf(metrics: Column, start: number, end: number): number {
  let sum = 0
  for (let i = start; i <= end; i++) sum += usable(metrics[i])
  return sum
}

/**
 * With `max` 1000 and 76 px of room, 500 gives 38 px, and 1 gives 0.076, which is raised to 0.8.
 * The lower limit never exceeds `innerHeight`, so a band without room gives 0.
 */
function barHeight(value: number, max: number, innerHeight: number): number {
  return value > 0 ? clamp((value / max) * innerHeight, Math.min(MIN_BAR_HEIGHT, innerHeight), innerHeight) : 0
}

function toFill(color: string): string {
  return formatRgba(parseRgba(color) ?? UNREADABLE_COLOR, FILL_ALPHA)
}
