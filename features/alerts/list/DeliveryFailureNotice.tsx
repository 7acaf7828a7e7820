/*
 * Tells the user why a rule's delivery has failed and lets them resume it, with a repaired webhook
 * or with the failing channel switched off. The entry state decides what is drawn: undefined gives
 * the buttons, a value gives the webhook form. Either way, onResume receives a function that makes
 * the patch, and the parent decides whether to run it, sends the result and reports failures. Only
 * an answer of true closes the form.
 */
import { useState, type FormEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { WebhookFields, type WebhookEntry } from '#features/alerts/delivery/ChannelFields.tsx'
import { sealTypedSecret, validateWebhookUrl } from '#features/alerts/delivery/channelForm.ts'
import { DELIVERY_CHANNEL_FLAGS } from '#packages/core/alerts/alertDelivery.ts'
import type { AlertChannels, CloudAlertRule } from '#packages/core/wire/alerts.ts'
import { serviceText } from './hitTexts.ts'

/**
 * isBusy covers actions started elsewhere on the card too, and disables the buttons here, not the
 * fields.
 */
interface DeliveryFailureNoticeProps {
  rule: CloudAlertRule
  isBusy: boolean
  /** The patch is made inside the action, because sealing a secret is a request that can fail too. */
  onResume: (makePatch: () => Promise<Partial<AlertChannels>>) => Promise<boolean>
}

/** Why a rule has stopped, and the two ways on: to repair the channel, or to do without it. */
export function DeliveryFailureNotice({ rule, isBusy, onResume }: DeliveryFailureNoticeProps) {
  const { t } = useI18n()
  /** `problem` is that of the last attempt to save. It goes with the next change. */
  const [entry, setEntry] = useState<WebhookEntry & { problem?: string | undefined }>()
  // With no failure recorded both are undefined, which leaves the generic text and no buttons. A
  // webhook failure offers both ways on, another channel only the switching off.
  const { channel, message } = rule.deliveryFailure ?? {}

  async function save(event: FormEvent, typed: WebhookEntry): Promise<void> {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault()
    const { webhookUrl, webhookSecret, typedSecret } = typed
    const problem = validateWebhookUrl(webhookUrl)
    // Nothing is sent for a URL that does not pass. The typed values stay in the form beside the
    // problem, which onChange clears.
    if (problem) return setEntry({ ...typed, problem })
    // The function runs only if the parent gets that far, so no secret is sealed when the parent
    // asks for a later last day instead.
    const isResumed = await onResume(async () => ({
      webhookEnabled: true,
      webhookUrl: webhookUrl.trim(),
      webhookSecret: await sealTypedSecret(typedSecret, webhookSecret),
    }))
    // After a failure the entry stays, so the user can try again without typing it all anew.
    if (isResumed) setEntry(undefined)
  }

  return (
    <div className="alert-failure" role="status">
      <strong>{t('panelExtras.alertCloud.deliveryFailure.title')}</strong>
      <p className="alert-row__note">
        {message ? serviceText(message) : t('panelExtras.alertCloud.deliveryFailure.generic')}
      </p>
      {entry ? (
        <form noValidate onSubmit={(event) => void save(event, entry)}>
          <WebhookFields
            value={entry}
            error={entry.problem}
            onChange={(field, text) => setEntry({ ...entry, [field]: text, problem: undefined })}
          />
          <div className="alert-failure__buttons">
            <Button size="sm" variant="secondary" disabled={isBusy} onClick={() => setEntry(undefined)}>
              {t('panelExtras.alertCloud.deliveryFailure.cancel')}
            </Button>
            <Button size="sm" variant="primary" type="submit" disabled={isBusy}>
              {t('panelExtras.alertCloud.deliveryFailure.saveAndResume')}
            </Button>
          </div>
        </form>
      ) : (
        <div className="alert-failure__buttons">
          {channel === 'webhook' && (
            <Button
              size="sm"
              variant="secondary"
              disabled={isBusy}
              onClick={() =>
                setEntry({
                  webhookUrl: rule.webhookUrl ?? '',
                  webhookSecret: rule.webhookSecret ?? '',
                  typedSecret: '',
                })
              }
            >
              {t('panelExtras.alertCloud.deliveryFailure.editWebhook')}
            </Button>
          )}
          {channel && (
            <Button
              size="sm"
              variant="secondary"
              disabled={isBusy}
              onClick={() => void onResume(async () => ({ [DELIVERY_CHANNEL_FLAGS[channel]]: false }))}
            >
              {t('panelExtras.alertCloud.deliveryFailure.switchOff', {
                channel: t(`panelExtras.alertCloud.channel.${channel}`),
              })}
            </Button>
          )}
        </div>
      )}
    </div>
  )
}
