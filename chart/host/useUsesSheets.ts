import { useMediaQueryMatch } from '#app/platform/device/useMediaQueryMatch.ts'
import { NARROW_WINDOW } from '#app/platform/device/viewportLayout.ts'
import { isPhoneSurfaceShown } from '#app/platform/phone/isPhoneSurfaceShown.ts'

/** Whether what would float over a chart comes up as a sheet instead: on a phone, and in a window as narrow as one. */
export function useUsesSheets(): boolean {
  const isNarrow = useMediaQueryMatch(NARROW_WINDOW)
  return isNarrow || isPhoneSurfaceShown()
}
