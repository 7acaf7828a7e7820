/*
 * Draws a panel and its backdrop through a portal, and ties opening and closing to focus,
 * scrolling, Escape, the back button and dragging. BottomSheet decides whether to mount anything
 * and into which element, while Sheet runs the hooks and draws the markup. Those hooks mostly take
 * `open`, because a sheet with `keepMounted` stays mounted while closed. Open sheets enter their
 * activation order in a store of this module, from which each one works out its depth and so its
 * stacking level.
 */
import { useEffect, useLayoutEffect, useRef, useState, type ReactNode, type RefObject } from 'react'
import { createPortal } from 'react-dom'
import { create } from 'zustand'
import { useI18n } from '#app/i18n/useI18n.ts'
import { classNames } from '#app/kit/classNames.ts'
import { letKeysScroll } from '#app/kit/focus/letKeysScroll.ts'
import { useBodyScrollLock } from '#app/kit/focus/lockBodyScroll.ts'
import { useActivationOrder } from '#app/kit/focus/useActivationOrder.ts'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { useFocusTrap } from '#app/kit/focus/useFocusTrap.ts'
import { useOpeningClick } from '#app/kit/interaction/useOpeningClick.ts'
import { isShown } from '#app/kit/isShown.ts'
import { keepClickInside } from '#app/kit/keepClickInside.ts'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import { usePhoneBackClose } from '#app/platform/back/useOverlayBackClose.ts'
import { useViewportListeners } from '#app/platform/phone/useMobileViewport.ts'
import { getLandscapeLayerElement, isUprightOverlayMode, UprightLayer } from '#app/platform/rotation/rotatedLayer.tsx'
import { SheetHeader, type SheetHeaderProps } from './SheetHeader.tsx'
import { sheetStyles, type SheetGeometry } from './sheetStyles.ts'
import { useSheetDrag } from './useSheetDrag.ts'
import './BottomSheet.css'

/**
 * Lives outside the components because sheets in different portals have to see each other. It
 * holds one number for each open sheet.
 */
const useOpenSheets = create(() => ({ orders: [] as number[] }))

export interface BottomSheetProps extends SheetHeaderProps, SheetGeometry {
  /**
   * Turning this false without `keepMounted` unmounts the sheet at once, together with the state
   * of its content.
   */
  open: boolean
  /** Keeps the content, hidden, while closed. */
  keepMounted?: boolean
  noPadding?: boolean
  /** Stays in view under the body. */
  footer?: ReactNode
  /**
   * Names the dialog ahead of `title`.
   */
  ariaLabel?: string
  /**
   * Counts as true when left out.
   */
  autoFocus?: boolean
  className?: string
  /** When true, the sheet is not rotated in forced landscape. */
  upright?: boolean
  /** A finger on an element with `data-sheet-no-drag` never pulls the sheet. */
  children?: ReactNode
}

/** The phone's panel. It closes by its button, its backdrop, a pull downwards, Escape and the back button. */
export function BottomSheet(props: BottomSheetProps) {
  if (!props.open && !props.keepMounted) return null
  // Tested before the landscape layer, so an upright sheet goes to the body and counts as
  // unrotated even while that layer exists.
  if (props.upright || isUprightOverlayMode()) {
    return createPortal(
      <UprightLayer>
        <Sheet {...props} isRotated={false} />
      </UprightLayer>,
      document.body,
    )
  }
  // A null layer means there is nothing to rotate in, so the sheet goes to the body. The same test
  // sets `isRotated`, which must match the element chosen, as finger travel is converted by it.
  const landscapeLayer = getLandscapeLayerElement()
  return createPortal(<Sheet {...props} isRotated={landscapeLayer !== null} />, landscapeLayer ?? document.body)
}

