/*
 * Lists the documents that still need the user's consent and sends one acceptance for each when
 * the user agrees. The requests run in order, each only while the account that pressed the button
 * is still signed in, and onAccepted follows only after the last of them. A failure shows an error
 * line and has the policy read again, so that a further attempt can work with the documents that
 * the consent prop then brings.
 */
import { useState } from 'react'
import { refreshPolicy } from '#agent/service/agentPolicy.ts'
import { consentApi } from '#agent/service/consentApi.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { SiteLink } from '#app/kit/button/SiteLink.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import type { AgentCapabilities } from '#packages/core/agent/AgentCapabilities.ts'
import { captureAccountScope, isAccountScopeCurrent } from '#services/auth/accountScope.ts'
import './AgentConsentDialog.css'

interface AgentConsentDialogProps {
  /** Absent after signing out, which closes the dialog. */
  consent: AgentCapabilities['consent']
  open: boolean
  onClose: () => void
  onAccepted: () => void
}

/** Asks the user to accept that questions are sent to another machine. */
export function AgentConsentDialog({ consent, open, onClose, onAccepted }: AgentConsentDialogProps) {
  const { t } = useI18n()
  const { run, isRunning } = useAction()
  const [hasFailed, setHasFailed] = useState(false)
  // Without consent the list is empty, and the dialog stays closed even if open is true, since it
  // needs at least one document.
  const documents = consent?.documents ?? []

  const accept = () =>
    run(async () => {
      setHasFailed(false)
      // Taken once, before the first request, so that the later checks compare with the account
      // that gave the consent. If there is none, nothing is sent and onAccepted is not called.
      const account = captureAccountScope()
      const isStillAsked = () => account !== undefined && isAccountScopeCurrent(account)
      try {
        // One after the other: if the second of three is refused, the first stays accepted and the
        // third is not sent.
        for (const { kind, version } of documents) if (isStillAsked()) await consentApi.accept(kind, version)
        // Somebody else may have signed in meanwhile, who has accepted nothing.
        if (isStillAsked()) onAccepted()
      } catch {
        setHasFailed(true)
        // The service refuses documents that it has replaced since it named them. The next attempt needs the new ones.
        void refreshPolicy()
      }
    })

  const close = () => {
    // The dialog's own closing comes through here as well as the button, so neither can hide a
    // request whose outcome is still open.
    if (isRunning) return
    setHasFailed(false)
    onClose()
  }

  return (
    <TitledDialog
      open={open && documents.length > 0}
      onOpenChange={close}
      title={t('chartAgent.consent.title')}
      size="sm"
    >
      <DialogBody>
        <p>{t('chartAgent.consent.body')}</p>
        <ul className="agent-consent">
          {documents.map(({ kind, version, url }) => (
            <li key={kind}>
              <SiteLink path={url}>{documentName(kind, t)}</SiteLink>{' '}
              <span>{t('chartAgent.consent.version', { version })}</span>
            </li>
          ))}
        </ul>
        {hasFailed && <ErrorLine>{t('chartAgent.consent.failed')}</ErrorLine>}
      </DialogBody>
      <DialogFooter>
        <Button disabled={isRunning} onClick={close}>
          {t('chartAgent.consent.later')}
        </Button>
        <Button variant="primary" disabled={isRunning} onClick={accept}>
          {t('chartAgent.consent.accept')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}

function documentName(kind: string, t: (key: string) => string): string {
  const key = `chartAgent.consent.document.${kind}`
  const name = t(key)
  // A result equal to the key is taken to mean that this kind has no text, and the general name
  // stands in for it.
  return name === key ? t('chartAgent.consent.document.AI_DATA_PROCESSING') : name
}
