import { useRef, type CSSProperties, type ReactNode } from 'react'
import { useStore } from 'zustand'
import { isPhoneSurfaceShown } from '#app/platform/phone/isPhoneSurfaceShown.ts'
import { useChartController } from './controller/useChartController.ts'
import { HostedChartContext, useHostedChart } from './HostedChart.ts'
import { ChartLoadOverlay } from './notices/ChartLoadOverlay.tsx'
import { ChartNotices } from './notices/ChartNotices.tsx'
import { PriceScaleCorner } from './scale-corner/PriceScaleCorner.tsx'
import { useChartSessionSync } from './useChartSessionSync.ts'
import './ChartContainer.css'

export interface ChartContainerProps {
  chartIndex?: number
  isActive?: boolean
  useWorker?: boolean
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
  stageOverlay,
  children,
}: ChartContainerProps) {
  const containerRef = useRef<HTMLDivElement>(null)
  const chart = useChartController({ containerRef, chartIndex, useWorker, mobile: isPhoneSurfaceShown() })
  return (
    <div className="chart-container" data-chart-index={chartIndex} data-active={isActive} tabIndex={-1}>
      <div ref={containerRef} className="chart-container__canvases" />
      {chart && (
        <HostedChartContext value={chart}>
          <ChartStage>
            <ChartLoadOverlay />
            <PriceScaleCorner />
            <ChartNotices />
            {children}
          </ChartStage>
        </HostedChartContext>
      )}
      {stageOverlay}
    </div>
  )
}

/** Runs the chart's feeds, and tells the elements over it where the price axis and the panels begin. */
function ChartStage({ children }: { children: ReactNode }) {
  const chart = useHostedChart()
  useChartSessionSync(chart)
  const insetRight = useStore(chart.status, (status) => status.insetRight)
  const insetBottom = useStore(chart.status, (status) => status.insetBottom)
  const insets = { '--chart-inset-right': `${insetRight}px`, '--chart-inset-bottom': `${insetBottom}px` }
  return (
    <div className="chart-container__stage" style={insets as CSSProperties}>
      {children}
    </div>
  )
}
