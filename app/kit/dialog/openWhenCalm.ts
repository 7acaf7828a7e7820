import { takesTypedText } from '#app/kit/interaction/keyEvents.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { dialogStack } from './dialogStack.ts'

let hasOpened = false

onStartFresh(() => (hasOpened = false))

export function isModalLayerOpen(): boolean {
  return dialogStack.getState().stack.length > 0
}

/**
 * For something that opens without being asked for. It waits `delayMs`, and as often again as the user is in the middle
 * of something. Only the first of all such requests in a page's life is met.
 */
export function openWhenCalm(open: () => void, delayMs: number): Release {
  const timer = setInterval(() => {
    if (!hasOpened && isUserOccupied()) return
    clearInterval(timer)
    if (hasOpened) return
    hasOpened = true
    open()
  }, delayMs)
  return () => clearInterval(timer)
}

/** An element is `:active` while a button of the pointer is held on it, as in every drag. */
function isUserOccupied(): boolean {
  return (
    isModalLayerOpen() ||
    takesTypedText(document.activeElement) ||
    document.querySelector(':active, [role="menu"], [role="dialog"]') !== null
  )
}
