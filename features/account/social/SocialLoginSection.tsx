/*
 * Shows the sign-in buttons of Google and Apple and takes a credential from the provider to the
 * service. `useSocialLogin` is held at the top, so its error and its pending sign-in survive the
 * change between the buttons and the consent. In a browser each provider is set up in an effect
 * and hands its credential to `login.submit`. If that leaves a sign-in pending, the consent takes
 * the place of the buttons until it is confirmed or cancelled. On a desktop host the buttons only
 * open the system's browser.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { TermsConsent } from '#features/account/sign-in/agreements.tsx'
import type { SocialCredential } from '#services/auth/api/sessionCalls.ts'
import { isDesktopHost, isNativeShell } from '#services/config/shell.ts'
import { useSignInMethods } from '#services/config/signInMethods.ts'
import { noteSignInStarted } from '#services/auth/session/handoffLink.ts'
import { openExternalUrl } from '#services/links/openLinks.ts'
import { resolveOperationsUrl } from '#services/config/resolveOperationsUrl.ts'
import { NonceFetchError, NonceInvalidError } from './createNonceManager.ts'
import { AppleMark, GoogleMark } from './marks.tsx'
import {
  createAppleSignIn,
  mountGoogleSignInButton,
  SignInCancelledError,
  type AppleSignIn,
} from './providerButtons.ts'
import { SOCIAL_LOGIN_FAILED, useSocialLogin } from './useSocialLogin.ts'

/**
 * Used when the host has no width yet, for example inside something that is not displayed.
 */
const FALLBACK_WIDTH = 320
const OPENED_TOAST_MS = 6000

/**
 * A missing nonce can be fetched again, so it comes with a retry button. Any other setup failure
 * gets a line of text only.
 */
type SetupFailure = 'sdk' | 'nonce'

interface SocialLoginSectionProps {
  onSuccess: () => void
  disabled?: boolean
}

/** The buttons of Google and Apple, as far as the service has them. */
export function SocialLoginSection({ onSuccess, disabled = false }: SocialLoginSectionProps) {
  const { google, apple } = useSignInMethods()
  const login = useSocialLogin({ onSuccess })
  // The return stands below the hooks, which have to run in the same order on every render.
  if (isNativeShell() || (!google && !apple)) return null
  if (login.pending) return <Consent login={login} provider={login.pending.provider} />
  return <Providers login={login} isDisabled={disabled || login.busy} />
}

type Login = ReturnType<typeof useSocialLogin>

/**
 * Sets up whichever providers are configured and shows one error at a time. An error of the
 * sign-in hides one of the setup, because it answers what the user has just done.
 */
function Providers({ login, isDisabled }: { login: Login; isDisabled: boolean }) {
  const { t } = useI18n()
  const { google, apple } = useSignInMethods()
  const [failure, setFailure] = useState<SetupFailure>()
  // Counted up by a retry. For Google it is the key, so the component is mounted anew and forgets
  // its failure. For Apple it is a dependency of the effect, which runs again.
  const [attempt, setAttempt] = useState(0)
  const fail = (error: unknown) => setFailure(error instanceof NonceFetchError ? 'nonce' : 'sdk')
  const isDesktop = isDesktopHost()
  const provider = { login, isDisabled, attempt, fail }
  // The login's error is cleared as well, since it would hide a setup failure of the new attempt.
  const retry = () => {
    setFailure(undefined)
    login.setError('')
    setAttempt(attempt + 1)
  }
  return (
    <div className="social-login">
      {google &&
        (isDesktop ? (
          <DesktopButton provider="google" {...provider} />
        ) : (
          <Google key={attempt} {...provider} {...google} />
        ))}
      {apple && (isDesktop ? <DesktopButton provider="apple" {...provider} /> : <Apple {...provider} {...apple} />)}
      {failure === 'sdk' && !login.error && <ErrorLine>{t('configUi.auth.social.unavailable')}</ErrorLine>}
      {failure === 'nonce' && !login.error && (
        <ErrorLine>
          {t('configUi.auth.social.nonceFailed')}{' '}
          <Button size="sm" onClick={retry}>
            {t('configUi.auth.social.retry')}
          </Button>
        </ErrorLine>
      )}
      {login.error && <ErrorLine>{login.error}</ErrorLine>}
    </div>
  )
}

interface ProviderProps {
  login: Login
  isDisabled: boolean
  attempt: number
  /**
   * Takes failures of the setup only. A sign-in that goes wrong is reported through
   * `login.setError`.
   */
  fail: (error: unknown) => void
}

