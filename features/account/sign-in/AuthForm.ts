import { createStore } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { normalizeAccount } from '#packages/core/accounts/accountFields.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import type { SliderChallenge } from '#packages/core/wire/accounts.ts'
import { pendingInvitationCode } from '#services/attribution/storedAttribution.ts'
import { getRegistrationSliderCaptcha } from '#services/auth/actions/accountActions.ts'
import { loadRememberedAccount } from '#services/auth/remembered/rememberedAccount.ts'
import {
  shownFields,
  validateAuthField,
  type AuthField,
  type AuthFieldState,
  type AuthLayout,
  type AuthValues,
} from './authFields.ts'

export interface AuthFormState extends AuthFieldState {
  messages: Partial<Record<AuthField, string>>
  formMessage: string
  /** The field that should take the focus. It is a new object each time, so that the same field can be asked twice. */
  attention: { field: AuthField } | null
  running: 'send' | 'submit' | null
  /** The address or number to which the last code was sent. */
  codeTarget: string | null
  /** The account that the service refused as already registered. */
  registeredAccount: string | null
  /** The service wants these two before a code may create an account. */
  consentPending: boolean
  captchaPending: boolean
  /** A challenge is valid for one attempt only. */
  challenge: (SliderChallenge & { fetchedAtMs: number }) | null
  isChallengeLoading: boolean
  solution: { captchaId: string; x: number } | null
  /** The stepped registration shows its slider only at the very end. */
  isSliderShown: boolean
}

export type AuthView = Partial<Pick<AuthFormState, 'mode' | 'loginMethod' | 'contactKind' | 'step'>>

/** How an exception of a request is logged, and the key of the text for one without a message. */
interface RequestTexts {
  log: string
  networkFailure: string
}

const NO_MESSAGES = { messages: {}, formMessage: '' }

const log = createLogger('LoginWall')

/**
 * The state of one sign-in form, and the small steps that change it. The requests that it can make are functions in
 * `authRequests.ts` and `registration.ts`. Only one of them runs at a time.
 */
export class AuthForm {
  readonly store = createStore<AuthFormState>(() => ({
    ...NO_MESSAGES,
    layout: 'single-page',
    mode: 'login',
    loginMethod: 'password',
    contactKind: byEdition<'phone' | 'email'>({ cn: 'phone', global: 'email' }),
    step: 'contact',
    values: {
      account: '',
      password: '',
      newPassword: '',
      verifyCode: '',
      username: '',
      confirmPassword: '',
      invitationCode: pendingInvitationCode() ?? '',
      terms: false,
      remember: false,
    },
    attention: null,
    running: null,
    codeTarget: null,
    takenUsername: null,
    registeredAccount: null,
    consentPending: false,
    captchaPending: false,
    challenge: null,
    isChallengeLoading: false,
    solution: null,
    isSliderShown: false,
  }))
  readonly set: (changes: Partial<AuthFormState>) => void = this.store.setState
  /** The results of the checks, by username in lower case. */
  readonly usernameChecks = new Map<string, { available: boolean; at: number }>()
  /** Rises whenever the user turns to another view. */
  private visit = 0

  /** With `claimsWechat` a sign-in binds the WeChat identity of this session to the account. */
  constructor(
    layout: AuthLayout,
    readonly claimsWechat = false,
  ) {
    this.set({ layout })
  }

  get state(): AuthFormState {
    return this.store.getState()
  }

  get account(): string {
    return normalizeAccount(this.state.values.account)
  }

  /** A solution of an earlier challenge counts for nothing. */
  get solution(): { captchaId: string; captchaX: number } | undefined {
    const { solution, challenge } = this.state
    if (!solution || solution.captchaId !== challenge?.captchaId) return undefined
    return { captchaId: solution.captchaId, captchaX: solution.x }
  }

  edit<Name extends keyof AuthValues>(name: Name, value: AuthValues[Name]): void {
    const { values, messages } = this.state
    this.set({ values: { ...values, [name]: value }, messages: { ...messages, [name]: '' }, formMessage: '' })
  }

  /** A code is good for one purpose only, and a password typed in one mode is not meant for another. */
  turnTo(view: AuthView): void {
    this.visit++
    const { values, mode } = this.state
    this.set({ ...NO_MESSAGES, ...view, isSliderShown: false })
    if (this.state.mode === mode) return
    this.set({
      values: { ...values, password: '', newPassword: '', confirmPassword: '', verifyCode: '' },
      step: 'contact',
      codeTarget: null,
      consentPending: false,
      captchaPending: false,
    })
    this.focusFirstField()
    if (this.state.mode === 'register' && this.state.layout === 'single-page') void this.loadChallenge()
  }

  focusFirstField(): void {
    const fields = shownFields(this.state)
    this.set({ attention: { field: fields.find((field) => !this.state.values[field]) ?? fields[0]! } })
  }

  /** Shows the messages of these fields, and returns whether all are valid. */
  validateAuthFields(fields = shownFields(this.state)): boolean {
    const messages = Object.fromEntries(fields.map((field) => [field, validateAuthField(this.state, field)]))
    const field = fields.find((name) => messages[name])
    this.set({ messages, formMessage: '', ...(field && { attention: { field } }) })
    return field === undefined
  }

  /** A text for no field, or for one that is not shown, becomes the form's message. */
  showMessage(text: string, field?: AuthField): void {
    if (!field || !shownFields(this.state).includes(field)) this.set({ formMessage: text })
    else this.set({ messages: { ...this.state.messages, [field]: text }, attention: { field } })
  }

  /**
   * Runs a request unless another one is running. After each wait, `work` asks `isWanted`: the user may have turned to
   * another view meanwhile, where the answer would make no sense.
   */
  async run(
    running: 'send' | 'submit',
    texts: RequestTexts,
    work: (isWanted: () => boolean) => Promise<void>,
  ): Promise<void> {
    if (this.state.running) return
    const { visit } = this
    const isWanted = () => visit === this.visit
    this.set({ running, formMessage: '' })
    try {
      await work(isWanted)
    } catch (failure) {
      log.error(texts.log, failure)
      if (isWanted()) this.showMessage(messageOf(failure) || t(texts.networkFailure))
    } finally {
      this.set({ running: null })
    }
  }

  /** When none can be had, the form offers to try again. */
  async loadChallenge(): Promise<void> {
    if (this.state.isChallengeLoading) return
    this.set({ challenge: null, isChallengeLoading: true })
    try {
      this.set({ challenge: { ...(await getRegistrationSliderCaptcha()), fetchedAtMs: Date.now() } })
    } catch (failure) {
      log.warn('No slider challenge could be had:', messageOf(failure))
    }
    this.set({ isChallengeLoading: false })
  }

  solveChallenge(x: number): void {
    const { challenge } = this.state
    if (challenge) this.set({ solution: { captchaId: challenge.captchaId, x }, formMessage: '' })
  }

  /** It never replaces what the user, or their password manager, has entered in the meantime. */
  async fillRememberedAccount(): Promise<void> {
    const { remember, account, password } = await loadRememberedAccount()
    const { values, mode } = this.state
    if (!remember || mode !== 'login') return
    this.set({ values: { ...values, remember, ...(!values.account && !values.password && { account, password }) } })
  }
}
