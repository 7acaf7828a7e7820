/*
 * Draws the delivery choices of the alert form: desktop, webhook, email and, where it applies,
 * WeChat. The form's values live with the caller; a change here becomes a `SET_FIELD` action and
 * comes back through `form`. Details of a channel appear only while its box is ticked. Email has
 * steps of its own: an address must be proved with a code that is first sent and then checked, and
 * editing the address decides anew whether it counts as verified.
 */
import { useState, type ChangeEventHandler } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { cleanVerificationCode, isVerificationCode } from '#packages/core/accounts/accountFields.ts'
import { hasEditionFeature } from '#packages/core/markets/edition.ts'
import { MAX_WEBHOOK_SECRET_LENGTH, WEBHOOK_HEADERS } from '#packages/core/wire/alerts.ts'
import { authApi } from '#services/auth/api/authApi.ts'
import { isRealEmailAddress } from './channelConfig.ts'
import { isVerifiedAddress, showAlertApiError, validateWebhookUrl, type AlertChannelSettings } from './channelForm.ts'
import { PERMISSION_TEXTS, readNotificationPermission } from './notificationPermission.ts'
import { useWechatSubscribeStatus } from './useWechatSubscribeStatus.ts'
import './ChannelFields.css'

/**
 * Starts the countdown after a code was sent. The send button stays disabled until the form's
 * `emailCodeCountdown` is back at 0.
 */
const RESEND_SECONDS = 60

interface FormProps extends Pick<AlertChannelSettings, 'form' | 'dispatch'> {
  /**
   * Holds back the complaints about a bad webhook URL or an unverified address until the caller
   * wants them shown.
   */
  showsErrors: boolean
}
/**
 * The form fields that are a plain yes or no, and so can share the `flag` helper.
 */
type Flag = 'desktopNotification' | 'persistent' | 'emailEnabled' | 'webhookEnabled' | 'wechatEnabled'

/** Where an alert is delivered, beside the toast that it always shows. */
export function ChannelFields({ form, dispatch, showsErrors }: FormProps) {
  const { t } = useI18n()
  // A rule that was made in another edition may have it.
  const [hasWechat] = useState(hasEditionFeature('wechat-official') || form.wechatEnabled)
  // Builds the props that tie one checkbox to one field of the form.
  const flag = (field: Flag): FlagProps => ({
    checked: form[field] ?? false,
    onChange: ({ target }) => dispatch({ type: 'SET_FIELD', field, value: target.checked }),
  })
  // Read on each render and not kept in state, so the hint follows a permission that has changed
  // by the next render. The box can be ticked without permission; the hint then tells what stands
  // in the way.
  const permission = readNotificationPermission()
  const refusalKey = permission === 'granted' ? undefined : PERMISSION_TEXTS[permission]
  return (
    <div className="alert-channels">
      <Checkbox
        label={t('panelExtras.alertCloud.channel.desktop')}
        hint={refusalKey && t(refusalKey)}
        {...flag('desktopNotification')}
      />
      {form.desktopNotification && (
        <div className="alert-channels__details">
          <Checkbox label={t('panelExtras.alertCreate.persistent')} {...flag('persistent')} />
        </div>
      )}
      <Checkbox label={t('panelExtras.alertCloud.channel.webhook')} {...flag('webhookEnabled')} />
      {form.webhookEnabled && (
        <div className="alert-channels__details">
          <WebhookFields
            value={form}
            error={showsErrors ? validateWebhookUrl(form.webhookUrl) : undefined}
            onChange={(field, value) => dispatch({ type: 'SET_FIELD', field, value })}
          />
        </div>
      )}
      <Checkbox
        label={t('panelExtras.alertCloud.channel.email')}
        hint={t('panelExtras.alertCreate.emailHint')}
        {...flag('emailEnabled')}
      />
      {form.emailEnabled && <EmailFields form={form} dispatch={dispatch} showsErrors={showsErrors} />}
      {hasWechat && <WechatChannel {...flag('wechatEnabled')} />}
    </div>
  )
}

interface FlagProps {
  checked: boolean
  onChange: ChangeEventHandler<HTMLInputElement>
}

/**
 * Without a subscription the box can't be ticked, but one that is ticked already can still be
 * cleared. The caller decides only once, on mount, whether to show this row, so clearing the box
 * doesn't make it vanish.
 */
function WechatChannel({ checked, onChange }: FlagProps) {
  const { t } = useI18n()
  const status = useWechatSubscribeStatus()
  return (
    <Checkbox
      label={t('panelExtras.alertCloud.channel.wechat')}
      hint={status === 'subscribed' ? undefined : t(`panelExtras.alertCreate.wechat.${status}`)}
      disabled={status !== 'subscribed' && !checked}
      {...{ checked, onChange }}
    />
  )
}

export interface WebhookEntry {
  webhookUrl: string
  /** The handle of the secret that is set, if any. */
  webhookSecret: string
  /**
   * What the user is typing now. It is kept apart from the handle, so typing leaves the handle as
   * it is.
   */
  typedSecret: string
}

interface WebhookFieldsProps {
  value: WebhookEntry
  error: string | undefined
  /**
   * Reports one field at a time. The remove button uses it too, and clears the handle by sending
   * an empty `webhookSecret`.
   */
  onChange: (field: keyof WebhookEntry, text: string) => void
}

