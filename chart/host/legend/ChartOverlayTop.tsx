/*
 * Puts the page's legend over the chart by building one set of items and dividing it between the
 * list in the price pane and the titles of the panels. Items come from the workspace's indicators
 * and from contributed sources, while the panels' positions and the count of engine-drawn
 * comparison rows come from `ChartLegendStore` under the chart's id. The volume joins the panel
 * titles alone, and its settings action hands back the element on which the popover then opens.
 * While the titles are mounted, the engine is told that they are in the DOM.
 */
import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { LEGEND } from '#chart/engine/legend/legendRow.ts'
import { CompareLegend } from '#chart/host/comparison/CompareLegend.tsx'
import { useChartSession, useHostedChart, type HostedChart } from '#chart/host/HostedChart.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { ActiveIndicatorRow } from './ActiveIndicatorRow.tsx'
import { ActiveIndicatorsPanel } from './ActiveIndicatorsPanel.tsx'
import { ChartLegendStore } from './ChartLegendStore.ts'
import { indicatorItems, panelItems, volumeItem } from './indicatorItems.ts'
import { useLegendTopInset } from './legendInsets.ts'
import { useContributedItems, type LegendItem } from './legendSources.ts'
import { VolumeSettingsPopover } from './VolumeSettingsPopover.tsx'
import './legend.css'

/**
 * The column's top margin is this height times the engine's comparison rows, so that the list
 * starts below them.
 */
const ENGINE_ROW_PX = LEGEND.rowHeight + LEGEND.rowGap

/** The legend of everything that a chart shows besides its bars: a list in the price pane, and a title in each panel. */
export function ChartOverlayTop() {
  const chart = useHostedChart()
  const columnRef = useRef<HTMLDivElement>(null)
  // The anchor doubles as the open state: an element means open, null means closed. It is state
  // rather than a ref because a change has to render the popover.
  const [volumeAnchor, setVolumeAnchor] = useState<HTMLElement | null>(null)
  const anchorRef = useMemo(() => ({ current: volumeAnchor }), [volumeAnchor])
  const showVolume = useAppStore((state) => state.chartSettings.showVolume)
  // The list takes the overlays and whatever is hidden. A hidden panel has no title that could
  // show it again, so its row has to stand in the list.
  const items = useItems(chart)
  // On a phone the engine draws the panels' titles and the comparisons itself.
  const { mobile } = chart.controller.getContext()
  const engineRows = ChartLegendStore(({ comparisonRows }) => comparisonRows[chart.chartId] ?? 0)
  useLegendTopInset(chart, columnRef)
  // Without the volume the anchor's row is gone, so the popover must close. Setting state during
  // render is allowed here because the condition is false on the next pass, which ends the
  // repetition.
  if (volumeAnchor && !showVolume) setVolumeAnchor(null)

  return (
    <>
      <div ref={columnRef} className="chart-legend" style={{ marginTop: engineRows * ENGINE_ROW_PX }}>
        {!mobile && <CompareLegend />}
        <ActiveIndicatorsPanel items={items.filter(({ category, visible }) => category === 'overlay' || !visible)} />
      </div>
      {!mobile && <PanelTitles items={[volumeItem(setVolumeAnchor), ...items]} />}
      <VolumeSettingsPopover anchorRef={anchorRef} isOpen={!!volumeAnchor} onClose={() => setVolumeAnchor(null)} />
    </>
  )
}

/** The hooks whose results are not used name what `indicatorItems` reads. */
function useItems(chart: HostedChart): LegendItem[] {
  useI18n()
  useAppStore((state) => state.indicators)
  useChartSession((session) => session.timeframe)
  return [...indicatorItems(chart), ...useContributedItems()]
}

function PanelTitles({ items }: { items: LegendItem[] }) {
  const chart = useHostedChart()
  const layout = ChartLegendStore((state) => state.subPanelLayouts[chart.chartId])
  // `rows` has one entry for each layout entry, at the same position. The lookup by position below
  // relies on it, and a collapsed panel therefore keeps its entry although it draws no title.
  const rows = useMemo(() => panelItems(layout ?? [], items), [layout, items])
  useLayoutEffect(() => {
    // The cleanup may run after the chart has been disposed, when its controller must no longer be
    // called.
    const setInDom = (isInDom: boolean) => {
      if (!chart.isDisposed) chart.controller.setSubPanelTitlesInDom(isInDom)
    }
    setInDom(true)
    return () => setInDom(false)
  }, [chart])

  return layout?.map(({ type, top, left, height, collapsed }, position) => {
    const item = rows[position]!
    return (
      !collapsed && (
        <div
          key={`${type}:${item.occurrence}`}
          className="chart-legend__panel-title"
          data-panel-type={type}
          style={{ top, left, maxHeight: height }}
        >
          <ActiveIndicatorRow item={item} />
        </div>
      )
    )
  })
}
