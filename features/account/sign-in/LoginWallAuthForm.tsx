import { Eye, EyeOff } from 'lucide-react'
import { createContext, use, useEffect, useRef, useState, type ComponentProps, type SubmitEvent } from 'react'
import { useStore } from 'zustand'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { useResendCountdown } from '#app/kit/interaction/useResendCountdown.ts'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { CodeField } from '#features/account/fields/CodeField.tsx'
import { PasswordStrengthMeter } from '#features/account/fields/PasswordStrengthMeter.tsx'
import { REGISTER_INVITE_CODE } from '#packages/core/markets/edition.ts'
import { LoginAgreement, TermsConsent } from './agreements.tsx'
import type { AuthField, AuthLayout } from './authFields.ts'
import { AuthForm, type AuthFormState, type AuthView } from './AuthForm.ts'
import {
  CODE_RESEND_SECONDS,
  requestVerificationCode,
  submitCodeLogin,
  submitPasswordLogin,
  submitPasswordReset,
  type ResendCountdown,
} from './authRequests.ts'
import { submitRegistration } from './registration.ts'
import { RegistrationSlider } from './RegistrationSlider.tsx'
import './LoginWallAuthForm.css'

const TITLES = {
  login: 'configUi.auth.signIn',
  register: 'configUi.auth.signUp',
  forgot: 'configUi.auth.resetPassword',
}
const STEPS = ['contact', 'code', 'profile'] as const

interface LoginWallAuthFormProps {
  /** Fixed for the life of the form. */
  layout: AuthLayout
  /** The session store's busy flag. */
  isLoading: boolean
  showAccountLinks?: boolean
}

const FormContext = createContext<{ form: AuthForm; state: AuthFormState; countdown: ResendCountdown } | null>(null)

const useForm = () => use(FormContext)!

/** Signs in by password or by code, registers an account, and resets a password. */
export function LoginWallAuthForm({ layout, isLoading, showAccountLinks = true }: LoginWallAuthFormProps) {
  const { t } = useI18n()
  const [form] = useState(() => new AuthForm(layout))
  const state = useStore(form.store)
  const countdown = useResendCountdown(CODE_RESEND_SECONDS)
  const element = useRef<HTMLFormElement>(null)
  const { mode, loginMethod, attention, formMessage } = state

  useEffect(() => void form.fillRememberedAccount(), [form])
  useEffect(() => {
    if (attention) element.current?.querySelector<HTMLElement>(`[name="${attention.field}"]`)?.focus()
  }, [attention])

  function submit(event: SubmitEvent): void {
    event.preventDefault()
    if (isLoading) return
    if (mode === 'register') void submitRegistration(form, countdown)
    else if (mode === 'forgot') void submitPasswordReset(form)
    else void (loginMethod === 'code' ? submitCodeLogin(form) : submitPasswordLogin(form))
  }

  return (
    <FormContext value={{ form, state, countdown }}>
      <form ref={element} className="auth-form" method="post" noValidate onSubmit={submit}>
        <h3 className="auth-form__title">{t(TITLES[mode])}</h3>
        {mode === 'login' && <LoginFields showAccountLinks={showAccountLinks} />}
        {mode === 'register' && (layout === 'stepped' ? <RegistrationSteps /> : <RegistrationPage />)}
        {mode === 'forgot' && <ResetFields />}
        {formMessage && (
          <p className="auth-form__message" role="alert">
            {formMessage}
          </p>
        )}
        <SubmitButton isLoading={isLoading} />
        {showAccountLinks && <AccountLinks />}
        {mode === 'login' && <LoginAgreement />}
      </form>
    </FormContext>
  )
}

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

function RegistrationPage() {
  return (
    <>
      <ContactKindChoice />
      <UsernameField />
      <ContactField />
      <VerificationCode />
      <ProfileFields />
      <SecurityCheck />
    </>
  )
}

function RegistrationSteps() {
  const { t } = useI18n()
  const { form, state, countdown } = useForm()
  const index = STEPS.indexOf(state.step)
  const previous = STEPS[index - 1]
  return (
    <>
      <div className="auth-form__row">
        <span>{t('configUi.auth.stepOf', { step: index + 1, total: STEPS.length })}</span>
        {previous && <ViewLink view={{ step: previous }} label="configUi.auth.previousStep" />}
      </div>
      {state.step === 'contact' && (
        <>
          <ContactKindChoice />
          <ContactField />
        </>
      )}
      {state.step === 'code' && <VerificationCode />}
      {state.step === 'profile' && (
        <>
          <UsernameField />
          <ProfileFields />
          {state.isSliderShown && <SecurityCheck onSolved={() => void submitRegistration(form, countdown)} />}
        </>
      )}
    </>
  )
}

function ContactKindChoice() {
  const { t } = useI18n()
  const { form, state } = useForm()
  return (
    <Segmented
      size="md"
      fullWidth
      aria-label={t('configUi.auth.contactKind')}
      options={[
        { value: 'phone', label: t('configUi.auth.byPhone') },
        { value: 'email', label: t('configUi.auth.byEmail') },
      ]}
      value={state.contactKind}
      onChange={(contactKind) => form.turnTo({ contactKind })}
    />
  )
}

function ContactField() {
  const { t } = useI18n()
  const { form, state } = useForm()
  return (
    <>
      {state.contactKind === 'phone' ? (
        <Field name="account" label={t('configUi.auth.phone')} inputMode="tel" autoComplete="tel" />
      ) : (
        <Field name="account" label={t('configUi.auth.email')} inputMode="email" autoComplete="email" />
      )}
      {state.registeredAccount === form.account && (
        <div>
          <ViewLink view={{ mode: 'login' }} label="configUi.auth.signInInstead" />
        </div>
      )}
    </>
  )
}

