import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { RenderPass } from '#chart/engine/frames/RenderPass.ts'
import { overlaps, type Rect } from '#chart/engine/frames/Surface.ts'
import { legendBox } from '#chart/engine/legend/legendRow.ts'
import { cardBoxes } from '#chart/engine/marks/labels/LabelBoard.ts'
import { beginHairline } from '#chart/engine/series/primitives/beginHairline.ts'
import { latestCandleBox } from '#chart/engine/series/primitives/latestCandleBox.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import {
  clampVolumeProfileParams,
  DEFAULT_VOLUME_PROFILE_PARAMS,
  type VolumeProfileParams,
} from '#packages/core/indicators/VolumeProfileParams.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'
import { computeVolumeProfile, type VolumeProfileResult } from './computeVolumeProfile.ts'
import { paintProfileRows, pocColorForTheme } from './paintProfileRows.ts'

const MAX_WIDTH_SHARE = 0.5
/** The lengths in this file are in CSS px. */
const POC_LINE = { width: 1.5, alpha: 0.8, glow: 6, pillAlpha: 0.85, pillTop: -6 }
const AREA_LINE = {
  alpha: 0.92,
  glow: { solid: 5, dashed: 2 },
  dash: [6, 4],
  pillAlpha: 0.9,
  pillAbove: -15,
  pillBelow: 3,
}
const PILL = { fontSize: 11, height: 17, padding: 5, barGap: 6, inset: 4, spacing: 1 }

/** Asked for at every use, because the interface font may arrive after this file has loaded. */
const pillFont = () => canvasFont(PILL.fontSize, 500)

interface Pill {
  text: string
  y: number
  color: string
  alpha: number
}

interface PlacedPill extends Pill {
  box: Rect
}

/** Draws the volume at each price of the bars in view, as rows that grow from the plot's right edge. */
export class VolumeProfileRenderer extends RenderPass {
  private params = DEFAULT_VOLUME_PROFILE_PARAMS
  private adoptedParams: VolumeProfileParams | undefined
  private cached: { key: string; result: VolumeProfileResult } | undefined

  getParams(): VolumeProfileParams {
    return this.params
  }

  /** Numbers are brought within their limits, and a value of the wrong kind is ignored. */
  setParams(changes: Partial<VolumeProfileParams>): void {
    this.params = clampVolumeProfileParams(changes, this.params, { maxWidthPercent: MAX_WIDTH_SHARE })
  }

  /** Returns the profile of the bars in view. It is computed once for each window, data version and row setting. */
  calculate(): VolumeProfileResult {
    const { viewport, volumeProfileParams } = this.context
    if (volumeProfileParams !== this.adoptedParams) this.setParams((this.adoptedParams = volumeProfileParams))
    const { candles, start, end } = viewport.getVisibleRange()
    const { rowCount, valueAreaPercent: valueAreaPct } = this.params
    const key = [start, end, viewport.getDataVersion(), rowCount, valueAreaPct].join(':')
    if (this.cached?.key !== key)
      this.cached = { key, result: computeVolumeProfile(candles, { start, end, rowCount, valueAreaPct }) }
    return this.cached.result
  }

  render(): void {
    const profile = this.calculate()
    if (profile.levels.length === 0) return
    const plot = getPlotClipRect(this.context.viewport.getConfig())
    paintProfileRows(this.context, profile, this.params, { baseX: plot.x + plot.width, endX: plot.x })
    if (this.params.showPOC) this.drawPointOfControl(profile, plot)
    if (this.params.showValueArea) this.drawValueArea(profile, plot)
    this.context.ctx.shadowBlur = 0
    for (const pill of this.placePills()) this.drawPill(pill)
  }

  /** Returns where `render` puts its pills, without drawing anything. */
  pillBoxes(): Rect[] {
    return this.placePills().map(({ box }) => box)
  }

  private drawPointOfControl({ poc }: VolumeProfileResult, plot: Rect): void {
    const { ctx, viewport, theme } = this.context
    const y = viewport.priceToY(poc)
    const color = pocColorForTheme(theme)
    ctx.strokeStyle = ctx.shadowColor = color
    ctx.shadowBlur = POC_LINE.glow
    beginHairline(ctx, POC_LINE).horizontal(y, plot.x, plot.x + plot.width)
    ctx.stroke()
  }

