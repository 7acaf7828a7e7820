import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import type { BaseChartProps } from './BaseChartProps.ts'

const ChartCanvas = lazyWithRetry(() => import('./ChartCanvas.tsx'), 'ChartCanvas', {
  displayKey: 'platformUi.lazyLoad.chart',
})

/**
 * Draws bar, line, pie and gauge charts. The charting package loads on first use, and the chart's space is reserved
 * meanwhile.
 */
export default function BaseChart({ height = 300, className, style, ...chart }: BaseChartProps) {
  return (
    <div className={className} style={{ height, width: '100%', ...style }}>
      <LateBoundary screen={ChartCanvas}>
        <ChartCanvas {...chart} />
      </LateBoundary>
    </div>
  )
}
