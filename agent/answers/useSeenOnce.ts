import { useCallback, useState } from 'react'

/** CSS px. What comes this near to the screen is made ready. */
const MARGIN = '120px'

/** Tells whether an element has come near the screen yet, so that what nobody scrolls to costs nothing. */
export function useSeenOnce() {
  const [isSeen, setIsSeen] = useState(() => !('IntersectionObserver' in globalThis))
  const ref = useCallback(
    (element: HTMLElement | null) => {
      if (!element || isSeen) return undefined
      const observer = new IntersectionObserver(
        (entries) => {
          if (!entries.some(({ isIntersecting }) => isIntersecting)) return
          observer.disconnect()
          setIsSeen(true)
        },
        // The second margin is that of the scrolling boxes in between, which would otherwise cut the first off.
        { rootMargin: MARGIN, scrollMargin: MARGIN } as IntersectionObserverInit,
      )
      observer.observe(element)
      return () => observer.disconnect()
    },
    [isSeen],
  )
  return { ref, isSeen }
}
