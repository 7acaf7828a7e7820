/*
 * Carries out page-wide duties that follow the state of the stores: ending the startup screen, the
 * steps around a session, the window title, the device attributes and the interface zoom. One
 * exported hook runs them all, and each part subscribes to just the state it needs. The session
 * steps wait until the stored session is settled. Attributes and zoom are written to the root
 * element in layout effects, before the browser paints.
 */
import { useEffect, useLayoutEffect } from 'react'
import { useI18n, useLocaleStore } from '#app/i18n/useI18n.ts'
import { getDesktopBridge, isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { chartOnlyQuery } from '#app/platform/chartOnlyQuery.ts'
import { useViewportBreakpoints } from '#app/platform/device/useViewportBreakpoints.ts'
import { removeSkeleton } from '#app/start/boot/BootScreen.tsx'
import { getStartupMarks } from '#app/start/boot/startupMarks.ts'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { requestLogin } from '#features/account/requestLogin.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { recordInstallAttribution } from '#services/attribution/installAttribution.ts'
import { readLandingParameters } from '#services/attribution/storedAttribution.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { ApiConfig } from '#services/config/ApiConfig.ts'
import { isNativeShell, isWeb } from '#services/config/shell.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useWechatSteps } from './useWechatSteps.ts'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** `uiZoom` is in percent, and `zoom` is the same as a factor. */
    'app:ui-zoom-change': { uiZoom: number; zoom: number }
  }
}

/** A link that asks for the sign-in dialog is obeyed once for each page. */
let isLandingLoginDue = isWeb() && !isNativeShell() && readLandingParameters().login

/** The page-wide duties that follow what the root renders. */
export function useAppLifecycle(): void {
  const isStoreLoaded = useAppStore((state) => state.isStoreLoaded)
  useEffect(() => {
    // The skeleton stays until the workspace store has loaded, so the user does not see an
    // unfilled page in between.
    if (!isStoreLoaded) return
    getStartupMarks().markAppReady()
    removeSkeleton()
  }, [isStoreLoaded])
  useEffect(() => listen(window, 'open-auth-modal', () => requestLogin()), [])
  useSessionSteps()
  useChartTitle()
  useDeviceAttributes()
  useInterfaceZoom()
}

function useSessionSteps(): void {
  // While a session is still being restored, the missing user id does not mean signed out. Acting
  // on it would show the sign-in dialog to someone who is about to be signed in.
  const isSettled = useAuthStore((state) => state.isHydrated && !state.isRestoring)
  const userId = useAuthStore((state) => state.user?.id)
  useWechatSteps({ isSettled, userId })
  useEffect(() => {
    if (!isSettled) return
    // The configuration may differ by user.
    void ApiConfig.getInstance().load()
    // A detached chart window loads the configuration but leaves attribution and the sign-in
    // request alone.
    if (isDetachedChartWindow()) return
    if (userId) recordInstallAttribution({ id: userId })
    else if (isLandingLoginDue) requestLogin('account')
    // Cleared for a signed-in user too. Otherwise a later sign-out on the same page would open the
    // dialog because of the old link. It is a module variable, so remounting does not bring the
    // request back.
    isLandingLoginDue = false
  }, [isSettled, userId])
}

/** Chart tabs and windows are told apart by their instrument. */
function useChartTitle(): void {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const hasTexts = useLocaleStore((state) => state.catalogReady)
  // Outside the chart-only view this yields null, so the title is left alone and a change of
  // instrument causes no render here.
  const instrument = useAppStore((state) => (chartOnlyQuery.isChartOnly ? state.currentSymbol : null))
  useEffect(() => {
    // The title is a translated text, so it waits for the catalogue. Until then the effect does
    // nothing, and it runs again once the texts are ready.
    if (!hasTexts || !instrument?.code) return
    const name = nameOf(instrument)
    const { code } = instrument
    const symbol = toQualifiedCode(instrument)
    // A name that is missing or equal to the code would only repeat the symbol, so the shorter
    // title is used.
    document.title =
      name && name !== code
        ? t('platformUi.hooks.lifecycle.chartTitleWithName', { symbol, name })
        : t('platformUi.hooks.lifecycle.chartTitle', { symbol })
    getDesktopBridge().windowUpdateTitle?.(document.title)
  }, [t, hasTexts, instrument, nameOf])
}

function useDeviceAttributes(): void {
  const { isMobile, isTablet, isTouch } = useViewportBreakpoints()
  // Mobile wins if both flags are set.
  const device = isMobile ? 'mobile' : isTablet ? 'tablet' : 'desktop'
  useLayoutEffect(() => {
    Object.assign(document.documentElement.dataset, { device, touch: String(isTouch) })
  }, [device, isTouch])
}

function useInterfaceZoom(): void {
  const uiZoom = useAppStore((state) => state.uiZoom)
  useLayoutEffect(() => {
    const zoom = uiZoom / 100
    // Has to be read before the next line writes the new factor, or the two would be equal and no
    // resize would follow. A uiZoom of 125 gives a factor of 1.25.
    const isChanged = zoom !== readZoomFactor()
    document.documentElement.style.setProperty('zoom', String(zoom))
    // Lengths that the browser gives, such as those of the system's title bar, have to be divided by it.
    document.documentElement.style.setProperty('--ks-ui-zoom', String(zoom))
    document.documentElement.setAttribute('data-ui-zoom', String(uiZoom))
    // Emitted on the first run as well, even when the factor is unchanged, and after the styles
    // are set, so listeners that measure the page see the new zoom.
    eventBus.emit('app:ui-zoom-change', { uiZoom, zoom })
    // For styles, the window has another size now.
    if (isChanged) window.dispatchEvent(new Event('resize'))
  }, [uiZoom])
}