function UsernameField() {
  const { t } = useI18n()
  return <Field name="username" label={t('configUi.auth.username')} autoComplete="username" />
}

function ProfileFields() {
  const { t } = useI18n()
  const { form, state } = useForm()
  return (
    <>
      <PasswordField name="password" label={t('configUi.auth.password')} isNew />
      <PasswordField name="confirmPassword" label={t('configUi.auth.confirmPassword')} />
      {REGISTER_INVITE_CODE && (
        <Input
          size="lg"
          fullWidth
          label={t('configUi.auth.invitationCode')}
          autoComplete="off"
          value={state.values.invitationCode}
          onChange={(event) => form.edit('invitationCode', event.target.value)}
        />
      )}
      <Terms />
    </>
  )
}

function VerificationCode() {
  const { t } = useI18n()
  const { form, state, countdown } = useForm()
  const { codeTarget, running } = state
  const isOwnStep = state.mode === 'register' && state.layout === 'stepped'
  const button = (
    <Button
      size="lg"
      loading={running === 'send'}
      disabled={countdown.remaining > 0}
      onClick={() => void requestVerificationCode(form, countdown)}
    >
      {countdown.remaining > 0
        ? t('configUi.auth.resendIn', { seconds: countdown.remaining })
        : t('configUi.auth.sendCode')}
    </Button>
  )
  return (
    <CodeField
      name="verifyCode"
      label={t('configUi.auth.code')}
      hint={codeTarget && t('configUi.auth.codeSentTo', { target: codeTarget })}
      value={state.values.verifyCode}
      error={state.messages.verifyCode}
      sendButton={button}
      onChange={(code) => form.edit('verifyCode', code)}
      onComplete={isOwnStep ? () => void submitRegistration(form, countdown) : undefined}
    />
  )
}

type FieldProps = ComponentProps<typeof Input> & { name: Exclude<AuthField, 'terms'> }

function Field({ name, ...rest }: FieldProps) {
  const { form, state } = useForm()
  return (
    <Input
      size="lg"
      fullWidth
      name={name}
      autoCapitalize="none"
      spellCheck={false}
      value={state.values[name]}
      error={state.messages[name]}
      onChange={(event) => form.edit(name, event.target.value)}
      {...rest}
    />
  )
}

function PasswordField({ isNew = false, ...props }: FieldProps & { isNew?: boolean }) {
  const { t } = useI18n()
  const password = useForm().state.values[props.name]
  const hint = isNew && (
    <>
      <PasswordStrengthMeter password={password} />
      {t('configUi.auth.passwordHint')}
    </>
  )
  const [isShown, setShown] = useState(false)
  const toggle = (
    <IconButton
      size="sm"
      aria-label={t(isShown ? 'configUi.auth.hidePassword' : 'configUi.auth.showPassword')}
      icon={<Icon icon={isShown ? EyeOff : Eye} size="sm" />}
      onClick={() => setShown(!isShown)}
    />
  )
  return (
    <Field type={isShown ? 'text' : 'password'} autoComplete="new-password" suffix={toggle} hint={hint} {...props} />
  )
}

function Terms({ id = 'register-terms' }: { id?: string }) {
  const { form, state } = useForm()
  return (
    <TermsConsent
      id={id}
      checked={state.values.terms}
      error={state.messages.terms}
      onChange={(event) => form.edit('terms', event.target.checked)}
    />
  )
}

function SecurityCheck({ onSolved }: { onSolved?: () => void }) {
  const { t } = useI18n()
  const { form, state } = useForm()
  const { challenge, isChallengeLoading, running } = state
  if (!challenge) {
    return (
      <Button
        className="auth-form__check"
        fullWidth
        disabled={isChallengeLoading}
        onClick={() => void form.loadChallenge()}
      >
        {t(isChallengeLoading ? 'configUi.common.generating' : 'configUi.common.captchaRetry')}
      </Button>
    )
  }
  const solve = (x: number) => {
    form.solveChallenge(x)
    onSolved?.()
  }
  return <RegistrationSlider challenge={challenge} disabled={running === 'submit'} onConfirm={solve} />
}

function SubmitButton({ isLoading }: { isLoading: boolean }) {
  const { t } = useI18n()
  const { form, state, countdown } = useForm()
  const step = state.mode === 'register' && state.layout === 'stepped' ? state.step : undefined
  // The first step ends by sending a code, which has to wait for the countdown unless this account has one already.
  const mustWait = step === 'contact' && countdown.remaining > 0 && state.codeTarget !== form.account
  const label = step === 'contact' || step === 'code' ? 'configUi.auth.nextStep' : TITLES[state.mode]
  const isBusy = isLoading || state.running === (step === 'contact' ? 'send' : 'submit')
  return (
    <Button type="submit" variant="primary" size="lg" fullWidth loading={isBusy} disabled={mustWait}>
      {mustWait ? t('configUi.auth.resendIn', { seconds: countdown.remaining }) : t(label)}
    </Button>
  )
}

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

function ViewLink({ view, label }: { view: AuthView; label: string }) {
  const { t } = useI18n()
  const { form } = useForm()
  // The second click of a double click would hit the link that has taken this one's place.
  return (
    <button type="button" className="auth-form__link" onClick={(event) => event.detail <= 1 && form.turnTo(view)}>
      {t(label)}
    </button>
  )
}
