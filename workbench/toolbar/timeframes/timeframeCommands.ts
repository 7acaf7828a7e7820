// The toolbar's timeframe is that of the active chart.
import { t } from '#app/i18n/i18n.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import { instrumentDisplayTitle } from '#market-data/instruments/instrumentNames.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { DRILL_TIMEFRAMES } from '#packages/core/wire/drills.ts'
import { isExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf, DEFAULT_TIMEFRAME } from '#state/workspace/sessions/ChartSession.ts'
import { selectActiveTimeframe, selectShownStock } from '#state/workspace/symbols/chartSlots.ts'

const CYCLED_TIMEFRAMES = ['1m', '5m', '15m', '30m', '1h', '1d', '1w', '1mo']
/** A market that has timeframes of the user's own has one of these. Currencies have only whole hours. */
const SAMPLE_OWN_TIMEFRAMES = ['custom_7m', 'custom_3H']

export function isTimeframeAvailable(symbol: StockInfo | null, timeframe: string): boolean {
  if (timeframe === 'intraday') return !instrumentWithoutIntraday(symbol)
  return !symbol || isTimeframeSupported(symbol, timeframe)
}

/** Whether the instrument can be shown in timeframes of the user's own. Some markets have only the built-in ones. */
export function allowsOwnTimeframes(symbol: StockInfo | null): boolean {
  return SAMPLE_OWN_TIMEFRAMES.some((id) => isTimeframeAvailable(symbol, id))
}

/** Why the active chart has no such timeframe. */
export function unavailableTimeframeTip(timeframe: string): string {
  const label = translateTimeframeLabel(timeframe, t)
  if (!isExternalFeedChart(chartIdOf(0))) return t('toolbar.tf.unsupportedTip', { label })
  const allowed = DRILL_TIMEFRAMES.map((id) => translateTimeframeLabel(id, t)).join(' · ')
  return t('toolbar.tf.drillTip', { label, allowed })
}

/** Switches between the intraday view and the daily candles. */
export function toggleIntraday(): void {
  const state = useAppStore.getState()
  if (state.timeframe === 'intraday') return selectTimeframe(DEFAULT_TIMEFRAME)
  const lacking = instrumentWithoutIntraday(selectShownStock(state))
  if (lacking) queuedToast.info(t('chartUi.intraday.unavailable', { name: instrumentDisplayTitle(lacking).title }))
  else selectTimeframe('intraday')
}

export function selectTimeframe(timeframe: string): void {
  const { activeChartIndex, setChartSessionTimeframe } = useAppStore.getState()
  setChartSessionTimeframe(chartIdOf(activeChartIndex), timeframe)
}

/** Moves to the next of the common timeframes that the instrument has, and from the longest back to the shortest. */
export function cycleTimeframe(): void {
  const state = useAppStore.getState()
  const offered = CYCLED_TIMEFRAMES.filter((id) => isTimeframeAvailable(selectShownStock(state), id))
  const next = offered[(offered.indexOf(selectActiveTimeframe(state)) + 1) % offered.length]
  if (next) selectTimeframe(next)
}

/** Every chart that shows the timeframe returns to the default one. */
export function deleteCustomTimeframe(id: string): void {
  const { chartSessions, setChartSessionTimeframe, removeCustomTimeframe } = useAppStore.getState()
  for (const { chartId } of Object.values(chartSessions)) {
    // A chart that follows the main one has already changed with it, and should go on following it.
    if (useAppStore.getState().getChartSession(chartId).timeframe === id)
      setChartSessionTimeframe(chartId, DEFAULT_TIMEFRAME)
  }
  removeCustomTimeframe(id)
}

/** The view is the whole workspace's, so the main chart's instrument must have it too. */
function instrumentWithoutIntraday(symbol: StockInfo | null): StockInfo | null | undefined {
  return [symbol, useAppStore.getState().currentSymbol].find(
    (shown) => shown && !isTimeframeSupported(shown, 'intraday'),
  )
}
