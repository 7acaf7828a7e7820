import { useI18n } from '#app/i18n/useI18n.ts'
import { COMPARE_UNSUPPORTED_REASON_KEYS, useCompareUnsupportedReason } from '#chart/host/comparison/compareRules.ts'
import { MAX_COMPARE_SYMBOLS, useCompareSymbols } from '#chart/host/comparison/compareSymbolsStore.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectActiveTimeframe, selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import type { Face } from '#workbench/places/rows.ts'
import { useIsNarrow } from '#workbench/places/useShownRows.ts'

/**
 * The compare button counts the active chart's comparisons, and says why when there can be none. A phone has no tooltips:
 * there the sheet opens all the same, and says it.
 */
export function useCompareFace(): Face {
  const { t } = useI18n()
  const chartIndex = useAppStore((state) => state.activeChartIndex)
  const reason = useCompareUnsupportedReason(useAppStore(selectActiveTimeframe), chartIndex)
  const isNarrow = useIsNarrow()
  const own = useAppStore(selectCurrentStock)
  // The chart's own instrument isn't drawn twice.
  const count = useCompareSymbols(chartIndex).filter(({ symbol }) => !isSameInstrument(symbol, own)).length
  const title = t('chartScaleCompare.compare.title')
  return {
    label: count > 0 ? `${title} ${count}` : title,
    hasBadge: count > 0,
    value: count > 0 ? t('chartScaleCompare.compare.count', { count, max: MAX_COMPARE_SYMBOLS }) : undefined,
    ariaLabel: t('chartScaleCompare.compare.buttonAria', { count }),
    tooltip: t(reason ? COMPARE_UNSUPPORTED_REASON_KEYS[reason] : 'chartScaleCompare.compare.buttonTooltip'),
    isDisabled: reason !== null && !isNarrow,
  }
}
