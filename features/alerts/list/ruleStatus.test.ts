/*
 * Checks how the last report on a rule becomes a status chip and a text about its last check. Each
 * case lays a few changed fields over one healthy rule, so a row shows just what moves the result.
 * Expectations name shortened translation keys, which keeps them free of any language.
 */
import { expect, test } from 'vitest'
import { ALERT_EVALUATOR } from '#packages/core/wire/alerts.ts'
import { cloudStatusChip, lastCheckText, type RuleState } from './ruleStatus.ts'

/**
 * The one state that yields the green chip by itself, so every row below has to state its own
 * departure from it.
 */
const RUNNING: RuleState = {
  enabled: true,
  status: 'active',
  cloudExecution: { classification: 'executable', activationState: 'active' },
  lastEvaluator: ALERT_EVALUATOR,
  lastEvaluatedAt: 1,
  lastEvaluationStatus: 'ready_unmatched',
}

const textKey = (key: string) => key.replace('panelExtras.alertCloud.', '')

test.each<[Partial<RuleState>, string]>([
  [{}, 'success status.running'],
  [{ lastEvaluator: 'another' }, 'warning pending.warming'],
  [{ lastEvaluationStatus: 'warming' }, 'warning pending.compiled'],
  [{ lastEvaluationStatus: 'stale' }, 'warning status.stale'],
  [{ lastEvaluationStatus: 'lease_expired' }, 'danger status.runtimeError'],
  [
    { cloudExecution: { classification: 'pending_capability', activationState: 'pending_capability' } },
    'warning eval.pendingCapability',
  ],
  [{ enabled: false, status: 'stopped', statusReason: 'delivery_failed' }, 'danger status.deliveryFailed'],
  [{ deletedAt: '2026-01-01', status: 'error' }, 'muted status.deleted'],
])('a rule is green only when it is being checked: %j', (state, expected) => {
  const { tone, label } = cloudStatusChip({ ...RUNNING, ...state }, textKey)
  expect(`${tone} ${label}`).toBe(expected)
})

test.each([
  ['ready_unmatched', 'eval.notTriggered'],
  ['matched', 'eval.matched'],
  ['warming', 'eval.warming'],
  ['error', 'eval.error'],
])('the last check of a rule that is "%s" is told as %s', (lastEvaluationStatus, outcome) => {
  // Only the end is matched, since the text starts with a formatted time.
  expect(lastCheckText({ ...RUNNING, lastEvaluationStatus }, textKey)).toMatch(new RegExp(` · ${outcome}$`))
})
