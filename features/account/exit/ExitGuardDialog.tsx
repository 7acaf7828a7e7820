/*
 * Draws the question about unsaved work from the state in useExitGuardStore and sends the answer
 * back through the store's `close`. It keeps no state of its own: openExitGuard fills in the
 * intent, the list and a `close` that resolves its promise, and this component passes it one of
 * three choices. It has to be mounted for a question to be seen, since the promise stays open
 * until somebody answers or the question is cancelled.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Dialog, DialogPortal } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import {
  DialogBody,
  DialogCloseButton,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#app/kit/dialog/dialogParts.tsx'
import { useExitGuardStore, type ExitIntent } from './exitGuard.ts'
import './ExitGuardDialog.css'

/**
 * The Record type makes a new ExitIntent a type error until it has its texts. The values are
 * translation keys, looked up at render so that they follow the language.
 */
const TEXTS: Record<ExitIntent, { title: string; description: string }> = {
  logout: {
    title: 'accountUi.common.exitGuard.logoutTitle',
    description: 'accountUi.common.exitGuard.logoutDescription',
  },
  'window-close': {
    title: 'accountUi.common.exitGuard.closeTitle',
    description: 'accountUi.common.exitGuard.closeDescription',
  },
  reload: {
    title: 'accountUi.common.exitGuard.reloadTitle',
    description: 'accountUi.common.exitGuard.reloadDescription',
  },
}

/** Shows the question of `openExitGuard`. */
export function ExitGuardDialog() {
  const { t } = useI18n()
  // While no question is open, `close` is a function that does nothing, so a late click during the
  // fade can't answer twice.
  const { isOpen, intent, unsaved, close } = useExitGuardStore()
  const { title, description } = TEXTS[intent]
  // Every change of the open state that the dialog reports counts as cancelling, so dismissing it
  // never discards work. The descriptions can serve as list keys because settleUnsavedWork passes
  // each one only once.
  return (
    <Dialog open={isOpen} onOpenChange={() => close('cancel')}>
      <DialogPortal>
        <DialogContent size="sm" className="exit-guard-dialog">
          <DialogHeader>
            <Badge tone="warning">{t('accountUi.common.exitGuard.badge')}</Badge>
            <DialogTitle>{t(title)}</DialogTitle>
            <DialogCloseButton />
          </DialogHeader>
          <DialogBody>
            <DialogDescription>{t(description)}</DialogDescription>
            <ul className="exit-guard-dialog__unsaved">
              {unsaved.map((description) => (
                <li key={description}>{description}</li>
              ))}
            </ul>
            <p className="exit-guard-dialog__hint">{t('accountUi.common.exitGuard.hint')}</p>
          </DialogBody>
          <DialogFooter>
            <Button size="sm" onClick={() => close('cancel')}>
              {t('accountUi.common.exitGuard.cancel')}
            </Button>
            <Button size="sm" variant="danger" onClick={() => close('discard')}>
              {t('accountUi.common.exitGuard.discard')}
            </Button>
            <Button size="sm" variant="primary" data-autofocus onClick={() => close('save')}>
              {t('accountUi.common.exitGuard.saveAndContinue')}
            </Button>
          </DialogFooter>
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}
