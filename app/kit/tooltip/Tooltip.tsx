import type { Placement } from '@floating-ui/react-dom'
import {
  cloneElement,
  Fragment,
  useId,
  useState,
  type FocusEvent,
  type HTMLAttributes,
  type MouseEvent,
  type ReactElement,
  type ReactNode,
  type Ref,
} from 'react'
import { isShown } from '#app/kit/isShown.ts'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import { TooltipBubble } from './TooltipBubble.tsx'
import { useTooltipState } from './useTooltipState.ts'
import './Tooltip.css'

type AnchorProps = HTMLAttributes<HTMLElement> & { ref?: Ref<HTMLElement>; disabled?: boolean }

export interface TooltipProps {
  content?: ReactNode
  placement?: Placement
  /** Milliseconds that the mouse must rest on the anchor. */
  delay?: number
  disabled?: boolean
  className?: string
  /**
   * The anchor. A component must pass its reference and events on to an element; put any other in a fragment.
   * A click on a disabled anchor still runs its `onClick`, so that a blocked action can check again. Where that must
   * not happen, pass no `onClick` while it is disabled.
   */
  children: ReactElement
}

export function Tooltip({
  content,
  placement = 'top',
  delay = 300,
  disabled = false,
  className,
  children,
}: TooltipProps) {
  const id = useId()
  const child = children as ReactElement<AnchorProps>
  const state = useTooltipState({ delayMs: delay, isEnabled: !disabled && isShown(content) })
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  // A disabled control sends no mouse events, so a wrapper stands in for it.
  const isWrapped = child.props.disabled === true || child.type === Fragment
  // Wrapping replaces the anchor's element, and no blur or leave comes from the old one.
  const [wasWrapped, setWasWrapped] = useState(isWrapped)
  if (wasWrapped !== isWrapped) {
    setWasWrapped(isWrapped)
    state.closeNow()
  }
  const own = isWrapped ? { onClick: child.props.onClick } : child.props
  const ref = useMergedRef(setAnchor, own.ref)

  const anchorProps: AnchorProps = {
    ref,
    onMouseEnter: after(own.onMouseEnter, state.show),
    onMouseLeave: after(own.onMouseLeave, state.hide),
    onClick: after<MouseEvent<HTMLElement>>(own.onClick, state.closeNow),
    onFocus: after<FocusEvent<HTMLElement>>(own.onFocus, (event) => {
      if (event.target.matches(':focus-visible')) state.showNow()
    }),
    onBlur: after(own.onBlur, state.hide),
  }
  const description = state.isPresent
    ? { 'aria-describedby': [child.props['aria-describedby'], id].filter(Boolean).join(' ') }
    : {}

  return (
    <>
      {isWrapped ? (
        <span className="ks-tooltip-anchor" {...anchorProps}>
          {child.type === Fragment ? child : cloneElement(child, description)}
        </span>
      ) : (
        cloneElement(child, { ...anchorProps, ...description })
      )}
      {state.isPresent && anchor && (
        <TooltipBubble id={id} anchor={anchor} placement={placement} isOpen={state.isOpen} className={className}>
          {content}
        </TooltipBubble>
      )}
    </>
  )
}

function after<Event>(first: ((event: Event) => void) | undefined, second: (event: Event) => void) {
  return (event: Event) => {
    first?.(event)
    second(event)
  }
}
