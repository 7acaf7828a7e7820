// The sign-in form's requests for a code, for a sign-in and for a new password.
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { leaveLogin } from '#features/account/requestLogin.ts'
import type { CodePurpose } from '#packages/core/wire/accounts.ts'
import { checkUsername, login, loginWithCode, resetPassword, sendCode } from '#services/auth/actions/accountActions.ts'
import { claimExistingWechat } from '#services/auth/actions/wechatActions.ts'
import type { AuthActionResult } from '#services/auth/actions/runSignIn.ts'
import { saveRememberedAccount } from '#services/auth/remembered/rememberedAccount.ts'
import { classifyAuthError, validateAuthField, validateContact, type AuthMode } from './authFields.ts'
import type { AuthForm } from './AuthForm.ts'

export const CODE_RESEND_SECONDS = 60

/** What `useResendCountdown` returns. */
export interface ResendCountdown {
  remaining: number
  start: () => void
}

const CODE_PURPOSES: Record<AuthMode, CodePurpose> = { login: 'login', forgot: 'reset_password', register: 'register' }

const SENDING = { log: '发送验证码请求失败', networkFailure: 'configUi.auth.status.sendFailedNetwork' }
const PASSWORD_LOGIN = { log: '登录请求失败', networkFailure: 'configUi.common.loginFailedNetwork' }
const CODE_LOGIN = { log: '验证码登录请求失败', networkFailure: 'configUi.common.loginFailedNetwork' }
const RESET = { log: '重置密码请求失败', networkFailure: 'configUi.auth.status.resetFailedNetwork' }

/** Resolves to whether a code was sent for the view that is still shown. */
export async function requestVerificationCode(form: AuthForm, countdown: ResendCountdown): Promise<boolean> {
  const { mode, layout, running } = form.state
  // One request at a time: a running countdown or any other run makes this a quiet refusal,
  // without a message.
  if (countdown.remaining > 0 || running) return false
  const fault = validateContact(form.state)
  if (fault) {
    form.set({ formMessage: layout === 'single-page' ? fault : '' })
    form.showMessage(fault, 'account')
    return false
  }

  // Taken before anything is awaited, so that `codeTarget` names the account the code went to even
  // if the user edits the field meanwhile.
  const { account } = form
  let isSent = false
  await form.run('send', SENDING, async (isWanted) => {
    // Only the single page has the user name at hand when the code is requested; in steps it is
    // asked for after the code. `isUsernameFree` has already shown its own message when it
    // refuses.
    if (mode === 'register' && layout === 'single-page' && !(await isUsernameFree(form, isWanted))) return
    const { success, error } = await sendCode(account, CODE_PURPOSES[mode])
    // The view may have changed during the request. Then `isSent` stays false and no message lands
    // in a view it does not belong to.
    if (!isWanted()) return
    if (!success) return form.showMessage(error || t('configUi.auth.status.sendFailed'), 'account')
    isSent = true
    countdown.start()
    // What was said about a missing code would hide the hint that names this one.
    const messages = { ...form.state.messages, verifyCode: '' }
    form.set({ codeTarget: account, messages, attention: { field: 'verifyCode' } })
    // Every view but the stepped registration confirms with a toast.
    if (mode !== 'register' || layout !== 'stepped') notify.success(t('configUi.auth.status.codeSent'))
  })
  return isSent
}

export async function submitPasswordLogin(form: AuthForm): Promise<void> {
  if (!form.validateAuthFields()) return
  const { account, password, remember } = form.state.values
  await form.run('submit', PASSWORD_LOGIN, async (isWanted) => {
    // Handed to `login` as a callback and not used when claiming a WeChat identity. It stores the
    // account as typed, only trimmed, and not `form.account`.
    const onAuthenticated = () => saveRememberedAccount({ remember, account: account.trim(), password })
    const result = form.claimsWechat
      ? await claimExistingWechat(form.account, { password })
      : await login(form.account, password, { onAuthenticated })
    // Success is announced even if the view has changed, because the user is signed in either way;
    // a refusal is shown only where it was caused.
    if (result.success) welcome(form)
    else if (isWanted()) showRefusal(form, result, 'configUi.common.loginFailed')
  })
}

