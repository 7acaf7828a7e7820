import { useI18n } from '#app/i18n/useI18n.ts'
import { Dialog, DialogPortal } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import { DialogCloseButton, DialogHeader, DialogTitle } from '#app/kit/dialog/dialogParts.tsx'
import { useAppStore } from '#state/workspace/AppStore.ts'

export function AccountModal() {
  const { t } = useI18n()
  const setVisible = useAppStore((state) => state.setAccountModalVisible)
  return (
    <Dialog open onOpenChange={setVisible}>
      <DialogPortal>
        <DialogContent size="sm">
          <DialogHeader>
            <DialogTitle>{t('miscUi.appShell.accountCenter')}</DialogTitle>
            <DialogCloseButton />
          </DialogHeader>
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}
