import { applyTheme } from '#app/kit/theme/applyTheme.ts'
import { resolveThemeId } from '#app/kit/theme/themeIds.ts'
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

const FADE_CLASS = 'theme-transitioning'
const FADE_MS = 400

/** Applies the user's theme with their own colours, at once now and with a fade at every change. */
export function followPageTheme(): Release {
  const { classList } = document.documentElement
  const fadeTimer = new Timer()
  let applied = readLook()
  applyTheme(...applied)

  function follow(): void {
    const look = readLook()
    if (isSameStoredValue(look, applied)) return
    applied = look
    classList.toggle(FADE_CLASS, !matchMedia('(prefers-reduced-motion: reduce)').matches)
    applyTheme(...look)
    fadeTimer.start(FADE_MS, () => classList.remove(FADE_CLASS))
  }

  return releaseAll(
    useThemeStore.subscribe(follow),
    useAppStore.subscribe((state, before) => state.themeOverrides !== before.themeOverrides && follow()),
  )
}

/**
 * Keeps all desktop windows in one theme. Only what the user changes in this window is sent: if a theme that arrived
 * were sent on, two windows would hand two quick changes back and forth without end.
 */
export function syncThemeBetweenWindows(bridge = getDesktopBridge()): Release {
  let isArriving = false
  const stopListening = bridge.onWindowSyncTheme?.(({ theme }) => {
    if (!theme) return
    isArriving = true
    try {
      useThemeStore.getState().setTheme(resolveThemeId(theme))
    } finally {
      isArriving = false
    }
  })
  const stopSending = useThemeStore.subscribe(({ currentTheme }, before) => {
    const isUsersChange = !isArriving && useThemeStore.persist.hasHydrated()
    if (isUsersChange && currentTheme !== before.currentTheme) bridge.syncWindowTheme?.({ theme: currentTheme })
  })
  return releaseAll(stopSending, () => stopListening?.())
}

function readLook() {
  const { currentTheme, customColors } = useThemeStore.getState()
  return [currentTheme, customColors, useAppStore.getState().themeOverrides] as const
}
