// The sign-in form's way to a new account, on a single page or in three steps.
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import {
  checkUsername,
  registerByEmail,
  registerByPhone,
  verifyContactCode,
} from '#services/auth/actions/accountActions.ts'
import type { AuthActionResult } from '#services/auth/actions/runSignIn.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { classifyAuthError } from './authFields.ts'
import type { AuthForm } from './AuthForm.ts'
import { requestVerificationCode, showRefusal, type ResendCountdown } from './authRequests.ts'

/**
 * How long an answer about a username counts as recent, see `askAboutUsername`.
 */
const USERNAME_CHECK_TTL_MS = 30_000
/** Well below the time for which the service honours a challenge. */
const CAPTCHA_MAX_AGE_MS = 120_000

const REGISTERING = { log: '注册请求失败', networkFailure: 'configUi.auth.status.registerFailedNetwork' }

/**
 * Every submit of the registration comes through here, and the form's state decides what it means.
 * The stepped layout goes from contact to code to profile, one submit for each. After that, and on
 * a single page from the start, a solved slider leads to the registration and a missing one is
 * asked for.
 */
export async function submitRegistration(form: AuthForm, countdown: ResendCountdown): Promise<void> {
  const { layout, step, running, challenge } = form.state
  // A second submit during a request is dropped here, and nothing is sent before the fields are
  // valid.
  if (running || !form.validateAuthFields()) return
  if (layout === 'stepped' && step === 'contact') return leaveContactStep(form, countdown)
  if (layout === 'stepped' && step === 'code') return leaveCodeStep(form)
  if (form.solution) return registerAccount(form)
  if (layout === 'single-page') return form.showMessage(t('configUi.auth.validation.mustSolveSlider'))
  form.set({ isSliderShown: true })
  // A challenge fetched 90 seconds ago is shown again, while one of exactly 120 seconds is
  // replaced.
  if (!challenge || Date.now() - challenge.fetchedAtMs >= CAPTCHA_MAX_AGE_MS) await form.loadChallenge()
}

/** Somebody who went back a step and changed nothing goes on with the code that they have. */
async function leaveContactStep(form: AuthForm, countdown: ResendCountdown): Promise<void> {
  // A running countdown alone is not enough: after a change of the address or number, the code
  // went to another target.
  const hasCode = countdown.remaining > 0 && form.state.codeTarget === form.account
  if (!hasCode && !(await requestVerificationCode(form, countdown))) return
  // The old input is cleared only once a new code is on its way, since it could not match that
  // one.
  if (!hasCode) form.edit('verifyCode', '')
  form.turnTo({ step: 'code' })
  form.focusFirstField()
}

/**
 * The code is checked here before the profile is asked for, and `registerAccount` sends it once
 * more with the rest.
 */
function leaveCodeStep(form: AuthForm): Promise<void> {
  return form.run('submit', REGISTERING, async (isWanted) => {
    const result = await verifyContactCode(form.account, form.state.values.verifyCode.trim(), 'register')
    // An answer that the form no longer waits for must not move it to another step.
    if (!isWanted()) return
    if (!result.success) return showRefusal(form, result, 'configUi.auth.status.registerFailed')
    form.turnTo({ step: 'profile' })
    form.focusFirstField()
  })
}

/**
 * Account, solution and values are read before the first wait, so the request and a later refusal
 * speak of the same input, even if the form is edited meanwhile.
 */
function registerAccount(form: AuthForm): Promise<void> {
  const { account, solution } = form
  const { contactKind, values } = form.state
  const username = values.username.trim()
  const fields = {
    username,
    code: values.verifyCode.trim(),
    password: values.password,
    confirmPassword: values.confirmPassword,
    invitationCode: values.invitationCode.trim() || undefined,
    ...solution,
  }
  return form.run('submit', REGISTERING, async (isWanted) => {
    // The name is asked about first. A taken or unchecked name ends the attempt before the
    // registration is sent, so the challenge is not replaced.
    const availability = await askAboutUsername(form, username)
    if (!isWanted()) return
    if (availability === 'unknown') return form.showMessage(t('configUi.auth.validation.usernameCheckUnavailable'))
    if (availability === 'taken') {
      form.set({ takenUsername: username.toLowerCase(), isSliderShown: false })
      return form.showMessage(t('configUi.auth.validation.usernameTaken'), 'username')
    }

    const result = await (contactKind === 'phone'
      ? registerByPhone({ ...fields, phone: account })
      : registerByEmail({ ...fields, email: account }))
    // Not guarded by `isWanted`: the account exists by now, and its owner should hear of it even
    // if the form has moved on.
    if (result.success) {
      form.set({ isSliderShown: false })
      notify.success(t('configUi.auth.status.registerSuccess'))
      useAppStore.getState().setAccountModalVisible(false)
      return
    }
    if (isWanted()) showRegistrationRefusal(form, result, { account, username })
    // The solution has gone out with the refused request, so the next attempt gets a new
    // challenge.
    void form.loadChallenge()
  })
}

/** A name that was asked about a moment ago is left to the registration to judge, whatever the answer was. */
async function askAboutUsername(form: AuthForm, username: string): Promise<'worthTrying' | 'taken' | 'unknown'> {
  const key = username.toLowerCase()
  // A name never asked about counts as checked at -Infinity, which makes its age infinite, so the
  // service is asked. `Ann` and `ann` share one entry.
  if (Date.now() - (form.usernameChecks.get(key)?.at ?? -Infinity) < USERNAME_CHECK_TTL_MS) return 'worthTrying'
  const { available, error } = await checkUsername(username)
  // A failed check is not remembered, so the next submit asks again.
  if (error !== undefined) return 'unknown'
  form.usernameChecks.set(key, { available, at: Date.now() })
  return available ? 'worthTrying' : 'taken'
}

/**
 * Prepares the form for the correction and shows the message last, so that it stands after all the
 * changes. The slider stays open only for a refusal that concerns it. Otherwise it would cover the
 * step with the field at fault.
 */
function showRegistrationRefusal(
  form: AuthForm,
  result: AuthActionResult,
  sent: { account: string; username: string },
): void {
  const place = classifyAuthError(result)
  if (!place?.slider) form.set({ isSliderShown: false })
  if (place?.field) form.set({ step: place.step })
  if (place?.field === 'verifyCode') form.edit('verifyCode', '')
  if (place?.field === 'username') form.set({ takenUsername: sent.username.toLowerCase() })
  // The account as it was sent is marked, since the field may hold another one by now.
  if (place?.isRegistered) form.set({ registeredAccount: sent.account })
  showRefusal(form, result, 'configUi.auth.status.registerFailed')
}
