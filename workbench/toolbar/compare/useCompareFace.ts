import { useI18n } from '#app/i18n/useI18n.ts'
import { COMPARE_UNSUPPORTED_REASON_KEYS, useCompareUnsupportedReason } from '#chart/host/comparison/compareRules.ts'
import { MAX_COMPARE_SYMBOLS, useDrawnComparisons } from '#chart/host/comparison/compareSymbolsStore.ts'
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
  const count = useDrawnComparisons(chartIndex, useAppStore(selectCurrentStock)).length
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
