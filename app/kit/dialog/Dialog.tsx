import { use, useEffect, useMemo, useState, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { useActivationOrder } from '#app/kit/focus/useActivationOrder.ts'
import { useOpeningClick } from '#app/kit/interaction/useOpeningClick.ts'
import { UprightLayer } from '#app/platform/rotation/rotatedLayer.tsx'
import { DialogContext } from './DialogContext.ts'
import { dialogStack } from './dialogStack.ts'
import { HoldPlaceContext } from './OutlastedByDialogs.tsx'

/** This must match the duration of the exit animation in the stylesheet. */
export const DIALOG_EXIT_MS = 120
/** A click within this time after opening belongs to the gesture that opened the dialog. */
const OPENING_CLICK_MS = 120

let dialogCount = 0

export interface DialogProps {
  open: boolean
  /**
   * Called with false when Escape, the backdrop, the close button or a phone's back button asks to close. A dialog that
   * asks its user first returns the promise, or the back button would no longer find it after it has stayed.
   */
  onOpenChange?: (open: boolean) => unknown
  children: ReactNode
}

/** Its children exist from opening until the exit motion has ended. */
export function Dialog({ open, onOpenChange, children }: DialogProps) {
  const [id] = useState(nextDialogId)
  const order = useActivationOrder(open)
  const isOpeningClick = useOpeningClick(open, OPENING_CLICK_MS)
  // This keeps the last `order` during the exit animation, so that a fading dialog stays on its layer.
  const [shownOrder, setShownOrder] = useState(order)
  if (open && shownOrder !== order) setShownOrder(order)
  const isShown = shownOrder > 0
  const isClosing = !open && isShown
  const holdPlace = use(HoldPlaceContext)

  useEffect(() => (isShown ? holdPlace?.() : undefined), [isShown, holdPlace])
  useEffect(readDialogLayer, [])
  useEffect(() => {
    if (!isClosing) return undefined
    const timer = setTimeout(() => setShownOrder(0), DIALOG_EXIT_MS)
    return () => clearTimeout(timer)
  }, [isClosing])

  const state = useMemo(
    () => ({
      id,
      titleId: `${id}-title`,
      descriptionId: `${id}-desc`,
      isOpeningClick,
      order: shownOrder,
      isClosing,
      close: () => onOpenChange?.(false),
    }),
    [id, isOpeningClick, shownOrder, isClosing, onOpenChange],
  )
  return isShown && <DialogContext value={state}>{children}</DialogContext>
}

/** With `upright` the dialog is not turned with a phone's forced landscape. */
export function DialogPortal({ upright = false, children }: { upright?: boolean; children: ReactNode }) {
  return createPortal(upright ? <UprightLayer>{children}</UprightLayer> : children, document.body)
}

function nextDialogId(): string {
  return `ks-dialog-${++dialogCount}`
}

function readDialogLayer(): void {
  const layer = Number(getComputedStyle(document.documentElement).getPropertyValue('--ks-ds-p-z-modal'))
  if (layer > 0) dialogStack.getState().setBaseZ(layer)
}
