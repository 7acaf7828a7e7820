import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import type { Alert } from './Alert.ts'

/**
 * Of two devices' records of alerts, one replaces the other. What only the record holds must outlast that: the service brings
 * an alert back, but not its system notification. So each alert has the newer choice of that, and one that only the other
 * record has is taken over. If it was deleted, the next look at the service removes it again.
 *
 * Takes and returns stored forms. The result is the winner itself when the other one changes nothing about it.
 */
export function joinAlertRecords(winner: unknown, other: unknown): unknown {
  const [own, theirs] = [alertsIn(winner), alertsIn(other)]
  if (!isPlainRecord(winner) || theirs.length === 0) return winner
  const known = new Map(theirs.map((alert) => [alert.id, alert]))
  const alerts = own.map((alert) => withNewerNotice(alert, known.get(alert.id)))
  for (const { id } of own) known.delete(id)
  // The service has never had the others, so it could not tell of their deletion either.
  const added = [...known.values()].filter(({ cloudAlertId }) => cloudAlertId !== undefined)
  if (added.length === 0 && alerts.every((alert, index) => alert === own[index])) return winner
  return { ...winner, state: { ...fieldsOf(winner['state']), alerts: [...alerts, ...added] } }
}

/** The alert with the system notification that its user has chosen last, in either version of it. */
export function withNewerNotice(alert: Alert, other: Alert | undefined): Alert {
  const { noticeChosenAt = 0, notificationSettings } = other ?? alert
  if (noticeChosenAt <= (alert.noticeChosenAt ?? 0)) return alert
  const { desktopNotification, persistent } = notificationSettings
  return {
    ...alert,
    noticeChosenAt,
    notificationSettings: { ...alert.notificationSettings, desktopNotification, persistent },
  }
}

function alertsIn(stored: unknown): Alert[] {
  const alerts = listOf(fieldsOf(fieldsOf(stored)['state'])['alerts'])
  return alerts.filter((alert) => typeof fieldsOf(alert)['id'] === 'string') as Alert[]
}
