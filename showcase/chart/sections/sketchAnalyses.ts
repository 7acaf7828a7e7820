// The results of the four analyses as plain lines and boxes, to see whether the engines read the bars as a trader would.
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { AnalysesPainter } from '#chart/engine/parts.ts'
import type { ChanLunResult } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import { dowLineValueAt, type DowTheoryResult } from '#packages/core/analysis/DowTheoryResult.ts'
import type { MainForceResult } from '#packages/core/analysis/MainForceResult.ts'
import type { SmcResult } from '#packages/core/analysis/SmcResult.ts'

const COLORS = { chanLun: '#e0a030', segments: '#4f9cf0', dow: '#b07cf0', smc: '#2fb8a8', mainForce: '#e06c9f' }
const LABEL_GAP_PX = 10

/**
 * A point in the chart's own terms; the pen turns it into pixels when it draws.
 */
type Place = readonly [index: number, price: number]

/**
 * The painter reads the results from the context on each draw, so a replaced result shows without
 * a new painter.
 */
export function sketchAnalyses(context: PassContext): AnalysesPainter {
  return {
    drawAnalyses() {
      const { ctx, mainForceResult, smcResult, dowTheoryResult, chanlunResult } = context
      // Without the save and restore, the font, alignment and colours set here would carry over to
      // later drawing.
      ctx.save()
      Object.assign(ctx, { font: '11px sans-serif', textAlign: 'center', textBaseline: 'middle' })
      // Later sketches lie over earlier ones. Each draw makes new pens, because a pen keeps the
      // visible range it was made with.
      if (mainForceResult) sketchMainForce(mainForceResult, penOf(context, COLORS.mainForce))
      if (smcResult) sketchSmc(smcResult, penOf(context, COLORS.smc))
      if (dowTheoryResult) sketchDowTheory(dowTheoryResult, penOf(context, COLORS.dow))
      if (chanlunResult) sketchChanLun(chanlunResult, penOf(context, COLORS.chanLun), penOf(context, COLORS.segments))
      ctx.restore()
    },
    drawOverlay() {},
  }
}

function sketchChanLun({ bis, xianDuans, zhongShus, buySellPoints }: ChanLunResult, pen: Pen, segmentPen: Pen): void {
  for (const { startFx, endFx } of bis) pen.line([startFx.index, startFx.price], [endFx.index, endFx.price])
  for (const { startBi, endBi } of xianDuans) {
    segmentPen.line([startBi.startFx.index, startBi.startFx.price], [endBi.endFx.index, endBi.endFx.price])
  }
  for (const { level, startBiId, endBiId, zg, zd, isLocalCore } of zhongShus) {
    const { box } = level === 'xd' ? segmentPen : pen
    // The ids serve as positions in `bis`, so that array has to be whole and in the order of the
    // ids.
    if (!isLocalCore) box([bis[startBiId]!.startFx.index, zg], [bis[endBiId]!.endFx.index, zd])
  }
  for (const { type, index, price, explain, sourceZhongShuLevel } of buySellPoints) {
    const { line, label } = sourceZhongShuLevel === 'xd' ? segmentPen : pen
    // The level line runs to the bar that first showed the point.
    const shownAt = explain.confirmedAt?.index ?? index
    line([index, price], [shownAt, price])
    label([index, price], `${type} @${shownAt}`, type.endsWith('buy') ? 'below' : 'above')
  }
}

function sketchDowTheory({ primarySegments, trendLines, swingPoints }: DowTheoryResult, pen: Pen): void {
  for (const { startIdx, startPrice, endIdx, endPrice } of primarySegments)
    pen.line([startIdx, startPrice], [endIdx, endPrice])
  for (const line of trendLines) {
    // The line ends at `extendToIdx`, at the price the line itself has there.
    pen.line([line.p1.idx, line.p1.price], [line.extendToIdx, dowLineValueAt(line, line.extendToIdx)])
  }
  for (const { idx, price, label, level } of swingPoints) {
    if (level !== 'minor') pen.label([idx, price], label, label.endsWith('L') ? 'below' : 'above')
  }
}

function sketchSmc({ structures, orderBlocks, fairValueGaps }: SmcResult, pen: Pen): void {
  for (const { startIndex, endIndex, level, type } of structures) {
    pen.line([startIndex, level], [endIndex, level])
    // The label sits halfway, which may fall between two bars: 10 and 21 give 15.5. It is left out
    // when that middle is out of view, even if part of the line shows.
    pen.label([(startIndex + endIndex) / 2, level], type, 'above')
  }
  for (const { startIndex, endIndex, high, low } of orderBlocks) pen.box([startIndex, high], [endIndex, low])
  for (const { startIndex, endIndex, top, bottom } of fairValueGaps) pen.box([startIndex, top], [endIndex, bottom])
}

function sketchMainForce({ zones }: MainForceResult, pen: Pen): void {
  for (const { startIndex, endIndex, highPrice, lowPrice, action, score } of zones) {
    pen.box([startIndex, highPrice], [endIndex, lowPrice])
    pen.label([(startIndex + endIndex) / 2, highPrice], `${action} ${score}`, 'above')
  }
}

type Pen = ReturnType<typeof penOf>

function penOf({ ctx, viewport }: PassContext, color: string) {
  const { start, end } = viewport.getVisibleRange()
  const toScreen = ([index, price]: Place) => [viewport.indexToX(index), viewport.priceToY(price)] as const
  const stroke = (...places: Place[]) => {
    // Skips only what lies wholly to one side of the view. With bars 100 to 200 visible, a line
    // from 20 to 90 is skipped, but one from 50 to 250 crosses the view and is drawn.
    if (places.every(([index]) => index < start) || places.every(([index]) => index > end)) return
    ctx.beginPath()
    // On a new path the first `lineTo` only sets the starting point, so it needs no `moveTo`.
    for (const place of places) ctx.lineTo(...toScreen(place))
    ctx.strokeStyle = color
    ctx.lineWidth = 1
    ctx.stroke()
  }
  return {
    line: (from: Place, to: Place) => stroke(from, to),
    // Goes round the four corners and back to the first, which closes the outline.
    box: (from: Place, to: Place) => stroke(from, [to[0], from[1]], to, [from[0], to[1]], from),
    label: (place: Place, text: string, side: 'above' | 'below') => {
      // A label hangs on one point, so that point alone decides; the first and last visible bars
      // count as in view.
      if (place[0] < start || place[0] > end) return
      const [x, y] = toScreen(place)
      ctx.fillStyle = color
      ctx.fillText(text, x, side === 'above' ? y - LABEL_GAP_PX : y + LABEL_GAP_PX)
    },
  }
}
