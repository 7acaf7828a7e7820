import { t } from '#app/i18n/i18n.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { contains, type Rect } from '#chart/engine/frames/Surface.ts'
import { AnalysisLayout, distanceToSegment, type Side } from '#chart/indicators/analyses/AnalysisLayout.ts'
import { centerOf, rectAround, triangle } from '#chart/indicators/analyses/shapes.ts'
import type { TooltipLine } from '#chart/indicators/analyses/tooltip.ts'
import {
  dowLineValueAt,
  type DowPattern123,
  type DowPattern2B,
  type DowSwingPoint,
  type DowTheoryResult,
  type DowTrendLine,
  type DowTrendSegment,
  type DowVolumeConfirmation,
} from '#packages/core/analysis/DowTheoryResult.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { patternColor, pickColorsByTheme, swingColor } from './dowColors.ts'
import {
  buildPattern123Tooltip,
  buildPattern2BTooltip,
  buildSwingTooltip,
  buildTrendLineTooltip,
  buildVolumeTooltip,
  pattern123Title,
  VOLUME_LOOKS,
} from './dowTexts.ts'

/** When several areas lie under the pointer, the one with the lowest number wins. */
const HIT_PRIORITY = { pattern123: 0, pattern2b: 1, swing: 2, volume: 3, trend_line: 4 }
const TREND_LINE_HIT_TOLERANCE = 5
const DOW_GUIDE_DASH = [2, 4]
const DOW_STEP_RADIUS = 9
const DOW_STEP_RADIUS_EMPHASIS = 11
const DOW_2B_MARKER_SIZE = 5
const DOW_SWING_LABEL_OFFSET = 8
const DOW_VOLUME_BADGE_RADIUS = 7
const ARROWHEAD_PX = 8
const STEP_KEYS = ['indicatorsUi.dow.stepBreakout', 'indicatorsUi.dow.stepRetest', 'indicatorsUi.dow.stepConfirm']

/** Dow theory: the three trends, trend lines, reversal patterns, swings and volume. `DowLegend` sums them up. */
export class DowTheoryRenderer extends AnalysisLayout<DowTheoryResult> {
  private readonly colors = pickColorsByTheme(this.context.theme)
  private readonly priceText = (price: number) => formatPrice(this.context, price)

  render(result: DowTheoryResult): this {
    const params = this.context.dowTheoryParams
    const bottom = this.plot.y + this.plot.height
    if (params.showPrimary) this.drawDowSegments(result.primarySegments, this.plot.y, this.plot.height, 'background')
    if (params.showSecondary) this.drawDowSegments(result.secondarySegments, bottom - 6, 4, 'ribbon')
    if (params.showMinor)
      this.drawDowSegments(result.minorSegments, bottom - (params.showSecondary ? 11 : 5), 3, 'ribbon')
    if (params.showTrendLines) for (const line of result.trendLines) this.drawDowTrendLine(line)
    for (const pattern of params.show123Patterns ? result.patterns123 : []) {
      if (params.showPatternDetails) this.drawDow123Pattern(pattern, result.trendLines)
      else this.drawDow123Badge(pattern)
    }
    for (const pattern of params.show2BPatterns ? result.patterns2b : []) {
      if (params.showPatternDetails) this.drawDow2BPattern(pattern)
      else this.drawDow2BBadge(pattern)
    }
    const swings = this.visible(result.swingPoints, ({ idx }) => [idx, idx])
    const isLabelled = { primary: true, secondary: params.showSecondary, minor: params.showMinor }
    if (params.showSwingLabels) for (const swing of swings) if (isLabelled[swing.level]) this.drawSwing(swing)
    if (params.showVolumeConfirms) {
      for (const volume of this.visible(result.volumeConfirmations, ({ idx }) => [idx, idx])) {
        this.drawVolumeConfirmationBadge(
          volume,
          swings.find(({ idx }) => idx === volume.idx),
        )
      }
    }
    return this
  }

