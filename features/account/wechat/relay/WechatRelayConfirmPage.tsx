/*
 * Checks the relay id in the address, shows the signed-in user which device is asking, and sends
 * back a yes or a no. One phase value drives the page: the reply to the inspection moves it to
 * ready, used or expired, and an answer moves it on to an end, or back to ready after some other
 * failure. The card's mark, title and body follow from that phase and the signed-in user. Inside
 * WeChat, a visitor without an account gets the authorization step first, which stores this page's
 * path before it starts the sign-in.
 */
import { useEffect, useEffectEvent, useState, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { AuthCard, AuthCardLink } from '#features/account/wechat/AuthCard.tsx'
import { accountLabelOf } from '#features/account/wechat/WechatLinkPage.tsx'
import { isFlagSet } from '#features/account/wechat/wechatSteps.ts'
import { loginWithWechatOfficial } from '#services/auth/actions/wechatActions.ts'
import { authApi } from '#services/auth/api/authApi.ts'
import { APP_PATH, WECHAT_OAUTH_PENDING_KEY } from '#services/auth/api/wechatCalls.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { isWechatBrowser } from '#services/config/shell.ts'
import { hasErrorCode } from '#services/http/failures.ts'
import { relayErrorText } from './relayErrorText.ts'
import { clearRelayResume, isRelayId, saveRelayResume } from './wechatRelayLogin.ts'

type Phase =
  | 'checking'
  | 'invalid'
  | 'ready'
  | 'confirming'
  | 'done'
  | 'cancelling'
  | 'cancelled'
  | 'used'
  | 'expired'
  | 'error'

/**
 * Phases that are left out, such as ready and cancelled, fall back to the arrow.
 */
const MARKS: Partial<Record<Phase, '✓' | '!'>> = { used: '✓', done: '✓', invalid: '!', expired: '!', error: '!' }
/**
 * Final phases with a fixed text. They need no user, so bodyOf looks here before it asks who is
 * signed in.
 */
const ENDS: Partial<Record<Phase, string>> = {
  invalid: 'miscUi.wechatRelay.pageInvalid',
  expired: 'miscUi.wechatRelay.pageExpired',
  used: 'miscUi.wechatRelay.pageUsed',
  cancelled: 'miscUi.wechatRelay.pageCancelled',
}

/** Asks the owner of a WeChat account whether another device may sign in as them. */
export function WechatRelayConfirmPage() {
  const { t } = useI18n()
  // Read once at the first render, so a later change of the address doesn't swap the relay under
  // an open question.
  const [relayId] = useState(() => new URLSearchParams(location.search).get('r')?.trim() ?? '')
  // A malformed id starts as invalid, and the effect below then sends no request for it.
  const [phase, setPhase] = useState<Phase>(isRelayId(relayId) ? 'checking' : 'invalid')
  const [asking, setAsking] = useState({ device: '', sameNetwork: true })
  const [error, setError] = useState('')
  const user = useAuthStore((state) => (state.isLoggedIn ? state.user : null))
  const isRestoring = useAuthStore((state) => state.isRestoring)
  const device = asking.device || t('miscUi.wechatRelay.deviceFallback')
  const showFailure = (failure: unknown) => setError(relayErrorText(failure, t('miscUi.wechatRelay.failed')))
  const onCheckFailed = useEffectEvent((failure: unknown) => {
    showFailure(failure)
    setPhase('error')
  })

  useEffect(() => {
    // Each change of phase runs this effect again, but only checking may send a request.
    if (phase !== 'checking') return undefined
    let isCurrent = true
    authApi.inspectWechatRelay(relayId).then(
      ({ status, ...found }) => {
        if (!isCurrent) return
        setAsking(found)
        // Any status other than pending and confirmed counts as expired, so an unknown one never
        // shows the buttons.
        setPhase(status === 'pending' ? 'ready' : status === 'confirmed' ? 'used' : 'expired')
      },
      (failure) => isCurrent && onCheckFailed(failure),
    )
    return () => void (isCurrent = false)
  }, [relayId, phase])
  // With a user present the stored way back has served its purpose. Left in place, it could lead a
  // later sign-in here for up to ten minutes.
  useEffect(() => {
    if (user) clearRelayResume()
  }, [user])

  // Runs either answer. Cancel, for example, goes from ready through cancelling to cancelled, and
  // an expired relay ends in cancelled too, while the same failure on Confirm ends in expired.
  async function answer(call: (id: string) => Promise<void>, running: Phase, done: Phase): Promise<void> {
    if (phase !== 'ready') return
    setError('')
    setPhase(running)
    try {
      await call(relayId)
      setPhase(done)
    } catch (failure) {
      // To cancel what has expired is to have cancelled it.
      if (hasErrorCode(failure, 'WECHAT_RELAY_EXPIRED')) return setPhase(done === 'cancelled' ? done : 'expired')
      if (hasErrorCode(failure, 'WECHAT_RELAY_USED')) return setPhase('used')
      showFailure(failure)
      // The question comes back with the error under it, and both buttons work again.
      setPhase('ready')
    }
  }

  function bodyOf(): ReactNode {
    const end = ENDS[phase]
    if (end) return <p role={phase === 'invalid' || phase === 'expired' ? 'alert' : 'status'}>{t(end)}</p>
    if (phase === 'error') return <p role="alert">{error}</p>
    // While the session is being restored a missing user proves nothing yet. Without this wait,
    // somebody who is signed in could be asked to authorize first.
    if (phase === 'checking' || (isRestoring && !user))
      return <p role="status">{t('miscUi.wechatRelay.pageChecking')}</p>
    if (phase === 'done') return <p role="status">{t('miscUi.wechatRelay.pageDoneBody', { device })}</p>
    if (!user && !isWechatBrowser()) return <p role="alert">{t('miscUi.wechatRelay.pageOpenInWechat')}</p>
    if (!user) return <SignInFirst />
    const isBusy = phase !== 'ready'
    return (
      <>
        <p>{t('miscUi.wechatRelay.pageAsk', { device, account: accountLabelOf(user) })}</p>
        {asking.sameNetwork ? (
          <p>{t('miscUi.wechatRelay.pageWarn')}</p>
        ) : (
          <p role="alert">{t('miscUi.wechatRelay.pageOtherNetwork')}</p>
        )}
        <Button
          variant="primary"
          disabled={isBusy}
          onClick={() => void answer(authApi.confirmWechatRelay, 'confirming', 'done')}
        >
          {t(phase === 'confirming' ? 'miscUi.wechatRelay.pageConfirming' : 'miscUi.wechatRelay.pageConfirm')}
        </Button>
        <Button
          variant="ghost"
          disabled={isBusy}
          onClick={() => void answer(authApi.cancelWechatRelay, 'cancelling', 'cancelled')}
        >
          {t('miscUi.wechatRelay.pageCancel')}
        </Button>
        {error && <p role="alert">{error}</p>}
      </>
    )
  }

  return (
    <AuthCard
      mark={MARKS[phase] ?? '→'}
      title={t(phase === 'done' ? 'miscUi.wechatRelay.pageDone' : 'miscUi.wechatRelay.pageTitle')}
    >
      {bodyOf()}
    </AuthCard>
  )
}

function SignInFirst() {
  const { t } = useI18n()
  const [isAuthorizing, setAuthorizing] = useState(false)
  const [error, setError] = useState('')
  async function authorize(): Promise<void> {
    if (isAuthorizing) return
    setAuthorizing(true)
    setError('')
    // Stored before the call, so that the way back exists even if the sign-in leaves this page.
    saveRelayResume(location.pathname + location.search)
    const result = await loginWithWechatOfficial()
    // After a success the button stays disabled, which keeps a second authorization from starting.
    if (result.success) return
    setAuthorizing(false)
    setError(result.error || t('miscUi.wechatRelay.failed'))
  }
  return (
    <>
      <p>{t('miscUi.wechatRelay.pageNeedAuth')}</p>
      <Button variant="primary" disabled={isAuthorizing} onClick={() => void authorize()}>
        {t(isAuthorizing ? 'miscUi.wechatRelay.pageAuthorizing' : 'miscUi.wechatRelay.pageAuthorize')}
      </Button>
      <p>{t('miscUi.wechatRelay.pageFirstTime')}</p>
      {isFlagSet(WECHAT_OAUTH_PENDING_KEY) && (
        <AuthCardLink href={APP_PATH}>{t('accountUi.auth.link.goLogin')}</AuthCardLink>
      )}
      {error && <p role="alert">{error}</p>}
    </>
  )
}
