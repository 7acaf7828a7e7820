/*
 * Builds an invitation link, checks it, copies it and confirms with a toast and a label that
 * changes for two seconds.
 */
import { Check } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { toastCopied, toastCopyFailed } from '#app/kit/toast/commonToasts.ts'
import { copyTextToClipboard } from '#app/platform/copyTextToClipboard.ts'
import { useAffiliateAccess } from '#features/account/affiliate.ts'
import { buildInviteLink } from '#services/links/siteLinks.ts'
import { isSafeShareLink } from './isSafeShareLink.ts'

const COPIED_MS = 2000

/** Copies the link by which others join, with the user's invitation code if there is one. */
export function InviteLinkButton() {
  const { t } = useI18n()
  const access = useAffiliateAccess()
  // A count and not a flag, so that each copy restarts the timer: a second one after 1.5 seconds
  // changes 1 to 2, the cleanup drops the first timer, and the label holds until 3.5 seconds.
  const [copies, setCopies] = useState(0)
  useEffect(() => {
    if (copies === 0) return undefined
    const timer = setTimeout(() => setCopies(0), COPIED_MS)
    return () => clearTimeout(timer)
  }, [copies])

  async function copy(): Promise<void> {
    const link = buildInviteLink(access.state === 'ready' ? access.inviteCode : '')
    // The check runs first, so a refused link never reaches the clipboard. Both failures end in
    // the same toast and leave the label as it is.
    if (!isSafeShareLink(link) || !(await copyTextToClipboard(link))) return toastCopyFailed()
    toastCopied(t('drillUi.board.invite.linkLabel'))
    setCopies((count) => count + 1)
  }

  const isCopied = copies > 0
  return (
    <Button size="sm" icon={isCopied && <Icon icon={Check} size="sm" />} aria-live="polite" onClick={() => void copy()}>
      {t(isCopied ? 'drillUi.board.invite.copied' : 'drillUi.board.invite.call')}
    </Button>
  )
}
