import { useI18n } from '#app/i18n/useI18n.ts'
import { ChartContainer } from '#chart/host/ChartContainer.tsx'
import { useAppDataRuntime, useTailAudit } from '#market-data/charts/useAppDataRuntime.ts'
import './ChartOnlySurface.css'

/** The main chart, filling the page. */
export function ChartOnlySurface() {
  const { t } = useI18n()
  useAppDataRuntime()
  useTailAudit()
  return (
    <main id="main-chart" className="chart-only" aria-label={t('shellUi.chartOnly.chartArea')}>
      <ChartContainer isActive compact useWorker />
    </main>
  )
}
