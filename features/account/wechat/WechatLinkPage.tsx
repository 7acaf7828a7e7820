/*
 * Picks one card by the address and the state of the session: link done, session still restoring,
 * nobody signed in, already bound, or ready to start. The order of these checks matters, as each
 * relies on the earlier ones having failed. StartLink then begins the round trip and shows why it
 * couldn't.
 */
import { useState, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { ownEmailOf } from '#packages/core/wire/identities.ts'
import { startWechatLink } from '#services/auth/actions/wechatActions.ts'
import type { AuthUser } from '#services/auth/api/authReplies.ts'
import { APP_PATH } from '#services/auth/api/wechatCalls.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { isWechatBrowser } from '#services/config/shell.ts'
import { AuthCard, AuthCardLink } from './AuthCard.tsx'

const PHONE = /Android|iPhone|iPad|iPod|Mobile/

/** Links WeChat to the signed-in account. */
export function WechatLinkPage() {
  const { t } = useI18n()
  const user = useAuthStore((state) => (state.isLoggedIn ? state.user : null))
  const isRestoring = useAuthStore((state) => state.isRestoring)
  const back = <AuthCardLink href={APP_PATH}>{t('accountUi.auth.link.backToApp')}</AuthCardLink>
  // Takes translation keys for the title and finished nodes for the body.
  const card = (mark: '✓' | '→', body: ReactNode, title = 'accountUi.auth.link.title') => (
    <AuthCard mark={mark} title={t(title)}>
      {body}
    </AuthCard>
  )
  const text = (key: string, link: ReactNode = back) => (
    <>
      <p>{t(key)}</p>
      {link}
    </>
  )
  // Comes before the look at the session, so a browser returning from a finished link sees the
  // success even while the session is still being restored.
  if (new URLSearchParams(location.search).get('done') === '1') {
    return card('✓', text('accountUi.auth.link.doneBody'), 'accountUi.auth.link.doneTitle')
  }
  // A user who is already known skips the waiting card, even if restoring goes on.
  if (isRestoring && !user) return card('→', <p role="status">{t('accountUi.auth.link.checking')}</p>)
  // Restoring is over by here, so a missing user really means signed out and not merely unknown
  // yet.
  if (!user) {
    const toLogin = <AuthCardLink href={`${APP_PATH}?login=1`}>{t('accountUi.auth.link.goLogin')}</AuthCardLink>
    return card('→', text('accountUi.auth.link.needLogin', toLogin))
  }
  if (user.wechatBound) return card('✓', text('accountUi.auth.link.alreadyBound'))
  return card('→', <StartLink user={user} back={back} />)
}

function StartLink({ user, back }: { user: AuthUser; back: ReactNode }) {
  const { t } = useI18n()
  const [isStarting, setStarting] = useState(false)
  const [error, setError] = useState<string>()
  async function start(): Promise<void> {
    setError(undefined)
    setStarting(true)
    const result = await startWechatLink()
    // Leaves isStarting set, so after a success the button stays disabled and can't begin a second
    // link.
    if (result.success) return
    setStarting(false)
    setError(result.error || t('accountUi.auth.link.failed'))
  }
  // A phone outside WeChat's own browser gets a hint in place of the button. WeChat's browser on a
  // phone, and any browser whose user agent doesn't match PHONE, get the button.
  return (
    <>
      <p>{t('accountUi.auth.link.description', { account: accountLabelOf(user) })}</p>
      <p>{t('accountUi.auth.link.mergeHint')}</p>
      {PHONE.test(navigator.userAgent) && !isWechatBrowser() ? (
        <p>{t('accountUi.auth.link.mobileHint')}</p>
      ) : (
        <Button variant="primary" disabled={isStarting} onClick={() => void start()}>
          {t(isStarting ? 'accountUi.auth.link.starting' : 'accountUi.auth.link.start')}
        </Button>
      )}
      {error && <p role="alert">{error}</p>}
      {back}
    </>
  )
}

/** By what its owner knows the account best. A placeholder's address means nothing to anybody. */
export function accountLabelOf(user: AuthUser): string {
  const { phone, username, nickname } = user
  // Takes the first text that isn't blank, in this order. With a phone of two spaces, no own email
  // and the nickname Ann, the result is Ann. If all are blank it is an empty string.
  return [phone, ownEmailOf(user), nickname, username].find((text) => text?.trim()) ?? ''
}
