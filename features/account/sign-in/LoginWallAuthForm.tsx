/*
 * Renders the whole account form for signing in, registering and resetting a password. One
 * AuthForm object, created on mount, holds the state in a store; the component subscribes to it
 * and hands form, state and resend countdown to its parts through FormContext, so fields edit the
 * form directly instead of passing values up. The form's mode picks which group of fields is
 * mounted, and a submit event is routed by mode, then by login method, to the matching request
 * function. Refusals come back as state: a form message, or an attention entry that moves the
 * focus.
 */
import { useEffect, useRef, useState, type SubmitEvent } from 'react'
import { useStore } from 'zustand'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { useResendCountdown } from '#app/kit/interaction/useResendCountdown.ts'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { LoginAgreement } from './agreements.tsx'
import type { AuthLayout } from './authFields.ts'
import { AuthForm } from './AuthForm.ts'
import { CODE_RESEND_SECONDS, submitCodeLogin, submitPasswordLogin, submitPasswordReset } from './authRequests.ts'
import {
  Field,
  FormContext,
  PasswordField,
  SecurityCheck,
  Terms,
  useForm,
  VerificationCode,
  ViewLink,
} from './formFields.tsx'
import { OtherSignIns } from './OtherSignIns.tsx'
import { submitRegistration } from './registration.ts'
import { RegistrationFields } from './RegistrationFields.tsx'
import './LoginWallAuthForm.css'

/**
 * Serves both as the heading and as the submit button's label, except in the first two steps of
 * stepped registration.
 */
const TITLES = {
  login: 'configUi.auth.signIn',
  register: 'configUi.auth.signUp',
  forgot: 'configUi.auth.resetPassword',
}

interface LoginWallAuthFormProps {
  /** Fixed for the life of the form. */
  layout: AuthLayout
  /** The session store's busy flag. */
  isLoading: boolean
  showWechatLogin?: boolean
  showAccountLinks?: boolean
  /** Binds the WeChat identity of this session to the account that signs in. */
  claimsWechat?: boolean
}

/** Signs in by password or by code, registers an account, and resets a password. */
export function LoginWallAuthForm({
  layout,
  isLoading,
  showWechatLogin = true,
  showAccountLinks = true,
  claimsWechat = false,
}: LoginWallAuthFormProps) {
  // The lazy initializer below builds the AuthForm on the first render only, so later changes to
  // `layout` or `claimsWechat` do not reach it. Mount a new component to change either.
  const { t } = useI18n()
  const [form] = useState(() => new AuthForm(layout, claimsWechat))
  const state = useStore(form.store)
  const countdown = useResendCountdown(CODE_RESEND_SECONDS)
  const element = useRef<HTMLFormElement>(null)
  const { mode, loginMethod, attention, formMessage } = state

  // `void` discards the promise, because React would take anything else an effect returns for a
  // cleanup function.
  useEffect(() => void form.fillRememberedAccount(), [form])
  // Runs after the commit, so a field that the same state change brought into view can already be
  // found by its name. The dependency is compared by identity: setting a fresh `{ field }` object
  // focuses again even when the field is the same as before. A field that is not mounted is
  // skipped.
  useEffect(() => {
    if (attention) element.current?.querySelector<HTMLElement>(`[name="${attention.field}"]`)?.focus()
  }, [attention])

  function submit(event: SubmitEvent): void {
    // Comes before the busy check, so that even an ignored submission never makes the browser post
    // the form and leave the page.
    event.preventDefault()
    if (isLoading) return
    // Registration alone receives the countdown. The promises are not awaited, so outcomes show up
    // through the store and not here.
    if (mode === 'register') void submitRegistration(form, countdown)
    else if (mode === 'forgot') void submitPasswordReset(form)
    else void (loginMethod === 'code' ? submitCodeLogin(form) : submitPasswordLogin(form))
  }

  // `noValidate` turns the browser's own checks off, leaving validation to the form's messages.
  // The other sign-in methods are left out while a WeChat identity is being claimed, since that
  // flow goes through the account's password or code.
  return (
    <FormContext value={{ form, state, countdown }}>
      <form ref={element} className="auth-form" method="post" noValidate onSubmit={submit}>
        <h3 className="auth-form__title">{t(TITLES[mode])}</h3>
        {mode === 'login' && <LoginFields showAccountLinks={showAccountLinks} />}
        {mode === 'register' && <RegistrationFields />}
        {mode === 'forgot' && <ResetFields />}
        {formMessage && (
          <p className="auth-form__message" role="alert">
            {formMessage}
          </p>
        )}
        <SubmitButton isLoading={isLoading} />
        {showAccountLinks && <AccountLinks />}
        {mode === 'login' && <LoginAgreement />}
        {mode === 'login' && !claimsWechat && <OtherSignIns isLoading={isLoading} showWechatLogin={showWechatLogin} />}
      </form>
    </FormContext>
  )
}

