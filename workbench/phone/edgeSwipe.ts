import { useEffect, useEffectEvent } from 'react'
import { scrollRegionAround } from '#app/kit/focus/scrollRegion.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'

const EDGE_PX = 24
const SHORTEST_SWIPE_PX = 80
/** A swipe may stray from the horizontal by this share of its length. */
const MAX_SLOPE = 0.6
/** These have horizontal gestures of their own. */
const OWN_GESTURES =
  '.m-swipe__content, .m2-tabbar, [role="tablist"], .m2-scroll-x, .m2-watchlist-groups, .m-sheet, .m2-fullscreen'

type Edge = 'left' | 'right'

interface Start {
  edge: Edge
  x: number
  y: number
}

/**
 * Calls `onSwipe` with -1 for a swipe from the left edge and 1 for one from the right. Android has a back gesture at both
 * edges, and a browser's own page has one at the left.
 */
export function useEdgeSwipe(onSwipe: (step: -1 | 1) => void, enabled: boolean): void {
  const swipe = useEffectEvent(onSwipe)
  useEffect(() => {
    if (!enabled || /android/i.test(navigator.userAgent)) return undefined
    let start: Start | undefined
    return releaseAll(
      listen(document, 'touchstart', (event: TouchEvent) => (start = armedStart(event)), { passive: true }),
      listen(
        document,
        'touchend',
        ({ changedTouches: [touch] }: TouchEvent) => {
          const step = start && touch && stepOf(start, { x: touch.clientX, y: touch.clientY })
          start = undefined
          if (step) swipe(step)
        },
        { passive: true },
      ),
    )
  }, [enabled])
}

export function stepOf(start: Start, end: { x: number; y: number }): -1 | 1 | undefined {
  const [dx, dy] = [end.x - start.x, Math.abs(end.y - start.y)]
  if (Math.abs(dx) < SHORTEST_SWIPE_PX || dy > MAX_SLOPE * Math.abs(dx)) return undefined
  if (start.edge === 'left') return dx > 0 ? -1 : undefined
  return dx < 0 ? 1 : undefined
}

function armedStart({ touches, target }: TouchEvent): Start | undefined {
  const [touch] = touches
  if (!touch || touches.length > 1 || document.body.style.overflow === 'hidden') return undefined
  if (target instanceof Element && target.closest(OWN_GESTURES)) return undefined
  const { clientX: x, clientY: y } = touch
  const edge = x <= EDGE_PX ? 'left' : x >= innerWidth - EDGE_PX ? 'right' : undefined
  const isInstalled = document.documentElement.dataset['standalone'] === 'true'
  if (!edge || (edge === 'left' && !isInstalled) || scrollRegionAround(target, 'x')) return undefined
  return { edge, x, y }
}