  private drawDowSegments(segments: DowTrendSegment[], y: number, height: number, mode: 'background' | 'ribbon'): void {
    const { colors } = this
    const { viewport, showChanLun, showSMC, theme } = this.context
    const fills =
      mode === 'background'
        ? { up: colors.uptrendSegment, down: colors.downtrendSegment, choppy: colors.choppySegment }
        : { up: colors.bullishPattern, down: colors.bearishPattern, choppy: theme.colors.textTertiary }
    const alpha = (showChanLun || showSMC ? 0.5 : 1) * (mode === 'ribbon' ? 0.72 : 1)
    for (const { startIdx, endIdx, direction } of this.visible(segments, (each) => [each.startIdx, each.endIdx])) {
      const x = Math.round(Math.max(this.plot.x, viewport.indexToX(startIdx)))
      const width = Math.round(Math.min(this.plotRight, viewport.indexToX(endIdx))) - x
      if (width > 0) this.box({ x, y, width, height }, 0, { fill: fills[direction], alpha }, this.fills)
    }
  }

  private drawDowTrendLine(line: DowTrendLine): void {
    if (line.level !== 'primary' || line.extendToIdx < this.view[0] || line.p1.idx > this.view[1]) return
    const points = this.alongLine(line, line.extendToIdx)
    const color = line.direction === 'ascending' ? this.colors.bullishPattern : this.colors.bearishPattern
    const broken = { stroke: 'rgba(148, 163, 184, 0.5)', width: 1.5, dash: [3, 4] }
    this.path(points, line.isActive ? { stroke: color, width: 2, alpha: 0.7, dash: [8, 4] } : broken)
    if (!line.isActive && line.brokenAt) {
      const { x, y } = this.onLine(line, line.brokenAt.idx)
      for (const slope of [-1, 1]) {
        const stroke = [-4, 4].map((reach) => ({ x: x + reach, y: y + slope * reach }))
        this.path(stroke, { stroke: 'rgba(242, 54, 69, 0.8)', width: 1.5 })
      }
    }
    this.hitAreas.push({
      costAt: (pointer) =>
        points.some((to, i) => distanceToSegment(pointer, points[i - 1] ?? to, to) <= TREND_LINE_HIT_TOLERANCE)
          ? HIT_PRIORITY.trend_line
          : Infinity,
      tooltip: () => buildTrendLineTooltip(line, color, this.priceText),
    })
  }

  private drawDow123Pattern(pattern: DowPattern123, trendLines: readonly DowTrendLine[]): void {
    const color = patternColor(this.colors, pattern)
    const isBearish = pattern.kind === 'bearish'
    const isConfirmed = pattern.status === 'confirmed'
    const side = this.outward(isBearish)
    const steps = [pattern.point1, pattern.point2, pattern.point3].flatMap((p) => (p ? [this.at(p.idx, p.price)] : []))
    const [first, , third] = steps as [Point, Point, Point?]

    const line = trendLines.find(({ brokenAt }) => brokenAt?.idx === pattern.point1.idx)
    if (line)
      this.path(this.alongLine(line, pattern.point1.idx), { stroke: color, alpha: 0.5, width: 1.5, dash: [4, 4] })
    this.level(first.x, third ? third.x + 30 : first.x + 200, first.y, {
      stroke: color,
      alpha: 0.3,
      dash: DOW_GUIDE_DASH,
    })
    this.arrow(steps, color, { width: 2 })

    steps.forEach((step, i) => {
      const isEmphasised = isConfirmed && i === steps.length - 1
      const radius = isEmphasised ? DOW_STEP_RADIUS_EMPHASIS : DOW_STEP_RADIUS
      const box = this.placeBeside(step, side, 20 - radius, { width: 2 * radius, height: 2 * radius })
      if (!box) return
      const fill = isBearish ? color : this.context.theme.colors.background
      const ring = { fill, stroke: color, width: isEmphasised ? 2.5 : 2, dash: isConfirmed ? undefined : [2, 2] }
      this.dot(centerOf(box), radius, ring, this.labels)
      this.write(box, `${i + 1}`, {
        font: canvasFont(isEmphasised ? 13 : 12, 600),
        color: isBearish ? '#ffffff' : color,
      })
      this.nameStep(box, t(STEP_KEYS[i]!), color)
      this.addHit('pattern123', rectAround(centerOf(box), 28), () =>
        buildPattern123Tooltip(pattern, color, this.priceText),
      )
    })
    if (third) this.caption(third, side, 34, pattern123Title(pattern), { color, alpha: isConfirmed ? 0.9 : 0.5 })
  }

