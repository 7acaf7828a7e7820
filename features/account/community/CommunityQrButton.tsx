/*
 * Puts a button for the chat group's QR code in place and opens the dialog on a click. The
 * dialog's code is loaded lazily, as it is rendered only while open.
 */
import { MessagesSquare } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { LateDialog } from '#app/kit/dialog/LateDialog.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { SHOW_COMMUNITY_TAB } from '#features/account/affiliate.ts'
import { useActiveCommunityQr } from './useActiveCommunityQr.ts'

const CommunityQrDialog = lazyWithRetry(() => import('./CommunityQrDialog.tsx'), 'CommunityQrDialog', {
  displayKey: 'shellUi.communityQr.title',
})

/** The status bar's button. It shows only where there is a picture. */
export function CommunityQrButton() {
  const { t } = useI18n()
  const [isOpen, setOpen] = useState(false)
  // While the dialog is closed, one answer from the service is enough. Opening it flips
  // `keepsFresh`, which restarts the hook's effect and has it ask again at intervals and on window
  // focus. The hook never replaces an address with an empty one, so the open dialog does not
  // vanish.
  const address = useActiveCommunityQr(SHOW_COMMUNITY_TAB, { keepsFresh: isOpen })
  if (!address) return null
  return (
    <>
      <Tooltip content={t('shellUi.communityQr.title')}>
        <IconButton
          size="xs"
          aria-label={t('shellUi.communityQr.title')}
          icon={<Icon icon={MessagesSquare} size="sm" />}
          onClick={() => setOpen(true)}
        />
      </Tooltip>
      {isOpen && (
        <LateDialog screen={CommunityQrDialog} onClose={() => setOpen(false)}>
          <CommunityQrDialog open address={address} onOpenChange={setOpen} />
        </LateDialog>
      )}
    </>
  )
}
