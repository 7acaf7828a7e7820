import { useEffect, useRef } from 'react'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { useUsesSheets } from '#chart/host/useUsesSheets.ts'
import { closeIndicatorSettings, useIndicatorScreens } from '#features/indicators/indicatorScreens.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { IndicatorSettingsPopup } from './IndicatorSettingsPopup.tsx'
import { MobileBuiltinIndicatorSettings } from './phone/MobileBuiltinIndicatorSettings.tsx'

/** The layer of the chart over which settings are open. They close when their indicator goes, or this chart does. */
export function IndicatorSettingsDialogHost() {
  const { chartIndex } = useHostedChart()
  const type = useIndicatorScreens((screens) => screens.editing?.type)
  const indicator = useAppStore((state) => state.indicators.find((other) => other.type === type))
  const Frame = useUsesSheets() ? MobileBuiltinIndicatorSettings : IndicatorSettingsPopup
  const isMounted = useRef(false)

  useEffect(() => {
    if (!indicator) closeIndicatorSettings()
  }, [indicator])
  useEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
      // In development React unmounts and mounts again at once, which must not close the settings.
      queueMicrotask(() => {
        if (!isMounted.current && useIndicatorScreens.getState().editing?.chartIndex === chartIndex)
          closeIndicatorSettings()
      })
    }
  }, [chartIndex])

  return indicator && <Frame key={type} indicator={indicator} onClose={closeIndicatorSettings} />
}
