import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { fieldsOf, listOf, type Fields } from '#packages/core/records/readFields.ts'
import type { Alert } from './Alert.ts'

/** For each list of hits, the time until which it was cleared, and the time of a hit. */
const HIT_LISTS = [
  { list: 'notifications', clearedAt: 'notificationsClearedAt', time: 'time' },
  { list: 'history', clearedAt: 'historyClearedAt', time: 'triggeredAt' },
]

/**
 * Of two devices' records of alerts, one replaces the other, and the service then brings back the rules and their hits. It
 * doesn't know of an alert's system notification, nor of what was cleared. So each alert gets the choice that was made last,
 * and what either device has cleared stays away. An alert that only the other record has is taken over. If it was deleted,
 * the next look at the service removes it again.
 *
 * Takes and returns stored forms. The result is the winner itself when the other one changes nothing about it.
 */
export function joinAlertRecords(winner: unknown, other: unknown): unknown {
  if (!isPlainRecord(winner)) return winner
  const [own, theirs] = [winner, other].map((stored) => fieldsOf(fieldsOf(stored)['state'])) as [Fields, Fields]
  const changes = { ...joinedAlerts(alertsIn(own), alertsIn(theirs)), ...clearedHits(own, theirs) }
  return Object.keys(changes).length === 0 ? winner : { ...winner, state: { ...own, ...changes } }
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

function joinedAlerts(own: readonly Alert[], theirs: readonly Alert[]): Fields {
  const known = new Map(theirs.map((alert) => [alert.id, alert]))
  const alerts = own.map((alert) => withNewerNotice(alert, known.get(alert.id)))
  for (const { id } of own) known.delete(id)
  // The service has never had the others, so it could not tell of their deletion either.
  const added = [...known.values()].filter(({ cloudAlertId }) => cloudAlertId !== undefined)
  const isUnchanged = added.length === 0 && alerts.every((alert, index) => alert === own[index])
  return isUnchanged ? {} : { alerts: [...alerts, ...added] }
}

/** The lists of which the other device has cleared more, without that. */
function clearedHits(own: Fields, theirs: Fields): Fields {
  const timeOf = (fields: Fields, name: string) => (isFiniteNumber(fields[name]) ? fields[name] : 0)
  const changes = HIT_LISTS.flatMap(({ list, clearedAt, time }): [string, unknown][] => {
    const untilMs = timeOf(theirs, clearedAt)
    if (untilMs <= timeOf(own, clearedAt)) return []
    return [
      [clearedAt, untilMs],
      [list, listOf(own[list]).filter((hit) => timeOf(fieldsOf(hit), time) > untilMs)],
    ]
  })
  return Object.fromEntries(changes)
}

function alertsIn({ alerts }: Fields): Alert[] {
  return listOf(alerts).filter((alert) => typeof fieldsOf(alert)['id'] === 'string') as Alert[]
}
