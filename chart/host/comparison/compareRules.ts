// The rules for which charts can compare instruments, and which instruments may be added.
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { viewLimitOf } from '#chart/host/viewLimits.ts'
import { instrumentDisplayTitle } from '#market-data/instruments/instrumentNames.ts'
import { resolveInstrumentId } from '#market-data/instruments/resolveInstrument.ts'
import {
  isInstrumentUnsupported,
  warnUnsupportedInstrument,
} from '#market-data/instruments/sources/isInstrumentUnsupported.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { compareSymbolsOf, compareSymbolsStore, MAX_COMPARE_SYMBOLS } from './compareSymbolsStore.ts'

const log = createLogger('Comparison')

/**
 * The translation key of the text for each reason. `UnsupportedReason` is derived from these
 * names, so a new limit from `viewLimitOf` needs an entry here to compile.
 */
export const COMPARE_UNSUPPORTED_REASON_KEYS = {
  view: 'chartScaleCompare.compare.notSupported',
  chartType: 'chartScaleCompare.compare.notSupportedChartType',
  training: 'chartScaleCompare.compare.notSupportedTraining',
}

type UnsupportedReason = keyof typeof COMPARE_UNSUPPORTED_REASON_KEYS

interface CompareTarget {
  chartIndex: number
  mainSymbol: StockInfo | null
  /**
   * Can only lower the limit, since `add` takes the smaller of this and `MAX_COMPARE_SYMBOLS`.
   */
  maxSymbols?: number
}

/**
 * Null means that the chart may compare. It takes the state as an argument, so it works both
 * inside the hook's selector and outside React.
 */
export function compareUnsupportedReason(
  state: AppState,
  timeframe: string,
  chartIndex: number,
): UnsupportedReason | null {
  // A limit of the view is reported first, even if the chart is also in training.
  const limit = viewLimitOf(state, timeframe)
  if (limit) return limit
  // A finished question that is being reviewed is fed too, but not replayed.
  const isTraining = state.replayTrainingMode && state.replayChartIndex === chartIndex
  // The index has to match, so a training replay on one chart doesn't block the others.
  return isTraining || isExternalFeedChart(chartIdOf(chartIndex)) ? 'training' : null
}

export function useCompareUnsupportedReason(timeframe: string, chartIndex: number): UnsupportedReason | null {
  return useAppStore((state) => compareUnsupportedReason(state, timeframe, chartIndex))
}

/** Returns the function that adds an instrument to a chart. It tells the user when it refuses one. */
export function useAddCompareSymbol({ chartIndex, mainSymbol, maxSymbols = MAX_COMPARE_SYMBOLS }: CompareTarget) {
  return (symbol: StockInfo) => {
    // Refusals that need no look at the list come first and leave the store untouched.
    if (isInstrumentUnsupported(symbol)) {
      warnUnsupportedInstrument(symbol)
      return 'blocked'
    }
    if (isSameInstrument(symbol, mainSymbol)) {
      queuedToast.warning(t('chartScaleCompare.compare.sameAsMain', { name: instrumentDisplayTitle(symbol).title }))
      return 'same-as-main'
    }
    const { add, remove, identify } = compareSymbolsStore.getState()
    // The chart may have changed to an instrument that it was compared with. That one isn't drawn, and makes room.
    const own = compareSymbolsOf(chartIndex).find((entry) => isSameInstrument(entry.symbol, mainSymbol))
    // Tried before anything is removed, so the main instrument's own entry survives if there is
    // room or the symbol is a duplicate. With four entries, one of them the main instrument, the
    // first try gives 'full', the removal leaves three, and the second try gives 'added'.
    let result = add(chartIndex, symbol, maxSymbols)
    if (result === 'full' && own) {
      remove(chartIndex, own.id)
      result = add(chartIndex, symbol, maxSymbols)
    }
    // Runs on after the result has been returned. The key is the id that `add` gave the entry, and
    // if that entry has been removed meanwhile, `identify` matches none. A failure is only logged,
    // and the entry stays without an identity.
    if (result === 'added' && !symbol.instrumentId) {
      resolveInstrumentId(symbol)
        .then((instrumentId) => identify(chartIndex, canonicalSymbolKey(symbol), instrumentId))
        .catch((error: unknown) => log.debug('No identity for', symbol.code, error))
    }
    if (result === 'full') queuedToast.warning(t('chartScaleCompare.compare.limitReached', { max: maxSymbols }))
    // A 'duplicate' reaches the caller without a message to the user.
    return result
  }
}
