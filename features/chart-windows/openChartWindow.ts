import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { isIpcErrorReply } from '#packages/core/desktop/HostBridge.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartCellSymbol, chartTimeframeOf } from '#state/workspace/symbols/chartSlots.ts'
import { toChartWindowSymbol } from './chartWindowSymbols.ts'

const MAX_CHART_WINDOWS = 3
const HINT_SHOWN_KEY = 'chartWindowHintShown'

type OpenOutcome = 'opened' | 'limit' | 'unavailable'

const log = createLogger('chartWindows')

let isOpening = false

/** Only the main window of the desktop can open others. */
export function isChartWindowSupported(): boolean {
  return getDesktopBridge().chartWindowOpen !== undefined
}

export function getMaxChartWindows(): number {
  return MAX_CHART_WINDOWS
}

/** Opens a window with what the active chart shows. Its indicators are those of the stored workspace, as here. */
export async function requestChartWindowOpen(): Promise<OpenOutcome> {
  const { chartWindowOpen } = getDesktopBridge()
  if (!chartWindowOpen) return 'unavailable'
  const workspace = useAppStore.getState()
  const { activeChartIndex } = workspace
  const symbol = chartCellSymbol(workspace, activeChartIndex) ?? workspace.currentSymbol
  const view = {
    symbol: symbol && toChartWindowSymbol(symbol),
    timeframe: chartTimeframeOf(workspace, activeChartIndex) || null,
    pinned: false,
    watchlistOpen: true,
  }
  const reply = await chartWindowOpen(view, MAX_CHART_WINDOWS)
  if (isIpcErrorReply(reply)) {
    log.warn('chart window open failed', reply.error)
    return 'unavailable'
  }
  return reply.ok ? 'opened' : reply.reason
}

/** Call it for every user who comes. The host opens their windows once, and closes those of the one before. */
export function requestChartWindowRestore(count: number): void {
  void getDesktopBridge().chartWindowRestore?.(count, currentUserId())
}

/** What the button does. It tells the user where the chart has gone only the first time. */
export async function popOutChart(): Promise<void> {
  if (isOpening) return
  isOpening = true
  const outcome = await requestChartWindowOpen().finally(() => (isOpening = false))
  if (outcome === 'limit') notify.info(t('configUi.layout.popoutLimit', { limit: MAX_CHART_WINDOWS }))
  else if (outcome === 'unavailable') notify.error(t('configUi.layout.popoutFailed'))
  else if (readStoredJson(HINT_SHOWN_KEY) !== true) {
    writeStoredJson(HINT_SHOWN_KEY, true)
    notify.success(t('shellUi.chartWindow.openedHint'), { description: t('shellUi.chartWindow.openedHintDetail') })
  }
}
