import { useMemo, useSyncExternalStore } from 'react'

interface BoxSize {
  width: number
  height: number
}

/** Returns something that follows from an element's size in CSS px, and renders again only when that changes. */
export function useBoxFact<Fact extends number | boolean>(
  element: HTMLElement | null,
  factOf: (size: BoxSize) => Fact,
): Fact {
  const box = useMemo(() => watchBox(element), [element])
  return useSyncExternalStore(box.subscribe, () => factOf(box.size()))
}

/** The size is kept, because measuring in every render would make the browser lay the page out at every tick. */
function watchBox(element: HTMLElement | null) {
  let size: BoxSize = { width: element?.clientWidth ?? 0, height: element?.clientHeight ?? 0 }
  return {
    size: () => size,
    subscribe: (onChange: () => void) => {
      let frame = 0
      const observer = new ResizeObserver(([entry]) => {
        // A render from here would take the pending step of a divider's drag with it. That resizes the element while the
        // browser is still reporting its last size, which the browser raises as an error.
        cancelAnimationFrame(frame)
        frame = requestAnimationFrame(() => {
          size = entry!.contentRect
          onChange()
        })
      })
      if (element) observer.observe(element)
      return () => {
        cancelAnimationFrame(frame)
        observer.disconnect()
      }
    },
  }
}