export async function submitCodeLogin(form: AuthForm): Promise<void> {
  if (!form.validateAuthFields()) return
  const { consentPending, captchaPending, values } = form.state
  // These two checks matter from the second attempt on, after a refusal has opened the panel with
  // the terms and the slider.
  if (consentPending && !values.terms) return form.showMessage(t('configUi.auth.validation.mustAgreeTerms'))
  if (captchaPending && !form.solution) return form.showMessage(t('configUi.auth.validation.mustSolveSlider'))
  // After a refusal for missing consent this is `acceptLegal: true` plus the slider's solution;
  // after one for the captcha alone, `acceptLegal` is false. A first attempt sends no options.
  const options = captchaPending ? { acceptLegal: consentPending, ...form.solution } : undefined

  await form.run('submit', CODE_LOGIN, async (isWanted) => {
    const code = values.verifyCode.trim()
    const result = form.claimsWechat
      ? await claimExistingWechat(form.account, { code })
      : await loginWithCode(form.account, code, options)
    if (result.success) {
      form.set({ consentPending: false, captchaPending: false })
      welcome(form)
      return
    }
    if (isWanted()) {
      // Neither of these two refusals shows an error: they open the panel, whose hint tells the
      // user what to add. Consent raises the captcha flag as well, since the options are sent only
      // with that flag set.
      if (result.errorCode === 'LEGAL_CONSENT_REQUIRED') form.set({ consentPending: true, captchaPending: true })
      else if (result.errorCode === 'CAPTCHA_REQUIRED') form.set({ captchaPending: true })
      else showRefusal(form, result, 'configUi.common.loginFailed')
    }
    // Fetches a new challenge after every unsuccessful answer while the slider is needed, a wrong
    // code included, so the next attempt starts with a fresh slider.
    if (form.state.captchaPending) void form.loadChallenge()
  })
}

export async function submitPasswordReset(form: AuthForm): Promise<void> {
  if (!form.validateAuthFields()) return
  const { verifyCode, newPassword } = form.state.values
  await form.run('submit', RESET, async (isWanted) => {
    const result = await resetPassword(form.account, verifyCode.trim(), newPassword)
    // Told before the check of the view, as the password has changed wherever the user is now.
    // Only someone still on the reset view is taken to the password login.
    if (result.success) notify.success(t('configUi.auth.status.resetSuccess'))
    if (!isWanted()) return
    if (result.success) form.turnTo({ mode: 'login', loginMethod: 'password' })
    else showRefusal(form, result, 'configUi.auth.status.resetFailed')
  })
}

function welcome({ claimsWechat }: AuthForm): void {
  notify.success(t('configUi.auth.status.loginSuccess'))
  // The binding prompt closes by itself, and nobody has asked for the account's dialog.
  if (!claimsWechat) leaveLogin()
}

/** An action that a newer one overtook is no failure to tell of. */
export function showRefusal(form: AuthForm, { error, errorCode }: AuthActionResult, fallbackKey: string): void {
  if (errorCode === 'AUTH_OPERATION_STALE') return
  const text = error || t(fallbackKey)
  // Classifies the text that is shown, so the fallback is matched too when the service sent none.
  // The field stays undefined for a slider refusal or an unknown text.
  const field = classifyAuthError({ error: text, errorCode })?.field
  // The reset view has no 'password' field, so a refusal such as PASSWORD_INVALID is moved to
  // 'newPassword' there.
  form.showMessage(text, field === 'password' && form.state.mode === 'forgot' ? 'newPassword' : field)
}

/** Checks the user name before a code is sent, so that no code is wasted on a name that is taken. */
async function isUsernameFree(form: AuthForm, isWanted: () => boolean): Promise<boolean> {
  // Returns false so that the checks below can refuse and leave in one statement.
  const refuse = (key: string) => {
    form.set({ formMessage: t(key), attention: { field: 'username' } })
    return false
  }
  // Leaves out the name remembered as taken. Otherwise that name would fail here with the message
  // about the naming rule, instead of being looked up again and reported as taken.
  const unjudged = { ...form.state, takenUsername: null }
  if (validateAuthField(unjudged, 'username')) return refuse('configUi.auth.validation.usernameRule')
  const { available, error } = await checkUsername(form.state.values.username.trim())
  if (!isWanted()) return false
  // Compared with undefined, so that even an empty error text counts as a failed check and not as
  // an answer about the name.
  if (error !== undefined) return refuse('configUi.auth.validation.usernameCheckUnavailable')
  return available || refuse('configUi.auth.validation.usernameTaken')
}
