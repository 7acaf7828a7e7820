// Patterns and ranges are looked for on the first chart alone, while their settings lie over the active one.
import { useI18n } from '#app/i18n/useI18n.ts'
import { barTimeText } from '#chart/engine/axes/time/barTimeText.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { chartSyncManager } from '#chart/host/linking/ChartSyncManager.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { followedStock } from '#state/workspace/symbols/chartSlots.ts'
import { SettingsHint } from './controls.tsx'

const MISSING = '--'

/** Writes prices and times as the axes of the first chart do, whose results the cards show. Zero stands for none. */
export function useFirstChartTexts() {
  const { controller } = useHostedChart()
  const context = (chartSyncManager.controllerOf(chartIdOf(0)) ?? controller).getContext()
  return {
    priceText: (price: number) => (price ? formatPrice(context, price) : MISSING),
    timeText: (time: number | undefined) => (time ? barTimeText(context, time) : MISSING),
  }
}

/** Says whose results these are, unless the settings lie over the first chart. */
export function FirstChartNote() {
  const { t, locale } = useI18n()
  const { chartIndex } = useHostedChart()
  const stock = useAppStore((state) => (chartIndex > 0 ? followedStock(state, 0) : null))
  if (!stock) return null
  const name = instrumentDisplayName(stock, locale) || stock.code
  return <SettingsHint>{t('chartUi.common.resultsOf', { name })}</SettingsHint>
}
