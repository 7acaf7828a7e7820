/*
 * Repeats the shown divergences inside the panels of their indicators and ties each pivot to the
 * price above. For each panel it strokes the lines and tags within that panel's clip and meanwhile
 * collects connectors in a map shared by all panels. The connectors are drawn at the end, when the
 * clips are gone, because they run across panel borders. The price segments must already be
 * computed, since their x positions and price ends are reused here.
 */
import { t } from '#app/i18n/i18n.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { clipTo, type Rect } from '#chart/engine/frames/Surface.ts'
import type { Segment } from '#chart/engine/input/targets/hitAreas.ts'
import { openIndicatorPanel, type IndicatorPanel, type IndicatorTools } from '#chart/engine/marks/indicatorPanels.ts'
import { drawText } from '#chart/engine/marks/labels/drawLabels.ts'
import type { MarksContext } from '#chart/engine/marks/MarksLayer.ts'
import { beginHairline } from '#chart/engine/series/primitives/beginHairline.ts'
import { divergenceIndicatorDefinition } from '#packages/core/analysis/divergence.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { groupsOf, hoveredLast, strokeDivergenceLine, type ShownDivergence } from './shownDivergences.ts'

/** The style of a divergence's line in a panel. Lengths are in CSS px. */
const PANEL_LINE = { width: 1.5, resonantWidth: 2.2, dotRadius: 2.5, formingAlpha: 0.6 }
const TAG = { size: 10, gap: 3 }
const CONNECTOR = { dash: [3, 3], alpha: 0.55 }

/** Joins a pivot of the price to the same pivot of an indicator. */
interface Connector {
  x: number
  priceY: number
  valueY: number
  color: string
  isHovered: boolean
}

/** Draws the divergences on their indicators' lines, and dashed connectors up to the price. */
export function drawPanelDivergences(
  context: MarksContext,
  tools: IndicatorTools,
  shown: readonly ShownDivergence[],
): void {
  const { ctx, theme, pixelRatio } = context
  const connectors = new Map<string, Connector>()
  const style = { ...PANEL_LINE, halo: theme.colors.background }
  for (const subPanel of context.subPanels) {
    const source = divergenceIndicatorDefinition(subPanel.type)
    // A panel is opened only when it has a divergence to show. A panel type without a definition
    // is skipped by the check below.
    const own = shown.filter(({ record }) => record.indicator === source?.type)
    const panel = own.length > 0 && openIndicatorPanel(context, tools, subPanel)
    if (!source || !panel) continue

    const tagged = new Set<string>()
    // The clip keeps lines and tags inside the panel. The matching `restore` also undoes the alpha
    // that the tags leave behind.
    ctx.save()
    clipTo(ctx, [panel.plot], pixelRatio)
    for (const divergence of hoveredLast(own)) {
      const { record, key, color, isHovered, segment: price } = divergence
      const segment = segmentIn(panel, source.sourceKey, divergence)
      context.divergenceHoverTargets.push({ key, segment })
      strokeDivergenceLine(ctx, divergence, segment, style)
      // Several divergences can end at one pivot, and one tag is enough for them. A hovered one
      // comes last and draws its tag again, so that the tag shows with its own emphasis.
      const pivot = `${record.endIndex}|${record.direction}`
      if (isHovered || !tagged.has(pivot)) drawSubPivotTag(context, divergence, segment, panel.plot)
      tagged.add(pivot)
      addConnector(connectors, { x: price.x1, priceY: price.y1, valueY: segment.y1, color, isHovered })
      addConnector(connectors, { x: price.x2, priceY: price.y2, valueY: segment.y2, color, isHovered })
    }
    ctx.restore()
  }
  drawConnectors(context, [...connectors.values()])
}

/**
 * Returns the divergence's segment in a panel. It uses the panel's values, which may have been computed with other
 * parameters.
 */
function segmentIn({ values, toY }: IndicatorPanel, sourceKey: string, { record, segment }: ShownDivergence): Segment {
  // Reads the value that the panel itself plots, so the line's end sits on the visible curve.
  // Where that value is missing or not finite, the one stored in the record stands in.
  const yAt = (index: number, stored: number) => {
    const live = values[sourceKey]?.[index]
    return toY(isFiniteNumber(live) ? live : stored)
  }
  return { ...segment, y1: yAt(record.startIndex, record.startValue), y2: yAt(record.endIndex, record.endValue) }
}

function drawSubPivotTag(context: MarksContext, divergence: ShownDivergence, { x2, y2 }: Segment, plot: Rect): void {
  const { ctx, theme, viewport } = context
  const { record, color, emphasis } = divergence
  const isTop = record.direction === 'bear'
  // The tag's centre lies 2.5 + 3 + 5 = 10.5 px from the pivot. A top goes above (negative) and a
  // bottom below; an inverted scale swaps the two.
  const offset = (PANEL_LINE.dotRadius + TAG.gap + TAG.size / 2) * (isTop !== viewport.getInvertScale() ? -1 : 1)
  // A tag that would cross the panel's upper or lower edge moves to the other side of the pivot,
  // at the same distance.
  const fits = y2 + offset - TAG.size / 2 >= plot.y && y2 + offset + TAG.size / 2 <= plot.y + plot.height
  const text = t(isTop ? 'renderUi.divergence.subTop' : 'renderUi.divergence.subBottom')
  const style = { font: canvasFont(TAG.size, 600), color, align: 'center', halo: theme.colors.background } as const
  ctx.globalAlpha = emphasis * (record.confirmation === 'forming' ? PANEL_LINE.formingAlpha : 1)
  drawText(ctx, text, x2, fits ? y2 + offset : y2 - offset, style)
}

/** Connectors on top of each other would add up to a solid line, so only the longest is kept. */
function addConnector(connectors: Map<string, Connector>, added: Connector): void {
  // Rounding x lets connectors that differ by a fraction of a pixel count as one: 120.2 and 119.8
  // both give 120. Different colours stay apart.
  const key = `${Math.round(added.x)}|${added.color}`
  const known = connectors.get(key) ?? added
  // The larger `valueY` lies further down and makes the longer connector: of 400 and 620, the one
  // to 620 stays. The hover flag is merged from both, so the kept connector lights up even when
  // the dropped one was hovered.
  connectors.set(key, {
    ...(known.valueY > added.valueY ? known : added),
    isHovered: known.isHovered || added.isHovered,
  })
}

function drawConnectors(context: MarksContext, connectors: readonly Connector[]): void {
  const { ctx, viewport, divergenceIdleAlpha } = context
  const plot = getPlotClipRect(viewport.getConfig())
  const inView = connectors.filter(({ x }) => x >= plot.x && x <= plot.x + plot.width)
  // One path has one stroke style, so connectors are batched by colour and hover state. Hovered
  // ones come last and lie on top.
  for (const group of groupsOf(hoveredLast(inView), ({ color, isHovered }) => `${color}|${isHovered}`)) {
    const { color, isHovered } = group[0]!
    const path = beginHairline(ctx, {
      dash: CONNECTOR.dash,
      alpha: CONNECTOR.alpha * (isHovered ? 1 : divergenceIdleAlpha),
    })
    // A price pivot outside the plot is held at the plot's edge, so the line starts there and not
    // over whatever lies beyond.
    for (const { x, priceY, valueY } of group) path.vertical(x, clamp(priceY, plot.y, plot.y + plot.height), valueY)
    ctx.strokeStyle = color
    ctx.stroke()
  }
}