/** A secret that is set is never shown again: the field only says that there is one. */
export function WebhookFields({ value, error, onChange }: WebhookFieldsProps) {
  const { t } = useI18n()
  return (
    <>
      <Input
        fullWidth
        inputMode="url"
        spellCheck={false}
        label={t('panelExtras.alertCreate.webhookUrlLabel')}
        placeholder="https://example.com/hooks/alerts"
        error={error}
        value={value.webhookUrl}
        onChange={({ target }) => onChange('webhookUrl', target.value)}
      />
      <Input
        fullWidth
        type="password"
        autoComplete="new-password"
        maxLength={MAX_WEBHOOK_SECRET_LENGTH}
        label={t('panelExtras.alertCreate.webhookSecretLabel')}
        placeholder={
          value.webhookSecret
            ? t('panelExtras.alertCreate.webhookSecretSet')
            : t('panelExtras.alertCreate.webhookSecretPlaceholder')
        }
        hint={t('panelExtras.alertCreate.webhookHint', WEBHOOK_HEADERS)}
        value={value.typedSecret}
        onChange={({ target }) => onChange('typedSecret', target.value)}
      />
      {value.webhookSecret && (
        <Button size="sm" variant="secondary" onClick={() => onChange('webhookSecret', '')}>
          {t('panelExtras.alertCreate.webhookSecretRemove')}
        </Button>
      )}
    </>
  )
}

/**
 * While a request runs, `isBusy` locks the address and both buttons, so sending and verifying
 * can't overlap. Once the address is verified, the whole row for the code disappears.
 */
function EmailFields({ form, dispatch, showsErrors }: FormProps) {
  const { t } = useI18n()
  const [isBusy, setBusy] = useState(false)
  const { emailVerified, emailCode, emailCodeCountdown: seconds, feedback } = form
  // Checks and requests use the trimmed address, while the input keeps the text as it was typed.
  const address = form.emailAddress.trim()
  const missing = showsErrors && !emailVerified ? t('alertsPanel.emailUnverified') : undefined

  // Verification belongs to one address, so each edit works it out again. Typing an address that
  // `isVerifiedAddress` knows restores the flag without a new code; one more character takes it
  // away.
  function changeAddress(value: string): void {
    dispatch({ type: 'SET_FIELD', field: 'emailAddress', value })
    dispatch({
      type: 'SET_FIELD',
      field: 'emailVerified',
      value: isRealEmailAddress(value.trim()) && isVerifiedAddress(value.trim()),
    })
    // The message was about the previous address. Left in place, it would also hide the `missing`
    // error, since feedback comes first in the field.
    dispatch({ type: 'SET_FEEDBACK', feedback: undefined })
  }

  // Takes the work as a function, so that the lock is set before the request begins. A failure is
  // shown by `showAlertApiError`, and the lock is lifted either way.
  function run(work: () => Promise<void>): void {
    setBusy(true)
    void work()
      .catch(showAlertApiError)
      .finally(() => setBusy(false))
  }

  async function sendCode(): Promise<void> {
    // An unusable address ends here, with neither a request nor a countdown.
    if (!isRealEmailAddress(address)) {
      return dispatch({
        type: 'SET_FEEDBACK',
        feedback: { tone: 'error', text: t('panelExtras.alertCreate.emailInvalid') },
      })
    }
    // If this rejects, the lines below are skipped and `run` shows the error. No countdown starts,
    // so the user can try again at once.
    await authApi.sendContactVerificationCode(address)
    dispatch({ type: 'START_COUNTDOWN', seconds: RESEND_SECONDS })
    dispatch({ type: 'SET_FEEDBACK', feedback: { tone: 'success', text: t('panelExtras.alertCreate.emailCodeSent') } })
  }

  async function verify(): Promise<void> {
    await authApi.verifyContactCode(address, emailCode, 'verify_contact')
    // Reached only if the service accepted the code. A rejected one leaves the address unverified
    // and the code in its field for correction.
    dispatch({ type: 'SET_FIELD', field: 'emailVerified', value: true })
  }

  // The address field shows one message at a time as its error. After a code was sent, feedback
  // has the tone `success`, so `error` is false and the text appears as the hint instead.
  return (
    <div className="alert-channels__details">
      <Input
        fullWidth
        inputMode="email"
        label={t('panelExtras.alertCreate.emailLabel')}
        // The answer to a code must not verify an address that was typed while it travelled.
        readOnly={isBusy}
        error={feedback ? feedback.tone === 'error' && feedback.text : missing}
        hint={emailVerified ? t('panelExtras.alertCreate.emailVerified') : feedback?.text}
        value={form.emailAddress}
        onChange={({ target }) => changeAddress(target.value)}
      />
      {!emailVerified && (
        <div className="alert-channels__code">
          <Input
            fullWidth
            inputMode="numeric"
            autoComplete="one-time-code"
            aria-label={t('panelExtras.alertCreate.emailCode')}
            placeholder={t('panelExtras.alertCreate.emailCode')}
            value={emailCode}
            onChange={({ target }) =>
              dispatch({ type: 'SET_FIELD', field: 'emailCode', value: cleanVerificationCode(target.value) })
            }
          />
          <Button variant="secondary" disabled={isBusy || seconds > 0} onClick={() => run(sendCode)}>
            {seconds > 0
              ? t('panelExtras.alertCreate.emailResendIn', { seconds })
              : t('panelExtras.alertCreate.emailSendCode')}
          </Button>
          <Button variant="secondary" disabled={isBusy || !isVerificationCode(emailCode)} onClick={() => run(verify)}>
            {t('panelExtras.alertCreate.emailVerify')}
          </Button>
        </div>
      )}
    </div>
  )
}
