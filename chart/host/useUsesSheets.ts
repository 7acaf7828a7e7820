import { useViewportBreakpoints } from '#app/platform/device/useViewportBreakpoints.ts'
import { isPhoneSurfaceShown } from '#app/platform/phone/isPhoneSurfaceShown.ts'

const NARROW_WINDOW_PX = 768

/** Whether what would float over a chart comes up as a sheet instead: on a phone, and in a window as narrow as one. */
export function useUsesSheets(): boolean {
  return useViewportBreakpoints().width < NARROW_WINDOW_PX || isPhoneSurfaceShown()
}
