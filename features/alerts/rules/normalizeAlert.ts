import {
  DEFAULT_ALERT_VOLUME,
  DEFAULT_COOLDOWN_MS,
  DEFAULT_NOTIFICATION_SETTINGS,
  type Alert,
  type AlertCondition,
  type AlertNotificationSettings,
} from '#packages/core/alerts/Alert.ts'
import { normalizeAlertTimeframe } from '#packages/core/alerts/cloudAlertPayload.ts'
import { normalizeCloudAlertConditions } from '#packages/core/alerts/cloudRuleToAlert.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'

export type AlertInput = Partial<Omit<Alert, 'notificationSettings'>> & {
  notificationSettings?: Partial<AlertNotificationSettings>
}

export function newAlert(input: AlertInput): Alert {
  return normalizeAlert({
    ...input,
    id: crypto.randomUUID(),
    createdAt: Date.now(),
    noticeChosenAt: Date.now(),
    triggered: false,
    lastTriggeredAt: 0,
    triggerCount: 0,
    repeat: input.repeat ?? false,
    oneShot: input.oneShot ?? false,
    cooldownMs: input.cooldownMs ?? DEFAULT_COOLDOWN_MS,
    volumeCondition: input.volumeCondition ?? null,
    percentChange: input.percentChange ?? null,
  })
}

export function patchAlert(old: Alert, patch: AlertInput): Alert {
  const { enabled = old.enabled, type = old.type, value = old.value } = patch
  // The first condition has the last word on type and value, so a patch of those alone has to reach it.
  const follow = (conditions: AlertCondition[] | undefined) =>
    conditions?.[0]?.type === old.type ? conditions.with(0, { ...conditions[0], type, value }) : conditions
  const notificationSettings = { ...old.notificationSettings, ...patch.notificationSettings }
  const hasNewNotice = (['desktopNotification', 'persistent'] as const).some(
    (field) => notificationSettings[field] !== old.notificationSettings[field],
  )
  return normalizeAlert({
    ...old,
    ...((type !== old.type || value !== old.value) && {
      conditions: follow(old.conditions),
      serverConditions: follow(old.serverConditions),
    }),
    ...patch,
    id: old.id,
    ...(enabled !== old.enabled && { enablementIntent: enabled ? 'user_resume' : 'user_pause' }),
    soundSettings: { ...old.soundSettings, ...patch.soundSettings },
    notificationSettings,
    ...(hasNewNotice && { noticeChosenAt: Date.now() }),
  })
}

/** Fills in what is missing, so that it also serves for what was read from storage. */
export function normalizeAlert(input: AlertInput & { id: string }): Alert {
  const { type = 'price_above', value, soundSettings } = input
  const listed = normalizeCloudAlertConditions({ conditions: input.conditions })
  const first = listed[0] ?? { id: input.id, type, value: isFiniteNumber(value) ? value : 0, enabled: true }
  const code = upperText(input.code)
  const volume = isFiniteNumber(soundSettings?.volume) ? soundSettings.volume : DEFAULT_ALERT_VOLUME
  return {
    ...input,
    code,
    name: input.name ?? code,
    enabled: input.enabled ?? true,
    type: first.type,
    value: first.value,
    conditions: listed.length > 0 ? listed : [first],
    logicOperator: input.logicOperator ?? 'AND',
    timeframe: normalizeAlertTimeframe(input.timeframe),
    triggered: input.triggered ?? false,
    triggerCount: input.triggerCount ?? 0,
    createdAt: input.createdAt ?? Date.now(),
    soundSettings: { ...soundSettings, volume: clamp(volume, 0, 1) },
    notificationSettings: { ...DEFAULT_NOTIFICATION_SETTINGS, ...input.notificationSettings },
  }
}
