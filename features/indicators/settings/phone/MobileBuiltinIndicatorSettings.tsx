import { useLayoutEffect } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { localizedIndicatorName } from '#chart/indicators/catalogue/indicatorTexts.ts'
import { IndicatorSettingsForm } from '#features/indicators/settings/IndicatorSettingsForm.tsx'
import type { SettingsFrameProps } from '#features/indicators/settings/IndicatorSettingsPopup.tsx'
import { useAppStore } from '#state/workspace/AppStore.ts'
import './MobileBuiltinIndicatorSettings.css'

const SHEET_SHARE = 0.5
/** CSS px. In a lower chart no line could be followed. */
const MIN_CHART_HEIGHT = 160
/** The edited panel's share of the shrunken chart while the sheet is open. Its usual share would leave a mere strip. */
const EDITED_PANEL_SHARE = 0.45

/** The settings as a sheet. The chart shrinks to the room above it, so that its lowest panel stays in view too. */
export function MobileBuiltinIndicatorSettings({ indicator, onClose }: SettingsFrameProps) {
  // The title follows the language.
  useI18n()
  const { container, controller } = useHostedChart()
  const chartElement = container.parentElement!
  useLayoutEffect(() => {
    const room = (innerHeight * (1 - SHEET_SHARE) - chartElement.getBoundingClientRect().top) / readZoomFactor()
    chartElement.style.setProperty('max-height', `${Math.max(MIN_CHART_HEIGHT, room)}px`)
    return () => void chartElement.style.removeProperty('max-height')
  }, [chartElement])
  const { type, panelId } = indicator
  useLayoutEffect(() => {
    if (panelId === 'main') return
    const storedRatios = () => useAppStore.getState().subPanelHeightRatios
    controller.setSubPanelHeightRatios({ ...storedRatios(), [type]: EDITED_PANEL_SHARE })
    return () => {
      if (!controller.isDisposed) controller.setSubPanelHeightRatios(storedRatios())
    }
  }, [controller, type, panelId])

  return (
    <BottomSheet
      open
      noPadding
      density="compact"
      className="indicator-sheet"
      height={SHEET_SHARE}
      title={localizedIndicatorName(type)}
      onClose={onClose}
    >
      <IndicatorSettingsForm indicator={indicator} />
    </BottomSheet>
  )
}
