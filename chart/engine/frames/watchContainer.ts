import type { ChartClock } from '#chart/engine/context/ChartClock.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { watchPixelRatio } from '#packages/core/lifetime/watchPixelRatio.ts'

/** What a chart needs of its window. */
export interface ChartDisplay {
  readonly devicePixelRatio: number
  matchMedia?(query: string): EventTarget & { readonly matches?: boolean }
}

/** Returns the device pixels in one CSS px of the container. The interface zoom enlarges them beyond the window's ratio. */
export function pixelRatioOf(display: ChartDisplay, container: HTMLElement): number {
  return (display.devicePixelRatio || 1) * (container.currentCSSZoom || 1)
}

/** Calls `onChange` in the frame after the container's size or the pixel ratio changed, once for any number of changes. */
export function watchContainer(
  container: HTMLElement,
  display: ChartDisplay,
  clock: ChartClock,
  onChange: () => void,
): Owner {
  const watch = new Owner()
  const frame = watch.own(new Slot())

  function scheduleResize(): void {
    if (frame.current) return
    frame.set(
      clock.requestFrame(() => {
        frame.clear()
        onChange()
      }),
    )
  }

  const observer = new ResizeObserver(scheduleResize)
  observer.observe(container)
  watch.own(() => observer.disconnect())
  watch.own(watchPixelRatio(display, scheduleResize))
  return watch
}
