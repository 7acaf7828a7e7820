/*
 * Holds the translation keys for ticket categories and statuses, and resolves them to text through
 * labelOf. The tables keep keys, not texts, so the translation is looked up at the time of each
 * call.
 */
import { t } from '#app/i18n/i18n.ts'
import type { TicketCategory } from '#packages/core/wire/support.ts'

/**
 * An array, since a form needs an order. Billing has a label in the map below but cannot be chosen
 * from this list.
 */
export const TICKET_CREATE_CATEGORIES: { key: TicketCategory; labelKey: string }[] = [
  { key: 'feature', labelKey: 'panelExtras.feedback.categoryFeature' },
  { key: 'bug', labelKey: 'panelExtras.feedback.categoryBugReport' },
  { key: 'general', labelKey: 'panelExtras.feedback.categoryGeneral' },
  { key: 'account', labelKey: 'panelExtras.feedback.categoryOther' },
]

export const TICKET_CATEGORY_LABELS = new Map([
  ['feature', 'panelExtras.feedback.categoryFeature'],
  ['bug', 'panelExtras.feedback.categoryBug'],
  ['general', 'panelExtras.feedback.categoryGeneral'],
  ['account', 'panelExtras.feedback.categoryOther'],
  ['billing', 'panelExtras.feedback.categoryBilling'],
])

export const TICKET_STATUS_LABELS = new Map([
  ['open', 'panelExtras.feedback.statusOpen'],
  ['in_progress', 'panelExtras.feedback.statusInProgress'],
  ['resolved', 'panelExtras.feedback.statusResolved'],
  ['closed', 'panelExtras.feedback.statusClosed'],
])

/** A value that the table does not know is shown as it is. */
export function labelOf(labels: ReadonlyMap<string, string>, value: string): string {
  // With the status table, 'open' gives its translation, while an unlisted 'paused' comes back as
  // 'paused'.
  const key = labels.get(value)
  return key ? t(key) : value
}
