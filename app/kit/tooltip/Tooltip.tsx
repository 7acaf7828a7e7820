import type { Placement } from '@floating-ui/react-dom'
import {
  cloneElement,
  Fragment,
  useId,
  useLayoutEffect,
  useRef,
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
   * The anchor. A component that passes its `ref` on to an element must pass the events on too; any other is wrapped.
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
  const anchorRef = useRef<HTMLElement>(null)
  // Whether a component takes a ref shows only once it has rendered, so it is wrapped in a second pass before the paint.
  const [withoutRef, setWithoutRef] = useState<{ type: ReactElement['type'] }>()
  useLayoutEffect(() => {
    if (!anchorRef.current) setWithoutRef({ type: child.type })
  }, [child.type])
  // A disabled control sends no mouse events, so the wrapper stands in for it too.
  const isDisabled = child.props.disabled === true
  const isWrapped = isDisabled || child.type === Fragment || child.type === withoutRef?.type
  // Wrapping replaces the anchor's element, and no blur or leave comes from the old one.
  const [wasWrapped, setWasWrapped] = useState(isWrapped)
  if (wasWrapped !== isWrapped) {
    setWasWrapped(isWrapped)
    state.closeNow()
  }
  const own = isWrapped ? { onClick: isDisabled ? child.props.onClick : undefined } : child.props
  const ref = useMergedRef(useMergedRef(setAnchor, anchorRef), own.ref)

  const anchorProps: AnchorProps = {
    ref,
    onMouseEnter: after(own.onMouseEnter, state.show),
    onMouseLeave: after(own.onMouseLeave, state.hide),
    onClick: after<MouseEvent<HTMLElement>>(own.onClick, state.closeNow),
    onFocus: after<FocusEvent<HTMLElement>>(own.onFocus, (event) => {
      if (event.target.matches(':focus-visible')) state.showForKey(event.currentTarget)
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
