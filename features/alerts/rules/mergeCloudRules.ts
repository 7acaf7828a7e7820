import type { Alert } from '#packages/core/alerts/Alert.ts'
import { cloudRuleToAlert } from '#packages/core/alerts/cloudRuleToAlert.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import type { CloudAlertRule } from '#packages/core/wire/alerts.ts'

export interface MergeOptions {
  /** The service's list is complete, so a rule that it once had and now lacks was deleted elsewhere. */
  removeMissing?: boolean
  /** Rules with changes that the service had not seen when it answered. */
  editedIds?: ReadonlySet<string>
  /** Where such a change builds on what the service holds. The others keep their number, by which the service judges them. */
  renumberedIds?: ReadonlySet<string>
  deletedIds?: ReadonlySet<string>
}

/** Lays the service's rules over the page's. A rule that did not change keeps its identity. */
export function mergeCloudRules(
  alerts: readonly Alert[],
  rules: readonly CloudAlertRule[],
  options: MergeOptions,
): Alert[] {
  const { removeMissing, editedIds, renumberedIds, deletedIds } = options
  const unmatched = new Map(rules.map((rule) => [rule.clientId, rule]))
  const merged = alerts.flatMap((alert) => {
    const rule = unmatched.get(alert.id)
    unmatched.delete(alert.id)
    const isEdited = editedIds?.has(alert.id)
    if (!rule) return removeMissing && alert.cloudAlertId && !isEdited ? [] : alert
    if (isEdited && !renumberedIds?.has(alert.id)) return alert
    if (isEdited) return { ...alert, cloudAlertId: rule.id, ruleVersion: rule.ruleVersion }
    const overlaid = overlay(alert, cloudRuleToAlert(rule))
    return isSameJson(overlaid, alert) ? alert : overlaid
  })
  const added = [...unmatched.values()].filter(({ clientId }) => !deletedIds?.has(clientId))
  return [...merged, ...added.flatMap((rule) => cloudRuleToAlert(rule) ?? [])]
}

/** What the service does not know stays as the user chose it. */
function overlay(alert: Alert, cloud: Alert | undefined): Alert {
  if (!cloud) return alert
  const { desktopNotification, persistent } = alert.notificationSettings
  return {
    ...alert,
    ...cloud,
    // An older rule has its message as its name alone. One that the name no longer repeats belongs to another version.
    message: cloud.message ?? (alert.message?.trim() === cloud.name ? alert.message : undefined),
    soundSettings: alert.soundSettings,
    notificationSettings: { ...cloud.notificationSettings, desktopNotification, persistent },
  }
}
