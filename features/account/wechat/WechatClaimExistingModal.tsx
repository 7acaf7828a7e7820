/*
 * Lets a signed-in user with a fresh WeChat account prove that they own an older one, by password
 * or by code. Whether the dialog is open lives in the shared useWechatDialogs store, while the
 * tab's fresh-account flag decides its state after a change of user. The outer component handles
 * both of these, and ClaimDialog holds the form. Success only closes the dialog; dismissing it
 * also clears the flag and announces it with an event.
 */
import { useEffect, useId, useState, type SubmitEvent } from 'react'
import { joinSentences } from '#app/i18n/joinTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { useResendCountdown } from '#app/kit/interaction/useResendCountdown.ts'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { tabStore } from '#app/platform/browserStores.ts'
import { CodeField } from '#features/account/fields/CodeField.tsx'
import { sendCode } from '#services/auth/actions/accountActions.ts'
import { claimExistingWechat } from '#services/auth/actions/wechatActions.ts'
import { WECHAT_FRESH_ACCOUNT_KEY } from '#services/auth/api/wechatCalls.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useWechatDialogs } from './wechatDialogs.ts'
import { WechatTitle } from './WechatTitle.tsx'
import { isFlagSet, WECHAT_PROMPT_DISMISSED_EVENT } from './wechatSteps.ts'

/** Offers the owner of a fresh WeChat account to take it into an account that they have already. */
export function WechatClaimExistingModal() {
  // Undefined while signed out, even if the store still holds a user.
  const userId = useAuthStore((state) => (state.isLoggedIn ? state.user?.id : undefined))
  const isOpen = useWechatDialogs((state) => state.isClaimOpen)
  const close = () => useWechatDialogs.setState({ isClaimOpen: false })
  // A sign-out closes it, and the next sign-in reads the flag again.
  useEffect(() => {
    // The work is in the cleanup, so it runs when this user goes or another id replaces it, and
    // not when the first id arrives.
    if (userId) return () => useWechatDialogs.setState({ isClaimOpen: isFlagSet(WECHAT_FRESH_ACCOUNT_KEY) })
    return undefined
  }, [userId])
  // The key gives another user a new dialog, so no typed account, password or code carries over
  // from the one before.
  return userId && isOpen ? <ClaimDialog key={userId} onClose={close} /> : null
}

type Method = 'password' | 'code'

