/*
 * Turns one ChanLun result into shapes, labels and hit areas for the current view. The lists of
 * the result are cut to the visible bars, then laid out layer by layer, each layer under its own
 * switch in the parameters. Captions and badges ask the shared board for a place as they come up,
 * so earlier layers choose first. Hit areas compete by cost: centers and legs cost a distance in
 * pixels, while points and divergence badges cost less than zero and so win over both.
 */
import { t } from '#app/i18n/i18n.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { contains, type Rect } from '#chart/engine/frames/Surface.ts'
import {
  AnalysisLayout,
  distanceToSegment,
  type HitArea,
  type Side,
} from '#chart/indicators/analyses/AnalysisLayout.ts'
import { centerOf, rectBetween, triangle } from '#chart/indicators/analyses/shapes.ts'
import type {
  ChanLunBi,
  ChanLunFenxing,
  ChanLunResult,
  ChanLunUnfinishedBi,
  ChanLunXianDuan,
} from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import {
  CHANLUN_SIGNAL_TYPE_ORDER,
  type ChanLunDivergence,
  type ChanLunMark,
  type ChanLunSignal,
} from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'
import { chanLunColors } from './chanLunColors.ts'
import {
  biTooltip,
  centerTooltip,
  divergenceTooltip,
  getBuySellLabel,
  pointTooltip,
  segmentTooltip,
} from './chanLunTexts.ts'
import { centerBoxOf, planCenters, type CenterBox } from './planCenters.ts'

/** CSS px, for points of the first, second and third type. */
const POINT_SIZES = [
  { marker: 12, font: 12 },
  { marker: 9, font: 11 },
  { marker: 7, font: 10.5 },
]
const SMALL_TEXT_PX = 10.5
/** It stands right of its bar, or left of it where the plot ends. */
const DIVERGENCE_BADGE = { width: 24, height: 14, gapX: 8, gapY: 10, inset: 4 }
/**
 * maxBars counts bar indexes and does not change with the zoom, while the caption depends on the
 * width in pixels.
 */
const PREVIEW = { maxBars: 45, minCaptionWidthPx: 36 }

/**
 * What strokes and segments have in common, so that renderLegs can draw both.
 */
interface Leg {
  from: ChanLunFenxing
  to: ChanLunFenxing
  isSure: boolean
  tooltip: HitArea['tooltip']
}

/**
 * A mark on a single bar is a span that starts and ends there, which is the form visible() takes.
 */
const atIndex = ({ index }: { index: number }) => [index, index] as const

/** ChanLun: pivots, strokes, segments, fractals, turning points and divergences, from the bottom up. */
export class ChanLunRenderer extends AnalysisLayout<ChanLunResult> {
  /**
   * Both fields are set after the base constructor has stored the context, and the colours read
   * params, so this order has to stay.
   */
  private readonly params = this.context.chanlunParams
  private readonly colors = chanLunColors(this.params.colorPalette, this.context.theme)

  render(result: ChanLunResult): this {
    const { params } = this
    if (params.showZhongShus) this.renderZhongShus(result)
    if (params.showBis) this.renderBis(this.visible(result.bis, (bi) => [bi.startFx.index, bi.endFx.index]))
    // The unfinished stroke is a single object beside the list of strokes, so it is not cut to the
    // visible bars.
    if (params.showBis && !params.simplifyDisplay && result.unfinishedBi) this.renderUnfinishedBi(result.unfinishedBi)
    if (params.showXianDuans) {
      this.renderXianDuans(
        this.visible(result.xianDuans, (each) => [each.startBi.startFx.index, each.endBi.endFx.index]),
      )
    }
    if (params.showFenxings) for (const fractal of this.visible(result.fenxings, atIndex)) this.renderFenxing(fractal)
    if (params.showBuySellPoints) this.renderBuySellPoints(this.visible(result.buySellPoints, atIndex))
    if (params.showDivergences) this.renderDivergences(this.visible(result.divergences, atIndex))
    return this
  }

