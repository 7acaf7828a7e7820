import { useLayoutEffect, useRef, type RefObject } from 'react'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import './priceFlash.css'

const FLASH_MS = 650
const CLASSES = { up: 'm-flash-up', down: 'm-flash-down' }
/** An animation begins anew only under another name. Without one, each price would have the page laid out in between. */
const AGAIN = 'm-flash-again'

/**
 * Flashes the element that holds the returned ref whenever the number moves. It is an empty one that lies behind the
 * number, since it fades as a whole: that costs the page no painting. The end of a flash costs no render.
 */
export function usePriceFlash<Shown extends HTMLElement>(value: unknown): RefObject<Shown | null> {
  const ref = useRef<Shown>(null)
  const last = useRef(value)
  const timer = useRef<Timer>(undefined)

  useLayoutEffect(() => {
    const before = last.current
    last.current = value
    const element = ref.current
    if (!element || typeof value !== 'number' || typeof before !== 'number' || value === before) return
    const flash = value > before ? CLASSES.up : CLASSES.down
    element.classList.remove(...Object.values(CLASSES))
    element.classList.add(flash)
    element.classList.toggle(AGAIN)
    timer.current ??= new Timer()
    timer.current.start(FLASH_MS, () => element.classList.remove(flash))
  }, [value])
  useLayoutEffect(() => () => timer.current?.clear(), [])
  return ref
}
