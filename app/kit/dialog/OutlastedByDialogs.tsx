import { createContext, use, useCallback, useLayoutEffect, useState, type ReactNode } from 'react'
import { create } from 'zustand'
import type { Release } from '#packages/core/lifetime/Owner.ts'

type HoldPlace = () => Release

/** A dialog calls it when it opens, and the release once it has gone. */
export const HoldPlaceContext = createContext<HoldPlace | null>(null)

/** The place whose dialogs are open. */
const useHeldPlace = create<{ held: HoldPlace | null }>(() => ({ held: null }))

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
  const isHeld = openCount > 0
  useLayoutEffect(() => {
    if (!isHeld) return undefined
    useHeldPlace.setState({ held: hold })
    return () => useHeldPlace.setState(({ held }) => ({ held: held === hold ? null : held }))
  }, [isHeld, hold])
  if (!isShown && !isHeld) return null
  return (
    <HoldPlaceContext value={hold}>
      <div hidden={!isShown} style={isShown ? { display: 'contents' } : undefined}>
        {children}
      </div>
    </HoldPlaceContext>
  )
}

/**
 * Whether a dialog is open from the other place. What both show has to wait for it here, or a dialog that the page has
 * once would open a second time.
 */
export function useIsHeldElsewhere(): boolean {
  const place = use(HoldPlaceContext)
  return useHeldPlace(({ held }) => held !== null && held !== place)
}
