/*
 * Draws the panel of a dialog and, unless `backdrop` is false, the backdrop under it. The state
 * comes from `Dialog` through the context, and the hooks add focus, scroll lock, Escape, the
 * phone's back button and dragging. Closing switches off the first four at once, although the
 * panel stays on the screen until its exit has ended. Its layer comes from `dialogStack`, where it
 * enters itself.
 */
import { useLayoutEffect, type ReactNode } from 'react'
import { classNames } from '#app/kit/classNames.ts'
import { useBodyScrollLock } from '#app/kit/focus/lockBodyScroll.ts'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { useFocusTrap } from '#app/kit/focus/useFocusTrap.ts'
import { keepClickInside } from '#app/kit/keepClickInside.ts'
import { usePhoneBackClose } from '#app/platform/back/useOverlayBackClose.ts'
import { DialogBackdrop, type DialogBackdropProps } from './DialogBackdrop.tsx'
import { useDialog } from './DialogContext.ts'
import { dialogStack, useDialogZIndex } from './dialogStack.ts'
import { useDialogDrag } from './useDialogDrag.ts'
import './Dialog.css'

export interface DialogContentProps {
  size?: 'sm' | 'md' | 'lg' | 'xl'
  /** A faint light along the top edge. */
  gradient?: boolean
  /** Without a backdrop the panel is not modal: the page keeps scrolling, and Tab may leave the panel. */
  backdrop?: boolean | 'transparent' | DialogBackdropProps
  /** For a large dialog: below 768 px it takes the whole window. */
  fillsNarrowWindow?: boolean
  className?: string
  children: ReactNode
}

export function DialogContent({
  size = 'md',
  gradient = true,
  backdrop = true,
  fillsNarrowWindow = false,
  className,
  children,
}: DialogContentProps) {
  const { id, titleId, descriptionId, order, isClosing, close } = useDialog()
  // Only `false` makes the panel non-modal: 'transparent' and an object with options still block
  // the page.
  const isModal = backdrop !== false
  const zIndex = useDialogZIndex(id)
  const { transform, isDragging, onPointerDown } = useDialogDrag()
  // A panel without a backdrop neither traps Tab nor asks for the focus on opening, so work on the
  // page can go on.
  const panelRef = useFocusTrap({ enabled: !isClosing, trapTab: isModal, autoFocus: isModal })
  useBodyScrollLock(isModal && !isClosing)
  useEscapeClose(close, !isClosing, panelRef)
  usePhoneBackClose(!isClosing, close)
  // A layout effect runs before the browser paints, so the panel is in the stack before it is
  // first seen. When `order` changes, the cleanup removes the old entry before the new one is
  // pushed.
  useLayoutEffect(() => {
    dialogStack.getState().push(id, order)
    return () => dialogStack.getState().pop(id)
  }, [id, order])

  // An object given as `backdrop` is spread after `transparent`, so its own value wins. `inert`
  // keeps clicks and focus out of a panel that is fading.
  return (
    <>
      {isModal && (
        <DialogBackdrop transparent={backdrop === 'transparent'} {...(typeof backdrop === 'object' && backdrop)} />
      )}
      <div className="ks-dialog__positioner" style={{ zIndex }}>
        <div
          ref={panelRef}
          role="dialog"
          aria-modal={isModal}
          aria-labelledby={titleId}
          aria-describedby={descriptionId}
          tabIndex={-1}
          inert={isClosing}
          className={classNames(
            'ks-dialog__content',
            `ks-dialog__content--${size}`,
            `ks-dialog__content--${isClosing ? 'exit' : 'enter'}`,
            fillsNarrowWindow && 'ks-dialog__content--fills',
            isDragging && 'ks-dialog__content--dragging',
            className,
          )}
          style={{ transform }}
          onPointerDown={onPointerDown}
          onClick={keepClickInside}
        >
          {gradient && <div className="ks-dialog__gradient-bar" aria-hidden />}
          {children}
        </div>
      </div>
    </>
  )
}
