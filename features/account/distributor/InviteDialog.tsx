/*
 * Shows the programme's terms, the user's own invite code and link, and a button to the
 * programme's page. The frame and the button are the same for everyone, signed in or not.
 * `Invitation` fills the body and picks one text or the copy buttons from the sign-in and the
 * affiliate record.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { SettingItem } from '#app/kit/settings/SettingItem.tsx'
import { toastCopied, toastCopyFailed } from '#app/kit/toast/commonToasts.ts'
import { AFFILIATE_TERMS, useAffiliateAccess, visitAffiliatePage } from '#features/account/affiliate.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { buildInviteLink } from '#services/links/siteLinks.ts'

export function InviteDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { t } = useI18n()
  return (
    <TitledDialog
      open={open}
      onOpenChange={onClose}
      size="sm"
      title={t('shellUi.invite.title')}
      description={t('shellUi.invite.rules', {
        rate: AFFILIATE_TERMS.commissionPercent,
        months: AFFILIATE_TERMS.durationMonths,
      })}
    >
      <DialogBody>
        <Invitation />
      </DialogBody>
      <DialogFooter>
        <Button variant="primary" onClick={() => void visitAffiliatePage()}>
          {t('shellUi.invite.openCenter')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}

/**
 * The order of the checks matters: each one rules out a state, until a record with a code is left
 * for the part below.
 */
function Invitation() {
  const { t } = useI18n()
  const isLoggedIn = useAuthStore((state) => state.isLoggedIn)
  const access = useAffiliateAccess()
  // Comes first because a visitor's access state is `idle`, which would otherwise reach the
  // loading text.
  if (!isLoggedIn) return t('shellUi.invite.loginNote')
  if (access.state === 'staff') return null
  if (access.state === 'disabled') return t('shellUi.invite.unavailable')
  if (access.state === 'error') {
    return (
      <SettingItem label={t('shellUi.invite.loadFailed')}>
        <Button onClick={access.reload}>{t('configUi.common.refresh')}</Button>
      </SettingItem>
    )
  }
  // Besides covering the remaining states, this narrows the type, so that `inviteCode` can be read
  // below.
  if (access.state !== 'ready') return t('shellUi.invite.loading')
  // An account can be ready before it has a code. Stopping here keeps a link from being built out
  // of an empty one.
  if (!access.inviteCode) return t('configUi.distributor.inviteCodeNotReady')

  const link = buildInviteLink(access.inviteCode)
  // The subject picks the toast's text: `code` leads to `codeCopyLabel` or `codeCopyFailHint`. A
  // new subject needs both keys.
  async function copy(subject: 'code' | 'link', text: string): Promise<void> {
    try {
      // The browser may refuse access to the clipboard, which rejects the promise. The success
      // toast therefore waits for it.
      await navigator.clipboard.writeText(text)
      toastCopied(t(`shellUi.invite.${subject}CopyLabel`))
    } catch {
      toastCopyFailed(t(`shellUi.invite.${subject}CopyFailHint`))
    }
  }
  return (
    <>
      <SettingItem label={t('shellUi.invite.myCodeAria')} description={access.inviteCode}>
        <Button onClick={() => void copy('code', access.inviteCode)}>{t('shellUi.invite.copyCode')}</Button>
      </SettingItem>
      <SettingItem label={t('shellUi.invite.linkCopyLabel')} description={link}>
        <Button onClick={() => void copy('link', link)}>{t('shellUi.invite.copyLink')}</Button>
      </SettingItem>
      <p className="ks-setting-note">{t('shellUi.invite.codeHint')}</p>
    </>
  )
}
