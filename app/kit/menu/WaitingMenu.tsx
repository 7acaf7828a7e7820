import { useEffect, useEffectEvent, type RefObject } from 'react'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { usePhoneBackClose } from '#app/platform/back/useOverlayBackClose.ts'
import { listen } from '#packages/core/lifetime/listen.ts'

interface WaitingMenuProps {
  /** Absent for a menu at the pointer. */
  anchorRef?: RefObject<HTMLElement | null>
  isOpen: boolean
  onClose: () => void
}

/**
 * The fallback of a `LateBoundary` around a menu. It shows nothing, but Escape, a press elsewhere or a phone's back button
 * closes the menu as if it were there. Without it, the menu would open by itself once its code has loaded, which after an
 * outage may be minutes later.
 */
export function WaitingMenu({ anchorRef, isOpen, onClose }: WaitingMenuProps) {
  useEscapeClose(onClose, isOpen, undefined, { capture: true })
  usePhoneBackClose(isOpen, onClose)
  const onPress = useEffectEvent(({ target }: PointerEvent) => {
    if (!anchorRef?.current?.contains(target as Node)) onClose()
  })
  useEffect(
    () => (isOpen ? listen(document, 'pointerdown', (event) => onPress(event), { capture: true }) : undefined),
    [isOpen],
  )
  return null
}
