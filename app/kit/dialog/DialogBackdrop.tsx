/*
 * Lies under a dialog's panel and asks the dialog to close when it is clicked. Clicks during the
 * exit, and those that belong to the opening gesture, are swallowed without closing. Its state
 * comes from the surrounding `Dialog`.
 */
import type { MouseEvent } from 'react'
import { classNames } from '#app/kit/classNames.ts'
import { keepClickInside } from '#app/kit/keepClickInside.ts'
import { useDialog } from './DialogContext.ts'
import { useDialogZIndex } from './dialogStack.ts'

const BLURS = { none: 'none', sm: 'blur(2px)', md: 'blur(4px)', lg: 'blur(8px)' }

export interface DialogBackdropProps {
  blur?: keyof typeof BLURS
  transparent?: boolean
  className?: string
}

export function DialogBackdrop({ blur = 'none', transparent = false, className }: DialogBackdropProps) {
  const { id, isOpeningClick, isClosing, close } = useDialog()
  // One below the panel of the same dialog, so that the panel stays on top.
  const zIndex = useDialogZIndex(id) - 1

  function onClick(event: MouseEvent): void {
    // React passes events from a portal on to the component's React parents, so this comes first,
    // even for a click that closes nothing.
    keepClickInside(event)
    if (!isClosing && !isOpeningClick(event)) close()
  }

  // A transparent backdrop has no motion and ignores `blur`, but still takes the clicks.
  return (
    <div
      aria-hidden
      className={classNames(
        'ks-dialog__backdrop',
        !transparent && `ks-dialog__backdrop--${isClosing ? 'exit' : 'enter'}`,
        className,
      )}
      style={transparent ? { zIndex, background: 'transparent' } : { zIndex, backdropFilter: BLURS[blur] }}
      // The second press of a double click would take the focus from the field that has just opened.
      onMouseDown={(event) => isOpeningClick(event) && event.preventDefault()}
      onClick={onClick}
    />
  )
}
