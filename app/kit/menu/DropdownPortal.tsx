import { autoUpdate, useFloating } from '@floating-ui/react-dom'
import {
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  type KeyboardEventHandler,
  type ReactNode,
  type RefObject,
} from 'react'
import { createPortal } from 'react-dom'
import { attachSurface } from '#app/kit/focus/attachedSurfaces.ts'
import { findTabStops } from '#app/kit/focus/tabStops.ts'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { useMenuRovingFocus } from '#app/kit/interaction/useMenuRovingFocus.ts'
import { keepClickInside } from '#app/kit/keepClickInside.ts'
import { zoomedPlatform } from '#app/kit/zoom/zoomedPlatform.ts'
import { usePhoneBackClose } from '#app/platform/back/useOverlayBackClose.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { DropdownFocus } from './DropdownFocus.ts'
import { followNavigation } from './followNavigation.ts'
import { placeDropdown, type DropdownPlacement } from './placeDropdown.ts'
import './Menu.css'

export interface DropdownPortalProps extends DropdownPlacement {
  anchorRef: RefObject<HTMLElement | null>
  isOpen: boolean
  onClose: () => void
  /** "ks-menu" gives the look of a menu, "ks-popover" the same ground for other content. */
  className?: string
  role?: 'menu' | 'listbox' | 'dialog'
  ariaLabel?: string
  closeOnClickOutside?: boolean
  closeOnEscape?: boolean
  /** Called in place of `onClose` when Tab moves the focus out. */
  onTabExit?: () => void
  /** A caller that passes this must handle the menu's arrow keys itself. */
  onKeyDown?: KeyboardEventHandler<HTMLDivElement>
  /** Focuses a menu's start item, or the first control of other content. */
  autoFocus?: boolean
  /** For a surface that may stay open unattended: it follows scrolls and layout changes, and asks for no frames. */
  isLongLived?: boolean
  children: ReactNode
}

/** A surface that floats at an element: a menu, a list box or a small form. */
export function DropdownPortal(props: DropdownPortalProps) {
  return props.isOpen && createPortal(<Surface {...props} />, document.body)
}

function Surface(props: DropdownPortalProps) {
  const { anchorRef, onClose, role = 'menu', onKeyDown, closeOnEscape = true, autoFocus = false } = props
  const hasOwnKeys = onKeyDown !== undefined
  const isMenu = role === 'menu' && !hasOwnKeys
  const { surfaceRef, setSurface, floatingStyles, isPositioned } = useAnchoredPosition(props)
  const lastFocused = useRef<EventTarget>(null)

  const onTabExit = useEffectEvent(props.onTabExit ?? onClose)
  const onDismiss = useEffectEvent(() => {
    if (props.closeOnClickOutside === false) return false
    onClose()
    return true
  })
  useEffect(() => {
    const [surface, anchor] = [surfaceRef.current, anchorRef.current]
    if (!isPositioned || !surface || !anchor) return undefined
    const detach = attachSurface(surface, anchor)
    const focus = new DropdownFocus({
      surface,
      anchor,
      hasOwnKeys,
      getLastFocused: () => lastFocused.current,
      onTabExit: () => onTabExit(),
      onDismiss: () => onDismiss(),
    })
    if (autoFocus && !isMenu) (findTabStops(surface)[0] ?? surface).focus()
    return releaseAll(detach, followNavigation(surface, anchor, { isMenu }), focus)
  }, [isPositioned, isMenu, hasOwnKeys, autoFocus, surfaceRef, anchorRef])
  useMenuRovingFocus(surfaceRef, { enabled: isMenu && isPositioned, autoFocus, restoreFocus: false, anchorRef })
  useEscapeClose(onClose, closeOnEscape, surfaceRef, { capture: true, returnFocusRef: anchorRef })
  usePhoneBackClose(closeOnEscape, onClose)

  return (
    <div
      ref={setSurface}
      role={role}
      aria-label={props.ariaLabel}
      className={props.className}
      data-dropdown-portal=""
      // With a tabIndex, a click on the empty background keeps the focus inside. A list box has none, because its field
      // keeps the focus.
      tabIndex={role === 'listbox' ? undefined : -1}
      style={{
        right: 'auto',
        bottom: 'auto',
        margin: 0,
        ...floatingStyles,
        visibility: isPositioned ? 'visible' : 'hidden',
        ...props.style,
      }}
      onClick={keepClickInside}
      onKeyDown={onKeyDown}
      onFocusCapture={(event) => (lastFocused.current = event.target)}
    >
      {props.children}
    </div>
  )
}

function useAnchoredPosition({ anchorRef, isLongLived, ...placement }: DropdownPortalProps) {
  const { refs, elements, floatingStyles, isPositioned } = useFloating({
    ...placeDropdown(placement),
    strategy: 'fixed',
    platform: zoomedPlatform,
    whileElementsMounted: isLongLived ? autoUpdate : followEveryFrame,
  })
  // This waits for the surface, because an anchor that is mounted together with it may have no element any earlier.
  useLayoutEffect(() => {
    if (elements.floating) refs.setReference(anchorRef.current)
  }, [elements.floating, refs, anchorRef])
  return { surfaceRef: refs.floating, setSurface: refs.setFloating, floatingStyles, isPositioned }
}

/** Anchors also move without a scroll or a resize, as in a dragged dialog. A frame without a move renders nothing. */
const followEveryFrame: typeof autoUpdate = (anchor, surface, update) =>
  autoUpdate(anchor, surface, update, { animationFrame: true })