  private renderZhongShus(result: ChanLunResult): void {
    const { params } = this
    const boxes = this.visible(planCenters(result, params), (box) => [box.startIndex, box.endIndex])
    for (const box of boxes) this.renderZhongShu(box)
    // The preview is kept apart from the planned centers and has to be turned into a box on its
    // own.
    const preview = result.previewZhongShu && centerBoxOf(result.previewZhongShu, result.bis)
    if (preview && params.showBiZhongShus && !params.simplifyDisplay) this.renderPreviewZhongShu(preview)
  }

  private renderZhongShu(box: CenterBox): void {
    const { center, isSure } = box
    const { colors } = this
    const { rect, radius } = this.rectOf(box)
    const [isSegmentLevel, isExpanded] = [center.level === 'xd', center.level === 'bi_expanded']
    const color = isSegmentLevel ? colors.xdZhongShu : colors.biZhongShu
    const fillAlpha = isSegmentLevel ? colors.xdZhongShuAlpha : colors.biZhongShuAlpha
    // Expanded goes before local core if both hold. The fill multiplies all factors: an unsure
    // local core at stroke level gets 0.1 × 0.55 × 0.6 = 0.033.
    const alpha = isExpanded ? 0.45 : center.isLocalCore ? 0.55 : 1
    const width = isSegmentLevel ? 3 : center.isLocalCore ? 1 : 1.5
    // Being unsure outranks the other patterns. A sure center that is neither expanded nor a local
    // core gets false, hence no dashes.
    const dash = !isSure ? [5, 4] : isExpanded ? [4, 3] : center.isLocalCore && [2, 3]
    // A center without a channel direction counts as consolidation and keeps its own colour.
    const accent = { up: colors.buyPoint, down: colors.sellPoint, consolidation: color }[
      center.channelDirection ?? 'consolidation'
    ]
    this.box(rect, radius, { fill: color, alpha: fillAlpha * alpha * (isSure ? 1 : 0.6) }, this.fills)
    this.box(rect, radius, { stroke: color, width, dash, alpha }, this.fills)
    // A strip of one or two pixels along the left edge carries the colour of the direction.
    this.box(
      { ...rect, width: center.isLocalCore ? 1 : 2 },
      0,
      { fill: accent, alpha: alpha * (isSure ? 0.85 : 0.5) },
      this.fills,
    )
    // The cost is the distance to the middle of the box, so where boxes overlap, the one whose
    // middle is nearest answers.
    this.addRectHit(rect, { tooltip: () => centerTooltip(this.context, center) })
  }

  private renderPreviewZhongShu(box: CenterBox): void {
    // A preview from bar 100 to bar 145 is still drawn, one to bar 146 is not.
    if (box.endIndex - box.startIndex > PREVIEW.maxBars) return
    const { biZhongShu: color, biZhongShuAlpha } = this.colors
    const { rect, radius } = this.rectOf(box)
    this.box(rect, radius, { fill: color, alpha: biZhongShuAlpha / 2 }, this.fills)
    this.box(rect, radius, { stroke: color, width: 1.5, dash: [3, 3], alpha: 0.7 }, this.fills)
    if (rect.width < PREVIEW.minCaptionWidthPx) return
    // The anchor is on the top edge and side 1 points down the screen, so the caption stands
    // inside the box, on an inverted scale too.
    const top = { x: centerOf(rect).x, y: rect.y }
    this.caption(top, 1, 2, t('indicatorsUi.chanlun.previewZhongshu'), { color, weight: 400, alpha: 0.85 })
  }

  private renderBis(bis: readonly ChanLunBi[]): void {
    const legs = bis.map((bi) => ({
      from: bi.startFx,
      to: bi.endFx,
      isSure: bi.isSure,
      tooltip: () => biTooltip(this.context, bi),
    }))
    this.renderLegs(legs, { stroke: this.colors.bi, width: 1.5 }, 8, 'indicatorsUi.chanlun.unsureBadge')
  }

