import { useEffect, useEffectEvent } from 'react'
import { isPhoneSurfaceShown } from '#app/platform/phone/isPhoneSurfaceShown.ts'
import { OverlayHistory } from './OverlayHistory.ts'

let pageHistory: OverlayHistory | undefined

/** The system's back button closes the overlay instead of leaving the page. */
export function useOverlayBackClose(open: boolean, onClose: () => void, enabled = true): void {
  const close = useEffectEvent(onClose)
  useEffect(() => (open && enabled ? overlayHistory().open(() => close()) : undefined), [open, enabled])
}

/** For overlays that the desktop shows too. There, back means the previous page, and a menu must not rewrite history. */
export function usePhoneBackClose(open: boolean, onClose: () => void): void {
  useOverlayBackClose(open, onClose, isPhoneSurfaceShown())
}

/** Changes the address of the phone's shell, which shows the page that belongs to it. */
export function openShellPath(path: string, options?: { replace?: boolean }): void {
  overlayHistory().navigate(path, options)
}

function overlayHistory(): OverlayHistory {
  return (pageHistory ??= new OverlayHistory(window))
}