  private nameStep(circle: Rect, name: string, color: string): void {
    const font = canvasFont(11)
    const box = {
      x: circle.x + circle.width + 3,
      y: centerOf(circle).y - 6,
      width: this.widthOf(name, font),
      height: 12,
    }
    if (this.board.take(box))
      this.write(box, name, { font, color, alpha: 0.8, halo: this.context.theme.colors.background })
  }

  private drawDow123Badge(pattern: DowPattern123): void {
    const { idx, price } = pattern.point3 ?? pattern.point2
    const box = this.badge(pattern, this.at(idx, price), '123', 42)
    const color = patternColor(this.colors, pattern)
    if (box) this.addHit('pattern123', box, () => buildPattern123Tooltip(pattern, color, this.priceText))
  }

  private drawDow2BPattern(pattern: DowPattern2B): void {
    const peak = this.at(pattern.falseBreakoutIdx, pattern.falseBreakoutPrice)
    if (!this.board.holdsX(peak.x)) return
    const color = patternColor(this.colors, pattern)
    const isBearish = pattern.kind === 'bearish'
    const side = this.outward(isBearish)
    const marker = { x: peak.x, y: peak.y + side * 14 }
    const size = DOW_2B_MARKER_SIZE

    const prior = {
      x: Math.max(this.plot.x, peak.x - 80),
      y: this.context.viewport.priceToY(pattern.priorExtremePrice),
    }
    this.level(prior.x, peak.x + 60, prior.y, { stroke: color, alpha: 0.35, dash: DOW_GUIDE_DASH })
    this.caption(prior, side, 2, this.priceText(pattern.priorExtremePrice), { color, alpha: 0.7, weight: 400 })
    this.dot(marker, size, {
      fill: isBearish ? color : this.context.theme.colors.background,
      stroke: color,
      width: 1.5,
    })
    this.path(triangle(peak.x, peak.y + side, peak.y + side * 7, 4), { fill: color })
    this.caption(
      marker,
      side,
      size + 3,
      t(isBearish ? 'indicatorsUi.dow.label2bTop' : 'indicatorsUi.dow.label2bBottom'),
      { color },
    )
    if (pattern.status === 'confirmed' && pattern.confirmIdx !== undefined && pattern.confirmPrice !== undefined) {
      const confirmation = this.at(pattern.confirmIdx, pattern.confirmPrice)
      const text = t(isBearish ? 'indicatorsUi.dow.bearishConfirm' : 'indicatorsUi.dow.bullishConfirm')
      this.arrow([marker, confirmation], color, { width: 1.5, dash: [3, 3] })
      this.caption(confirmation, -side as Side, 6, text, { color, alpha: 0.8 })
    }
    this.addHit('pattern2b', rectAround(marker, 24), () => buildPattern2BTooltip(pattern, color, this.priceText))
  }

  private drawDow2BBadge(pattern: DowPattern2B): void {
    const box = this.badge(pattern, this.at(pattern.falseBreakoutIdx, pattern.falseBreakoutPrice), '2B', 34)
    const color = patternColor(this.colors, pattern)
    if (box) this.addHit('pattern2b', box, () => buildPattern2BTooltip(pattern, color, this.priceText))
  }

