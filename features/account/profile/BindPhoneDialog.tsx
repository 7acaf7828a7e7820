/*
 * Links a phone number to the account in two steps: a code is sent to the number, then number and
 * code are submitted together. Each refusal is shown at the field it concerns, and a number that
 * belongs to another account can also offer the claim. The two counters drive the code input: a
 * sent code moves the focus there, a refused one shakes it.
 */
import { useId, useState, type SubmitEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { useResendCountdown } from '#app/kit/interaction/useResendCountdown.ts'
import { CodeField } from '#features/account/fields/CodeField.tsx'
import { isPhoneNumber, normalizeAccount } from '#packages/core/accounts/accountFields.ts'
import { bindPhone, sendCode } from '#services/auth/actions/accountActions.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'

/**
 * Without a plus sign the number is cut to this many digits as it is typed.
 */
const MAINLAND_PHONE_LENGTH = 11
/** The length includes the plus sign and the country code. */
const INTERNATIONAL_PHONE_LENGTH = 16

interface BindPhoneDialogProps {
  onClose: () => void
  /** Leads to claiming the account that owns the number. */
  onClaim?: () => void
}

/**
 * Closes itself only through onClose, after a success, a cancel or a claim. Without onClaim a
 * taken number is still reported, but no way to the other account is offered.
 */
export function BindPhoneDialog({ onClose, onClaim }: BindPhoneDialogProps) {
  const { t } = useI18n()
  // The submit button stands in the footer, outside the form, and is joined to it by this id.
  const formId = useId()
  // While this is set the dialog does not close and its fields are disabled, so the reply to a
  // submit still finds it open.
  const isLoading = useAuthStore((state) => state.isLoading)
  const countdown = useResendCountdown()
  const [phone, setPhone] = useState('')
  const [code, setCode] = useState('')
  const [isSending, setSending] = useState(false)
  const [errors, setErrors] = useState<{ phone?: string; code?: string }>({})
  // Starts at 0, which the code input ignores, so opening the dialog does not pull the focus from
  // the phone number.
  const [sentCount, setSentCount] = useState(0)
  const [refusedCount, setRefusedCount] = useState(0)
  const [isTaken, setTaken] = useState(false)
  const isValid = isPhoneNumber(phone)

  async function send(): Promise<void> {
    // The send button stays enabled for an incomplete number, so a press can explain what is wrong
    // with it.
    if (!isValid) return setErrors({ phone: t('accountUi.auth.bindPhone.invalidPhone') })
    setErrors({})
    setSending(true)
    const result = await sendCode(phone, 'register')
    setSending(false)
    if (!result.success) return setErrors({ phone: result.error || t('accountUi.auth.bindPhone.failed') })
    // Starts only after a success, so a failed sending can be tried again at once.
    countdown.start()
    setSentCount(sentCount + 1)
  }

  async function submit(event: SubmitEvent): Promise<void> {
    event.preventDefault()
    if (isLoading) return
    setErrors({})
    const result = await bindPhone(phone, code)
    if (result.success) return onClose()
    // Set anew by each refusal: after a taken number, a wrong code takes the claim button away
    // again.
    setTaken(result.error === 'PHONE_ALREADY_BOUND')
    if (result.error === 'PHONE_ALREADY_BOUND') return setErrors({ phone: t('accountUi.auth.bindPhone.phoneTaken') })
    setErrors({ code: result.error || t('accountUi.auth.bindPhone.failed') })
    // Counts refusals so that the same message twice in a row still shakes the cells each time.
    setRefusedCount(refusedCount + 1)
  }

  return (
    <TitledDialog
      open
      onOpenChange={() => isLoading || onClose()}
      size="sm"
      title={t('accountUi.auth.bindPhone.title')}
      description={t('accountUi.auth.bindPhone.description')}
      closeLabel={t('accountUi.auth.bindPhone.close')}
    >
      <DialogBody>
        <form id={formId} className="bind-phone" noValidate onSubmit={(event) => void submit(event)}>
          <Input
            size="lg"
            fullWidth
            data-autofocus
            label={t('accountUi.auth.bindPhone.phoneLabel')}
            inputMode="tel"
            autoComplete="tel"
            disabled={isLoading}
            value={phone}
            error={errors.phone}
            onChange={(event) => setPhone(cleanPhone(event.target.value))}
          />
          <CodeField
            label={t('accountUi.auth.bindPhone.codeLabel')}
            disabled={isLoading}
            value={code}
            error={errors.code}
            focusNonce={sentCount}
            shakeNonce={refusedCount}
            onChange={setCode}
            sendButton={
              <Button
                size="lg"
                loading={isSending}
                disabled={isLoading || countdown.remaining > 0}
                onClick={() => void send()}
              >
                {countdown.remaining > 0
                  ? t('accountUi.auth.bindPhone.resendIn', { seconds: countdown.remaining })
                  : t('accountUi.auth.bindPhone.sendCode')}
              </Button>
            }
          />
          {isTaken && onClaim && (
            <Button
              onClick={() => {
                // Goes first, so that this dialog does not stay open over what the claim brings
                // up.
                onClose()
                onClaim()
              }}
            >
              {t('accountUi.auth.bindPhone.goClaim')}
            </Button>
          )}
        </form>
      </DialogBody>
      <DialogFooter>
        <Button disabled={isLoading} onClick={onClose}>
          {t('common.cancel')}
        </Button>
        <Button type="submit" form={formId} variant="primary" loading={isLoading} disabled={!isValid || !code}>
          {t('accountUi.auth.bindPhone.submit')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}

/** Cleans before it cuts, so that a pasted "138 0013 8000" keeps all its digits. */
function cleanPhone(text: string): string {
  // Cutting first would turn the 13 characters of "138 0013 8000" into "138 0013 80", which holds
  // only nine digits.
  const phone = normalizeAccount(text).replaceAll(/[\s-]/g, '')
  // The plus sign is looked for in the cleaned text, so a space or hyphen typed before it does not
  // cause the shorter cut.
  return phone.slice(0, phone.startsWith('+') ? INTERNATIONAL_PHONE_LENGTH : MAINLAND_PHONE_LENGTH)
}
