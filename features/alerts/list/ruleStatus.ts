// What the service last said about a rule, as a chip and as texts.
import type { Translate } from '#app/i18n/i18n.ts'
import { formatShortDateTime } from '#app/i18n/time/dateTexts.ts'
import type { CloudExecution } from '#packages/core/alerts/Alert.ts'
import { isDeliveryFailedStop } from '#packages/core/alerts/alertDelivery.ts'
import { ALERT_EVALUATOR, type AlertChannels } from '#packages/core/wire/alerts.ts'

/** Both a `CloudAlertRule` and an `Alert` with its `runtimeStatus` as `status` fit. */
export interface RuleState {
  enabled: boolean
  status?: string
  statusReason?: string | null
  deletedAt?: string
  cloudExecution?: CloudExecution
  lastEvaluator?: string
  /**
   * Its presence tells that a check has taken place; `lastCheckText` and `isEvaluated` test it
   * against undefined.
   */
  lastEvaluatedAt?: string | number
  lastEvaluationStatus?: string
}

export type CloudRuntimePhase = 'fault' | 'compiling' | 'pending' | 'starting' | 'running' | 'stale'

export interface AlertStatusChip {
  label: string
  tone: 'success' | 'warning' | 'danger' | 'muted'
}

/**
 * A status that isn't listed, such as `warming`, has no phase of its own, and `cloudRuntimePhase`
 * then answers `starting`.
 */
const PHASES = new Map<string | undefined, CloudRuntimePhase>([
  ['ready_unmatched', 'running'],
  ['matched', 'running'],
  ['stale', 'stale'],
  ['unsupported', 'fault'],
  ['error', 'fault'],
  ['lease_expired', 'fault'],
  ['recovery_gap', 'fault'],
])

/**
 * A check by another evaluator doesn't count: its result says nothing about whether the present
 * one has taken up the rule.
 */
const isEvaluated = (rule: RuleState) => rule.lastEvaluator === ALERT_EVALUATOR && rule.lastEvaluatedAt !== undefined
const hasStartupError = (rule: RuleState) => PHASES.get(rule.lastEvaluationStatus) === 'fault'

/**
 * The execution is judged before the evaluation, so an old `matched` can't make a rejected or
 * inactive rule look as if it were running. A rule without an execution that has been evaluated
 * passes both execution tests and is judged by its last status alone.
 */
export function cloudRuntimePhase(rule: RuleState): CloudRuntimePhase {
  const { cloudExecution: execution } = rule
  if (!execution && !isEvaluated(rule)) return hasStartupError(rule) ? 'fault' : 'compiling'
  if (execution?.classification === 'rejected') return 'fault'
  if (execution && (execution.classification !== 'executable' || execution.activationState !== 'active'))
    return 'pending'
  return (isEvaluated(rule) && PHASES.get(rule.lastEvaluationStatus)) || 'starting'
}

/**
 * Tells what a rule is still waiting for. The classification goes before the activation state,
 * which matters only once the rule is executable. Among active rules, one already evaluated reads
 * as compiled and the others as warming.
 */
export function cloudCompileText(rule: RuleState, t: Translate): string {
  if (!rule.cloudExecution) {
    return hasStartupError(rule)
      ? t('panelExtras.alertCloud.pending.startupError')
      : t('panelExtras.alertCloud.pending.compiling')
  }
  const { classification, activationState } = rule.cloudExecution
  if (classification === 'pending_target_expansion') return t('panelExtras.alertCloud.pending.targetExpansion')
  if (classification === 'pending_capability') return t('panelExtras.alertCloud.eval.pendingCapability')
  if (classification === 'rejected') return t('panelExtras.alertCloud.pending.rejected')
  if (activationState === 'disabled') return t('panelExtras.alertCloud.pending.disabled')
  const isCompiled = activationState === 'active' && isEvaluated(rule)
  return isCompiled ? t('panelExtras.alertCloud.pending.compiled') : t('panelExtras.alertCloud.pending.warming')
}

/**
 * The first test that fits decides, so the order is the rule here: what has ended or suspended the
 * rule comes first, and the runtime phase is asked for only when the rule is enabled and its
 * status is `active` or absent.
 */
