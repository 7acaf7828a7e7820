// How a screen steers the phone's shell without knowing it. The shell registers itself while it is shown.
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

export interface MobileShellLocation {
  path: string
  /** The market view lies over the chart. */
  sheet: 'market' | null
}

interface MobileShellNavigator {
  navigate: (target: MobileShellLocation) => void
  getLocation: () => MobileShellLocation
}

let navigator: MobileShellNavigator | null = null
onStartFresh(() => (navigator = null))

/** A later shell replaces an earlier one, whose release then changes nothing. */
export function registerMobileShellNavigator(
  navigate: MobileShellNavigator['navigate'],
  getLocation: MobileShellNavigator['getLocation'],
): Release {
  const registered = { navigate, getLocation }
  navigator = registered
  return () => {
    if (navigator === registered) navigator = null
  }
}

export function hasMobileShellNavigator(): boolean {
  return navigator !== null
}

/** Returns false where no phone shell is shown. */
export function navigateMobileShell(target: MobileShellLocation): boolean {
  navigator?.navigate(target)
  return navigator !== null
}

export function getMobileShellLocation(): MobileShellLocation | null {
  return navigator?.getLocation() ?? null
}
