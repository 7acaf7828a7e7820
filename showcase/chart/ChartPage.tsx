import { useCallback, useState } from 'react'
import { ChartController } from '#chart/engine/ChartController.ts'
import { indicatorParts } from '#chart/indicators/indicatorParts.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { readSetting } from './controls/useSetting.ts'
import { REPORTING_CALLBACKS } from './sections/reports/reports.ts'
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

/** What is fixed when a chart is built: its parts, its callbacks, and the settings that need a reload. */
function createChart(container: HTMLElement): ChartController {
  return new ChartController({
    ...REPORTING_CALLBACKS,
    container,
    theme: CLASSIC_DARK_THEME,
    parts: indicatorParts(),
    mobile: readSetting('mobile') === 'on',
  })
}
