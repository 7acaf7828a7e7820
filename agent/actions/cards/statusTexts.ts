import type { BadgeProps } from '#app/kit/button/Badge.tsx'
import { actionKindFor } from '#agent/actions/kinds/actionKinds.ts'
import type { ActionStatus, ActionStatusKind } from '#agent/actions/kinds/ActionStatus.ts'
import { actionStatusTone } from '#agent/actions/kinds/actionStatusOf.ts'
import type { ReceiptSync } from '#agent/actions/kinds/ActionKindSpec.ts'
import { t, type Translate } from '#app/i18n/i18n.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'

/** These have come to an end, and their cards fold to one line. */
const SETTLED: readonly ActionStatusKind[] = [
  'applied',
  'undone',
  'applied_with_issue',
  'partial',
  'cancelled',
  'not_executed',
  'failed',
  'expired',
]

/** These need the user. Their cards are outlined; everything else is told in a line. */
const WAITS_FOR_USER: readonly ActionStatusKind[] = ['awaiting_confirmation', 'needs_click', 'recovery_required']

export function waitsForUser(status: ActionStatus | undefined): boolean {
  return status !== undefined && WAITS_FOR_USER.includes(status.kind)
}

export function isSettled(status: ActionStatus | undefined): boolean {
  return status !== undefined && SETTLED.includes(status.kind)
}

/** One word or two for the state, such as "Waiting". */
export function stateText(t: Translate, { kind, applied, total }: ActionStatus): string {
  return kind === 'partial' && total !== undefined
    ? t('chartAgent.actionStatus.doneOf', { applied: applied ?? 0, total })
    : t(`chartAgent.actionStatus.state.${kind}`)
}

/** Why it didn't go as asked. Empty when there is nothing to say. */
export function reasonText({ reasonCode, reasonAction, action }: ActionStatus): string {
  const reason = reasonCode && actionKindFor(reasonAction ?? action)?.reasonText(reasonCode)
  // Of a code that the page doesn't know it can only say that it failed, which the state tells already.
  return !reason || reason === t('chartAgent.progress.state.failed') ? '' : reason
}

/** The whole status in one line, such as "Chart · Failed: the chart has changed". */
export function statusLine(t: Translate, status: ActionStatus): string {
  const kind = actionKindFor(status.action)
  const name = t(kind?.statusLabelKey ?? 'chartAgent.actionStatus.kind.other')
  const reason = reasonText(status)
  const values = { name, state: stateText(t, status), reason }
  return t(reason ? 'chartAgent.actionStatus.lineWithReason' : 'chartAgent.actionStatus.line', values)
}

interface StatusBadge {
  label: string
  tone: BadgeProps['tone']
  /** The card's state, for styles and tests. */
  state: ActionStatusKind
}

export function statusBadge(t: Translate, status: ActionStatus, sync: ReceiptSync | undefined): StatusBadge {
  const hasFailed = sync === 'failed' || actionStatusTone(status) === 'failure'
  return { label: stateText(t, status), tone: hasFailed ? 'danger' : 'neutral', state: status.kind }
}

/** "14 min left", since "14:32" looks like a time of day. */
export function countdownText(t: Translate, remainingMs: number): string {
  return remainingMs > MINUTE_MS
    ? t('chartAgent.actionStatus.minutesLeft', { count: Math.ceil(remainingMs / MINUTE_MS) })
    : t('chartAgent.actionStatus.secondsLeft', { count: Math.ceil(remainingMs / SECOND_MS) })
}