  private drawValueArea({ vahPrice, valPrice }: VolumeProfileResult, plot: Rect): void {
    const { ctx, viewport } = this.context
    const { valueAreaLineColor: color, valueAreaLineStyle: style, valueAreaLineWidth: width } = this.params
    const gradient = ctx.createLinearGradient(plot.x, 0, plot.x + plot.width, 0)
    gradient.addColorStop(0, withAlpha(color, 0.25))
    gradient.addColorStop(0.3, withAlpha(color, 0.9))
    ctx.strokeStyle = gradient
    ctx.shadowColor = color
    ctx.shadowBlur = AREA_LINE.glow[style]
    for (const price of [vahPrice, valPrice]) {
      const y = viewport.priceToY(price)
      // Each line is stroked alone, because the glow is blurred over the whole box of a path.
      beginHairline(ctx, { width, alpha: AREA_LINE.alpha, dash: style === 'dashed' ? AREA_LINE.dash : [] }).horizontal(
        y,
        plot.x,
        plot.x + plot.width,
      )
      ctx.stroke()
    }
  }

  /** Returns the pills from the top of the screen down, each beside its line. */
  private wantedPills(): Pill[] {
    const { context } = this
    const { viewport, theme } = context
    const { levels, poc, vahPrice, valPrice } = this.calculate()
    if (levels.length === 0) return []
    const { showPOC, showValueArea, valueAreaLineColor } = this.params
    const edges = Object.entries(showValueArea ? { VAH: vahPrice, VAL: valPrice } : {})
    if (viewport.getInvertScale()) edges.reverse()
    const [upper, lower] = edges.map(([name, price], k) => ({
      text: `${name} ${formatPrice(context, price)}`,
      y: viewport.priceToY(price) + (k === 0 ? AREA_LINE.pillAbove : AREA_LINE.pillBelow),
      color: valueAreaLineColor,
      alpha: AREA_LINE.pillAlpha,
    }))
    const y = viewport.priceToY(poc) + POC_LINE.pillTop
    const middle = showPOC && { text: 'POC', y, color: pocColorForTheme(theme), alpha: POC_LINE.pillAlpha }
    return [upper, middle, lower].filter((pill) => !!pill)
  }

  /** Moves the pills apart where the value area is narrow or lies at an edge. One without room is left out. */
  private placePills(): PlacedPill[] {
    const plot = getPlotClipRect(this.context.viewport.getConfig())
    const legend = legendBox(this.context)
    const step = PILL.height + PILL.spacing
    const inView = this.wantedPills().filter(({ y }) => y > plot.y - step && y < plot.y + plot.height + step)
    let firstFreeY = legend.y + legend.height
    return inView.flatMap((pill, k) => {
      const y = Math.max(firstFreeY, Math.min(pill.y, plot.y + plot.height - (inView.length - k) * step))
      firstFreeY = y + step
      const box = this.boxOf(pill.text, y, plot)
      return box.x >= plot.x ? { ...pill, box } : []
    })
  }

  /** A pill stands right of the latest bar. Where it would hide that bar or lie under a card, it stands left of them. */
  private boxOf(text: string, y: number, plot: Rect): Rect {
    const { ctx, viewport } = this.context
    const width = measureTextInFont(ctx, pillFont(), text) + 2 * PILL.padding
    const besideBar = viewport.indexToX(lastKnownIndex(viewport)) + viewport.getCandleWidth() / 2 + PILL.barGap
    const box = {
      x: Math.max(plot.x + PILL.inset, Math.min(besideBar, plot.x + plot.width - width)),
      y,
      width,
      height: PILL.height,
    }
    for (const taken of [latestCandleBox(viewport), ...cardBoxes(this.context)]) {
      if (taken && overlaps(box, taken)) box.x = taken.x - PILL.barGap - width
    }
    return box
  }

  private drawPill({ text, color, alpha, box }: PlacedPill): void {
    const { ctx, labelBoxes } = this.context
    const { y, width } = box
    labelBoxes.push(box)
    ctx.globalAlpha = alpha
    ctx.fillStyle = color
    ctx.beginPath()
    ctx.roundRect(box.x, y, width, PILL.height, PILL.height / 2)
    ctx.fill()
    ctx.globalAlpha = 1
    ctx.fillStyle = '#fff'
    ctx.font = pillFont()
    ctx.textAlign = 'center'
    ctx.textBaseline = 'middle'
    ctx.fillText(text, box.x + width / 2, y + PILL.height / 2 + 0.5)
  }
}
