// Turns a hit into what the user perceives. E-mail and webhooks are the service's job, which finds all hits.
import { t } from '#app/i18n/i18n.ts'
import { withLabel } from '#app/i18n/joinTexts.ts'
import { announce } from '#app/kit/status/announce.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { formatAlertNotificationBody, notificationTitleOf } from '#features/alerts/list/hitTexts.ts'
import { useAlertStore, type DeliveryResult, type TriggerSource } from '#features/alerts/rules/AlertStore.ts'
import type { Alert, AlertNotificationSettings } from '#packages/core/alerts/Alert.ts'
import { isIpcErrorReply } from '#packages/core/desktop/HostBridge.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import type { AlertFill } from '#packages/core/wire/alerts.ts'
import { isDesktopHost } from '#services/config/shell.ts'
import { canPlaySound, playAlertSound, readAlertSoundSettings, silenceReasonOf } from './alertSounds.ts'

/** Hits this close together make one sound, and only as many toasts as the screen shows. */
const BURST_MS = 2000
/** Every tab has heard of a hit by then, also one in the background. */
const HIT_CLAIM_MS = 60_000
/** A tab that cannot play a sound lets the others claim a hit first. */
const SILENT_TAB_DELAY_MS = 200
const REMEMBERED_HITS = 1000
const TOAST_MS = 8000

export interface NotifyAlertRequest {
  alert: Alert
  currentValue: number
  title?: string
  body?: string
  /** When it happened, which can be long ago. */
  triggeredAt?: number
  /** What a strategy has done. */
  fill?: AlertFill
  notificationSource?: TriggerSource
  triggerEventId?: string
}

type SendOutcome = { ok: true } | { ok: false; error: string }

const log = createLogger('AlertNotifier')

let announced = new LruMap<string, true>(REMEMBERED_HITS)
let lastHitAt = -Infinity

onStartFresh(() => {
  announced = new LruMap(REMEMBERED_HITS)
  lastHitAt = -Infinity
})

/** A channel that fails is recorded on the hit's notification, and never fails the call. */
export async function notifyAlert(request: NotifyAlertRequest): Promise<void> {
  const { alert, currentValue, triggeredAt = Date.now(), fill, notificationSource = 'local', triggerEventId } = request
  const { notificationSettings: own } = alert
  // The first call has recorded what became of the hit, and a row that says "skipped" would replace that.
  if (triggerEventId && announced.get(triggerEventId)) return log.debug('通知去重跳过:', alert.id)
  if (triggerEventId) announced.set(triggerEventId, true)
  const isInBurst = performance.now() - lastHitAt < BURST_MS
  lastHitAt = performance.now()

  const title = request.title ?? notificationTitleOf(alert, triggeredAt, fill)
  const body = request.body ?? formatAlertNotificationBody(alert, currentValue, fill)
  notify.info(`${title} · ${body}`, { duration: TOAST_MS, priority: isInBurst ? 'ambient' : 'important' })
  announce(withLabel(title, body))

  const settings = readAlertSoundSettings()
  const record = (results: DeliveryResult[]) =>
    useAlertStore.getState().updateNotificationDeliveries(alert.id, notificationSource, results, triggerEventId)
  if (triggerEventId && !(await claimHit(triggerEventId))) {
    // That tab also records what became of the hit. A row that says "skipped" would replace that in both.
    return log.info(`No sound for ${alert.id}: another tab announces this hit`)
  }
  const silence =
    silenceReasonOf(settings) ??
    (isInBurst || !(await claimAmongTabs('alert-sound', BURST_MS)) ? 'another hit has just made one' : undefined)
  if (silence) log.info(`No sound for ${alert.id}: ${silence}`)
  else void playAlertSound(settings.soundType, settings.soundVolume)
  if (own.desktopNotification && settings.desktopNotification) {
    const outcome = await showDesktopAlertNotification(title, body, own.persistent)
    record([
      { channel: 'desktop', ...(outcome.ok ? { status: 'sent' } : { status: 'failed', message: outcome.error }) },
    ])
  } else record(skippedChannelResults(own, t('platformUi.alerts.notifier.desktopDisabled')))
  if (settings.trayFlash) getDesktopBridge().flashTray?.()
}

function skippedChannelResults(settings: AlertNotificationSettings, message: string): DeliveryResult[] {
  return settings.desktopNotification ? [{ channel: 'desktop', status: 'skipped', message }] : []
}

/** Both bridges answer false when nothing was shown, as when the user has denied notifications. */
async function showDesktopAlertNotification(title: string, body: string, persistent: boolean): Promise<SendOutcome> {
  const { showAlertNotification, showNotification } = getDesktopBridge()
  try {
    const reply = await (showAlertNotification ?? showNotification)?.({ title, body, persistent })
    if (isIpcErrorReply(reply)) return { ok: false, error: reply.error }
    if (reply) return { ok: true }
    // A browser that allows notifications and shows none has no way to.
    const isRefused = typeof Notification !== 'undefined' && (isDesktopHost() || Notification.permission !== 'granted')
    const errorKey = isRefused ? 'desktopPermissionDenied' : 'desktopUnsupported'
    return { ok: false, error: t(`platformUi.alerts.notifier.${errorKey}`) }
  } catch (error) {
    log.warn('发送桌面通知失败:', messageOf(error))
    return { ok: false, error: messageOf(error) }
  }
}

async function claimHit(triggerEventId: string): Promise<boolean> {
  if (!canPlaySound()) await new Promise((resolve) => setTimeout(resolve, SILENT_TAB_DELAY_MS))
  return claimAmongTabs(`alert-hit:${triggerEventId}`, HIT_CLAIM_MS)
}

/** Resolves to true in the first tab that asks, and to false wherever it is asked within `holdMs` after that. */
function claimAmongTabs(name: string, holdMs: number): Promise<boolean> {
  const locks = typeof document === 'undefined' ? undefined : navigator.locks
  if (!locks) return Promise.resolve(true)
  return new Promise((answer) => {
    locks
      .request(name, { ifAvailable: true }, async (lock) => {
        answer(lock !== null)
        if (lock) await new Promise((resolve) => setTimeout(resolve, holdMs))
      })
      .catch(() => answer(true))
  })
}
