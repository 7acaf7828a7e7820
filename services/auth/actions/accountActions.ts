// What screens can do with an account. Unless an action says otherwise, it returns its failure and never rejects.
import { t } from '#app/i18n/i18n.ts'
import { validatePassword } from '#packages/core/accounts/validatePassword.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { CodePurpose } from '#packages/core/wire/accounts.ts'
import { markAttributionPending } from '#services/attribution/installAttribution.ts'
import { authApi } from '#services/auth/api/authApi.ts'
import type { AuthSession } from '#services/auth/api/authReplies.ts'
import type {
  CodeLoginOptions,
  LoginCaptcha,
  RegistrationForm,
  SocialCredential,
} from '#services/auth/api/sessionCalls.ts'
import { updateUser, useAuthStore } from '#services/auth/AuthStore.ts'
import {
  beginAuthOperation,
  currentAccessToken,
  isSignedIn,
  joinAuthOperation,
  type AuthOperation,
} from '#services/auth/credentials.ts'
import { clearAuthAndResetStores, keepSession } from '#services/auth/session/clearAuthAndResetStores.ts'
import { failedResult, runSignIn, type AuthActionResult } from './runSignIn.ts'

const log = createLogger('AuthStore')

interface LoginOptions {
  captcha?: LoginCaptcha
  /** Runs once the service has accepted the password, before the page changes. Its failure stops nothing. */
  onAuthenticated?: (who: { userId: string }) => unknown
}

export function login(account: string, password: string, { captcha, onAuthenticated }: LoginOptions = {}) {
  return runSignIn('password', async () => {
    const session = await authApi.login(account, password, captcha)
    try {
      // Awaited inside its own `try`, so a throw and a rejection both end here. Otherwise either
      // would reject the whole callback, and `runSignIn` would give up on a session that the
      // service has already issued. A slow callback does hold up the sign-in.
      await onAuthenticated?.({ userId: session.user.id })
    } catch (failure) {
      log.warn('登录 onAuthenticated 回调失败（不影响后续初始化）:', messageOf(failure))
    }
    return session
  })
}

export function loginWithCode(account: string, code: string, options?: CodeLoginOptions) {
  // A refusal such as "LEGAL_CONSENT_REQUIRED" comes back as `errorCode`, so a form can ask for
  // consent and call again with the same code.
  return runSignIn('code', () => authApi.loginWithCode(account, code, options))
}

export function loginWithSocial(credential: SocialCredential, options?: { acceptLegal?: boolean }) {
  return runSignIn('social', () => authApi.loginWithSocial(credential, options))
}

/** For a token that came from outside, first ask `isHandoffExpected`, else `askAboutHandoff`. */
export function loginWithSsoHandoff(handoffToken: string) {
  return runSignIn('handoff', () => authApi.exchangeSsoHandoff(handoffToken))
}

export function registerByPhone(form: RegistrationForm & { phone: string }) {
  return runRegistration(form.password, () => authApi.registerByPhone(form))
}

export function registerByEmail(form: RegistrationForm & { email: string }) {
  return runRegistration(form.password, () => authApi.registerByEmail(form))
}

export function register(username: string, email: string, password: string, invitationCode?: string) {
  return runRegistration(password, () => authApi.register(username, email, password, invitationCode))
}

/** For a number that belongs to another account, `error` is "PHONE_ALREADY_BOUND" and `errorMessage` has the text. */
export async function bindPhone(phone: string, code: string): Promise<AuthActionResult> {
  // Binding runs as a sign-in because the reply may carry a session to apply. It therefore
  // overtakes an operation that is still running.
  const result = await runSignIn('bindPhone', (operation) => authApi.bindPhone(phone, code, operation))
  if (result.errorCode !== 'PHONE_ALREADY_BOUND') return result
  // The text moves from `error` to `errorMessage` and the code takes its place, while `errorCode`
  // stays as it was.
  return { ...result, error: result.errorCode, errorMessage: result.error }
}

/**
 * Signs out here whether or not the service confirms. It rejects when the desktop cannot delete its stored tokens, and
 * as stale when a newer operation overtakes it.
 */
export async function logout(): Promise<void> {
  // Begun before anything else, so that a sign-in still on its way is superseded and can't open
  // its session after the sign-out.
  const operation = beginAuthOperation('logout')
  useAuthStore.setState({ isLoading: true })
  // The token is read and the request started before the clearing below takes the token away. With
  // both handlers given, the promise resolves in either case, to undefined or to the failure's
  // text, so it can wait unobserved without an unhandled rejection.
  const unconfirmed = authApi.logout(currentAccessToken()).then(() => undefined, messageOf)
  await clearOrKeep(operation)
  const reason = await unconfirmed
  if (reason !== undefined) log.warn('服务端登出未确认，本地会话已清除:', reason)
}

