import { useEffect, type ComponentProps } from 'react'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { forgetActiveDrawings, useActiveDrawings } from '#chart/host/drawings/commands/activeDrawings.ts'
import { answerUndo } from '#chart/host/drawings/commands/answerUndo.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { shownMinutes } from './shownMinutes.ts'

const IntraDayChartView = lazyWithRetry(() => import('./IntraDayChartView.tsx'), 'IntraDayChartView', {
  displayKey: 'chartUi.intraday.title',
})

/** The intraday view, whose code loads when it is first shown. A surface shows it in place of `ChartContainer`. */
export function IntradayChart(props: ComponentProps<typeof IntraDayChartView>) {
  const { isActive = false, chartIndex = 0 } = props
  useEffect(() => {
    const chartId = chartIdOf(chartIndex)
    // The view's code may still have to load.
    if (!shownMinutes.has(chartId)) shownMinutes.set(chartId, 'loading')
    return () => void shownMinutes.delete(chartId)
  }, [chartIndex])
  useEffect(() => {
    if (!isActive) return undefined
    useActiveDrawings.setState({ canDraw: false })
    return releaseAll(answerUndo(), forgetActiveDrawings)
  }, [isActive])
  return (
    <LateBoundary screen={IntraDayChartView}>
      <IntraDayChartView {...props} />
    </LateBoundary>
  )
}

/** Returns the chart's instrument while the chart is to show the intraday view, and otherwise null. */
export function useIntradaySymbol(chartIndex: number) {
  return useAppStore((state) => {
    const { symbol, timeframe } = state.getChartSession(chartIdOf(chartIndex))
    return timeframe === 'intraday' ? symbol : null
  })
}
