import { createContext, useCallback, useState, type ReactNode } from 'react'
import type { Release } from '#packages/core/lifetime/Owner.ts'

/** A dialog calls it when it opens, and the release once it has gone. */
export const HoldPlaceContext = createContext<(() => Release) | null>(null)

/**
 * A place that goes when the window gets another size. While a dialog from it is open, it only hides, and nothing that was
 * typed there is lost.
 */
export function OutlastedByDialogs({ isShown, children }: { isShown: boolean; children: ReactNode }) {
  const [openCount, setOpenCount] = useState(0)
  const hold = useCallback(() => {
    setOpenCount((count) => count + 1)
    return () => setOpenCount((count) => count - 1)
  }, [])
  if (!isShown && openCount === 0) return null
  return (
    <HoldPlaceContext value={hold}>
      <div hidden={!isShown} style={isShown ? { display: 'contents' } : undefined}>
        {children}
      </div>
    </HoldPlaceContext>
  )
}
