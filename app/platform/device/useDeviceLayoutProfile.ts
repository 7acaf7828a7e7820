import { useEffect, useState } from 'react'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { isNativeShell } from '#services/config/shell.ts'
import { blockFileDrops } from './blockFileDrops.ts'
import { hasTouchInput, readWindowSize, screenShortSide, wantsPhoneSurface } from './deviceKind.ts'

/** Whether the page shows its phone surface. For the root, which it also guards against dropped files. */
export function useDeviceLayoutProfile(): { isMobileDevice: boolean } {
  const [isMobileDevice, setMobileDevice] = useState(() => decide())
  useEffect(() => {
    const decideAgain = () => setMobileDevice(decide)
    return releaseAll(
      listen(window, 'resize', decideAgain),
      listen(window, 'orientationchange', decideAgain),
      blockFileDrops(),
    )
  }, [])
  return { isMobileDevice }
}

function decide(wasMobile?: boolean): boolean {
  return wantsPhoneSurface({
    isNative: isNativeShell(),
    isTouch: hasTouchInput(),
    width: window.innerWidth,
    shortSide: screenShortSide(readWindowSize(), window.screen),
    wasMobile,
  })
}
