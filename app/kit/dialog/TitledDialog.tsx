import type { ReactNode } from 'react'
import { Dialog, DialogPortal, type DialogProps } from './Dialog.tsx'
import { DialogContent, type DialogContentProps } from './DialogContent.tsx'
import { DialogCloseButton, DialogDescription, DialogHeader, DialogTitle } from './dialogParts.tsx'

interface TitledDialogProps
  extends DialogProps, Pick<DialogContentProps, 'size' | 'gradient' | 'fillsNarrowWindow' | 'className'> {
  title: ReactNode
  /** A line under the title. */
  description?: ReactNode
  /** Names the close button for screen readers, where "Close" does not say enough. */
  closeLabel?: string
}

/** The frame of most dialogs. Its children are what stands below the title: normally a `DialogBody` and a `DialogFooter`. */
export function TitledDialog({
  open,
  onOpenChange,
  title,
  description,
  closeLabel,
  children,
  ...content
}: TitledDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogPortal>
        <DialogContent {...content}>
          <DialogHeader>
            <DialogTitle>{title}</DialogTitle>
            <DialogCloseButton label={closeLabel} />
          </DialogHeader>
          {description && <DialogDescription>{description}</DialogDescription>}
          {children}
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}
