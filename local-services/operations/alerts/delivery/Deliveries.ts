/*
 * Plans what a new hit has to deliver and sends its webhook in the background. `planDeliveries`
 * makes the entries that are stored with the hit, and `send` later picks the one still open. After
 * each attempt the whole hit is written back, so its stored status is enough to go on from after a
 * restart. One abort signal, shared by all sends, ends them on `dispose`.
 */
import { setMaxListeners } from 'node:events'
import { HIT, type StoredHit } from '#local-services/operations/alerts/storedAlerts.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { AlertRuleContent, DeliveryAttempt } from '#packages/core/wire/alerts.ts'
import { postAlertWebhook, type SendOutcome, type WebhookNetwork } from './postAlertWebhook.ts'
import type { SealedSecrets } from './SealedSecrets.ts'

const NO_MAIL = 'platformUi.alerts.notifier.emailNotSent'
const SECRET_LOST = 'platformUi.alerts.notifier.webhookSecretLost'

const log = createLogger('AlertNotifier')

/** What a new hit has to deliver, as part of its entry in the ledger. */
export function planDeliveries(content: AlertRuleContent): Pick<StoredHit, 'deliveries' | 'webhook'> {
  // An empty handle stands for no secret, and the call then goes out unsigned.
  const { notifyEmail, webhookEnabled, webhookUrl = '', webhookSecret = '' } = content
  const deliveries: DeliveryAttempt[] = []
  if (notifyEmail) {
    // Mail is entered as failed from the start, with no attempt made, so `send` passes over it.
    deliveries.push({
      id: 'email',
      channel: 'email',
      status: 'permanent_failed',
      attemptCount: 0,
      lastErrorMessage: NO_MAIL,
    })
  }
  if (!webhookEnabled) return { deliveries }
  deliveries.push({ id: 'webhook', channel: 'webhook', status: 'pending', attemptCount: 0 })
  // A pending delivery and the `webhook` field are set together, which `post` relies on.
  return { deliveries, webhook: { url: webhookUrl, handle: webhookSecret } }
}

/** Sends the webhooks of stored hits. Each attempt is written to the ledger, from which a restart goes on. */
export class Deliveries {
  private readonly ended = new AbortController()

  constructor(
    private readonly operations: Operations,
    private readonly secrets: SealedSecrets,
    private readonly network: WebhookNetwork,
    /** Called inside the transaction that stores the last attempt. */
    private readonly onSettled: (owner: string, hit: StoredHit, outcome: SendOutcome) => void,
  ) {
    // Zero lifts the limit on listeners, as each delivery under way adds its own to this one
    // signal.
    setMaxListeners(0, this.ended.signal)
  }

  /** Does nothing for a hit that has no webhook left to send. */
  send(owner: string, hit: StoredHit): void {
    // `retryable_failed` is the state in which a stop between two attempts leaves a hit.
    const delivery = hit.deliveries.find(({ status }) => status === 'pending' || status === 'retryable_failed')
    if (!delivery) return
    // Not awaited, so the caller doesn't wait through the retries. After `dispose` the rejection
    // is just the abort and isn't logged.
    this.post(owner, hit, delivery).catch((error) => {
      if (!this.ended.signal.aborted) log.error('Webhook 通知最终失败:', error)
    })
  }

  dispose(): void {
    this.ended.abort()
  }

  private async post(owner: string, hit: StoredHit, delivery: DeliveryAttempt): Promise<void> {
    const { url, handle } = hit.webhook!
    const onAttempt = (attemptCount: number, outcome: SendOutcome) => {
      const status = outcome.ok ? 'sent' : outcome.isRetryable ? 'retryable_failed' : 'permanent_failed'
      // `delivery` is an element of `hit.deliveries`, so storing the hit below stores this too. A
      // success clears the error of the attempt before.
      Object.assign(delivery, { attemptCount, status, lastErrorMessage: outcome.ok ? undefined : outcome.error })
      this.operations.database.transaction(() => {
        this.operations.documentsOf(owner).put(HIT, hit.event.triggerEventId, hit)
        if (status !== 'retryable_failed') this.onSettled(owner, hit, outcome)
      })
    }
    let secret: string
    try {
      // Opened before the first attempt, so a secret that can't be read leads to no call at all,
      // rather than to an unsigned one.
      secret = handle && this.secrets.open(owner, handle)
    } catch (error) {
      log.warn('构建 Webhook 签名失败:', error)
      // The count stays as it was, since nothing was sent. The failure is final, so `onSettled`
      // hears of it.
      return onAttempt(delivery.attemptCount, { ok: false, error: SECRET_LOST, isRetryable: false })
    }
    const { network, ended } = this
    // With one attempt in the ledger, the next is the second of four, so a restart gives no extra
    // tries.
    const attemptsMade = delivery.attemptCount
    await postAlertWebhook(url, hit.event, secret, { network, signal: ended.signal, attemptsMade, onAttempt })
  }
}
