// The pages to which WeChat sends a browser back, and the one that begins a sign-in for the desktop client.
import { useEffect, useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { tabStore } from '#app/platform/browserStores.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isDesktopHandoffReturn, WECHAT_PATHS } from '#packages/core/wire/identities.ts'
import { completeWechatLink, completeWechatLogin, loginWithWechat } from '#services/auth/actions/wechatActions.ts'
import {
  APP_PATH,
  WECHAT_LINK_PENDING_KEY,
  WECHAT_OAUTH_PENDING_KEY,
  WECHAT_OAUTH_RETURN_TO_KEY,
  type WechatFlow,
} from '#services/auth/api/wechatCalls.ts'
import { takeLeftAddress } from '#services/auth/leftAddress.ts'
import { AuthCard, AuthCardLink } from './AuthCard.tsx'
import { handOffToDesktopClient, resolveWechatCallbackLanding, sanitizeReturnPath } from './wechatRoundTrip.ts'
import { takeRelayResume } from './relay/wechatRelayLogin.ts'
import { WECHAT_DESKTOP_HANDOFF_KEY } from './wechatSteps.ts'

/**
 * What the callback card shows. A message marks a failure and is already translated, while title
 * is a translation key. isLink and handoff choose which link stands below.
 */
interface CallbackState {
  title: string
  message?: string
  isLink?: boolean
  handoff?: 'sent' | 'failed'
}

/** WeChat's code works once, and React may run an effect twice. */
let hasBegun = false

export function WechatOAuthCallbackPage({ flow = 'website' }: { flow?: WechatFlow }) {
  const { t } = useI18n()
  const [state, show] = useState<CallbackState>({ title: 'accountUi.auth.callback.completing' })
  useEffect(() => {
    // The flag lives in the module and is shared with DesktopWechatLoginPage. Nothing resets it,
    // so only a new page load can begin again.
    if (hasBegun) return
    hasBegun = true
    void finishRoundTrip(flow, show)
  }, [flow])
  const { title, message, isLink, handoff } = state
  // handoff is looked at before message, because after a failed handoff the sign-in itself has
  // worked: the link then continues on the web instead of going back to the login.
  return (
    <AuthCard mark={message ? '!' : '✓'} title={t(title)}>
      <p role={message ? 'alert' : 'status'}>{message ?? t('accountUi.auth.callback.keepOpen')}</p>
      {handoff === 'sent' && (
        <>
          <p>{t('accountUi.auth.callback.reopenHint')}</p>
          <Button onClick={() => void handOffToDesktopClient()}>{t('accountUi.auth.callback.reopenClient')}</Button>
        </>
      )}
      {handoff ? (
        <AuthCardLink href={APP_PATH}>{t('accountUi.auth.callback.continueOnWeb')}</AuthCardLink>
      ) : message && isLink ? (
        <AuthCardLink href={WECHAT_PATHS.link}>{t('accountUi.auth.link.title')}</AuthCardLink>
      ) : (
        message && <AuthCardLink href={APP_PATH}>{t('accountUi.auth.callback.backToLogin')}</AuthCardLink>
      )}
    </AuthCard>
  )
}

export function WechatOfficialOAuthCallbackPage() {
  return <WechatOAuthCallbackPage flow="official" />
}

async function finishRoundTrip(flow: WechatFlow, show: (state: CallbackState) => void): Promise<void> {
  const query = new URLSearchParams(location.search)
  // A value of only spaces becomes an empty string and counts as missing.
  const [code, returned] = [query.get('code')?.trim(), query.get('state')?.trim()]
  if (!code || !returned) {
    const message = t('accountUi.auth.callback.missingParams')
    return show({ title: 'accountUi.auth.callback.incomplete', message })
  }
  // Both journeys come back to the same page, and this flag tells a link from a sign-in. It has to
  // be read before the code is spent, because the code works once.
  if (tabStore.get(WECHAT_LINK_PENDING_KEY)) return finishLink(code, returned, flow, show)

  const { success, error, wechatPending = false, returnTo } = await completeWechatLogin(code, returned, flow)
  if (!success) {
    const message = error || t('accountUi.auth.callback.authFailed')
    return show({ title: 'accountUi.auth.callback.failed', message })
  }
  const left = takeLeftAddress()
  const carried = resolveWechatCallbackLanding(returnTo, wechatPending)
  // The left address counts only when the round trip carried nothing more specific than APP_PATH.
  // If carried is APP_PATH and left is /notes, the landing is /notes; if carried is /files, /files
  // stays.
  const landing = carried === APP_PATH ? (left ?? carried) : carried
  const isForDesktop = isDesktopHandoffReturn(landing)
  // With a pending binding the question about another account comes first. The desktop handoff is
  // therefore only noted in the tab, and the browser goes on to the landing, where
  // WechatBindPromptModal can find the pending flag.
  if (wechatPending) {
    tabStore.set(WECHAT_OAUTH_PENDING_KEY, '1')
    tabStore.set(WECHAT_OAUTH_RETURN_TO_KEY, landing)
    if (isForDesktop) tabStore.set(WECHAT_DESKTOP_HANDOFF_KEY, '1')
  } else if (isForDesktop) {
    // Shown before the wait, so the card tells what is happening while the client is being opened.
    show({ title: 'accountUi.auth.callback.successOpening' })
    if (await handOffToDesktopClient()) {
      return show({ title: 'accountUi.auth.callback.successOpening', handoff: 'sent' })
    }
    const message = t('accountUi.auth.callback.handoffFailedDetail')
    return show({ title: 'accountUi.auth.callback.handoffFailed', message, handoff: 'failed' })
  }
  // The line below moves the topmost window, so a page running in a frame doesn't open the landing
  // inside it. Replacing also keeps the used code's address out of the history.
  show({ title: 'accountUi.auth.callback.successReturning' })
  ;(window.top ?? window).location.replace(landing)
}

async function finishLink(
  code: string,
  returned: string,
  flow: WechatFlow,
  show: (state: CallbackState) => void,
): Promise<void> {
  // Removed before the request, so that after a failure the next ordinary sign-in in this tab
  // isn't taken for a link.
  tabStore.remove(WECHAT_LINK_PENDING_KEY)
  show({ title: 'accountUi.auth.link.linking', isLink: true })
  const { success, error, returnTo } = await completeWechatLink(code, returned, flow)
  if (!success) {
    const message = error || t('accountUi.auth.callback.authFailed')
    return show({ title: 'accountUi.auth.link.failed', message, isLink: true })
  }
  const path = sanitizeReturnPath(returnTo)
  // A return path that begins with the link page is kept with its query. Any other becomes the
  // link page with done=1, which WechatLinkPage shows as success.
  const linkPage = path.startsWith(WECHAT_PATHS.link) ? path : `${WECHAT_PATHS.link}?done=1`
  // A relay sign-in waiting to resume takes precedence over the link page.
  location.replace(takeRelayResume(Date.now()) ?? linkPage)
}

/** Goes to WeChat at once. The desktop's sign-in window begins here, and so can the system's browser. */
export function DesktopWechatLoginPage() {
  const { t } = useI18n()
  const [message, setMessage] = useState<string>()
  useEffect(() => {
    if (hasBegun) return
    hasBegun = true
    // Set before leaving, so that the mark is already in the tab when the browser goes to WeChat.
    tabStore.set(WECHAT_DESKTOP_HANDOFF_KEY, '1')
    void leaveForWechat().then(setMessage)
  }, [])
  // Goes past hasBegun on purpose, since that guards only the automatic start. Clearing the
  // message brings back the redirecting text and hides the retry button during the new attempt.
  const retry = () => {
    setMessage(undefined)
    void leaveForWechat().then(setMessage)
  }
  return (
    <AuthCard
      mark="→"
      title={t(message === undefined ? 'accountUi.auth.desktop.redirecting' : 'accountUi.auth.desktop.notStarted')}
    >
      <p role={message === undefined ? 'status' : 'alert'}>{message ?? t('accountUi.auth.desktop.scanHint')}</p>
      {message !== undefined && <Button onClick={retry}>{t('accountUi.auth.desktop.retry')}</Button>}
      <AuthCardLink href={APP_PATH}>{t('accountUi.auth.desktop.usePasswordLogin')}</AuthCardLink>
    </AuthCard>
  )
}

/** Resolves to why the page hasn't left, or to undefined while it is leaving. */
async function leaveForWechat(): Promise<string | undefined> {
  try {
    // Failure comes in two forms, an answer without success and a thrown error. Both become text
    // for the card, with a fallback when the error itself has none.
    const { success, error } = await loginWithWechat()
    return success ? undefined : error || t('accountUi.auth.desktop.startFailedRetry')
  } catch (failure) {
    return messageOf(failure) || t('accountUi.auth.desktop.startFailedNetwork')
  }
}
