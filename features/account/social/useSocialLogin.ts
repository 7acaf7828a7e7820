/*
 * Keeps the state of a sign-in with a social token. submit sends the credential without consent;
 * if the answer asks for consent, the credential waits in pending until confirmConsent sends it
 * again with consent or cancelConsent drops it. Both ways go through send, which also handles
 * errors, the success toast and onSuccess.
 */
import { useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { loginWithSocial } from '#services/auth/actions/accountActions.ts'
import type { SocialCredential } from '#services/auth/api/sessionCalls.ts'

export const SOCIAL_LOGIN_FAILED = 'configUi.auth.social.failed'

const ERROR_KEYS: Record<string, string> = {
  SOCIAL_TOKEN_INVALID: 'configUi.auth.social.errors.nonceInvalid',
  SOCIAL_LOGIN_UNAVAILABLE: 'configUi.auth.social.unavailable',
}

/** Turns a provider's token into a session. A newcomer's token waits while they read what they agree to. */
export function useSocialLogin({ onSuccess }: { onSuccess: () => void }) {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const [pending, setPending] = useState<SocialCredential>()
  const [agreed, setAgreed] = useState(false)

  async function send(credential: SocialCredential, acceptLegal: boolean): Promise<void> {
    setBusy(true)
    setError('')
    const result = await loginWithSocial(credential, { acceptLegal })
    setBusy(false)
    // Parks the credential only after the first attempt. If the same code comes back once consent
    // was sent, it falls through to the error below instead of asking again.
    if (!result.success && result.errorCode === 'LEGAL_CONSENT_REQUIRED' && !acceptLegal) return setPending(credential)
    setPending(undefined)
    if (!result.success) {
      // A listed code wins over the service's own text. An unlisted one shows result.error, or the
      // general failure text if that is empty.
      const key = ERROR_KEYS[result.errorCode ?? '']
      return setError(key ? t(key) : result.error || t(SOCIAL_LOGIN_FAILED))
    }
    setAgreed(false)
    notify.success(t('configUi.auth.status.loginSuccess'))
    onSuccess()
  }

  return {
    busy,
    error,
    setError,
    pending,
    agreed,
    setAgreed,
    submit: (credential: SocialCredential) => send(credential, false),
    async confirmConsent(): Promise<void> {
      if (!pending) return
      if (agreed) await send(pending, true)
      else setError(t('configUi.auth.social.consentMustAgree'))
    },
    cancelConsent(): void {
      setPending(undefined)
      setAgreed(false)
      setError('')
    },
  }
}
