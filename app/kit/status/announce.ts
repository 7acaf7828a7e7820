/** Long enough for a screen reader to take the text. Afterwards it would only be found as stray content. */
const KEPT_MS = 10_000

let region: HTMLElement | undefined

/** Has a screen reader say something at once, interrupting what it is reading. */
export function announce(text: string): void {
  if (typeof document === 'undefined') return
  if (!region?.isConnected) {
    region = document.body.appendChild(document.createElement('div'))
    region.className = 'sr-only'
    // Its own place would be below the page's end, and give the page a scroll bar.
    region.style.top = '0'
    region.setAttribute('aria-live', 'assertive')
  }
  const line = region.appendChild(document.createElement('p'))
  // A region speaks only for changes that follow its own arrival in the page.
  setTimeout(() => (line.textContent = text))
  setTimeout(() => line.remove(), KEPT_MS)
}
