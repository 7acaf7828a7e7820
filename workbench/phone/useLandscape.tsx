import { useEffect, useLayoutEffect, useState, type ReactNode } from 'react'
import { useOverlayBackClose } from '#app/platform/back/useOverlayBackClose.ts'
import { useMobileViewport } from '#app/platform/phone/useMobileViewport.ts'
import { LandscapeLayerContext, provideRotatedLayer } from '#app/platform/rotation/rotatedLayer.tsx'
import { useMobileShellStore } from './useMobileShellStore.ts'

const standUp = () => useMobileShellStore.setState({ forcedLandscape: false })

/**
 * The chart on its side: because the phone is, or because the user has turned the page of an upright phone. Sheets are
 * shown in an element that turns with the page.
 */
export function useLandscape(showsChart: boolean) {
  const { isLandscape } = useMobileViewport()
  const isTurned = useMobileShellStore((state) => state.forcedLandscape) && showsChart && !isLandscape
  const [layer, setLayer] = useState<HTMLElement | null>(null)
  useOverlayBackClose(isTurned, standUp)
  useEffect(() => {
    if (isLandscape || !showsChart) standUp()
  }, [isLandscape, showsChart])
  useLayoutEffect(
    () =>
      isTurned
        ? provideRotatedLayer({ getElement: () => layer, isUprightMode: () => false, Upright: UprightContent })
        : undefined,
    [isTurned, layer],
  )
  return {
    attributes: {
      'data-landscape': (showsChart && (isLandscape || isTurned)) || undefined,
      'data-forced-landscape': isTurned || undefined,
    },
    turnedLayer: isTurned ? layer : null,
    setLayer,
  }
}

function UprightContent({ children }: { children: ReactNode }) {
  return <LandscapeLayerContext value={null}>{children}</LandscapeLayerContext>
}
