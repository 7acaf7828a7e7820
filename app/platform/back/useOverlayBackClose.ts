import { useEffectEvent, useLayoutEffect } from 'react'
import { isPhoneSurfaceShown } from '#app/platform/phone/isPhoneSurfaceShown.ts'
import { OverlayHistory, type BackHandler } from './OverlayHistory.ts'

let pageHistory: OverlayHistory | undefined

/** The system's back button closes the overlay instead of leaving the page. */
export function useOverlayBackClose(open: boolean, onClose: BackHandler, enabled = true): void {
  const close = useEffectEvent(onClose)
  // A layout effect, since the overlay must have its history entry by the time it can be seen. Without one, a step back
  // would close the overlay below it as well, or leave the page.
  useLayoutEffect(() => (open && enabled ? overlayHistory().open(() => close()) : undefined), [open, enabled])
}

/** For overlays that the desktop shows too. There, back means the previous page, and a menu must not rewrite history. */
export function usePhoneBackClose(open: boolean, onClose: BackHandler): void {
  useOverlayBackClose(open, onClose, isPhoneSurfaceShown())
}

/** Call as the phone's shell starts: it drops the entries of sheets that a reload has closed. */
export function startShellHistory(): void {
  overlayHistory()
}

/** Changes the address of the phone's shell, which shows the page that belongs to it. */
export function openShellPath(path: string, options?: { replace?: boolean }): void {
  overlayHistory().navigate(path, options)
}

/** Whether a step back leads to another page of the phone's shell, and not out of it. */
export function hasShellPageBefore(): boolean {
  return overlayHistory().hasPageBefore
}

/** The path of the page that shows, or nothing while it gives way to another one. */
export function settledShellPath(): string | undefined {
  return overlayHistory().isNavigating ? undefined : location.pathname
}

function overlayHistory(): OverlayHistory {
  return (pageHistory ??= new OverlayHistory(window))
}
