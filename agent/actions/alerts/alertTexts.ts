// How the cards speak of alerts: with the sentences of the alerts panel.
import { t, type Translate } from '#app/i18n/i18n.ts'
import { formatShortDateTime } from '#app/i18n/time/dateTexts.ts'
import { alertSentence, levelText } from '#features/alerts/list/ruleTexts.ts'
import type {
  AlertChange,
  AlertChangeItem,
  AlertChannel,
  AlertProposal,
} from '#packages/core/agent/actions/memberActions.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import type { Alert } from '#packages/core/alerts/Alert.ts'
import { cloudRuleToAlertFields, snapshotOf } from '#packages/core/alerts/cloudRuleToAlert.ts'
import { indicatorAlertFields } from '#packages/core/alerts/indicatorAlertSpecs.ts'

/** "Bitcoin BTC/USDT: price crossing up 70000". */
export function alertProposalSummary({ action }: ActionTurn): string {
  const proposal = action?.alertProposal
  if (!proposal) return ''
  const { name, displaySymbol } = proposal
  const title = name === displaySymbol ? name : `${name} ${displaySymbol}`
  return t('chartAgent.priceAlert.summary', { title, condition: alertSentence(conditionFieldsOf(proposal), t) })
}

function conditionFieldsOf(proposal: AlertProposal): Partial<Alert> {
  if (proposal.indicator) return indicatorAlertFields(proposal)
  const { condition: type, operator, price: value } = proposal
  return { alertSource: 'price', type, operator, value }
}

/** The page itself always tells a hit. */
export function channelsText(channels: readonly AlertChannel[]): string {
  const names = ['page', ...channels].map((channel) => t(`chartAgent.priceAlert.channel.${channel}`))
  return t('chartAgent.priceAlert.channels', { channels: names.join(t('chartAgent.common.listSeparator')) })
}

export function alertChangeSummary({ action }: Pick<ActionTurn, 'action'>): string {
  const { op, items = [] } = action?.alertChange ?? {}
  const [first] = items
  if (!op || !first) return ''
  if (op === 'delete_by_symbol') {
    return t('chartAgent.memberActions.alert.summary.delete_by_symbol', { symbol: first.symbol, count: items.length })
  }
  const what =
    items.length === 1 ? alertTitle(first) : t('chartAgent.memberActions.alert.several', { count: items.length })
  return t(`chartAgent.memberActions.alert.summary.${op}`, { what })
}

const TOLD_ONCE_DONE: readonly AlertChange['op'][] = ['set_threshold', 'set_frequency', 'rename']

/** Once a change is done, its line stands alone: "Change the level of Bitcoin · 70000 → 72000". */
export function doneAlertChangeText(turn: Pick<ActionTurn, 'action'>): string {
  const { alertChange } = turn.action ?? {}
  const [first, ...others] = alertChange?.items ?? []
  const summary = alertChangeSummary(turn)
  if (!alertChange || !first || others.length > 0 || !TOLD_ONCE_DONE.includes(alertChange.op)) return summary
  return `${summary} · ${alertChangeItemStatus(alertChange, first, t)}`
}

/** Users name alerts after what they wait for, which says nothing of the instrument. */
export function alertTitle({ name, symbol }: AlertChangeItem): string {
  return name.includes(symbol) ? name : `${name} ${symbol}`.trim()
}

/** What an alert waits for, or how that changes. */
export function alertChangeItemStatus({ op }: AlertChange, item: AlertChangeItem, translate: Translate): string {
  const { symbol, fromValue, toValue, toName: name, fromFrequency, toFrequency } = item
  const { snapshotVersion, snapshotCreatedAt, toCondition } = item
  const frequencyText = (frequency: string) => translate(`chartAgent.priceAlert.frequency.${frequency}`)
  if (op === 'set_threshold' && fromValue !== undefined && toValue !== undefined) {
    const [from, to] = [levelText(fromValue), levelText(toValue)]
    return translate('chartAgent.memberActions.alert.threshold', { from, to })
  }
  if (op === 'rename' && name) return translate('chartAgent.alertCard.renameTo', { name })
  if (op === 'set_frequency' && fromFrequency && toFrequency) {
    const [from, to] = [fromFrequency, toFrequency].map(frequencyText)
    return translate('chartAgent.alertCard.frequencyChange', { from, to })
  }
  if (op === 'restore_snapshot' && snapshotVersion !== undefined) {
    const time = snapshotCreatedAt ? formatShortDateTime(snapshotCreatedAt) : '--'
    const version = translate('chartAgent.alertCard.restoreTo', { time, version: snapshotVersion })
    return [toCondition && conditionText({ symbol, condition: toCondition }, translate), version]
      .filter(Boolean)
      .join(' · ')
  }
  return conditionText(item, translate)
}

function conditionText({ symbol, condition }: Pick<AlertChangeItem, 'symbol' | 'condition'>, translate: Translate) {
  const fields = cloudRuleToAlertFields(snapshotOf({ ...condition, symbol, targetScope: 'symbol' }))
  return fields ? alertSentence(fields, translate) : ''
}
