import { Suspense, useDeferredValue, useEffect, useLayoutEffect, useRef } from 'react'
import { useI18n, useLocaleStore } from '#app/i18n/useI18n.ts'
import { ConfirmDialog } from '#app/kit/dialog/confirm/ConfirmDialogHost.tsx'
import { ErrorBoundary } from '#app/kit/errors/ErrorBoundary.tsx'
import { ToastHost } from '#app/kit/toast/ToastHost.tsx'
import { chartOnlyQuery } from '#app/platform/chartOnlyQuery.ts'
import { useDeviceLayoutProfile } from '#app/platform/device/useDeviceLayoutProfile.ts'
import { limitWaitForFirstBars } from '#chart/host/firstBars.ts'
import { ExitGuardDialog } from '#features/account/exit/ExitGuardDialog.tsx'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isWeb } from '#services/config/shell.ts'
import { useAddressSync, useSharedInstrument } from './address/AddressSync.ts'
import { BootScreen, LastResort, removeSkeleton, WorkspaceLoadFailure } from './boot/BootScreen.tsx'
import { RootDialogs } from './dialogs/RootDialogs.tsx'
import { useGlobalErrorHandlers } from './duties/errorReporting.ts'
import { MarketDataSlot } from './duties/MarketDataSlot.tsx'
import { UpdatePromptSlot } from './duties/updates.tsx'
import { followNativeShell } from './duties/followNativeShell.ts'
import { useAppLifecycle } from './duties/useAppLifecycle.ts'
import { useFirstSymbolStore } from './duties/workspaceUpkeep.ts'
import { preloadSurface, selectAppSurface, SURFACES, type AppSurface } from './surfaces.ts'
import './AppRoot.css'

/** The outer boundary catches a failure of the inner one's recovery screen. */
export function Page() {
  useGlobalErrorHandlers()
  return (
    <ErrorBoundary fallback={<LastResort />} onError={removeSkeleton}>
      <ErrorBoundary onError={removeSkeleton}>
        <AppRoot />
      </ErrorBoundary>
    </ErrorBoundary>
  )
}

/** Shows the boot screen until session, workspace and texts are ready, and then the surface that suits the page. */
function AppRoot() {
  useAppLifecycle()
  const { locale } = useI18n()
  const surface = useSurface()
  const userId = useAuthStore((state) => state.user?.id)
  const hasTexts = useLocaleStore((state) => state.catalogReady)
  const hasLoadFailed = useAppStore((state) => state.hasStoreLoadFailed)
  const hasWorkspace = useFirstSymbolStore((state) => state.isDone) && surface !== 'boot-fallback'
  const isBooting = !hasTexts || !hasWorkspace
  const isShellReady = !isBooting && surface !== 'chart-only'

  useAddressSync(isShellReady && surface === 'desktop-app' && isWeb())
  const isPhoneReady = isShellReady && surface === 'mobile-app'
  useSharedInstrument(isPhoneReady)
  useEffect(() => (isPhoneReady ? followNativeShell() : undefined), [isPhoneReady])

  return (
    <div className="app-root" lang={locale}>
      <MarketDataSlot hasWorkspace={hasWorkspace} isBooting={isBooting} accountKey={(isShellReady && userId) || null} />
      {hasLoadFailed && hasTexts ? <WorkspaceLoadFailure /> : <Surface name={isBooting ? 'boot-fallback' : surface} />}
      {hasTexts && <ToastHost />}
      {hasTexts && <ConfirmDialog />}
      {/* A chart window, too, may hold the unsaved text of an indicator. */}
      {hasTexts && <ExitGuardDialog />}
      {hasTexts && <UpdatePromptSlot />}
      {isShellReady && <RootDialogs />}
    </div>
  )
}

function useSurface(): AppSurface {
  const { isMobileDevice } = useDeviceLayoutProfile()
  const authHydrated = useAuthStore((state) => state.isHydrated)
  const authRestoring = useAuthStore((state) => state.isRestoring)
  const isStoreLoaded = useAppStore((state) => state.isStoreLoaded)
  const hasPreloaded = useRef(false)
  useEffect(() => {
    if (!isStoreLoaded || hasPreloaded.current) return
    hasPreloaded.current = true
    preloadSurface({ isChartOnly: chartOnlyQuery.isChartOnly, isMobileDevice })
  }, [isStoreLoaded, isMobileDevice])
  // The kit sizes its controls for a finger by this attribute.
  useLayoutEffect(() => {
    if (isMobileDevice) document.documentElement.setAttribute('data-mobile-ui', 'v2')
    return () => document.documentElement.removeAttribute('data-mobile-ui')
  }, [isMobileDevice])
  return selectAppSurface({ ...chartOnlyQuery, authHydrated, authRestoring, isMobileDevice })
}

function Surface({ name }: { name: AppSurface }) {
  return name === 'boot-fallback' ? <BootScreen /> : <BootedSurface name={name} />
}

/**
 * It begins on the boot screen, and React renders the surface behind it in small pieces. So a page that changes its user
 * answers meanwhile. The pieces also spare it a fallback, after which React would hold the content back for 300 ms.
 */
function BootedSurface({ name }: { name: Exclude<AppSurface, 'boot-fallback'> }) {
  const shownName = useDeferredValue<AppSurface>(name, 'boot-fallback')
  const Shown = shownName === 'boot-fallback' ? undefined : SURFACES[shownName]
  useEffect(() => Shown && limitWaitForFirstBars(), [Shown])
  return (
    <Suspense fallback={<BootScreen />}>
      {Shown ? (
        <div className="app-shell-frame">
          <Shown />
        </div>
      ) : (
        <BootScreen />
      )}
    </Suspense>
  )
}
