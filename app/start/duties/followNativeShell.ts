import { closeTopMobileOverlay } from '#app/platform/back/closeTopMobileOverlay.ts'
import { openShellPath } from '#app/platform/back/useOverlayBackClose.ts'
import { deepLinkToPath } from '#app/platform/phone/deepLinkToPath.ts'
import { installMobileKeyboardOffset } from '#app/platform/phone/installMobileKeyboardOffset.ts'
import { openNamed } from '#app/start/address/AddressSync.ts'
import { readSymbolFromUrl } from '#packages/core/instruments/symbolInUrl.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { findShellApp, releaseShellListeners } from '#services/config/shell.ts'

const CHART_PATH = '/chart'

/** Answers the shell's links, back button and keyboard. In a browser there is nothing to follow. */
export function followNativeShell(): Release {
  const app = findShellApp()
  const listeners = app
    ? [app.addListener('appUrlOpen', ({ url }) => openLink(url)), app.addListener('backButton', goBack)]
    : []
  return releaseAll(installMobileKeyboardOffset(), () => releaseShellListeners(listeners))
}

function openLink(link: string): void {
  const path = deepLinkToPath(link)
  if (!path) return
  const named = readSymbolFromUrl(new URL(path, location.origin))
  // The instrument is opened once. In the address, each reload would bring it back.
  openShellPath(named ? CHART_PATH : path)
  if (named) void openNamed(named)
}

function goBack(): void {
  if (!closeTopMobileOverlay()) history.back()
}
