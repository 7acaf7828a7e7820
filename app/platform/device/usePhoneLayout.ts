import { useViewportBreakpoints } from './useViewportBreakpoints.ts'

/** Whether the page's root asks for the controls of a phone. */
export function isPhoneLayout(): boolean {
  return globalThis.document?.documentElement.hasAttribute('data-mobile-ui') ?? false
}

/** Whether a screen takes its phone layout: on a phone, and in a window that is as narrow as one. */
export function usePhoneLayout(): boolean {
  const { isCompact, isMobile } = useViewportBreakpoints()
  return isCompact || isMobile || isPhoneLayout()
}
