import type { HostBridge } from '#packages/core/desktop/HostBridge.ts'

/** The members that only the page's substitute offers. */
export interface TabBridge {
  windowNew: (symbol?: string) => Promise<number>
  windowList: () => Promise<unknown[]>
  windowFocus: (windowId: number) => Promise<boolean>
}

/**
 * The page's one way to the desktop host. Any member may be absent, depending on the setting and the window's role, so
 * callers test a member before they call it.
 */
export type DesktopBridge = Partial<HostBridge & TabBridge>

declare global {
  var desktopBridge: DesktopBridge | undefined
}

/** Returns the host's bridge, or the substitute once it is installed, or else a bridge without members. */
export function getDesktopBridge(): DesktopBridge {
  return globalThis.desktopBridge ?? {}
}

/** A detached chart window shares the main window's storage and only reads it. */
export function isDetachedChartWindow(): boolean {
  return getDesktopBridge().capabilityRole === 'chart'
}
