import type {
  AlertRulePatch,
  AlertRuleVersion,
  AlertSyncResponse,
  CloudAlertPayload,
  CloudAlertRule,
  CloudAlertTriggerEvent,
} from '#packages/core/wire/alerts.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { apiRequest } from '#services/http/apiRequest.ts'

const pathOf = (ruleId: string) => `${ROUTES.alerts}/${encodeURIComponent(ruleId)}`

export const alertsApi = {
  getAll: ({ withDeleted = false } = {}) =>
    apiRequest<CloudAlertRule[]>(withDeleted ? `${ROUTES.alerts}?deleted=1` : ROUTES.alerts),

  sync: (alerts: CloudAlertPayload[], deletedClientIds: string[]) =>
    apiRequest<AlertSyncResponse>(ROUTES.alertsSync, { method: 'POST', body: { alerts, deletedClientIds } }),

  update: (ruleId: string, body: AlertRulePatch) =>
    apiRequest<CloudAlertRule>(pathOf(ruleId), { method: 'PATCH', body }),

  fetchTriggerEvents: ({ limit }: { limit: number }) =>
    apiRequest<{ data: CloudAlertTriggerEvent[] }>(`${ROUTES.alertEvents}?limit=${limit}`),

  fetchRuleSnapshots: (ruleId: string) => apiRequest<AlertRuleVersion[]>(`${pathOf(ruleId)}/snapshots`),

  activateRuleSnapshot: (ruleId: string, version: number, ruleVersion: number) =>
    apiRequest<AlertRuleVersion>(`${pathOf(ruleId)}/snapshots/${version}/activate`, {
      method: 'POST',
      body: { ruleVersion },
    }),

  /** Returns the handle that stands for the secret from then on. */
  async sealSecret(secret: string): Promise<string> {
    return (await apiRequest<{ handle: string }>(ROUTES.alertSecrets, { method: 'POST', body: { secret } })).handle
  },
}
