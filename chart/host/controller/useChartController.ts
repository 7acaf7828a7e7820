import { useLayoutEffect, useState, type RefObject } from 'react'
import { HostedChart } from '#chart/host/HostedChart.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

declare global {
  /** A journey defines it before the page loads, to look at what the canvases show. */
  var onChartCreated: ((chart: HostedChart, workspace: typeof useAppStore) => void) | undefined
}

interface ControllerOptions {
  containerRef: RefObject<HTMLElement | null>
  chartIndex: number
  useWorker: boolean
  mobile: boolean
}

const log = createLogger('ChartHost')

/** Holds the component's one chart. After a failure of the render worker it is built anew, and drawn by the page. */
export function useChartController({ containerRef, chartIndex, ...options }: ControllerOptions): HostedChart | null {
  const [chart, setChart] = useState<HostedChart | null>(null)
  const [hasWorkerFailed, setWorkerFailed] = useState(false)
  const [{ useWorker, mobile }] = useState(options)

  useLayoutEffect(() => {
    const container = containerRef.current
    if (!container) return undefined
    const onWorkerFallback = () => {
      log.warn('Worker 渲染出错，即将降级重建 ChartController', { chartIndex })
      setWorkerFailed(true)
    }
    const created = new HostedChart({
      container,
      chartIndex,
      mobile,
      useWorker: useWorker && !hasWorkerFailed,
      onWorkerFallback,
    })
    setChart(created)
    globalThis.onChartCreated?.(created, useAppStore)
    return () => created.dispose()
  }, [containerRef, chartIndex, useWorker, mobile, hasWorkerFailed])

  return chart
}