function Google({ login, isDisabled, fail, clientId }: ProviderProps & { clientId: string }) {
  const { locale } = useI18n()
  const host = useRef<HTMLDivElement>(null)
  // An effect event sees the latest `login` without being a dependency. Otherwise a new `login`
  // object would tear down Google's button and draw it again.
  const submit = useEffectEvent((credential: SocialCredential) => void login.submit(credential))
  const [hasFailed, setFailed] = useState(false)
  const showFailure = useEffectEvent((error: unknown) => {
    setFailed(true)
    fail(error)
  })
  // Mounting is asynchronous, so the cleanup can run first. `isCurrent` is false by then, and a
  // button that arrives late is removed at once instead of being kept. A change of language also
  // ends in a new button.
  useEffect(() => {
    let isCurrent = true
    let dispose = () => {}
    mountGoogleSignInButton(host.current!, {
      clientId,
      locale,
      theme: 'outline',
      width: host.current!.clientWidth || FALLBACK_WIDTH,
      onCredential: (credential) => submit(credential),
      // A nonce can also fail long after the mounting, when it is renewed. This takes the same
      // path as a failed start.
      onNonceError: (error) => showFailure(error),
    }).then(
      (mounted) => (isCurrent ? (dispose = mounted) : mounted()),
      (error) => isCurrent && showFailure(error),
    )
    return () => {
      isCurrent = false
      dispose()
    }
  }, [clientId, locale])
  // Google draws the content, so there is no `disabled` to set. `inert` keeps clicks and focus
  // away instead.
  return <div ref={host} className="social-login__google" hidden={hasFailed} inert={isDisabled} />
}

function Apple({ login, isDisabled, attempt, fail, clientId, redirectUri }: ProviderProps & AppleSettings) {
  const { t } = useI18n()
  // A ref is enough, since the handle is read on a click and never rendered.
  const handle = useRef<AppleSignIn>(undefined)
  const showFailure = useEffectEvent(fail)
  useEffect(() => {
    let isCurrent = true
    createAppleSignIn({ clientId, redirectUri, onNonceError: (error) => showFailure(error) }).then(
      (created) => (isCurrent ? (handle.current = created) : created.dispose()),
      (error) => isCurrent && showFailure(error),
    )
    // The handle is cleared too, so that a click before the next one is ready does not reach a
    // disposed one.
    return () => {
      isCurrent = false
      handle.current?.dispose()
      handle.current = undefined
    }
  }, [clientId, redirectUri, attempt])

  async function signIn(): Promise<void> {
    // Reached while the setup is still running as well as after it has failed.
    if (!handle.current) return login.setError(t('configUi.auth.social.unavailable'))
    login.setError('')
    try {
      await login.submit(await handle.current.signIn())
    } catch (error) {
      // The old message was cleared above, so closing the window leaves the section without one.
      if (error instanceof SignInCancelledError) return
      // The failed call has already asked for a new nonce, so this message can send the user to
      // another try.
      const isOld = error instanceof NonceInvalidError
      login.setError(t(isOld ? 'configUi.auth.social.errors.nonceInvalid' : SOCIAL_LOGIN_FAILED))
    }
  }
  return (
    <Button fullWidth size="lg" disabled={isDisabled} icon={<AppleMark />} onClick={() => void signIn()}>
      {t('configUi.auth.social.apple')}
    </Button>
  )
}

interface AppleSettings {
  clientId: string
  redirectUri: string
}

/** The desktop's page loads no scripts of others, so the sign-in happens in the system's browser. */
function DesktopButton({ provider, login, isDisabled }: ProviderProps & { provider: 'google' | 'apple' }) {
  // The address is the same for both providers. `provider` decides only the mark and the label,
  // and the choice is made again in the browser.
  const { t } = useI18n()
  async function open(): Promise<void> {
    login.setError('')
    // Noted before the browser is asked to open, so the note is in place by the time anything can
    // come back from there.
    noteSignInStarted()
    const isOpened = await openExternalUrl(resolveOperationsUrl('/app/?login=1&for=desktop'))
    if (isOpened) notify.info(t('configUi.auth.social.desktopOpened'), OPENED_TOAST_MS)
    else login.setError(t('configUi.auth.social.desktopOpenFailed'))
  }
  return (
    <Button
      fullWidth
      size="lg"
      disabled={isDisabled}
      icon={provider === 'google' ? <GoogleMark /> : <AppleMark />}
      onClick={() => void open()}
    >
      {t(`configUi.auth.social.${provider}`)}
    </Button>
  )
}

/**
 * Asks a newcomer to agree before an account is created. The button stays active without the tick,
 * so that a press can tell what is lacking. While the confirmation runs, cancelling is locked.
 */
function Consent({ login, provider }: { login: Login; provider: 'google' | 'apple' }) {
  const { t } = useI18n()
  const name = t(provider === 'apple' ? 'configUi.auth.social.providerApple' : 'configUi.auth.social.providerGoogle')
  return (
    <div className="social-login" role="group" aria-label={t('configUi.auth.social.consentTitle')}>
      <strong>{t('configUi.auth.social.consentTitle')}</strong>
      <p>{t('configUi.auth.social.consentBody', { provider: name })}</p>
      <TermsConsent checked={login.agreed} onChange={(event) => login.setAgreed(event.target.checked)} />
      {login.error && <ErrorLine>{login.error}</ErrorLine>}
      <Button variant="primary" fullWidth loading={login.busy} onClick={() => void login.confirmConsent()}>
        {t('configUi.auth.social.consentAgree')}
      </Button>
      <Button fullWidth disabled={login.busy} onClick={() => login.cancelConsent()}>
        {t('configUi.auth.social.consentCancel')}
      </Button>
    </div>
  )
}
