/*
 * Renders a tooltip's bubble into the body and keeps it placed beside its anchor. The bubble and
 * arrow elements arrive through state, the positioning hook measures them, and its result comes
 * back as styles and as the side that places the arrow.
 */
import { arrow, autoUpdate, flip, offset, shift, useFloating, type Placement, type Side } from '@floating-ui/react-dom'
import { useState, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { classNames } from '#app/kit/classNames.ts'
import { zoomedPlatform } from '#app/kit/zoom/zoomedPlatform.ts'

const ANCHOR_GAP_PX = 6
const EDGE_MARGIN_PX = 8
const ARROW_REACH_PX = 3
/** Keeps the arrow off the rounded corners. */
const ARROW_MARGIN_PX = 6
const FACING_SIDE: Record<Side, Side> = { top: 'bottom', bottom: 'top', left: 'right', right: 'left' }

interface TooltipBubbleProps {
  id: string
  anchor: Element
  placement: Placement
  isOpen: boolean
  className?: string
  children: ReactNode
}

export function TooltipBubble({ id, anchor, placement, isOpen, className, children }: TooltipBubbleProps) {
  // State instead of refs, since the elements exist only after the first commit: setting them
  // renders again and hands them to the positioning.
  const [bubble, setBubble] = useState<HTMLElement | null>(null)
  const [arrowElement, setArrowElement] = useState<HTMLElement | null>(null)
  const position = useFloating({
    elements: { reference: anchor, floating: bubble },
    placement,
    strategy: 'fixed',
    platform: zoomedPlatform,
    whileElementsMounted: autoUpdate,
    middleware: [
      offset(ANCHOR_GAP_PX),
      flip({ padding: EDGE_MARGIN_PX, crossAxis: false }),
      shift({ padding: EDGE_MARGIN_PX }),
      arrow({ element: arrowElement, padding: ARROW_MARGIN_PX }),
    ],
  })
  // Flipping can change the requested placement, so the side is read from the result:
  // 'bottom-start' gives 'bottom', and the arrow then sticks out 3 px at the top.
  const side = position.placement.split('-')[0] as Side
  const arrowAt = position.middlewareData.arrow
  return createPortal(
    <div
      ref={setBubble}
      id={id}
      role="tooltip"
      className={classNames('ks-tooltip', className)}
      data-state={isOpen ? 'open' : 'closed'}
      data-side={side}
      style={position.floatingStyles}
    >
      <div className="ks-tooltip__content">{children}</div>
      <span
        ref={setArrowElement}
        className="ks-tooltip__arrow"
        style={{ left: arrowAt?.x, top: arrowAt?.y, [FACING_SIDE[side]]: -ARROW_REACH_PX }}
      />
    </div>,
    document.body,
  )
}
