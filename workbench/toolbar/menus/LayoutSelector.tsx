/*
 * Offers every chart grid from 1×1 to 3×3 as a radio item with a small drawing of it. A click
 * closes the menu, then either sets the layout or, during training, warns that several charts are
 * not possible. The single chart stays open to choice in training.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartCountOf, type ChartLayout } from '#state/workspace/symbols/chartSlots.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import { ChoiceItem } from '#workbench/controls/ChoiceItem.tsx'
import type { MenuProps } from '#workbench/places/rows.ts'
import { layoutLabel } from '#workbench/toolbar/layoutLabel.ts'

const SIDES = [1, 2, 3]
/**
 * The sort is stable, so layouts with equally many charts keep their order by rows: 1×2 stands
 * before 2×1.
 */
const LAYOUTS: ChartLayout[] = SIDES.flatMap((rows) => SIDES.map((cols) => ({ rows, cols }))).toSorted(
  (a, b) => chartCountOf(a) - chartCountOf(b),
)

export function LayoutSelector({ onClose }: MenuProps) {
  const { t } = useI18n()
  const current = useAppStore((state) => state.chartLayout)

  function choose(layout: ChartLayout): void {
    // Read at the click, so the check sees the training mode of that moment.
    const { replayTrainingMode, setChartLayout } = useAppStore.getState()
    const hasSeveral = chartCountOf(layout) > 1
    onClose()
    if (hasSeveral && replayTrainingMode) return void notify.warning(t('toolbar.topbar.trainingBlocksMultiChart'))
    setChartLayout(layout)
    if (hasSeveral) recordFirstRunAction('try-multiscreen')
  }

  return LAYOUTS.map((layout) => (
    <ChoiceItem
      key={`${layout.rows}x${layout.cols}`}
      kind="radio"
      isChecked={layout.rows === current.rows && layout.cols === current.cols}
      icon={<LayoutGridIcon {...layout} />}
      label={layoutLabel(layout, t)}
      onClick={() => choose(layout)}
    />
  ))
}

function LayoutGridIcon({ rows, cols }: ChartLayout) {
  // The step between cells is width + 1 and the drawn width is one less. Two columns give a width
  // of 7, with cells 6 wide at x = 2 and x = 10, and so a gap of 2.
  const [width, height] = [14 / cols, 14 / rows]
  return (
    <svg width="16" height="16" viewBox="0 0 18 18" fill="none" stroke="currentColor" overflow="visible">
      {Array.from({ length: rows * cols }, (_, cell) => (
        <rect
          key={cell}
          x={2 + (cell % cols) * (width + 1)}
          y={2 + Math.floor(cell / cols) * (height + 1)}
          width={width - 1}
          height={height - 1}
        />
      ))}
    </svg>
  )
}
