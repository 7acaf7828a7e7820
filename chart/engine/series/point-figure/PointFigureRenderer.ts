/*
 * Keeps the settings of the point and figure chart and supplies its columns to drawing, to the
 * axis and to lookups under the pointer. The settings and the bars are first turned into a rule,
 * the box size and reversal count, from which the display cache builds the columns. Preparing,
 * syncing and asking for the box size all go through `currentRule`, so a new bar or setting takes
 * effect there. The lookups by x or by source index pass no rule and rely on the last preparation.
 */
import type { Surface } from '#chart/engine/frames/Surface.ts'
import {
  DerivedDisplayCache,
  type DerivedDisplayBar,
  type DisplayViewport,
  type ElementSlot,
} from '#chart/engine/series/derived/DerivedDisplayCache.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import { POINT_FIGURE_BUILDER, type BoxRule, type PointFigureColumn } from './buildPointFigureColumns.ts'
import { drawPointFigure } from './drawPointFigure.ts'
import { boxSizeOf, normalizePointFigureConfig, type PointFigureConfig } from './PointFigureConfig.ts'

/** Draws the chart type "point_figure", and keeps its columns in step with the viewport's bars. */
export class PointFigureRenderer {
  private config = normalizePointFigureConfig({})
  /** The rule is replaced only when a value changes, because a new object rebuilds all columns. */
  private rule: BoxRule = this.config
  private ruleKey = ''
  private readonly display: DerivedDisplayCache<BoxRule, PointFigureColumn>

  constructor(
    private readonly ctx: Surface,
    private readonly viewport: DisplayViewport,
    private theme: ThemeConfig,
  ) {
    this.display = new DerivedDisplayCache(viewport, POINT_FIGURE_BUILDER)
  }

  render(): void {
    const { ctx, viewport, theme } = this
    // This comes before the box size is read, because it also brings `this.rule` up to date: rows
    // must be drawn with the size they were built with.
    const columns = this.preparePnFDisplay()
    if (columns.length > 0) drawPointFigure({ ctx, viewport, theme, columns, boxSize: this.rule.boxSize })
  }

  setTheme(theme: ThemeConfig): void {
    this.theme = theme
  }

  /** Returns whether anything changed. */
  setConfig(changes: Partial<PointFigureConfig>): boolean {
    // Normalizing writes the properties in a fixed order, which is what makes comparing the JSON
    // texts valid.
    const next = normalizePointFigureConfig({ ...this.config, ...changes })
    if (JSON.stringify(next) === JSON.stringify(this.config)) return false
    this.config = next
    // The bars may be unchanged, and without this reset `currentRule` would go on returning the
    // rule of the old settings.
    this.ruleKey = ''
    return true
  }

  getConfig(): PointFigureConfig {
    return { ...this.config }
  }

  getBoxSize(): number {
    return this.currentRule().boxSize
  }

  ensureColumns(): void {
    this.display.bars.sync(this.viewport.getAllCandles(), this.currentRule(), lastKnownIndex(this.viewport))
  }

  getColumns(): PointFigureColumn[] {
    this.ensureColumns()
    return this.display.bars.slice()
  }

  preparePnFDisplay(): readonly DerivedDisplayBar<PointFigureColumn>[] {
    return this.display.prepare(this.currentRule())
  }

  clearPnFDisplay(): void {
    this.display.clear()
  }

  getDisplayColumns(): readonly DerivedDisplayBar<PointFigureColumn>[] {
    return this.display.displayBars
  }

  findPnFDisplayColumn(x: number): DerivedDisplayBar<PointFigureColumn> | undefined {
    return this.display.find(x)
  }

  getColumnSlot(sourceIndex: number): ElementSlot | undefined {
    return this.display.slotOf(sourceIndex)
  }

  private currentRule(): BoxRule {
    const bars = this.viewport.getAllCandles()
    const lastIndex = lastKnownIndex(this.viewport)
    // The automatic size averages over many bars, so it is worked out once for each pair of
    // generation and last index, not at each call.
    const key = `${bars.generation}:${lastIndex}`
    if (key === this.ruleKey) return this.rule
    this.ruleKey = key
    const boxSize = boxSizeOf(bars, lastIndex, this.config)
    const { reversalBoxes } = this.config
    if (boxSize !== this.rule.boxSize || reversalBoxes !== this.rule.reversalBoxes)
      this.rule = { boxSize, reversalBoxes }
    return this.rule
  }
}
