/*
 * Draws a button for each entry of one table and marks the button whose mode equals the scale type
 * in the workspace. A press works out the next scale type and writes it to the chart settings,
 * from which the buttons render again, so no state is kept here.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { ScaleType } from '#packages/core/chart/ChartSettings.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import './PriceScaleCorner.css'

/**
 * Linear has no entry, because it is what remains when neither button is pressed. `as const` keeps
 * each mode a literal, which lets it pass as a `ScaleType`.
 */
const MODES = [
  {
    mode: 'log',
    text: 'chartScaleCompare.priceScale.log',
    title: 'chartScaleCompare.priceScale.logTitle',
    tooltip: 'chartScaleCompare.priceScale.logTooltip',
  },
  {
    mode: 'percent',
    text: 'chartScaleCompare.priceScale.percent',
    title: 'chartScaleCompare.priceScale.percentTitle',
    tooltip: 'chartScaleCompare.priceScale.percentTooltip',
  },
] as const

/** The switches of the price scale, in the corner where the two axes meet. */
export function PriceScaleCorner() {
  const { t } = useI18n()
  const scaleType = useAppStore((state) => state.chartSettings.scaleType)
  const updateChartSettings = useAppStore((state) => state.updateChartSettings)
  return (
    <div
      className="price-scale-corner"
      role="group"
      aria-label={t('chartScaleCompare.priceScale.groupAria')}
      data-testid="price-scale-corner"
    >
      {MODES.map(({ mode, text, title, tooltip }) => (
        <Tooltip key={mode} content={t(tooltip)}>
          <Button
            variant="ghost"
            size="xs"
            aria-label={t(title)}
            aria-pressed={scaleType === mode}
            onClick={() => updateChartSettings({ scaleType: toggleScaleType(scaleType, mode) })}
          >
            {t(text)}
          </Button>
        </Tooltip>
      ))}
    </div>
  )
}

/** Pressing the mode that is on goes back to the linear scale. */
export function toggleScaleType(current: ScaleType, pressed: ScaleType): ScaleType {
  // With "log" on, pressing "log" gives "linear", while pressing "percent" gives "percent"
  // directly.
  return current === pressed ? 'linear' : pressed
}
