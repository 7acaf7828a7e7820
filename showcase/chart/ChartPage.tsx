import { useCallback, useState } from 'react'
import type { ChartController } from '#chart/engine/ChartController.ts'
import { createChart } from './createChart.ts'
import { SECTIONS } from './sections/sections.ts'
import './ChartPage.css'

export function ChartPage() {
  const [chart, setChart] = useState<ChartController>()
  const mountChart = useCallback((container: HTMLDivElement) => {
    const created = createChart(container)
    setChart(created)
    // For journeys, and for the console.
    Object.assign(window, { chart: created })
    return () => created.destroy()
  }, [])

  return (
    <div className="chart-page">
      <main className="chart-page-stage">
        <div id="chart" ref={mountChart} />
      </main>
      <aside className="chart-page-controls" aria-label="Controls">
        {chart && SECTIONS.map((Section) => <Section key={Section.name} chart={chart} />)}
      </aside>
    </div>
  )
}
