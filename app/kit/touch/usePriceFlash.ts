import { useLayoutEffect, useRef, type RefObject } from 'react'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import './priceFlash.css'

const FLASH_MS = 650
const CLASSES = { up: 'm-flash-up', down: 'm-flash-down' }

/** Flashes the element that holds the returned ref whenever its number moves. The end of a flash costs no render. */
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
    const isFlashing = element.classList.contains(flash)
    element.classList.remove(...Object.values(CLASSES))
    // The animation of the same class begins anew only if the element is laid out without it in between.
    if (isFlashing) element.getBoundingClientRect()
    element.classList.add(flash)
    timer.current ??= new Timer()
    timer.current.start(FLASH_MS, () => element.classList.remove(flash))
  }, [value])
  useLayoutEffect(() => () => timer.current?.clear(), [])
  return ref
}
