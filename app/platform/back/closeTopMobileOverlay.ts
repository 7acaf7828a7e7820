const OVERLAYS = '.m2-fullscreen, .m-sheet--open, [role="dialog"], [data-dropdown-portal]'
/** Leads from a view on top of an overlay's first one back to that, before the overlay closes. */
const VIEW_BACK = '[data-view-back]'
const CLOSE_CONTROLS =
  '.m2-fullscreen__back, .m-sheet__dismiss, .ks-dialog__close, [aria-label="返回"], [aria-label^="关闭"]'

/** Closes the topmost overlay, for the phone's back gesture. Returns false when nothing is open. */
export function closeTopMobileOverlay(): boolean {
  const overlay = [...document.querySelectorAll<HTMLElement>(OVERLAYS)].findLast(isOnScreen)
  if (!overlay) return false
  const find = (controls: string) =>
    [...overlay.querySelectorAll<HTMLElement>(controls)].find(
      (candidate) => !candidate.matches(':disabled') && isOnScreen(candidate),
    )
  const control = find(VIEW_BACK) ?? find(CLOSE_CONTROLS)
  if (control) control.click()
  else overlay.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }))
  return true
}

/** An overlay that is fading out is inert, and no longer the one to close. */
function isOnScreen(element: HTMLElement): boolean {
  return (
    element.getClientRects().length > 0 &&
    getComputedStyle(element).visibility === 'visible' &&
    !element.closest('[inert]')
  )
}