/** Leaves the session without telling the service. It rejects as `logout` does. */
export function clearAuth(): Promise<void> {
  return clearOrKeep(beginAuthOperation('session-invalidated'))
}

export function sendCode(target: string, purpose: CodePurpose) {
  // No operation is begun or joined here and `isLoading` isn't touched, so asking for a code
  // doesn't disturb a sign-in.
  return resultOf(authApi.sendVerificationCode(target, purpose))
}

export function verifyContactCode(target: string, code: string, purpose: CodePurpose) {
  return resultOf(authApi.verifyContactCode(target, code, purpose))
}

/** These two reject when no challenge can be had. */
export const { getLoginCaptcha, getRegistrationSliderCaptcha } = authApi

export async function checkUsername(username: string): Promise<{ available: boolean; error?: string }> {
  try {
    return { available: (await authApi.checkUsername(username)).available }
  } catch (failure) {
    log.warn('检查用户名可用性失败:', messageOf(failure))
    // A failed check also counts as "not available", but carries `error`. A name that is really
    // taken comes back without it, which is how a caller tells the two apart.
    return { available: false, error: messageOf(failure) }
  }
}

export async function resetPassword(account: string, code: string, newPassword: string): Promise<AuthActionResult> {
  // `refusePassword` gives undefined for an acceptable password, and just then does `??` go on to
  // the request. "short1" ends here with its text.
  return refusePassword(newPassword) ?? whileLoading(() => authApi.resetPassword(account, code, newPassword))
}

export async function changePassword(currentPassword: string, newPassword: string): Promise<AuthActionResult> {
  if (!isSignedIn()) return refusal('stateUi.auth.loginRequired')
  return refusePassword(newPassword) ?? whileLoading(() => authApi.changePassword(currentPassword, newPassword))
}

export async function updateNickname(nickname: string): Promise<AuthActionResult> {
  const name = nickname.trim()
  // The name is checked before the session, so a guest with a blank name is asked for a nickname
  // first. `changePassword` does it the other way round.
  if (!name) return refusal('stateUi.auth.nicknameRequired')
  if (!isSignedIn()) return refusal('stateUi.auth.loginRequired')
  return whileLoading(async () => {
    const user = await authApi.updateProfile({ name })
    // The id comes from the reply, so the update is addressed to the account that was edited, even
    // if the user has changed meanwhile.
    updateUser(user.id, user)
  })
}

async function runRegistration(password: string, create: () => Promise<AuthSession>): Promise<AuthActionResult> {
  const result =
    refusePassword(password) ??
    (await runSignIn('registration', async () => {
      const session = await create()
      // Reached once the service has created the account, so a refused registration leaves no
      // mark. It comes before `runSignIn` passes the session on to `completeLogin`.
      markAttributionPending()
      return session
    }))
  return result.success ? { success: true, isNewUser: true } : result
}

async function clearOrKeep(operation: AuthOperation): Promise<void> {
  try {
    await clearAuthAndResetStores(operation)
  } catch (failure) {
    // When the clearing fails the user stays signed in, so the state is settled again before the
    // failure goes on to the caller. Without this step the `isLoading` that `logout` has set would
    // not be taken back here.
    await keepSession(operation)
    throw failure
  }
}

async function whileLoading(work: () => Promise<void>): Promise<AuthActionResult> {
  // Joining, unlike beginning, doesn't supersede a sign-in or sign-out. The signal tells
  // afterwards whether one has taken over.
  const { signal } = joinAuthOperation('account')
  useAuthStore.setState({ isLoading: true })
  // `resultOf` turns a rejection into a value, so the flag is dealt with after a failure too.
  const result = await resultOf(work())
  // A sign-in or sign-out that began meanwhile owns the flag now.
  if (!signal.aborted) useAuthStore.setState({ isLoading: false })
  return result
}

function resultOf(work: Promise<void>): Promise<AuthActionResult> {
  return work.then(() => ({ success: true }), failedResult)
}

function refusePassword(password: string): AuthActionResult | undefined {
  const check = validatePassword(password)
  // `check.message` is a key for the translation and not yet a text, which is why it goes through
  // `refusal`.
  return check.valid ? undefined : refusal(check.message)
}

function refusal(messageKey: string): AuthActionResult {
  return { success: false, error: t(messageKey) }
}
