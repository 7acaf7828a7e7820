/*
 * Names a chart layout, and turns the current one into the face of the toolbar's layout button.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartCountOf, type ChartLayout } from '#state/workspace/symbols/chartSlots.ts'
import type { Face } from '#workbench/places/rows.ts'

export function layoutLabel(layout: ChartLayout, t: Translate): string {
  // Two rows of three charts give "2×3"; a single chart gets a word instead.
  return chartCountOf(layout) === 1 ? t('configUi.layout.single') : `${layout.rows}×${layout.cols}`
}

export function useLayoutFace(): Face {
  const { t } = useI18n()
  const label = layoutLabel(
    useAppStore((state) => state.chartLayout),
    t,
  )
  const isTraining = useAppStore((state) => state.replayTrainingMode)
  // Outside training the spread of false adds no keys, so isDisabled and tooltip stay absent.
  return {
    label,
    ariaLabel: t('configUi.layout.canvasSplitCurrent', { label }),
    ...(isTraining && { isDisabled: true, tooltip: t('toolbar.topbar.trainingBlocksMultiChart') }),
  }
}
