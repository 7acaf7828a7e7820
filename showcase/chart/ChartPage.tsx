/*
 * Shows a chart beside the controls that act on it. The ref callback builds the chart once its
 * container exists and puts it into state, and only then do the control sections mount. Choosing
 * another thread changes that callback, so React destroys the old chart and builds a new one. The
 * number of charts only adds or removes the companions.
 */
import { Fragment, useCallback, useState } from 'react'
import type { ChartController } from '#chart/engine/ChartController.ts'
import { useChoice } from './controls/useSetting.ts'
import { createChart, THREADS } from './createChart.ts'
import { REPORTING_CALLBACKS } from './sections/ReportsSection.tsx'
import { SECTIONS } from './sections/sections.ts'
import { CompanionCharts, ThreadSection } from './sections/threads/ThreadSection.tsx'
import './ChartPage.css'

export function ChartPage() {
  const thread = useChoice('thread', THREADS)
  const count = useChoice('charts', ['1', '9'])
  const [built, setBuilt] = useState<{ chart: ChartController; number: number }>()
  // The callback depends on these two values instead of on `thread`, so a new wrapper around the
  // same choice does not rebuild the chart.
  const { value: threadName, choose: chooseThread } = thread
  const mountChart = useCallback(
    (container: HTMLDivElement) => {
      const chart = createChart(container, threadName, {
        ...REPORTING_CALLBACKS,
        // Choosing 'page' changes `threadName`, so the fallback also leads to a new chart.
        onWorkerFallback: () => chooseThread('page'),
      })
      // Chart and number change together: 1 for the first chart, 2 for the next. The updater form
      // spares the callback a dependency on `built`, which would rebuild the chart endlessly.
      setBuilt((last) => ({ chart, number: (last?.number ?? 0) + 1 }))
      // Exposes the chart to journeys and to the console.
      Object.assign(window, { chart })
      return () => chart.destroy()
    },
    [threadName, chooseThread],
  )

  return (
    <div className="chart-page">
      <main className="chart-page-stage" data-charts={count.value}>
        <div id="chart" ref={mountChart} />
        {count.value === '9' && <CompanionCharts thread={thread.value} />}
      </main>
      <aside className="chart-page-controls" aria-label="Controls">
        {built && (
          // The key mounts the sections anew, so that they apply the query's settings to a new chart.
          <Fragment key={built.number}>
            {SECTIONS.map((Section) => (
              <Section key={Section.name} chart={built.chart} />
            ))}
            <ThreadSection chart={built.chart} thread={thread} count={count} />
          </Fragment>
        )}
      </aside>
    </div>
  )
}
