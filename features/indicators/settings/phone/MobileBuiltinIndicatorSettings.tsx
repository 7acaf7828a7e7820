import { useLayoutEffect } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { classNames } from '#app/kit/classNames.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { useMobileViewport } from '#app/platform/phone/useMobileViewport.ts'
import { useLandscapeLayer } from '#app/platform/rotation/rotatedLayer.tsx'
import { askParts } from '#chart/host/askParts.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { indicatorItems } from '#chart/host/legend/indicatorItems.ts'
import { localizedIndicatorName } from '#chart/indicators/catalogue/indicatorNames.ts'
import { IndicatorSettingsForm } from '#features/indicators/settings/IndicatorSettingsForm.tsx'
import type { SettingsFrameProps } from '#features/indicators/settings/IndicatorSettingsPopup.tsx'
import { useAppStore } from '#state/workspace/AppStore.ts'
import './MobileBuiltinIndicatorSettings.css'

/** Of the visible height, or of the width where the page lies on its side. */
const SHEET_SHARE = 0.5
/** CSS px. In a lower chart no line could be followed. */
const MIN_CHART_HEIGHT = 160
/** The edited panel's share of the shrunken chart while the sheet is open. Its usual share would leave a mere strip. */
const EDITED_PANEL_SHARE = 0.45

/**
 * The settings as a sheet. The chart shrinks to the room that it leaves, so that the lowest panel and the newest bars stay
 * in view: above the sheet, and beside it on a phone that lies on its side.
 */
export function MobileBuiltinIndicatorSettings({ indicator, onClose }: SettingsFrameProps) {
  // The title follows the language.
  useI18n()
  const { container, controller } = useHostedChart()
  const chartElement = container.parentElement!
  const isTurned = useLandscapeLayer() !== null
  const isBeside = useMobileViewport().isLandscape || isTurned
  useLayoutEffect(() => {
    if (isBeside) {
      chartElement.style.setProperty('max-width', `${100 * (1 - SHEET_SHARE)}%`)
      return () => void chartElement.style.removeProperty('max-width')
    }
    const room = (innerHeight * (1 - SHEET_SHARE) - chartElement.getBoundingClientRect().top) / readZoomFactor()
    chartElement.style.setProperty('max-height', `${Math.max(MIN_CHART_HEIGHT, room)}px`)
    return () => void chartElement.style.removeProperty('max-height')
  }, [chartElement, isBeside])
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
      className={classNames('indicator-sheet', isBeside && 'indicator-sheet--beside')}
      height={isBeside ? '100%' : SHEET_SHARE}
      title={localizedIndicatorName(type)}
      headerContent={<Heading type={type} onAsked={onClose} />}
      onClose={onClose}
    >
      <IndicatorSettingsForm indicator={indicator} />
    </BottomSheet>
  )
}

/** The name, and the way to ask about the indicator's values. */
function Heading({ type, onAsked }: { type: string; onAsked: () => void }) {
  const chart = useHostedChart()
  const item = indicatorItems(chart).find(({ indicator }) => indicator?.type === type)
  const { Indicator: AskButton } = askParts()
  return (
    <>
      <h3 className="m-sheet__title">{localizedIndicatorName(type)}</h3>
      {item?.visible && AskButton && (
        <LateBoundary screen={AskButton}>
          <AskButton item={item} onDone={onAsked} />
        </LateBoundary>
      )}
    </>
  )
}
