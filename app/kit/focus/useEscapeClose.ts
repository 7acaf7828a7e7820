import { useEffectEvent, useLayoutEffect, type RefObject } from 'react'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { holds } from './attachedSurfaces.ts'
import { latestOf, useActivationOrder } from './useActivationOrder.ts'

interface EscapeCloseOptions {
  /** Listens in the capture phase, before the focused element gets the key. */
  capture?: boolean
  returnFocusRef?: RefObject<HTMLElement | null>
}

interface Listener {
  order: number
  getContainer(): Element | null | undefined
}

const listeners = new Set<Listener>()

/** Closes an overlay on Escape. When several overlays are open, only the top one closes. */
export function useEscapeClose(
  onEscape: () => void,
  enabled = true,
  containerRef?: RefObject<Element | null>,
  { capture = false, returnFocusRef }: EscapeCloseOptions = {},
): void {
  const order = useActivationOrder(enabled)
  const getContainer = useEffectEvent(() => containerRef?.current)
  const answer = useEffectEvent((event: KeyboardEvent) => {
    event.preventDefault()
    event.stopImmediatePropagation()
    // An overlay that has opened by itself leaves the focus where the user was working.
    const hasFocus = document.activeElement === document.body || holds(getContainer() ?? null, document.activeElement)
    if (hasFocus) returnFocusRef?.current?.focus({ preventScroll: true })
    onEscape()
  })

  // A layout effect, so that the key works as soon as the overlay can be seen.
  useLayoutEffect(() => {
    if (!order) return undefined
    const listener = { order, getContainer: () => getContainer() }
    const onKeyDown = (event: KeyboardEvent) => {
      if (isUnclaimedEscape(event) && topListener() === listener) answer(event)
    }
    listeners.add(listener)
    return releaseAll(listen(document, 'keydown', onKeyDown, { capture }), () => void listeners.delete(listener))
  }, [order, capture])
}

/** Whether the key is Escape, and nobody has used it yet. */
export function isUnclaimedEscape(event: KeyboardEvent): boolean {
  return event.key === 'Escape' && !event.defaultPrevented && !isComposingKeyEvent(event) && !document.fullscreenElement
}

/** Returns the listener of the overlay opened last, unless an overlay inside it holds the focus. */
function topListener(): Listener | undefined {
  const latest = latestOf(listeners)
  const outer = latest?.getContainer()
  const focusedInside = [...listeners].filter((listener) => {
    const inner = listener.getContainer()
    return inner && inner !== outer && outer?.contains(inner) && inner.contains(document.activeElement)
  })
  return latestOf(focusedInside) ?? latest
}