  private renderXianDuans(segments: readonly ChanLunXianDuan[]): void {
    const legs = segments.map((segment) => ({
      from: segment.startBi.startFx,
      to: segment.endBi.endFx,
      isSure: segment.isSure,
      tooltip: () => segmentTooltip(this.context, segment),
    }))
    this.renderLegs(legs, { stroke: this.colors.xianDuan, width: 3 }, 10, 'indicatorsUi.chanlun.unsureSegment')
  }

  /** Legs that follow each other and are equally sure share one path. */
  private renderLegs(
    legs: readonly Leg[],
    pen: { stroke: string; width: number },
    hitRadius: number,
    unsureKey: string,
  ): void {
    let points: Point[] = []
    legs.forEach((leg, i) => {
      const [from, to] = [this.at(leg.from.index, leg.from.price), this.at(leg.to.index, leg.to.price)]
      const before = legs[i - 1]
      // The first leg has no predecessor and always opens a path. Sure legs over bars 10–20 and
      // 20–30 share one path of three points. An unsure leg over 30–40 then opens a dashed one,
      // starting again at bar 30.
      if (before?.isSure !== leg.isSure || before.to.index !== leg.from.index) {
        // The shape holds this very array, and the pushes below lengthen it after the shape is in
        // the list. A copy made here would leave the path with a single point.
        this.path((points = [from]), leg.isSure ? pen : { ...pen, dash: this.colors.unsureLineDash })
      }
      points.push(to)
      // Each leg answers the pointer by itself, though its path may be shared, so the tooltip
      // belongs to the leg under the pointer.
      this.hitAreas.push({
        costAt: (pointer) => within(distanceToSegment(pointer, from, to), hitRadius),
        tooltip: leg.tooltip,
      })
      if (leg.isSure || !this.params.showUnsureBadges) return
      this.caption(to, this.outward(leg.to.type === 'top'), 6, t(unsureKey), {
        color: this.colors.unsure,
        size: SMALL_TEXT_PX,
      })
    })
  }

  private renderUnfinishedBi(bi: ChanLunUnfinishedBi): void {
    const color = this.colors.bi
    const end = this.at(bi.currentEndIndex, bi.currentEndPrice)
    this.path([this.at(bi.startFx.index, bi.startFx.price), end], {
      stroke: color,
      width: 0.8,
      alpha: 0.55,
      dash: [4, 3],
    })
    // The dot at the end is full once the minimum of bars is reached, and a ring before that.
    this.dot(end, 3, bi.reachedMinKlines ? { fill: color, alpha: 0.9 } : { stroke: color, width: 1.2, alpha: 0.7 })
    if (!this.params.showUnsureBadges) return
    const isUp = bi.direction === 'up'
    const figures = { arrow: isUp ? '↑' : '↓', price: formatPrice(this.context, bi.currentEndPrice) }
    const look = { color: bi.reachedMinKlines ? color : this.colors.unsure, size: SMALL_TEXT_PX }
    this.caption(end, this.outward(isUp), 8, t('indicatorsUi.chanlun.unfinishedBiPredict', figures), look)
  }

  private renderFenxing({ index, price, type, isSure }: ChanLunFenxing): void {
    const { x, y } = this.at(index, price)
    // The marker is centred 8 px from the price, whatever its size: a sure one reaches from 3 to
    // 13 px, an unsure one from 4 to 12.
    const [side, half] = [this.outward(type === 'top'), isSure ? 5 : 4]
    const fill = type === 'top' ? this.colors.topFenxing : this.colors.bottomFenxing
    this.path(triangle(x, y + side * (8 - half), y + side * (8 + half), half), { fill, alpha: isSure ? 1 : 0.45 })
  }

