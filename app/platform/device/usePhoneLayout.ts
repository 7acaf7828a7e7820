import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { useViewportBreakpoints } from './useViewportBreakpoints.ts'

/** Whether the page's root asks for the controls of a phone. */
export function isPhoneLayout(): boolean {
  return globalThis.document?.documentElement.hasAttribute('data-mobile-ui') ?? false
}

/**
 * Whether a screen takes its phone layout: on a phone, and in a window that is as narrow as one. A detached chart window
 * may be that narrow beside other windows, and is used with a mouse all the same.
 */
export function usePhoneLayout(): boolean {
  const { isCompact, isMobile } = useViewportBreakpoints()
  return (isCompact && !isDetachedChartWindow()) || isMobile || isPhoneLayout()
}
