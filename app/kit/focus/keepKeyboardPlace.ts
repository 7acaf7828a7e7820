import { takesTypedText } from '#app/kit/interaction/keyEvents.ts'
import { isKeyNewest } from '#app/kit/interaction/newestInput.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { findControls, isWithinReach } from './tabStops.ts'

/** These take an element out of reach without removing it. */
const OUT_OF_REACH = ['disabled', 'hidden', 'inert']
/** What floats over a chart stands in no order there, so the next control would be any. */
const CHART_STAGE = '[role="application"] > *'

/** Where something was: inside the parent, behind what came before it. */
interface Place {
  parent: Element
  before: Node | null
}

/**
 * Keeps the place of whoever works by keyboard. When the control that has the focus goes, as with a deleted row, a panel
 * that gives way to another or a button that has done its work, the browser leaves the focus nowhere, and no key does
 * anything until the user has found the way back. Here it goes to the nearest control that is left. `goHome` moves it when
 * there is none, and when something over a chart has gone.
 *
 * A component that knows a better place focuses that itself, within two frames.
 */
export function keepKeyboardPlace(goHome: () => void): Release {
  let followed: Element[] = []
  let place: Place | undefined
  let frame = 0

  const changes = new MutationObserver((records) => {
    const lost = records.map(placeLeftBy).findLast((found) => found)
    if (!lost) return
    place = lost
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(() => (frame = requestAnimationFrame(recover)))
  })

  function placeLeftBy({ type, target, removedNodes, previousSibling }: MutationRecord): Place | undefined {
    if (type === 'childList') {
      const isLost = [...removedNodes].some((node) => followed.includes(node as Element))
      return isLost ? { parent: target as Element, before: previousSibling } : undefined
    }
    const element = target as HTMLElement
    return element.parentElement ? { parent: element.parentElement, before: element } : undefined
  }

  function recover(): void {
    const focused = document.activeElement ?? document.body
    // The browser takes the focus from a hidden control a moment later, which may be after this frame.
    const isLost = focused === document.body || !isWithinReach(focused)
    // Without the document's focus, the user has gone on to the browser's own bars.
    if (!place || !isLost || !document.hasFocus() || !isKeyNewest() || isTypedByTouch(followed[0]!)) return
    const stop = nearestStop(place)
    if (stop) stop.focus()
    else goHome()
  }

  /** Only the way up from the focused element is observed, since the prices around it change all the time. */
  function follow({ target }: FocusEvent): void {
    changes.disconnect()
    followed = ancestorsOf(target as Element)
    for (const element of followed) {
      changes.observe(element, { childList: true, attributes: true, attributeFilter: OUT_OF_REACH })
    }
  }

  return releaseAll(
    listen(document, 'focusin', follow),
    () => changes.disconnect(),
    () => cancelAnimationFrame(frame),
  )
}

/** The keys of a touch screen's own keyboard only write. Whoever sends a text with its Enter goes on by touch. */
function isTypedByTouch(element: Element): boolean {
  return takesTypedText(element) && matchMedia('(pointer: coarse)').matches
}

/** The element itself comes first. */
function ancestorsOf(element: Element): Element[] {
  const chain = [element]
  while (chain.at(-1)!.parentElement) chain.push(chain.at(-1)!.parentElement!)
  return chain
}

/** Looks behind the place first and then before it, in its parent, and so on outwards up to the dialog or the page. */
function nearestStop({ parent, before }: Place): HTMLElement | undefined {
  if (parent === document.body || parent === document.documentElement || parent.matches(CHART_STAGE)) return undefined
  const stops = parent.isConnected ? findControls(parent) : []
  const isBehind = (stop: Element) =>
    !before?.isConnected ||
    (!before.contains(stop) && Boolean(before.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING))
  const nearest = stops.find(isBehind) ?? (before instanceof Element && findControls(before)[0]) ?? stops.at(-1)
  if (nearest) return nearest
  if (parent.matches('[aria-modal="true"]')) return parent as HTMLElement
  return parent.parentElement ? nearestStop({ parent: parent.parentElement, before: parent }) : undefined
}
