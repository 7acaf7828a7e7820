import { useEffect, useState } from 'react'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { isNativeShell } from '#services/config/shell.ts'
import { hasTouchInput, readWindowSize, screenShortSide, wantsPhoneSurface } from './deviceKind.ts'

/**
 * Returns whether the page shows its phone surface. The root calls it, and it also keeps dropped files from replacing
 * the page.
 */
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

/** A file that no component accepts would be opened in place of the page. */
export function blockFileDrops(target: EventTarget = document): Release {
  return releaseAll(listen(target, 'dragover', refuseFiles), listen(target, 'drop', refuseFiles))
}

function refuseFiles(event: DragEvent): void {
  if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
  event.preventDefault()
  if (event.type === 'dragover') event.dataTransfer.dropEffect = 'none'
}