/**
 * Both methods edit the same `account` value and differ in what follows it. The order matches what
 * `shownFields` returns for login: the account, then the code or the password. "Remember" is
 * offered with the password only, as only `submitPasswordLogin` reads it.
 */
function LoginFields({ showAccountLinks }: { showAccountLinks: boolean }) {
  const { t } = useI18n()
  const { form, state } = useForm()
  const byCode = state.loginMethod === 'code'
  return (
    <>
      <Segmented
        size="md"
        fullWidth
        aria-label={t('configUi.auth.loginMethod')}
        options={[
          { value: 'password', label: t('configUi.auth.byPassword') },
          { value: 'code', label: t('configUi.auth.byCode') },
        ]}
        value={state.loginMethod}
        onChange={(loginMethod) => form.turnTo({ loginMethod })}
      />
      <Field
        name="account"
        label={t(byCode ? 'configUi.auth.contact' : 'configUi.auth.account')}
        autoComplete="username"
        data-autofocus
      />
      {byCode ? (
        <>
          <VerificationCode />
          <CodeChallengePanel />
        </>
      ) : (
        <>
          <PasswordField name="password" label={t('configUi.auth.password')} autoComplete="current-password" />
          <div className="auth-form__row">
            <Checkbox
              label={t('configUi.auth.remember')}
              checked={state.values.remember}
              onChange={(event) => form.edit('remember', event.target.checked)}
            />
            {showAccountLinks && <ViewLink view={{ mode: 'forgot' }} label="configUi.auth.forgotPassword" />}
          </div>
        </>
      )}
    </>
  )
}

/** Appears when a code was entered for an account that does not exist yet. */
function CodeChallengePanel() {
  // The two flags are raised by `submitCodeLogin`. A refusal for missing consent sets both, so
  // terms and slider appear together under the consent hint; a refusal for a missing captcha alone
  // shows just the slider with its own hint. The user then submits the same form again.
  const { t } = useI18n()
  const { consentPending, captchaPending } = useForm().state
  if (!consentPending && !captchaPending) return null
  return (
    <>
      <InlineNotice tone="info">
        {t(consentPending ? 'configUi.auth.emailCodeConsentHint' : 'configUi.auth.emailCodeCaptchaHint')}
      </InlineNotice>
      {consentPending && <Terms id="login-wall-code-agreement" />}
      {captchaPending && <SecurityCheck />}
    </>
  )
}

/**
 * The contact may be a phone number or an email address here, because `findContactFault` uses the
 * `any` check outside registration. The new password has its own field name, which `showRefusal`
 * relies on when it places a password refusal.
 */
function ResetFields() {
  const { t } = useI18n()
  return (
    <>
      <Field name="account" label={t('configUi.auth.contact')} autoComplete="username" />
      <VerificationCode />
      <PasswordField name="newPassword" label={t('configUi.auth.newPassword')} isNew />
    </>
  )
}

/**
 * In the contact step of stepped registration, submitting sends a code; everywhere else it submits
 * the data. The label, the busy state and the waiting rule all follow from that difference.
 */
function SubmitButton({ isLoading }: { isLoading: boolean }) {
  const { t } = useI18n()
  const { form, state, countdown } = useForm()
  // Stays undefined outside stepped registration, because `state.step` holds a value in every mode
  // and would otherwise change the button there too.
  const step = state.mode === 'register' && state.layout === 'stepped' ? state.step : undefined
  // The first step ends by sending a code, which has to wait for the countdown unless this account has one already.
  const mustWait = step === 'contact' && countdown.remaining > 0 && state.codeTarget !== form.account
  // The contact and code steps read "next"; the profile step falls through to the sign-up title
  // because it completes the registration.
  const label = step === 'contact' || step === 'code' ? 'configUi.auth.nextStep' : TITLES[state.mode]
  // Compares with the one kind of run this button starts. While a code is being resent from the
  // code step, `running` is 'send' and the button does not spin.
  const isBusy = isLoading || state.running === (step === 'contact' ? 'send' : 'submit')
  return (
    <Button type="submit" variant="primary" size="lg" fullWidth loading={isBusy} disabled={mustWait}>
      {mustWait ? t('configUi.auth.resendIn', { seconds: countdown.remaining }) : t(label)}
    </Button>
  )
}

/**
 * From registration and from the reset view alike, the link leads back to login.
 */
function AccountLinks() {
  const { mode } = useForm().state
  return (
    <p className="auth-form__links">
      {mode === 'login' ? (
        <ViewLink view={{ mode: 'register' }} label="configUi.auth.createAccount" />
      ) : (
        <ViewLink view={{ mode: 'login' }} label="configUi.auth.backToSignIn" />
      )}
    </p>
  )
}
