/*
 * Turns a downward drag that starts at the top of a list into a refresh. A touch is kept in a ref,
 * its first clear movement settles whether it is a swipe or a pull, and the pull's distance goes
 * to the element as CSS variables. Letting go beyond the threshold awaits the caller's refresh,
 * during which touches are ignored; otherwise the list returns to rest.
 */
import { ArrowDown } from 'lucide-react'
import {
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type CSSProperties,
  type ReactNode,
  type Ref,
  type TouchEvent,
} from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { pullDistance } from './pullDistance.ts'
import './PullToRefresh.css'

const DEAD_ZONE_PX = 8
/** A movement that is this much wider than high is a swipe. */
const AXIS_RATIO = 1.2
const INDICATOR_HEIGHT_PX = 32

interface PullToRefreshProps {
  onRefresh: () => Promise<unknown>
  threshold?: number
  maxPull?: number
  resistance?: number
  disabled?: boolean
  /** Where the list was left. */
  initialScrollTop?: number
  onScrollTopChange?: (scrollTop: number) => void
  /** The element that scrolls. */
  scrollRef?: Ref<HTMLDivElement>
  children: ReactNode
}

interface Pull {
  start: Point
  /** That of the interface: the list moves in the pixels of styles. */
  zoom: number
  axis: 'pending' | 'x' | 'y'
  /**
   * How far the list has moved, which is less than the finger's way. It decides at the end of the
   * touch whether to refresh.
   */
  distance: number
}

type PullState = 'idle' | 'pulling' | 'releasing' | 'refreshing'

const LABEL_KEYS: Record<PullState, string | null> = {
  idle: null,
  pulling: 'miscUi.mobile.pullToRefresh',
  releasing: 'miscUi.mobile.releaseToRefresh',
  refreshing: 'miscUi.feedback.loadingDots',
}

/** A scrolling list that is refreshed by pulling it down from its top. */
export function PullToRefresh({
  onRefresh,
  threshold = 64,
  maxPull = 120,
  resistance = 0.5,
  disabled = false,
  initialScrollTop = 0,
  onScrollTopChange,
  scrollRef,
  children,
}: PullToRefreshProps) {
  const { t } = useI18n()
  const rootRef = useRef<HTMLDivElement>(null)
  const ownScrollRef = useRef<HTMLDivElement>(null)
  const touch = useRef<Pull>(undefined)
  const isMounted = useRef(false)
  const [state, setState] = useState<PullState>('idle')
  const labelKey = LABEL_KEYS[state]

  useEffect(() => {
    // Set here and not as the initial value, so that it is true again if React runs the effect a
    // second time after its cleanup.
    isMounted.current = true
    return () => void (isMounted.current = false)
  }, [])
  // A layout effect runs before the browser paints, so the list doesn't show its top first.
  useLayoutEffect(() => {
    if (initialScrollTop > 0) ownScrollRef.current!.scrollTop = initialScrollTop
    // oxlint-disable-next-line react/exhaustive-deps -- only where the list begins
  }, [])

  function show(next: PullState, distance: number): void {
    setState(next)
    // Written directly to the element, so a finger that moves on within the same state needs no
    // render. At a threshold of 64, a distance of 32 gives a share of 0.5; beyond 64 it stays 1.
    rootRef.current?.style.setProperty('--pull-px', `${distance}px`)
    rootRef.current?.style.setProperty('--pull-share', String(Math.min(1, distance / threshold)))
  }

  function begin({ touches }: TouchEvent): void {
    const finger = touches[0]
    // Cleared before the checks, so that a touch which may not pull leaves no earlier one behind
    // for the moves that follow.
    touch.current = undefined
    if (disabled || state === 'refreshing' || !finger || ownScrollRef.current!.scrollTop > 0) return
    const start = { x: finger.clientX, y: finger.clientY }
    touch.current = { start, zoom: readZoomFactor(), axis: 'pending', distance: 0 }
  }

  function move({ touches }: TouchEvent): void {
    const finger = touches[0]
    const current = touch.current
    if (disabled || state === 'refreshing' || !finger || !current) return
    const { start, zoom } = current
    const [dx, dy] = [(finger.clientX - start.x) / zoom, (finger.clientY - start.y) / zoom]
    if (current.axis === 'pending') {
      if (Math.max(Math.abs(dx), Math.abs(dy)) < DEAD_ZONE_PX) return
      // Settled once per touch. A movement of 12 by 10 px is still a pull, since 12 is not more
      // than 1.2 times 10.
      current.axis = Math.abs(dx) > AXIS_RATIO * Math.abs(dy) ? 'x' : 'y'
    }
    if (current.axis === 'x') return
    // The dead zone is taken off, so the list starts from 0 without a jump. With the defaults, a
    // travel of 136 px leaves 128 and moves the list 64 px. That only equals the threshold, so it
    // still counts as 'pulling'.
    current.distance = dy > DEAD_ZONE_PX ? pullDistance(dy - DEAD_ZONE_PX, { threshold, maxPull, resistance }) : 0
    const { distance } = current
    show(distance === 0 ? 'idle' : distance > threshold ? 'releasing' : 'pulling', distance)
  }

  function end(isCancelled: boolean): void {
    const pull = touch.current
    touch.current = undefined
    if (disabled || state === 'refreshing' || !pull) return
    // A touch that the browser cancels, as when it takes over the gesture, never refreshes,
    // however far it went.
    if (pull.distance > threshold && !isCancelled) void refresh()
    else show('idle', 0)
  }

  async function refresh(): Promise<void> {
    show('refreshing', threshold)
    try {
      await onRefresh()
    } catch (error) {
      queuedToast.error(t('miscUi.mobile.refreshFailed', { message: messageOf(error) }))
    } finally {
      // The list may have gone while the refresh ran. A failure is still reported then, but there
      // is no state left to reset.
      if (isMounted.current) show('idle', 0)
    }
  }

  return (
    <div
      ref={rootRef}
      className="m-pull"
      data-state={state}
      style={{ '--pull-stop': `${threshold}px` } as CSSProperties}
      onTouchStart={begin}
      onTouchMove={move}
      onTouchEnd={() => end(false)}
      onTouchCancel={() => end(true)}
    >
      <div className="m-pull__indicator" style={{ height: INDICATOR_HEIGHT_PX }} role="status">
        {state === 'refreshing' ? <Spinner size="sm" decorative /> : <Icon icon={ArrowDown} size="sm" aria-hidden />}
        {labelKey && t(labelKey)}
      </div>
      <div
        ref={useMergedRef(ownScrollRef, scrollRef)}
        className="m-pull__content"
        onScroll={(event) => onScrollTopChange?.(event.currentTarget.scrollTop)}
      >
        {children}
      </div>
    </div>
  )
}
