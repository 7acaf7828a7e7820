import { useLayoutEffect } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { localizedIndicatorName } from '#chart/indicators/catalogue/indicatorTexts.ts'
import { IndicatorSettingsForm } from '#features/indicators/settings/IndicatorSettingsForm.tsx'
import type { SettingsFrameProps } from '#features/indicators/settings/IndicatorSettingsPopup.tsx'
import './MobileBuiltinIndicatorSettings.css'

const SHEET_SHARE = 0.5
/** CSS px. In a lower chart no line could be followed. */
const MIN_CHART_HEIGHT = 160

/** The settings as a sheet. The chart shrinks to the room above it, so that its lowest panel stays in view too. */
export function MobileBuiltinIndicatorSettings({ indicator, onClose }: SettingsFrameProps) {
  // The title follows the language.
  useI18n()
  const chartElement = useHostedChart().container.parentElement!
  useLayoutEffect(() => {
    const room = (innerHeight * (1 - SHEET_SHARE) - chartElement.getBoundingClientRect().top) / readZoomFactor()
    chartElement.style.setProperty('max-height', `${Math.max(MIN_CHART_HEIGHT, room)}px`)
    return () => void chartElement.style.removeProperty('max-height')
  }, [chartElement])

  return (
    <BottomSheet
      open
      noPadding
      density="compact"
      className="indicator-sheet"
      height={SHEET_SHARE}
      title={localizedIndicatorName(indicator.type)}
      onClose={onClose}
    >
      <IndicatorSettingsForm indicator={indicator} />
    </BottomSheet>
  )
}
