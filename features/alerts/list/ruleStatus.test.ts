import { expect, test } from 'vitest'
import { ALERT_EVALUATOR } from '#packages/core/wire/alerts.ts'
import { cloudStatusChip, type RuleState } from './ruleStatus.ts'

const RUNNING: RuleState = {
  enabled: true,
  status: 'active',
  cloudExecution: { classification: 'executable', activationState: 'active' },
  lastEvaluator: ALERT_EVALUATOR,
  lastEvaluatedAt: 1,
  lastEvaluationStatus: 'ready_unmatched',
}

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
  const { tone, label } = cloudStatusChip({ ...RUNNING, ...state }, (key) => key.replace('panelExtras.alertCloud.', ''))
  expect(`${tone} ${label}`).toBe(expected)
})
