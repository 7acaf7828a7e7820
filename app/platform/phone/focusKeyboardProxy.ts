import { listen } from '#packages/core/lifetime/listen.ts'

const LIFETIME_MS = 1500

/**
 * Call it in the gesture that opens a sheet with a search field. Browsers on iOS raise the keyboard only for a field that
 * is focused within the gesture, and the sheet's own mounts later. This one holds the keyboard until then.
 */
export function focusKeyboardProxy(): void {
  if (typeof document === 'undefined') return
  const proxy = document.createElement('input')
  Object.assign(proxy, { type: 'text', tabIndex: -1, ariaHidden: 'true' })
  Object.assign(proxy.style, {
    position: 'fixed',
    top: '0',
    left: '0',
    width: '1px',
    height: '1px',
    border: '0',
    opacity: '0',
    pointerEvents: 'none',
    // Safari zooms into a field with smaller letters.
    fontSize: '16px',
  })
  document.body.append(proxy)
  proxy.focus({ preventScroll: true })
  if (document.activeElement !== proxy) return proxy.remove()

  const timer = setTimeout(remove, LIFETIME_MS)
  const release = listen(document, 'focusin', ({ target }: FocusEvent) => target !== proxy && remove(), {
    capture: true,
  })
  function remove(): void {
    clearTimeout(timer)
    release()
    proxy.remove()
  }
}