  private renderBuySellPoints(points: readonly ChanLunSignal[]): void {
    const hidesWeak = this.params.signalMode === 'assisted' && this.params.simplifyDisplay
    // Weak points are hidden only if the mode is assisted and the display is simplified. Since
    // filter() returns a new array, the sort below leaves the result untouched.
    const shown = points.filter((point) => this.isInScope(point) && !(hidesWeak && point.explain.confidence === 'low'))
    // repeats() looks only at the point just before, so points of the same bar and rank have to be
    // neighbours.
    shown.sort((a, b) => a.index - b.index || CHANLUN_SIGNAL_TYPE_ORDER[a.type] - CHANLUN_SIGNAL_TYPE_ORDER[b.type])
    // A repeated point ends the expression at the left side and is not drawn. It still serves as
    // the predecessor of the next one.
    shown.forEach((point, i) => this.repeats(point, shown[i - 1]) || this.renderBuySellPoint(point))
  }

  /** Several pivots may lead to one and the same point, which is drawn once. */
  private repeats(point: ChanLunSignal, before: ChanLunSignal | undefined): boolean {
    // For the first point, before is undefined and the index comparison fails, so the lines after
    // it never read from undefined.
    return (
      point.index === before?.index &&
      point.type === before.type &&
      this.isPointInvalidatedForView(point) === this.isPointInvalidatedForView(before)
    )
  }

  private renderBuySellPoint(signal: ChanLunSignal): void {
    const point = this.at(signal.index, signal.price)
    const { x, y } = point
    const isBuy = signal.type.endsWith('buy')
    const color = isBuy ? this.colors.buyPoint : this.colors.sellPoint
    // The order counts from 1, the table from 0. An order of 2 gives a marker of 9 px and a reach
    // of 6 + 16.2 = 22.2 px.
    const { marker: size, font } = POINT_SIZES[CHANLUN_SIGNAL_TYPE_ORDER[signal.type] - 1]!
    const reach = 6 + 1.8 * size
    // The 20 px beyond the arrow leave room for the label, so arrow and label change sides
    // together.
    const side = this.sideWithRoom(y, this.outward(!isBuy), reach + 20)
    const isInvalidated = this.isPointInvalidatedForView(signal)
    // A point without divergence details counts as 1 and is drawn at full strength, unless it is
    // invalidated.
    const composite = signal.explain.divergenceDetail?.compositeScore ?? 1
    const alpha = isInvalidated ? 0.4 : composite >= 0.7 ? 1 : composite >= 0.4 ? 0.95 : 0.85

    // From the price outwards: a gap of 6 px, the head, then the stem. With a marker of 12, the
    // head ends at 18 px and the stem at 27.6 px.
    const [tipY, baseY, tailY] = [y + side * 6, y + side * (6 + size), y + side * reach]
    this.path(
      [baseY, tailY].map((endY) => ({ x, y: endY })),
      { stroke: color, width: 1.5, alpha },
    )
    this.path(triangle(x, tipY, baseY, 0.6 * size), { fill: color, alpha })
    const label = getBuySellLabel(signal.type, this.params.learningMode)
    const text = isInvalidated ? t('indicatorsUi.chanlun.invalidatedSuffix', { label }) : label
    const labelBox = this.caption(point, side, reach + 2, text, { color, size: font, alpha: isInvalidated ? 0.85 : 1 })
    const arrowBox = rectBetween({ x: x - 0.6 * size, y: tipY }, { x: x + 0.6 * size, y: tailY })
    // The arrow stands at its price without asking the board, so its box is reported here for the
    // labels that follow.
    this.board.occupy(arrowBox)
    this.labelBoxes.push(arrowBox)

    // Two strokes end at the point and are never further from the pointer than it is, so it must outrank them.
    const isHit = (pointer: Point) =>
      distance(pointer, point) <= 2.5 * size || (!!labelBox && contains(labelBox, pointer))
    this.hitAreas.push({
      // The cost runs from −1 on the point towards 0: 9 px away it is −0.1. It stays below any
      // distance, and the nearer of two points wins.
      costAt: (pointer) => (isHit(pointer) ? -1 / (1 + distance(pointer, point)) : Infinity),
      tooltip: () => pointTooltip(this.context, signal),
      signal,
    })
  }

