/*
 * Builds a plain record of what the legend reads at one bar. The bar's index is found once and
 * handed to each reader, so that indicators, volume, script plots and comparisons all speak of the
 * same bar. Without bars the record is empty and none of the readers runs. Nothing is cached: each
 * call reads the chart context afresh.
 */
import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import type { OverlayIndicatorEntry } from '#chart/engine/context/records.ts'
import { showsVolumePanel } from '#chart/engine/frames/layout/getSortedSubIndicators.ts'
import {
  comparisonChangeAt,
  getReadoutIndex,
  type ComparisonChange,
} from '#chart/engine/legend/readouts/barReadouts.ts'
import { indicatorReadoutItems, type LegendValueItem } from '#chart/engine/legend/readouts/indicatorReadoutItems.ts'
import { getVolumeReadoutValues } from '#chart/engine/panels/volume/volumePanel.ts'

export const VOLUME_LEGEND_ITEM_ID = 'builtin_volume'

interface LegendSnapshotItem {
  /** The id is "builtin_<type>", `VOLUME_LEGEND_ITEM_ID` or "script_<scriptId>". */
  id: string
  values: LegendValueItem[]
}

interface ComparisonLegendItem extends ComparisonChange {
  id: string
}

export interface IndicatorLegendSnapshot {
  /** The index of the bar that the values belong to, or −1 without bars. */
  hoverIndex: number
  source: 'hover' | 'latest'
  /** Tells the instruments apart. Absent when the chart has no bars. */
  instrument?: string
  items: LegendSnapshotItem[]
  /** The comparisons are absent when the chart has no bars. */
  comparisons?: ComparisonLegendItem[]
}

/**
 * Collects the values of everything on the chart at the hovered bar, or at the latest one, for the page and the agent.
 */
export class LegendSnapshotBuilder {
  constructor(private readonly context: ChartContext) {}

  getSnapshot(): IndicatorLegendSnapshot {
    const { context } = this
    // A negative index means that there are no bars. The return below it spares the readers from
    // having to handle that.
    const index = getReadoutIndex(context)
    if (index < 0) return { hoverIndex: -1, source: 'latest', items: [] }
    // The source depends only on whether a mouse position is set. The items come in a fixed order:
    // overlays, sub-indicators, volume, scripts.
    return {
      hoverIndex: index,
      source: context.mousePosition ? 'hover' : 'latest',
      instrument: `${context.currentMarket}|${context.currentSymbolCode}`,
      items: [
        ...context.overlayIndicators.map((entry) => this.indicatorItem(entry, entry.result.type, index)),
        ...context.subIndicators.map((entry) => this.indicatorItem(entry, entry.type, index)),
        ...(showsVolumePanel(context)
          ? [{ id: VOLUME_LEGEND_ITEM_ID, values: getVolumeReadoutValues(context, index) }]
          : []),
        ...this.scriptItems(index),
      ],
      comparisons: this.getComparisonLegend(index),
    }
  }

  /**
   * The visible range is passed along because the change is measured from its first bar, so
   * scrolling alters the figures for the same index.
   */
  getComparisonLegend(index: number): ComparisonLegendItem[] {
    const { comparisonSeries, viewport } = this.context
    return comparisonSeries.map(({ id, aligned }) => ({
      id,
      ...comparisonChangeAt(viewport.getVisibleRange(), aligned, index),
    }))
  }

  /**
   * The entry type counts only when the entry has no config. Entries of the same type get the same
   * id, since the id names the type and not the instance.
   */
  private indicatorItem(
    { result, colors, config }: OverlayIndicatorEntry,
    entryType: string,
    index: number,
  ): LegendSnapshotItem {
    const instance = config ?? { type: entryType }
    return {
      id: `builtin_${instance.type}`,
      values: indicatorReadoutItems(result.values, index, colors, instance, this.context),
    }
  }

  /**
   * Groups the plots by script, so that a script with several plots makes one item with several
   * values.
   */
  private scriptItems(index: number): LegendSnapshotItem[] {
    const { scripts } = this.context
    if (!scripts) return []
    const valuesByScript = new Map<string, LegendValueItem[]>()
    for (const { scriptId, id, title, values, color, colors } of scripts.getLegendPlots()) {
      const value = values[index] ?? NaN
      // A plot that does not reach this bar yields NaN and is skipped like one that has a gap
      // here. A script whose plots are all skipped gets no item.
      if (!scriptId || !Number.isFinite(value)) continue
      const label = title || 'Plot'
      // A plot without an id is keyed by its label. The colour given for this bar wins over the
      // plot's own colour.
      const item = {
        key: id || label,
        label,
        value,
        displayValue: scripts.formatScriptValue(value),
        color: colors?.[index] || color,
      }
      valuesByScript.set(scriptId, [...(valuesByScript.get(scriptId) ?? []), item])
    }
    // A Map keeps the order of insertion, so the scripts stand in the order in which their first
    // readable plot came.
    return Array.from(valuesByScript, ([scriptId, values]) => ({ id: `script_${scriptId}`, values }))
  }
}
