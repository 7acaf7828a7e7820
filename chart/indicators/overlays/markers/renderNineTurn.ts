import { crispLineMetrics } from '#chart/engine/series/primitives/crispLineMetrics.ts'
import type { Overlay } from '#chart/indicators/overlays/Overlay.ts'
import type { PricePane } from '#chart/indicators/overlays/PricePane.ts'
import { isLineVisible } from '#chart/indicators/strokes/Pen.ts'
import { valueAt, type Series } from '#chart/indicators/strokes/seriesValues.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { EDITION_DOWN_COLOR, EDITION_UP_COLOR } from '#packages/core/theme/themes.ts'

const DEFAULT_COMPLETION_COUNT = 9
/** CSS px from bar to bar, below which running counts would touch. */
const DENSE_STEP_PX = 7
const ANCHOR_GAP_PX = 4
/** A digit's width as a share of the font size. */
const FIGURE_WIDTH = 0.6

const RUNNING = { fontSizePx: 11, weight: 500, haloPx: 3 }
const COMPLETED = { fontSizePx: 13, weight: 600, haloPx: 3.5 }

interface Sequence {
  counts: Series | undefined
  anchors: Series | undefined
  color: string
  /** The direction on the y axis that leads away from the bar: 1 or −1. */
  awayFromBar: number
}

/** The count of each bar, rising ones beyond the highs and falling ones beyond the lows. */
export function renderNineTurn(pane: PricePane, { values, colors, config }: Overlay): void {
  const asked = config?.params.count
  const completionCount = isFiniteNumber(asked) ? Math.round(asked) : DEFAULT_COMPLETION_COUNT
  const sequences: Sequence[] = [
    { counts: values.up, anchors: values.upAnchor, color: colors[0] || EDITION_UP_COLOR, awayFromBar: pane.upward },
    {
      counts: values.down,
      anchors: values.downAnchor,
      color: colors[1] || EDITION_DOWN_COLOR,
      awayFromBar: -pane.upward,
    },
  ]
  sequences.forEach((sequence, position) => {
    if (isLineVisible(config, position)) writeCounts(pane, sequence, completionCount)
  })
}

function writeCounts(
  pane: PricePane,
  { counts, anchors, color, awayFromBar }: Sequence,
  completionCount: number,
): void {
  const { ctx, plot, startIndex, endIndex, xOf, yOf } = pane
  const metrics = crispLineMetrics(ctx)
  const isDense = xOf(1) - xOf(0) < DENSE_STEP_PX
  ctx.textAlign = 'center'
  ctx.textBaseline = 'top'
  ctx.lineJoin = 'round'
  ctx.strokeStyle = pane.haloColor
  ctx.fillStyle = color
  for (let i = startIndex; i <= endIndex; i++) {
    const count = valueAt(counts, i)
    const anchor = valueAt(anchors, i)
    const look = count >= completionCount ? COMPLETED : RUNNING
    if (Number.isNaN(count + anchor) || (isDense && look === RUNNING)) continue
    const text = String(Math.round(count))
    const height = look.fontSizePx
    const width = text.length * height * FIGURE_WIDTH + look.haloPx
    const anchorY = yOf(anchor)
    if (anchorY < plot.y || anchorY > plot.y + plot.height) continue
    const wishedY = awayFromBar < 0 ? anchorY - ANCHOR_GAP_PX - height : anchorY + ANCHOR_GAP_PX
    // In a low pane the margin beyond the extreme bars is narrower than a count.
    const y = metrics.edgeY(clamp(wishedY, plot.y, plot.y + plot.height - height))
    pane.keepClear({ x: xOf(i) - width / 2, y, width, height })
    ctx.font = canvasFont(look.fontSizePx, look.weight)
    ctx.lineWidth = look.haloPx
    ctx.strokeText(text, xOf(i), y)
    ctx.fillText(text, xOf(i), y)
  }
}
