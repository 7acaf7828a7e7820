// The rules for which charts can compare instruments, and which instruments may be added.
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { viewLimitOf } from '#chart/host/viewLimits.ts'
import {
  isInstrumentUnsupported,
  warnUnsupportedInstrument,
} from '#market-data/instruments/sources/isInstrumentUnsupported.ts'
import { instrumentDisplayTitle } from '#market-data/instruments/instrumentNames.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { compareSymbolsStore, MAX_COMPARE_SYMBOLS } from './compareSymbolsStore.ts'

export const COMPARE_UNSUPPORTED_REASON_KEYS = {
  view: 'chartScaleCompare.compare.notSupported',
  chartType: 'chartScaleCompare.compare.notSupportedChartType',
  training: 'chartScaleCompare.compare.notSupportedTraining',
}

type UnsupportedReason = keyof typeof COMPARE_UNSUPPORTED_REASON_KEYS

interface CompareTarget {
  chartIndex: number
  mainSymbol: StockInfo | null
  maxSymbols?: number
}

export function compareUnsupportedReason(
  state: AppState,
  timeframe: string,
  chartIndex: number,
): UnsupportedReason | null {
  const limit = viewLimitOf(state, timeframe)
  if (limit) return limit
  // A finished question that is being reviewed is fed too, but not replayed.
  const isTraining = state.replayTrainingMode && state.replayChartIndex === chartIndex
  return isTraining || isExternalFeedChart(chartIdOf(chartIndex)) ? 'training' : null
}

export function useCompareUnsupportedReason(timeframe: string, chartIndex: number): UnsupportedReason | null {
  return useAppStore((state) => compareUnsupportedReason(state, timeframe, chartIndex))
}

/** Returns the function that adds an instrument to a chart. It tells the user when it refuses one. */
export function useAddCompareSymbol({ chartIndex, mainSymbol, maxSymbols = MAX_COMPARE_SYMBOLS }: CompareTarget) {
  return (symbol: StockInfo) => {
    if (isInstrumentUnsupported(symbol)) {
      warnUnsupportedInstrument(symbol)
      return 'blocked'
    }
    if (isSameInstrument(symbol, mainSymbol)) {
      queuedToast.warning(t('chartScaleCompare.compare.sameAsMain', { name: instrumentDisplayTitle(symbol).title }))
      return 'same-as-main'
    }
    const result = compareSymbolsStore.getState().add(chartIndex, symbol, maxSymbols)
    if (result === 'full') queuedToast.warning(t('chartScaleCompare.compare.limitReached', { max: maxSymbols }))
    return result
  }
}
