// The keys of what can be asked about. A conversation is found again by them, so an object has the same key in every
// language and on every device.
import { normalizeInstrumentId } from '#packages/core/instruments/instrumentId.ts'

type ObjectKind = 'stock-chart' | 'stock-flow' | 'stock-fundamental'

/** Undefined for an instrument that has no identifier. */
export function entryObjectKey(kind: ObjectKind, instrumentId: string | undefined): string | undefined {
  const id = normalizeInstrumentId(instrumentId)
  return id ? `${kind}:${id}` : undefined
}

/** Of several instruments together, in whatever order they are named. */
export function comparedObjectKey(...instrumentIds: (string | undefined)[]): string | undefined {
  const ids = instrumentIds.map(normalizeInstrumentId)
  return ids.every(Boolean) ? `stock-compare:${ids.toSorted().join('+')}` : undefined
}

/** Some sources give their news no id. Title and time then tell them apart. */
export function newsObjectKey(news: { newsId?: string; title: string; publishedAtMs?: number }): string {
  const { newsId, title, publishedAtMs = 0 } = news
  return newsId ? `news:${newsId}` : `news:${publishedAtMs}:${title.trim().toLowerCase()}`
}

/** A rule that is stored at the service has the same id there for all devices. */
export function alertObjectKey({
  cloudAlertId,
  localId,
}: {
  cloudAlertId?: string
  localId?: string
}): string | undefined {
  const id = cloudAlertId || localId
  return id ? `alert:${id}` : undefined
}

/** A script by its `ScriptRef`, and the series that it ran on. */
export function scriptObjectKey(ref: string, ...series: string[]): string {
  return ['script', ref, ...series].join(':').toLowerCase()
}

export function lessonEntryObjectKey(lessonId: string): string {
  return `lesson:${lessonId}`
}

/** One entry of a holding's ledger. */
export function tradeObjectKey(holdingId: string, tradeId: string): string {
  return `trade:${holdingId}:${tradeId}`
}

/** A finished question of the training, by its session. */
export function trainingObjectKey(sessionId: string): string {
  return `training:${sessionId}`
}

/** The review of a day, "YYYY-MM-DD". */
export function reviewObjectKey(date: string): string {
  return `review:${date}`
}

/** A seat of the dragon-tiger list, by the name that the exchange gives it. */
export function seatObjectKey(name: string): string {
  return `seat:${name.trim()}`
}