  private badge(pattern: DowPattern123 | DowPattern2B, anchor: Point, name: string, width: number): Rect | undefined {
    const isBearish = pattern.kind === 'bearish'
    const isPending = pattern.status === 'pending'
    const box = this.placeBeside(anchor, this.outward(isBearish), 10, { width, height: 18 })
    if (!box) return undefined
    const color = patternColor(this.colors, pattern)
    const ground = { fill: this.context.theme.colors.background, stroke: color, width: 1.4 }
    this.box(box, 5, isPending ? { ...ground, alpha: 0.62, dash: [2, 2] } : { ...ground, alpha: 0.92 }, this.labels)
    this.write(box, name + (isBearish ? '↓' : '↑'), { font: canvasFont(11, 600), color, alpha: isPending ? 0.7 : 1 })
    return box
  }

  private drawSwing(swing: DowSwingPoint): void {
    const point = this.at(swing.idx, swing.price)
    const look = { color: swingColor(this.colors, swing.label), alpha: swing.provisional ? 0.5 : 1 }
    this.dot(point, 2.5, { fill: look.color, alpha: look.alpha })
    const box = this.caption(point, this.outward(isHigh(swing)), DOW_SWING_LABEL_OFFSET, swing.label, {
      ...look,
      weight: 400,
    })
    this.addHit('swing', box ?? rectAround(point, 12), () => buildSwingTooltip(swing, look.color, this.priceText))
  }

  private drawVolumeConfirmationBadge(volume: DowVolumeConfirmation, swing: DowSwingPoint | undefined): void {
    if (volume.status === 'neutral') return
    const radius = DOW_VOLUME_BADGE_RADIUS
    const { viewport } = this.context
    const anchor = {
      x: viewport.indexToX(volume.idx) + radius + 6,
      y: swing ? viewport.priceToY(swing.price) : this.plot.y + 64,
    }
    const size = { width: 2 * radius, height: 2 * radius }
    const box = this.placeBeside(anchor, this.outward(!swing || isHigh(swing)), DOW_SWING_LABEL_OFFSET + 16, size)
    if (!box) return
    const { color, sign } = VOLUME_LOOKS[volume.status]
    this.pill(box, sign, { fill: color }, '#ffffff', 600)
    this.addHit('volume', box, () => buildVolumeTooltip(volume))
  }

  /** Draws a line through at least two points, with an arrowhead at the last. */
  private arrow(points: readonly Point[], color: string, pen: { width: number; dash?: number[] }): void {
    const [from, tip] = points.slice(-2) as [Point, Point]
    const angle = Math.atan2(tip.y - from.y, tip.x - from.x)
    const wings = [angle - 0.45, angle + 0.45].map((wing) => ({
      x: tip.x - ARROWHEAD_PX * Math.cos(wing),
      y: tip.y - ARROWHEAD_PX * Math.sin(wing),
    }))
    this.path(points, { stroke: color, alpha: 0.6, ...pen })
    this.path([tip, ...wings], { fill: color })
  }

  /** From the line's first swing to a bar. What is straight in prices bends on a logarithmic scale. */
  private alongLine(line: DowTrendLine, endIdx: number): Point[] {
    const ends = [line.p1.idx, endIdx]
    if (this.context.viewport.getScaleType() !== 'log') return ends.map((index) => this.onLine(line, index))
    const [first, last] = [Math.max(line.p1.idx, this.view[0]), Math.min(endIdx, this.view[1])]
    return Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => this.onLine(line, first + i))
  }

  private onLine(line: DowTrendLine, index: number): Point {
    return this.at(index, dowLineValueAt(line, index))
  }

  private addHit(kind: keyof typeof HIT_PRIORITY, box: Rect, tooltip: () => TooltipLine[]): void {
    const rect = rectAround(centerOf(box), box.width + 4, box.height + 4)
    this.hitAreas.push({ costAt: (pointer) => (contains(rect, pointer) ? HIT_PRIORITY[kind] : Infinity), tooltip })
  }
}

function isHigh({ label }: DowSwingPoint): boolean {
  return label === 'HH' || label === 'LH'
}
