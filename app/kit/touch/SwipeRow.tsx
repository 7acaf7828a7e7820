import {
  useEffect,
  useEffectEvent,
  useId,
  useRef,
  useState,
  type CSSProperties,
  type HTMLAttributes,
  type ReactNode,
  type TouchEvent,
} from 'react'
import { create } from 'zustand'
import { Button } from '#app/kit/button/Button.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { pressableProps } from '#app/kit/interaction/pressableProps.ts'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { clampSwipe, offsetOf, restingSide, swipeAxisOf, type SwipeAxis, type SwipeSide } from './swipeRules.ts'
import { usePressOrHold } from './usePressOrHold.ts'
import './SwipeRow.css'

/** A second press on an action is taken for a slip of the finger. */
const ACTION_PAUSE_MS = 500

export interface SwipeAction {
  key: string
  label: string
  icon?: ReactNode
  variant?: 'default' | 'primary' | 'danger'
  onClick: () => void
}

interface SwipeRowProps {
  rightActions?: readonly SwipeAction[]
  leftActions?: readonly SwipeAction[]
  /** The width of each action in CSS px. */
  actionWidth?: number
  onClick?: () => void
  /** A long press, a right click or the menu key, for those who can't swipe. */
  onHold?: (windowPoint: Point) => void
  className?: string
  /** For the element that slides. */
  content?: HTMLAttributes<HTMLElement>
  children: ReactNode
}

interface Drag {
  start: Point
  /** That of the interface: the row slides in the pixels of styles. */
  zoom: number
  startOffset: number
  offset: number
  axis: SwipeAxis
}

const NO_ACTIONS: readonly SwipeAction[] = []

/** At most one row is open, by the key of its component. */
const useOpenRow = create<{ key: string; side: SwipeSide }>(() => ({ key: '', side: null }))

/** A row that slides sideways and reveals its actions. Rows close when another opens, and at a touch elsewhere. */
export function SwipeRow({
  rightActions = NO_ACTIONS,
  leftActions = NO_ACTIONS,
  actionWidth = 72,
  onClick,
  onHold,
  className,
  content,
  children,
}: SwipeRowProps) {
  const key = useId()
  const rowRef = useRef<HTMLDivElement>(null)
  const drag = useRef<Drag>(undefined)
  const actedAt = useRef(-Infinity)
  const side = useOpenRow((open) => (open.key === key ? open.side : null))
  // Most rows are only scrolled past. Their actions would be more than half of what a long list has to lay out.
  const [hasSlid, setHasSlid] = useState(false)
  const widths = { left: leftActions.length * actionWidth, right: rightActions.length * actionWidth }
  const rest = (next: SwipeSide) => {
    if (next !== side) useOpenRow.setState({ key, side: next })
    showOffset(rowRef.current!, offsetOf(next, widths))
  }
  useClosing(rowRef, side !== null, () => drag.current?.axis === 'horizontal')

  function begin({ touches }: TouchEvent): void {
    const touch = touches[0]
    if (!touch) return
    const start = { x: touch.clientX, y: touch.clientY }
    const startOffset = offsetOf(side, widths)
    drag.current = { start, zoom: readZoomFactor(), startOffset, offset: startOffset, axis: 'pending' }
  }

  function move({ touches }: TouchEvent): void {
    const touch = touches[0]
    const current = drag.current
    if (!touch || !current) return
    const { start, zoom } = current
    const travel = { x: (touch.clientX - start.x) / zoom, y: (touch.clientY - start.y) / zoom }
    if (current.axis === 'pending') current.axis = swipeAxisOf(travel)
    if (current.axis !== 'horizontal') return
    setHasSlid(true)
    current.offset = clampSwipe(current.startOffset + travel.x, widths)
    showOffset(rowRef.current!, current.offset, true)
  }

  function end(isCancelled: boolean): void {
    const current = drag.current
    drag.current = undefined
    if (current?.axis !== 'horizontal') return
    rest(isCancelled ? side : restingSide(current.offset, widths))
  }

  function act(action: SwipeAction): void {
    const nowMs = performance.now()
    if (nowMs - actedAt.current < ACTION_PAUSE_MS) return
    actedAt.current = nowMs
    rest(null)
    action.onClick()
  }

  const press = () => (side ? closeRows() : onClick?.())
  const pressOrHold = usePressOrHold(press, onHold)
  return (
    <div
      ref={rowRef}
      className={classNames('m-swipe', className)}
      data-open={side ?? undefined}
      style={{ '--swipe-px': `${offsetOf(side, widths)}px` } as CSSProperties}
      onTouchStart={begin}
      onTouchMove={move}
      onTouchEnd={() => end(false)}
      onTouchCancel={() => end(true)}
    >
      {hasSlid && (
        <>
          <Actions side="left" isShown={side === 'left'} actions={leftActions} width={actionWidth} onPress={act} />
          <Actions side="right" isShown={side === 'right'} actions={rightActions} width={actionWidth} onPress={act} />
        </>
      )}
      <div
        {...(onClick ? pressableProps({ onActivate: press }) : { role: 'presentation' })}
        {...pressOrHold}
        {...content}
        className={classNames('m-swipe__content', content?.className)}
      >
        {children}
      </div>
    </div>
  )
}

interface ActionsProps {
  side: 'left' | 'right'
  isShown: boolean
  actions: readonly SwipeAction[]
  width: number
  onPress: (action: SwipeAction) => void
}

function Actions({ side, isShown, actions, width, onPress }: ActionsProps) {
  if (actions.length === 0) return null
  return (
    <div className={`m-swipe__actions m-swipe__actions--${side}`} aria-hidden={!isShown} inert={!isShown}>
      {actions.map((action) => (
        <Button
          key={action.key}
          variant="ghost"
          className="m-swipe__action"
          data-variant={action.variant ?? 'default'}
          data-action={action.key}
          style={{ width }}
          icon={action.icon}
          onClick={() => onPress(action)}
        >
          {action.label}
        </Button>
      ))}
    </div>
  )
}

/** An open row closes at a touch outside it, and when anything scrolls but the row itself. */
function useClosing(rowRef: { current: HTMLElement | null }, isOpen: boolean, isDragged: () => boolean): void {
  const isMoving = useEffectEvent(isDragged)
  useEffect(() => {
    if (!isOpen) return undefined
    const closeFromOutside = ({ target }: Event) => !rowRef.current?.contains(target as Node) && closeRows()
    return releaseAll(
      listen(document, 'touchstart', closeFromOutside, { capture: true, passive: true }),
      listen(document, 'mousedown', closeFromOutside, { capture: true }),
      listen(document, 'scroll', () => isMoving() || closeRows(), { capture: true, passive: true }),
    )
  }, [isOpen, rowRef])
}

function closeRows(): void {
  useOpenRow.setState({ key: '', side: null })
}

/** Writes the style directly to the element, so that following a finger causes no React render. */
function showOffset(row: HTMLElement, offset: number, isDragging = false): void {
  row.style.setProperty('--swipe-px', `${offset}px`)
  row.toggleAttribute('data-dragging', isDragging)
}
