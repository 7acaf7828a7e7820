/*
 * Draws divergences over the price bars and hands the same set on to the indicator panels.
 * `drawDivergenceMarks` selects what is in view, strokes the lines, groups the divergences by
 * pivot and lets the lane layout find a place for each group's label. Labels are queued on the
 * shared board and not painted at once, so that they come after the lines. The selection stays in
 * a field for `drawSubPanelDivergence`, which makes the order of the two calls matter.
 */
import { getLocale, t } from '#app/i18n/i18n.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import { toHitRect } from '#chart/engine/input/targets/hitAreas.ts'
import type { IndicatorTools } from '#chart/engine/marks/indicatorPanels.ts'
import { drawLabel, drawLeader, drawText, LABEL, labelWidth } from '#chart/engine/marks/labels/drawLabels.ts'
import type { LabelBoard } from '#chart/engine/marks/labels/LabelBoard.ts'
import { layoutLabelLanes, type LaneLabel } from '#chart/engine/marks/labels/layoutLabelLanes.ts'
import { MarksLayer, type MarksContext } from '#chart/engine/marks/MarksLayer.ts'
import { divergenceIndicatorDefinition, type DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { drawPanelDivergences } from './drawPanelDivergences.ts'
import {
  groupsOf,
  hoveredLast,
  isResonant,
  shownDivergences,
  strokeDivergenceLine,
  type ShownDivergence,
} from './shownDivergences.ts'

const PRICE_LINE = { width: 1.2, resonantWidth: 2, dotRadius: 2, formingAlpha: 0.45 }
/** The gap in CSS px between a row's text and its strength. */
const STRENGTH_GAP_PX = 6
const LOCALES_WITH_SPACES: ReadonlySet<string> = new Set(['en', 'ko'])

interface Row {
  divergence: ShownDivergence
  text: string
  strengthText: string
}

/** The divergences that end at one pivot, the strongest first. */
interface DivergenceLabel extends LaneLabel {
  pivotX: number
  rows: Row[]
}

/** Draws each divergence as a line between two price pivots with a label, and again in its indicator's panel. */
export class DivergenceMarksPass extends MarksLayer {
  /**
   * Replaced by each `drawDivergenceMarks`. The panels read it afterwards and would otherwise show
   * the previous frame's segments.
   */
  private shown: ShownDivergence[] = []

  constructor(
    context: MarksContext,
    labels: LabelBoard,
    private readonly tools: IndicatorTools,
  ) {
    super(context, labels)
  }

  hasContent(): boolean {
    return this.context.divergenceAnnotationsEnabled && this.context.divergenceRecords.length > 0
  }

  drawDivergenceMarks(): void {
    const { context, labels: board } = this
    const { plot } = board
    // Keeps a segment that overlaps the plot horizontally, even with both ends outside: in a plot
    // from 0 to 500, one from -50 to 600 stays, while one from -80 to -10 goes.
    this.shown = shownDivergences(context).filter(
      ({ segment }) => segment.x2 >= plot.x && segment.x1 <= plot.x + plot.width,
    )
    // The hovered line is stroked last so that no other covers it. Its hover target carries the
    // same key as the targets of its label row and its panel line, so entering one of them
    // highlights all.
    for (const divergence of hoveredLast(this.shown)) {
      strokeDivergenceLine(context.ctx, divergence, divergence.segment, PRICE_LINE)
      context.divergenceHoverTargets.push({ key: divergence.key, segment: divergence.segment })
    }

    const labels = this.groupByPivot().map((group) => this.toLabel(group))
    const bounds = { left: plot.x, right: plot.x + plot.width, top: plot.y, bottom: plot.y + plot.height }
    // `places` runs parallel to `labels`, which is why the index `k` joins them below.
    const places = layoutLabelLanes(labels, bounds, (box) => board.isFree(box))
    labels.forEach((label, k) => {
      const { box, isFree } = places[k]!
      if (isFree) {
        // Occupying the box reserves it for this label on the board that other marks share. Click
        // and hover areas are added only here, so a label shown merely because of its hovered line
        // adds none.
        board.occupy(box)
        this.addTargets(label, box)
        board.drawLater(() => this.drawRows(label, box))
      } else if (label.rows.some(({ divergence }) => divergence.isHovered)) {
        // A label without room shows only while its line is hovered, and then on top of all others.
        board.drawOnTop(() => this.drawRows(label, box))
      }
    })
  }

  /** Call it after `drawDivergenceMarks` of the same frame, without the plot's clip. */
  drawSubPanelDivergence(): void {
    drawPanelDivergences(this.context, this.tools, this.shown)
  }

  /**
   * A resonant divergence is filed under its shared anchor and not under its own end. One that
   * ends at bar 52 with anchor 50 thus joins the label of another that ends at 50. The direction
   * is part of the key, so tops and bottoms never share a label.
   */
  private groupByPivot(): ShownDivergence[][] {
    const pivotOf = ({ record }: ShownDivergence) =>
      `${record.direction}|${isResonant(record) ? record.resonance!.anchorIndex : record.endIndex}`
    return groupsOf(this.shown, pivotOf)
  }

  /**
   * The first member of the unsorted group gives the pivot, since members of a resonant group can
   * end on different bars. Sorting works on a copy, so that choice does not depend on strength.
   */
  private toLabel(group: ShownDivergence[]): DivergenceLabel {
    const { ctx } = this.context
    const font = canvasFont(LABEL.fontSize)
    const { segment, record } = group[0]!
    const rows = group
      .toSorted((a, b) => b.record.strength - a.record.strength)
      .map((divergence) => ({
        divergence,
        text: labelText(divergence.record),
        strengthText: `${Math.round(divergence.record.strength * 100)}%`,
      }))
    // The width must hold text and strength side by side in the widest row, plus the gap between
    // them.
    const widths = rows.map((row) => labelWidth(ctx, font, row.text) + measureTextInFont(ctx, font, row.strengthText))
    const width = Math.ceil(Math.max(...widths)) + STRENGTH_GAP_PX
    // `keepInside` takes a left edge while `x` is a centre, hence the half width taken off and
    // added again. For a pivot at 100 and a width of 80 it gets 60; if that is moved to 65, the
    // centre becomes 105. `pivotX` keeps the true place for the leader.
    return {
      rows,
      rowCount: rows.length,
      width,
      x: this.labels.keepInside(segment.x2 - width / 2, width) + width / 2,
      pivotX: segment.x2,
      anchorY: segment.y2,
      side: this.outerSide(record.direction === 'bear' ? 'high' : 'low'),
    }
  }

  /**
   * Each row has its own hover target, but a click area only when the host listens for clicks. The
   * handler is read again at the click, so one that was replaced or removed since the drawing is
   * respected.
   */
  private addTargets({ rows }: DivergenceLabel, box: Rect): void {
    const { host, divergenceHoverTargets } = this.context
    rows.forEach(({ divergence: { key, record } }, k) => {
      divergenceHoverTargets.push({ key, rect: toHitRect(rowBox(box, k)) })
      if (!host.onDivergenceLabelClick) return
      const id = `divergence-${record.indicator}-${record.endIndex}`
      this.addClickArea(id, rowBox(box, k), () => host.onDivergenceLabelClick?.(record.indicator))
    })
  }

  /**
   * Rows are sorted by strength, so the first one lends its colour and emphasis to the single
   * leader that serves the whole label.
   */
  private drawRows({ rows, pivotX, anchorY }: DivergenceLabel, box: Rect): void {
    const { ctx, theme } = this.context
    const font = canvasFont(LABEL.fontSize)
    const strongest = rows[0]!.divergence
    drawLeader(ctx, { x: pivotX, y: anchorY }, box, strongest.color, strongest.emphasis)
    rows.forEach(({ divergence, text, strengthText }, k) => {
      const row = rowBox(box, k)
      drawLabel(this.context, row, text, { font, color: divergence.color, alpha: divergence.emphasis })
      const style = { font, color: theme.colors.textSecondary, align: 'right' } as const
      drawText(ctx, strengthText, row.x + row.width - LABEL.padding, row.y + row.height / 2 + 0.5, style)
    })
  }
}

/**
 * Builds the words in a fixed order and drops those that do not apply. In English a hidden bullish
 * RSI divergence that is still forming reads "RSI Hidden Bullish divergence·forming": the last
 * part is appended without a space. An indicator without a definition shows its raw identifier.
 */
function labelText({ indicator, triple, kind, direction, confirmation }: DivergenceRecord): string {
  const words = [
    divergenceIndicatorDefinition(indicator)?.label ?? indicator,
    triple && t('renderUi.divergence.triple'),
    kind === 'hidden' && t('renderUi.divergence.hidden'),
    t(direction === 'bear' ? 'renderUi.indicatorValue.topDivergence' : 'renderUi.indicatorValue.bottomDivergence'),
  ]
  const text = words.filter(Boolean).join(LOCALES_WITH_SPACES.has(getLocale()) ? ' ' : '')
  return confirmation === 'forming' ? text + t('renderUi.divergence.forming') : text
}

/**
 * The rows stack downwards at full label width. Drawing and hit areas both use this, so they stay
 * aligned.
 */
function rowBox(box: Rect, row: number): Rect {
  return { ...box, y: box.y + row * LABEL.height, height: LABEL.height }
}