function Sheet({ isRotated, ...props }: BottomSheetProps & { isRotated: boolean }) {
  const { open, onClose, title, footer, autoFocus = true } = props
  const { t } = useI18n()
  const sheetRef = useRef<HTMLElement>(null)
  // The focus trap and the code here need the same element. The sheet itself is offered as the
  // first focus, which its tabIndex of -1 makes possible.
  const ref = useMergedRef(sheetRef, useFocusTrap<HTMLElement>({ enabled: open, autoFocus, initialFocusRef: sheetRef }))
  const isEntering = useEntering(open, sheetRef)
  const isOpeningClick = useOpeningClick(open)
  // A depth of 0 sets no z-index of its own unless `layerZIndex` is given. At depth 1, with the
  // fallback values, the backdrop gets 200 + 20 = 220 and so covers the first sheet at 210.
  const styles = sheetStyles(props, useSheetDepth(open))
  const startDrag = useSheetDrag(sheetRef, { open, isRotated, onClose })
  useBodyScrollLock(open)
  useViewportListeners()
  useEscapeClose(onClose, open, sheetRef)
  usePhoneBackClose(open, onClose)

  // Only a non-empty text can serve as a label, so a title made of elements falls through to the
  // translated fallback.
  const name = props.ariaLabel ?? (typeof title === 'string' && title ? title : t('miscUi.overlay.sheetFallbackLabel'))
  return (
    <>
      <div
        role="presentation"
        aria-hidden
        hidden={!open}
        className={classNames('m-sheet-backdrop', open && !isEntering && 'm-sheet-backdrop--open')}
        style={styles.backdrop}
        // The second press of a double click would take the focus from the field that has just opened.
        onMouseDown={(event) => isOpeningClick(event) && event.preventDefault()}
        onClick={(event) => {
          // React hands clicks in a portal on to the component that rendered it, wherever the DOM
          // node sits. This runs for the opening click too, which does not close the sheet.
          keepClickInside(event)
          if (!isOpeningClick(event)) onClose()
        }}
      />
      <section
        ref={ref}
        tabIndex={-1}
        {...(open ? { role: 'dialog', 'aria-modal': true, 'aria-label': name } : { hidden: true, 'aria-hidden': true })}
        className={classNames(
          'm-sheet',
          open && 'm-sheet--open',
          isEntering && 'm-sheet--entering',
          props.density === 'compact' && 'm-sheet--compact',
          isShown(footer) && 'm-sheet--has-footer',
          props.className,
        )}
        style={styles.sheet}
        onClick={keepClickInside}
      >
        <div className="m-sheet__handle" onPointerDown={startDrag}>
          <div className="m-sheet__handle-bar" />
        </div>
        <SheetHeader {...props} onPointerDown={startDrag} />
        <div
          ref={letKeysScroll}
          className={classNames('m-sheet__body', props.noPadding && 'm-sheet__body--no-padding')}
        >
          {props.children}
        </div>
        {isShown(footer) && <div className="m-sheet__footer">{footer}</div>}
      </section>
    </>
  )
}

/** True for the first frame after opening, which the sheet spends below the screen. */
function useEntering(open: boolean, sheetRef: RefObject<HTMLElement | null>): boolean {
  const [hasEntered, setEntered] = useState(false)
  // Reset during render, so that a sheet kept mounted starts its next opening from the entering
  // state again.
  if (!open && hasEntered) setEntered(false)
  useEffect(() => {
    if (!open) return undefined
    const frame = requestAnimationFrame(() => {
      // Reading the box forces a style calculation, without which the transition would not start.
      sheetRef.current?.getBoundingClientRect()
      setEntered(true)
    })
    // A sheet closed before its first frame must not be marked as entered.
    return () => cancelAnimationFrame(frame)
  }, [open, sheetRef])
  return open && !hasEntered
}

/** How many open sheets lie under this one. */
function useSheetDepth(open: boolean): number {
  const order = useActivationOrder(open)
  // A layout effect enters the order before the browser paints, so a second sheet is not shown for
  // a moment at the level of the first.
  useLayoutEffect(() => {
    if (!order) return undefined
    useOpenSheets.setState(({ orders }) => ({ orders: [...orders, order] }))
    return () => useOpenSheets.setState(({ orders }) => ({ orders: orders.filter((other) => other !== order) }))
  }, [order])
  // With orders 4, 7 and 9, the sheet of order 7 gets 1. The selector returns a number, so a sheet
  // renders again only when its own count changes.
  return useOpenSheets(({ orders }) => orders.filter((other) => other < order).length)
}