function ClaimDialog({ onClose }: { onClose: () => void }) {
  const { t } = useI18n()
  // Ties the submit button in the footer to the form, which it lies outside of.
  const formId = useId()
  const isLoading = useAuthStore((state) => state.isLoading)
  const countdown = useResendCountdown()
  const [method, setMethod] = useState<Method>('password')
  const [account, setAccount] = useState('')
  const [password, setPassword] = useState('')
  const [code, setCode] = useState('')
  const [isSending, setSending] = useState(false)
  const [error, setError] = useState<string>()
  const byCode = method === 'code'
  // A password is compared untrimmed, because spaces can be part of it. A password of one space
  // counts as given, while a code or an account of one space doesn't.
  const isGiven = account.trim() !== '' && (byCode ? code.trim() !== '' : password !== '')

  function dismiss(): void {
    // While a claim is running the dialog can't be closed, so its result still has a place to
    // appear.
    if (isLoading) return
    // The flag goes before the event, so that listeners find it cleared and a later change of user
    // doesn't open the dialog again.
    tabStore.remove(WECHAT_FRESH_ACCOUNT_KEY)
    onClose()
    window.dispatchEvent(new Event(WECHAT_PROMPT_DISMISSED_EVENT))
  }

  async function send(): Promise<void> {
    // Does nothing during a send, during the countdown or without an account. The countdown is
    // what holds back a second code after a successful one.
    if (isSending || countdown.remaining > 0 || !account.trim()) return
    setSending(true)
    const result = await sendCode(account.trim(), 'login')
    setSending(false)
    // Starts only after a success, so a failed send can be repeated at once.
    if (result.success) countdown.start()
    // A success also clears the message of an earlier failure.
    setError(result.success ? undefined : result.error || t('accountUi.auth.claim.failed'))
  }

  async function submit(event: SubmitEvent): Promise<void> {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // Repeats the button's conditions, so a submit that comes some other way sends nothing while a
    // claim runs or a field is blank.
    if (isLoading || !isGiven) return
    setError(undefined)
    // Sends only the secret of the chosen method. The other field may still hold text, because
    // switching the method doesn't empty it.
    const result = await claimExistingWechat(account, byCode ? { code } : { password })
    // Calls onClose and not dismiss, so a successful claim doesn't send the dismissed event. A
    // failure keeps the dialog open with what was typed.
    if (result.success) onClose()
    else setError(result.error || t('accountUi.auth.claim.failed'))
  }

  // Built here because the countdown and the sending state belong to this dialog; CodeField just
  // places it. With 12 seconds remaining it is disabled and its label gets 12, and at 0 it offers
  // to send again.
  const sendButton = (
    <Button
      size="lg"
      loading={isSending}
      disabled={isLoading || countdown.remaining > 0 || !account.trim()}
      onClick={() => void send()}
    >
      {countdown.remaining > 0
        ? t('accountUi.auth.claim.resendIn', { seconds: countdown.remaining })
        : t('accountUi.auth.claim.sendCode')}
    </Button>
  )
  return (
    <TitledDialog
      open
      onOpenChange={dismiss}
      size="sm"
      title={<WechatTitle badge={t('accountUi.auth.claim.badge')}>{t('accountUi.auth.claim.title')}</WechatTitle>}
      description={t('accountUi.auth.claim.description')}
      closeLabel={t('accountUi.auth.claim.close')}
    >
      <DialogBody>
        <form id={formId} className="wechat-claim" noValidate onSubmit={(event) => void submit(event)}>
          <p>{joinSentences(t('accountUi.auth.claim.hint'), t('accountUi.auth.claim.dataNotice'))}</p>
          <Segmented
            size="md"
            fullWidth
            aria-label={t('configUi.auth.signInMethodAria')}
            options={[
              { value: 'password', label: t('accountUi.auth.claim.methodPassword'), disabled: isLoading },
              { value: 'code', label: t('accountUi.auth.claim.methodCode'), disabled: isLoading },
            ]}
            value={method}
            onChange={(next) => {
              setMethod(next)
              // The message belongs to the attempt with the other method, so it would mislead
              // beside the new field.
              setError(undefined)
            }}
          />
          <Input
            size="lg"
            fullWidth
            data-autofocus
            label={t('accountUi.auth.claim.accountLabel')}
            placeholder={t(
              byCode ? 'accountUi.auth.claim.accountCodePlaceholder' : 'accountUi.auth.claim.accountPlaceholder',
            )}
            autoCapitalize="none"
            autoComplete="username"
            spellCheck={false}
            disabled={isLoading}
            value={account}
            onChange={(event) => setAccount(event.target.value)}
          />
          {byCode ? (
            <CodeField
              label={t('accountUi.auth.claim.codeLabel')}
              disabled={isLoading}
              value={code}
              onChange={setCode}
              sendButton={sendButton}
            />
          ) : (
            <Input
              size="lg"
              fullWidth
              type="password"
              label={t('accountUi.auth.claim.passwordLabel')}
              autoComplete="current-password"
              disabled={isLoading}
              value={password}
              onChange={(event) => setPassword(event.target.value)}
            />
          )}
          {error && <ErrorLine>{error}</ErrorLine>}
        </form>
      </DialogBody>
      <DialogFooter>
        <Button disabled={isLoading} onClick={dismiss}>
          {t('accountUi.auth.claim.skip')}
        </Button>
        <Button type="submit" form={formId} variant="primary" loading={isLoading} disabled={!isGiven}>
          {t('accountUi.auth.claim.submit')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}
