// The fields that the views of the sign-in form are made of. Each reads and changes the form that it stands in.
import { Eye, EyeOff } from 'lucide-react'
import { createContext, use, useState, type ComponentProps } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { CodeField } from '#features/account/fields/CodeField.tsx'
import { PasswordStrengthMeter } from '#features/account/fields/PasswordStrengthMeter.tsx'
import { TermsConsent } from './agreements.tsx'
import type { AuthField } from './authFields.ts'
import type { AuthForm, AuthFormState, AuthView } from './AuthForm.ts'
import { requestVerificationCode, type ResendCountdown } from './authRequests.ts'
import { submitRegistration } from './registration.ts'
import { RegistrationSlider } from './RegistrationSlider.tsx'

/**
 * The form, its current state and the resend countdown travel together, so a view has to provide
 * all three at once. The default is null, which stands for a field outside any form.
 */
export const FormContext = createContext<{ form: AuthForm; state: AuthFormState; countdown: ResendCountdown } | null>(
  null,
)

/**
 * The assertion drops the null from the type only. A field rendered without a provider above it
 * still gets null and throws as soon as it destructures the result.
 */
export const useForm = () => use(FormContext)!

/**
 * `terms` is left out because its value is a tick, handed on as `checked`, while this type serves
 * inputs that take text.
 */
type FieldProps = ComponentProps<typeof Input> & { name: Exclude<AuthField, 'terms'> }

/**
 * The rest comes last, so a caller can replace any default set here. That includes `onChange`: a
 * caller who passes one cuts the input off from `form.edit` and has to store the text itself.
 */
export function Field({ name, ...rest }: FieldProps) {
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

/**
 * `isNew` adds the strength meter and the hint for a password that is being chosen. It is taken
 * out of the props so that it does not travel on to the input.
 */
export function PasswordField({ isNew = false, ...props }: FieldProps & { isNew?: boolean }) {
  const { t } = useI18n()
  const password = useForm().state.values[props.name]
  const hint = isNew && (
    <>
      <PasswordStrengthMeter password={password} />
      {t('configUi.auth.passwordHint')}
    </>
  )
  // Held per field, so showing the password leaves its confirmation hidden, and a field that is
  // mounted again starts hidden.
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

export function VerificationCode() {
  const { t } = useI18n()
  const { form, state, countdown } = useForm()
  const { codeTarget, running } = state
  // Only in the stepped registration does a complete code submit by itself, because there the code
  // is the whole step. On a single page other fields may still be empty.
  const isOwnStep = state.mode === 'register' && state.layout === 'stepped'
  // With 42 seconds remaining the button is disabled and counts them. At 0 it offers to send a
  // code.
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

export function Terms({ id = 'register-terms' }: { id?: string }) {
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

export function SecurityCheck({ onSolved }: { onSolved?: () => void }) {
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
  // The form takes the solution before `onSolved` runs, so that a callback which submits finds it
  // there.
  const solve = (x: number) => {
    form.solveChallenge(x)
    onSolved?.()
  }
  // Locked during a submission, so no second solution arrives while the first is being used.
  return <RegistrationSlider challenge={challenge} disabled={running === 'submit'} onConfirm={solve} />
}

/**
 * A click from the keyboard has a `detail` of 0 and a single click 1, so both turn the form. The
 * second of a double click has 2 and is dropped.
 */
export function ViewLink({ view, label }: { view: AuthView; label: string }) {
  const { t } = useI18n()
  const { form } = useForm()
  // The second click of a double click would hit the link that has taken this one's place.
  return (
    <button type="button" className="auth-form__link" onClick={(event) => event.detail <= 1 && form.turnTo(view)}>
      {t(label)}
    </button>
  )
}
