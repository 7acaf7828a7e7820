/*
 * Shows the user how their own draft and the service's version of a canvas differ, and asks which
 * of the two to keep. The rows come from `diffCanvasDrafts`, so the difference is worked out anew
 * on each render. The dialog keeps no state: a click goes out through `onResolve`, and the dialog
 * disappears only when its parent stops rendering it.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Dialog, DialogPortal } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import { DialogBody, DialogFooter, DialogHeader, DialogTitle } from '#app/kit/dialog/dialogParts.tsx'
import type { CanvasConflict } from './CanvasDocument.ts'
import { diffCanvasDrafts } from './diffCanvasDrafts.ts'

interface CanvasConflictDialogProps {
  conflict: CanvasConflict
  /**
   * In `CanvasDocument`, 'theirs' drops the local draft, while 'mine' saves it on top of the
   * version in `conflict.theirs`.
   */
  onResolve: (choice: 'theirs' | 'mine') => void
}

/** Only a choice closes it, because either version could be lost otherwise. */
export function CanvasConflictDialog({ conflict: { mine, theirs }, onResolve }: CanvasConflictDialogProps) {
  const { t } = useI18n()
  // Also labels the list, so that a screen reader announces what its rows are about.
  const title = t('aiCanvasEdit.conflict.title')
  return (
    <Dialog open>
      <DialogPortal>
        <DialogContent size="sm">
          <DialogHeader>
            <DialogTitle>{title}</DialogTitle>
          </DialogHeader>
          <DialogBody>
            <ul aria-label={title} className="canvas-conflict">
              {diffCanvasDrafts(t, mine, theirs).map(({ key, kind, name }) => (
                <li key={key}>{t(`aiCanvasEdit.conflict.${kind}`, { name })}</li>
              ))}
            </ul>
          </DialogBody>
          <DialogFooter>
            <Button onClick={() => onResolve('theirs')}>{t('aiCanvasEdit.conflict.useTheirs')}</Button>
            <Button variant="primary" onClick={() => onResolve('mine')}>
              {t('aiCanvasEdit.conflict.useMine')}
            </Button>
          </DialogFooter>
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}
