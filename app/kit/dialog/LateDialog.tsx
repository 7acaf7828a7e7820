import { useEffect, useRef, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { CloseIcon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import type { LateComponent } from '#app/kit/loading/lazyWithRetry.tsx'
import { listen } from '#packages/core/lifetime/listen.ts'
import { DialogPortal } from './Dialog.tsx'
import './LateDialog.css'

const FAILURE = ':scope > :is(.ks-lazy-error, .error-state)'

interface LateDialogSlotProps {
  onClose: () => void
  children: ReactNode
}

interface LateDialogProps extends LateDialogSlotProps {
  /** The dialog among the children whose code loads when it is first opened. */
  screen: Pick<LateComponent, 'useIsReady'>
}

/**
 * A dialog for a button in a bar. If its code can't be loaded, the message appears in the middle of the window, where the
 * dialog would have been, and can be closed like one.
 */
export function LateDialog({ screen, onClose, children }: LateDialogProps) {
  return (
    <DialogPortal>
      <LateDialogSlot onClose={onClose}>
        <LateBoundary screen={screen} onEscape={onClose}>
          {children}
        </LateBoundary>
      </LateDialogSlot>
    </DialogPortal>
  )
}

/** Stands around a dialog's boundaries, and gives the failure that they show the looks of a dialog. */
export function LateDialogSlot({ onClose, children }: LateDialogSlotProps) {
  const { t } = useI18n()
  const slotRef = useRef<HTMLDivElement>(null)
  // A dialog answers Escape itself. What says that it has failed is no dialog, so the slot answers for it.
  useEffect(() => {
    const closeFailure = ({ key }: KeyboardEvent) =>
      key === 'Escape' && slotRef.current?.querySelector(FAILURE) && onClose()
    return listen(document, 'keydown', closeFailure, { capture: true })
  }, [onClose])
  return (
    <div ref={slotRef} className="ks-late-dialog">
      {children}
      <IconButton
        className="ks-late-dialog__close"
        aria-label={t('common.close')}
        icon={<CloseIcon />}
        onClick={onClose}
      />
    </div>
  )
}
