/*
 * Holds the three password entries and sends the old and new one to `changePassword` once the
 * local checks pass. A refusal stays in `error` and leaves the entries as they are. A success
 * empties them and sets `isDone`, which starts the timer that closes the form. The loading state
 * comes from the parent through `isLoading`, so the form keeps no flag of its own for a running
 * request.
 */
import { useEffect, useEffectEvent, useState, type ChangeEvent, type SubmitEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { AuthFieldMessage } from '#features/account/fields/AuthFieldMessage.tsx'
import { PasswordStrengthMeter } from '#features/account/fields/PasswordStrengthMeter.tsx'
import { changePassword } from '#services/auth/actions/accountActions.ts'

const CLOSE_DELAY_MS = 1500
/**
 * Its keys are the field names too: `field` and the check for empty entries both follow them.
 */
const EMPTY = { old: '', next: '', confirmation: '' }

interface ChangePasswordFormProps {
  username: string
  isLoading: boolean
  onClose: () => void
}

export function ChangePasswordForm({ username, isLoading, onClose }: ChangePasswordFormProps) {
  const { t } = useI18n()
  const [values, setValues] = useState(EMPTY)
  const [error, setError] = useState('')
  const [isDone, setDone] = useState(false)
  // Calls the latest `onClose` without being a dependency of the effect. A parent that passes a
  // new function at each render would otherwise restart the delay.
  const close = useEffectEvent(onClose)
  useEffect(() => {
    if (!isDone) return undefined
    const timer = setTimeout(() => close(), CLOSE_DELAY_MS)
    // If the form is unmounted earlier, for instance by Cancel, the timer goes with it and
    // `onClose` is not called again.
    return () => clearTimeout(timer)
  }, [isDone])

  async function submit(event: SubmitEvent): Promise<void> {
    event.preventDefault()
    // After a success the entries are empty, so another submit within the 1.5 seconds would put
    // the fill-all error beside the success message.
    if (isLoading || isDone) return
    // Only an empty text counts as missing. A password of blanks passes this check and goes on to
    // the action.
    if (Object.values(values).includes('')) return setError(t('configUi.account.pwdFillAll'))
    if (values.next !== values.confirmation) return setError(t('configUi.account.pwdMismatch'))
    setError('')
    // The action judges the new password before it asks the service.
    const result = await changePassword(values.old, values.next)
    if (!result.success) return setError(result.error || t('configUi.account.pwdChangeFailed'))
    setValues(EMPTY)
    setDone(true)
    notify.success(t('configUi.account.pwdChangedToast'))
  }

  const field = (name: keyof typeof EMPTY) => ({
    type: 'password',
    fullWidth: true,
    autoComplete: name === 'old' ? 'current-password' : 'new-password',
    disabled: isLoading,
    value: values[name],
    onChange: (event: ChangeEvent<HTMLInputElement>) => setValues({ ...values, [name]: event.target.value }),
  })
  return (
    <form className="account-form" method="post" onSubmit={(event) => void submit(event)}>
      {/* Tells a password manager with several accounts which one to update. */}
      <input hidden readOnly autoComplete="username" value={username} />
      <Input autoFocus label={t('configUi.account.oldPassword')} {...field('old')} />
      <Input
        label={t('configUi.common.newPassword')}
        placeholder={t('configUi.common.passwordRuleCompact')}
        hint={values.next && <PasswordStrengthMeter password={values.next} />}
        {...field('next')}
      />
      <Input label={t('configUi.account.confirmNewPassword')} {...field('confirmation')} />
      <div className="account-form__buttons">
        <AuthFieldMessage error={error} success={isDone && t('configUi.account.pwdChangedToast')} />
        <Button onClick={onClose}>{t('common.cancel')}</Button>
        <Button type="submit" variant="primary" disabled={isLoading}>
          {t(isLoading ? 'configUi.auth.submittingEllipsis' : 'configUi.account.confirmChange')}
        </Button>
      </div>
    </form>
  )
}
