import { use, useLayoutEffect, useRef, type CSSProperties, type ReactNode } from 'react'
import { useStore } from 'zustand'
import { classNames } from '#app/kit/classNames.ts'
import { asOneStop } from '#app/kit/focus/asOneStop.ts'
import { scrollRegionAround } from '#app/kit/focus/scrollRegion.ts'
import { isPhoneSurfaceShown } from '#app/platform/phone/isPhoneSurfaceShown.ts'
import { PageShownContext } from '#app/platform/phone/pageContexts.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useChanLunToggleEvents, useChartNavigationEvents } from './commands/useChartNavigationEvents.ts'
import { useChartController } from './controller/useChartController.ts'
import { watchFirstBars } from './firstBars.ts'
import { HostedChartContext, useChartFeed, useHostedChart, type HostedChart } from './HostedChart.ts'
import { ChartFeatureLayer } from './layers/ChartFeatureLayer.tsx'
import { LegendRoom } from './legend/LegendRoom.ts'
import { ChartLoadOverlay } from './notices/ChartLoadOverlay.tsx'
import { QuickSymbolSearch } from './quick-search/QuickSymbolSearch.tsx'
import { ReplayCover } from './replay/ReplayCover.tsx'
import { useChartSessionSync } from './useChartSessionSync.ts'
import { useChartStop } from './useChartStop.ts'
import './ChartContainer.css'

const legendAsOneStop = asOneStop('.legend-row')

export interface ChartContainerProps {
  chartIndex?: number
  /** The active chart takes what the user types as a search for an instrument. */
  isActive?: boolean
  useWorker?: boolean
  /** A compact chart has no legend, no menus and no dialogs. */
  compact?: boolean
  /** When the legend is off, the engine draws the panels' titles itself. */
  showsLegend?: boolean
  /** Lies over the whole chart, as a banner or a watermark does. */
  stageOverlay?: ReactNode
  /** Rendered over the chart while it has an engine. They reach it through `useHostedChart`. */
  children?: ReactNode
}

/** One chart of the workspace. It fills its parent, and shows the session of its index, which somebody else loads. */
export function ChartContainer({
  chartIndex = 0,
  isActive = false,
  useWorker = false,
  compact = false,
  showsLegend = true,
  stageOverlay,
  children,
}: ChartContainerProps) {
  const rootRef = useRef<HTMLDivElement>(null)
  const isPickerOpen = useAppStore((state) => state.stockPickerOpen)
  const containerRef = useRef<HTMLDivElement>(null)
  const stop = useChartStop(chartIndex, isActive)
  const chart = useChartController({ containerRef, chartIndex, useWorker, mobile: isPhoneSurfaceShown() })
  return (
    <div
      ref={rootRef}
      {...stop}
      className={classNames('chart-container', stop.className)}
      data-chart-index={chartIndex}
    >
      <div ref={containerRef} className="chart-container__canvases" />
      {chart && (
        <HostedChartContext value={chart}>
          <ChartStage isActive={isActive}>
            <ChartLoadOverlay />
            {showsLegend && !compact && <LegendRoom />}
            <ChartFeatureLayer isActive={isActive} compact={compact} showsLegend={showsLegend && !compact} />
            {children}
            <ReplayCover />
          </ChartStage>
        </HostedChartContext>
      )}
      {stageOverlay}
      {chart && isActive && !isPickerOpen && <QuickSymbolSearch chartIndex={chartIndex} rootRef={rootRef} />}
    </div>
  )
}

/** Runs the chart's feeds, and tells the elements over it where the price axis and the panels begin. */
function ChartStage({ isActive, children }: { isActive: boolean; children: ReactNode }) {
  const chart = useHostedChart()
  const isShown = use(PageShownContext)
  useLayoutEffect(() => chart.controller.setPaused(!isShown), [chart, isShown])
  useChartSessionSync(chart)
  useChartFeed(chart, watchFirstBars)
  useChartFeed(chart, takeWheelOfOverlays)
  useChartNavigationEvents(chart, isActive)
  useChanLunToggleEvents(chart)
  const insetRight = useStore(chart.status, (status) => status.insetRight)
  const insetBottom = useStore(chart.status, (status) => status.insetBottom)
  const insets = { '--chart-inset-right': `${insetRight}px`, '--chart-inset-bottom': `${insetBottom}px` }
  return (
    <div ref={legendAsOneStop} className="chart-container__stage" style={insets as CSSProperties}>
      {children}
    </div>
  )
}

/** The names of the indicators and other elements lie over the canvases, which alone hear the wheel. */
function takeWheelOfOverlays({ container, controller }: HostedChart): Release {
  const root = container.parentElement!
  const passOn = (event: WheelEvent) => {
    const { target, ctrlKey } = event
    if (event.defaultPrevented || container.contains(target as Node)) return
    // A swipe down on a touchpad goes sideways in between, and must not move the chart then.
    const scrolls = (['x', 'y'] as const).some((axis) => root.contains(scrollRegionAround(target, axis) ?? null))
    // With Ctrl it is a touchpad's pinch, which would zoom the whole page.
    if (!ctrlKey && scrolls) return
    event.preventDefault()
    controller.getContext().canvas.dispatchEvent(new WheelEvent(event.type, event))
  }
  return listen(root, 'wheel', passOn, { passive: false })
}
