import type { EChartsCoreOption } from 'echarts/core'
import type { CSSProperties } from 'react'

export interface BaseChartProps {
  /** Data and series; colours, fonts and axes come from the theme. Keep the object while the data stays the same. */
  option: EChartsCoreOption
  height?: number | string
  className?: string
  style?: CSSProperties
  /** Replaces the previous option instead of merging into it. */
  notMerge?: boolean
  lazyUpdate?: boolean
  loading?: boolean
  /** Handlers by the name of the chart's event. Each names the type of its event. */
  onEvents?: Record<string, (event: never) => void>
}