export function cloudStatusChip(rule: RuleState, t: Translate): AlertStatusChip {
  const { status, statusReason } = rule
  const chip = (key: string, tone: AlertStatusChip['tone']) => ({ label: t(key), tone })
  if (rule.deletedAt || status === 'deleted') return chip('panelExtras.alertCloud.status.deleted', 'muted')
  if (status === 'expired') return chip('panelExtras.alertCloud.status.expired', 'muted')
  if (status === 'suspended') return chip('panelExtras.alertCloud.status.suspended', 'warning')
  if (status === 'error') return chip('panelExtras.alertCloud.status.error', 'danger')
  // This has to come before the test for stopped rules. A rule with `enabled: false`, `stopped`
  // and `delivery_failed` would otherwise show a muted chip instead of a red one.
  if (isDeliveryFailedStop({ ...rule, statusReason: statusReason ?? undefined })) {
    return chip('panelExtras.alertCloud.status.deliveryFailed', 'danger')
  }
  // A rule that was switched off by its own hit is told apart from one that was stopped for
  // another reason.
  if (!rule.enabled && statusReason === 'triggered') return chip('alertsPanel.fired', 'muted')
  if (!rule.enabled || status === 'stopped') return chip('panelExtras.alertCloud.status.stopped', 'muted')
  // A status unknown to this function is shown as it came, untranslated.
  if (status && status !== 'active') return { label: status, tone: 'muted' }

  const phase = cloudRuntimePhase(rule)
  if (phase === 'running') return chip('panelExtras.alertCloud.status.running', 'success')
  if (phase === 'stale') return chip('panelExtras.alertCloud.status.stale', 'warning')
  // What remains here is `compiling`, `pending` or `starting`, and `cloudCompileText` says which
  // wait it is.
  if (phase !== 'fault') return { label: cloudCompileText(rule, t), tone: 'warning' }
  if (rule.cloudExecution?.classification === 'rejected')
    return chip('panelExtras.alertCloud.pending.rejected', 'danger')
  // A fault counts as a runtime error once there is an execution or a check; before that it is a
  // failure to start.
  const hasStarted = rule.cloudExecution || rule.lastEvaluatedAt
  return chip(
    hasStarted ? 'panelExtras.alertCloud.status.runtimeError' : 'panelExtras.alertCloud.pending.startupError',
    'danger',
  )
}

export function lastCheckText({ lastEvaluatedAt, lastEvaluationStatus: status }: RuleState, t: Translate): string {
  if (lastEvaluatedAt === undefined) return t('panelExtras.alertCloud.eval.awaitingFirstCheck')
  // Only outcomes with a text of their own are listed. Any other status, `ready_unmatched` and a
  // missing one included, reads as not triggered.
  const outcomes: Record<string, string> = {
    matched: 'panelExtras.alertCloud.eval.matched',
    error: 'panelExtras.alertCloud.eval.error',
    warming: 'panelExtras.alertCloud.eval.warming',
  }
  return `${formatShortDateTime(lastEvaluatedAt)} · ${t(outcomes[status ?? ''] ?? 'panelExtras.alertCloud.eval.notTriggered')}`
}

/**
 * The caller says whether the desktop is a channel, so `notifyPush` isn't asked for.
 */
export function deliveryChannelsText(
  rule: Omit<AlertChannels, 'notifyPush'>,
  hasDesktop: boolean,
  t: Translate,
): string {
  // The order of the keys is the order in which the channels are named, and each key is also the
  // end of a translation key.
  const channels = {
    desktop: hasDesktop,
    email: rule.notifyEmail,
    sms: rule.notifySMS,
    wechat: rule.notifyWechat,
    webhook: rule.webhookEnabled,
  }
  const names = Object.entries(channels).flatMap(([channel, isOn]) =>
    isOn ? t(`panelExtras.alertCloud.channel.${channel}`) : [],
  )
  // With no channel on, the joined text is empty and gives way to the text for none.
  return names.join(t('panelExtras.alertCloud.channelJoiner')) || t('panelExtras.alertCloud.channelsNone')
}