  /** Several pivots may share a divergence too. */
  private renderDivergences(divergences: readonly ChanLunDivergence[]): void {
    // The key joins type and bar, so a top and a bottom on one bar both stay. Of equal ones, the
    // first in scope is kept.
    const shown = new Map<string, ChanLunDivergence>()
    for (const each of divergences) {
      const place = `${each.type} ${each.index}`
      if (this.isInScope(each) && !shown.has(place)) shown.set(place, each)
    }
    for (const each of shown.values()) this.renderDivergence(each)
  }

  private renderDivergence(signal: ChanLunDivergence): void {
    const { x, y } = this.at(signal.index, signal.price)
    const { width, height, gapX, gapY, inset } = DIVERGENCE_BADGE
    const offsetX = gapX + width / 2
    // With the plot ending at 800, the badge goes right of the bar up to x = 764, as 764 + 8 + 24
    // = 796. Beyond that it is centred 20 px left of the bar.
    const hasRoom = x + gapX + width <= this.plotRight - inset
    const anchor = { x: hasRoom ? x + offsetX : x - offsetX, y }
    const box = this.placeBeside(anchor, this.outward(signal.type === 'top'), gapY, { width, height })
    // Without a free place there is no badge, and no hit area either.
    if (!box) return
    this.pill(box, 'BC', { fill: this.colors.divergence, alpha: 0.9 }, this.context.theme.colors.background)
    const tooltip = () => divergenceTooltip(this.context, signal)
    this.hitAreas.push({ costAt: (pointer) => (contains(box, pointer) ? -1 : Infinity), tooltip, signal })
  }

  /** A marker that would leave the plot goes to the other side of its price. */
  private sideWithRoom(y: number, side: Side, roomPx: number): Side {
    // Only the given side is tested. If neither side has room, the marker still goes to the
    // opposite one.
    const end = y + side * roomPx
    return end >= this.plot.y && end <= this.plot.y + this.plot.height ? side : (-side as Side)
  }

  private isPointInvalidatedForView({ invalidated, invalidatedAt }: ChanLunSignal): boolean {
    // A point counts as invalidated only if the view reaches the bar where that happened. If it
    // was bar 120, a view ending at bar 110 still shows the point as valid. Without a known bar it
    // counts as invalidated in every view.
    return !!invalidated && (!invalidatedAt || invalidatedAt.index <= this.context.viewport.getVisibleRange().end)
  }

  private isInScope({ sourceZhongShuLevel }: ChanLunMark): boolean {
    // The scope 'xd' keeps marks from segment centers, 'bi' keeps the others, and any other value
    // lets both through.
    return this.params.signalScope !== (sourceZhongShuLevel === 'xd' ? 'bi' : 'xd')
  }

  private rectOf({ center, startIndex, endIndex }: CenterBox): { rect: Rect; radius: number } {
    const { x, y, width, height } = rectBetween(this.at(startIndex, center.zg), this.at(endIndex, center.zd))
    // A center whose two prices are equal, or fall on one pixel, would have no height. One pixel
    // keeps it visible and within reach of the pointer.
    const rect = { x, y, width: Math.max(1, width), height: Math.max(1, height) }
    // The radius is held to a quarter of the shorter side: a box of 40 × 12 px gets 3 px, not 6.
    return { rect, radius: Math.min(6, width / 4, height / 4) }
  }

  private addRectHit(rect: Rect, area: Omit<HitArea, 'costAt'>): void {
    this.hitAreas.push({
      ...area,
      costAt: (pointer) => (contains(rect, pointer) ? distance(pointer, centerOf(rect)) : Infinity),
    })
  }
}

/**
 * Infinity stands for a miss, which hitTest never picks, as it asks for a cost below Infinity.
 */
function within(distancePx: number, radiusPx: number): number {
  return distancePx <= radiusPx ? distancePx : Infinity
}
