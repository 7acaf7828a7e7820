// The fields of the sign-in form: which are shown when, what they may hold, and which of them a refusal is about.
import { t } from '#app/i18n/i18n.ts'
import {
  hasIllegalUsernameCharacter,
  isEmailAddress,
  isPhoneNumber,
  isValidUsername,
  isVerificationCode,
} from '#packages/core/accounts/accountFields.ts'
import type { OperationsErrorCode } from '#packages/core/accounts/errorCodes.ts'
import { validatePassword } from '#packages/core/accounts/validatePassword.ts'
import type { AuthActionResult } from '#services/auth/actions/runSignIn.ts'

export type AuthMode = 'login' | 'register' | 'forgot'
export type AuthLayout = 'stepped' | 'single-page'
type RegistrationStep = 'contact' | 'code' | 'profile'

export interface AuthValues {
  account: string
  password: string
  newPassword: string
  verifyCode: string
  username: string
  confirmPassword: string
  invitationCode: string
  terms: boolean
  remember: boolean
}

export type AuthField = Exclude<keyof AuthValues, 'invitationCode' | 'remember'>

/** What decides which fields are shown and how they are judged. */
export interface AuthFieldState {
  layout: AuthLayout
  mode: AuthMode
  loginMethod: 'password' | 'code'
  contactKind: 'phone' | 'email'
  step: RegistrationStep
  values: AuthValues
  /** The name that turned out to be taken, in lower case. */
  takenUsername: string | null
}

type AuthErrorPlace =
  | { slider: true; field?: undefined; isRegistered?: undefined }
  | {
      slider?: false
      field: AuthField
      step: RegistrationStep
      /** The account exists, so its owner can sign in instead. */
      isRegistered?: boolean
    }

const STEP_FIELDS: Record<RegistrationStep, AuthField[]> = {
  contact: ['account'],
  code: ['verifyCode'],
  profile: ['username', 'password', 'confirmPassword', 'terms'],
}

/** The user name comes first, because it is checked before a code is sent. */
const SINGLE_PAGE_FIELDS: AuthField[] = ['username', 'account', 'verifyCode', 'password', 'confirmPassword', 'terms']

const CONTACT_CHECKS = {
  phone: { holds: isPhoneNumber, message: 'configUi.auth.validation.invalidPhone' },
  email: { holds: isEmailAddress, message: 'configUi.auth.validation.invalidEmail' },
  any: {
    holds: (account: string) => isPhoneNumber(account) || isEmailAddress(account),
    message: 'configUi.auth.validation.invalidContact',
  },
}

const REGISTERED: AuthErrorPlace = { field: 'account', step: 'contact', isRegistered: true }

const CODE_PLACES: Partial<Record<OperationsErrorCode, AuthErrorPlace>> = {
  CAPTCHA_REQUIRED: { slider: true },
  VERIFICATION_CODE_INVALID: { field: 'verifyCode', step: 'code' },
  PHONE_ALREADY_REGISTERED: REGISTERED,
  EMAIL_ALREADY_REGISTERED: REGISTERED,
  CONTACT_INVALID: { field: 'account', step: 'contact' },
  ACCOUNT_NOT_FOUND: { field: 'account', step: 'contact' },
  USERNAME_INVALID: { field: 'username', step: 'profile' },
  USERNAME_TAKEN: { field: 'username', step: 'profile' },
  INVALID_CREDENTIALS: { field: 'password', step: 'profile' },
  PASSWORD_INVALID: { field: 'password', step: 'profile' },
  PASSWORD_MISMATCH: { field: 'confirmPassword', step: 'profile' },
  LEGAL_CONSENT_REQUIRED: { field: 'terms', step: 'profile' },
}

/** For refusals without a known code. The first row that matches decides. */
const ERROR_PLACES: [RegExp, AuthErrorPlace][] = [
  [/滑块|slider/i, { slider: true }],
  [/验证码|verification code|code is invalid|code has expired/i, { field: 'verifyCode', step: 'code' }],
  [/(手机号|邮箱|账号|账户).{0,4}已被?注册|already registered/i, REGISTERED],
  [/用户名|username/i, { field: 'username', step: 'profile' }],
  [/两次|不一致|confirm/i, { field: 'confirmPassword', step: 'profile' }],
  [/用户协议|隐私政策|风险揭示|terms|privacy/i, { field: 'terms', step: 'profile' }],
  [/密码|password/i, { field: 'password', step: 'profile' }],
  [/账号|账户|用户不存在|未注册|account/i, { field: 'account', step: 'contact' }],
]

/** Returns the fields in the order in which the form shows them. */
export function shownFields({ layout, mode, loginMethod, step }: AuthFieldState): AuthField[] {
  if (mode === 'login') return ['account', loginMethod === 'code' ? 'verifyCode' : 'password']
  if (mode === 'forgot') return ['account', 'verifyCode', 'newPassword']
  return layout === 'stepped' ? STEP_FIELDS[step] : SINGLE_PAGE_FIELDS
}

/** Returns the field's message, or an empty text when it is valid. */
export function validateAuthField(state: AuthFieldState, field: AuthField): string {
  const key = findFault(state, field)
  return key ? t(key) : ''
}

/** Like `validateAuthField`, for an account that a code is to be sent to. A user name will not do there. */
export function validateContact(state: AuthFieldState): string {
  const key = findContactFault(state)
  return key ? t(key) : ''
}

/** The service words its refusals in the page's language, but their codes are the same in each. */
export function classifyAuthError({
  error = '',
  errorCode,
}: Pick<AuthActionResult, 'error' | 'errorCode'>): AuthErrorPlace | undefined {
  const ofCode = CODE_PLACES[errorCode as OperationsErrorCode]
  return ofCode ?? ERROR_PLACES.find(([pattern]) => pattern.test(error))?.[1]
}

function findFault(state: AuthFieldState, field: AuthField): string | undefined {
  const { mode, values } = state
  const unless = (holds: unknown, key: string) => (holds ? undefined : key)
  switch (field) {
    case 'account':
      if (mode === 'login') return unless(values.account.trim(), 'configUi.auth.validation.enterAccount')
      return findContactFault(state)
    case 'password':
      if (mode === 'login') return unless(values.password, 'configUi.common.enterPassword')
      return validatePassword(values.password).message
    case 'newPassword':
      return validatePassword(values.newPassword).message
    case 'verifyCode':
      return unless(isVerificationCode(values.verifyCode.trim()), 'configUi.auth.validation.invalidCode')
    case 'username':
      return findUsernameFault(values.username.trim(), state.takenUsername)
    case 'confirmPassword':
      if (!values.confirmPassword) return 'configUi.auth.enterPasswordAgain'
      return unless(values.confirmPassword === values.password, 'configUi.auth.validation.passwordMismatch')
    case 'terms':
      return unless(values.terms, 'configUi.auth.validation.mustAgreeTerms')
  }
}

function findContactFault({ mode, contactKind, values }: AuthFieldState): string | undefined {
  const { holds, message } = CONTACT_CHECKS[mode === 'register' ? contactKind : 'any']
  return holds(values.account) ? undefined : message
}

function findUsernameFault(username: string, takenUsername: string | null): string | undefined {
  if (!username) return 'configUi.auth.validation.enterUsername'
  if (hasIllegalUsernameCharacter(username)) return 'configUi.auth.validation.usernameIllegalChars'
  if (!isValidUsername(username)) return 'configUi.auth.validation.usernameRule'
  return username.toLowerCase() === takenUsername ? 'configUi.auth.validation.usernameTaken' : undefined
}
