/*
 * Lays out the registration inputs, either all on one page or spread over three steps, from the
 * same small field groups. Every group reads the shared form through `useForm`, so values live in
 * the form's state and not in the mounted inputs. In the stepped layout the slider comes last, and
 * solving it submits the registration again without another press of the button.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { REGISTER_INVITE_CODE } from '#packages/core/markets/edition.ts'
import { Field, PasswordField, SecurityCheck, Terms, useForm, VerificationCode, ViewLink } from './formFields.tsx'
import { submitRegistration } from './registration.ts'

/**
 * The order gives the step numbers, the total and the target of the back link.
 */
const STEPS = ['contact', 'code', 'profile'] as const

/** All on one page, or one step after the other, as the form's layout says. */
export function RegistrationFields() {
  return useForm().state.layout === 'stepped' ? <RegistrationSteps /> : <RegistrationPage />
}

/**
 * Follows the order of `SINGLE_PAGE_FIELDS`, so keep the two in line. The user name stands before
 * the contact because requesting a code checks it first.
 */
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
  // For 'code' the index is 1, which shows step 2 of 3 with 'contact' as the previous step. For
  // 'contact' the index is 0 and `STEPS[-1]` is undefined, so no back link appears.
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

/**
 * The kind chosen here also selects the validator: in register mode `findContactFault` accepts
 * only a phone number or only an email address.
 */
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

/**
 * Both variants write to the same `account` value and differ in label, keyboard and autofill. The
 * link to sign in shows only while the account still equals the one found to be registered, so it
 * goes away once the user enters another.
 */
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

/**
 * The invitation code uses a plain `Input` and `form.edit` because it is not an `AuthField`: it
 * has no validation and no place among the refusals.
 */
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
