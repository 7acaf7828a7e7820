// The alerts of one instrument, as the agent's panel lists them. They are changed at the service itself, and looked at
// again before and after, because the panel may have been open for hours.
import { t } from '#app/i18n/i18n.ts'
import { alertsApi } from '#features/alerts/rules/alertsApi.ts'
import { cloudAlertSync } from '#features/alerts/rules/CloudAlertSync.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import type { CloudAlertRule } from '#packages/core/wire/alerts.ts'
import { captureAccountScope, isAccountScopeCurrent } from '#services/auth/accountScope.ts'

export interface AgentAlertList {
  symbol: string
  alerts: CloudAlertRule[]
}

export async function loadAgentAlerts(symbol: string): Promise<AgentAlertList> {
  const rules = await alertsApi.getAll()
  return { symbol, alerts: rules.filter((rule) => rule.symbol === symbol && rule.targetScope === 'symbol') }
}

/**
 * What the user can do about an alert from here. Undefined for one that has fired or has been stopped by the service,
 * and for one that needs a later last day before it can run.
 */
export function changeOf({ enabled, status, statusReason, expiresAt }: CloudAlertRule): 'pause' | 'resume' | undefined {
  if (enabled) return status === 'active' ? 'pause' : undefined
  const hasEnded = expiresAt !== undefined && Date.parse(expiresAt) <= Date.now()
  return status === 'stopped' && statusReason === 'manual' && !hasEnded ? 'resume' : undefined
}

/** Returns the list as it is afterwards. Throws with a text for the user. */
export async function setAlertEnabledFromAgent(
  { symbol }: AgentAlertList,
  alert: CloudAlertRule,
  enabled: boolean,
): Promise<AgentAlertList> {
  const account = captureAccountScope()
  if (!account) throw new Error(t('chartAgent.alertLogic.loginToManage'))
  const read = async () => {
    const list = await loadAgentAlerts(symbol)
    if (!isAccountScopeCurrent(account)) throw new Error(t('chartAgent.journal.accountChanged'))
    return list
  }
  const before = (await read()).alerts.find(({ id }) => id === alert.id)
  const facts = ({ ruleVersion, enabled: isOn, status }: CloudAlertRule) => [ruleVersion, isOn, status]
  if (!before || !isSameJson(facts(before), facts(alert))) throw new Error(t('chartAgent.alertLogic.changed'))
  await alertsApi.update(alert.id, { ruleVersion: alert.ruleVersion, enabled })
  const list = await read()
  if (list.alerts.find(({ id }) => id === alert.id)?.enabled !== enabled) {
    throw new Error(t('chartAgent.alertLogic.unconfirmed'))
  }
  cloudAlertSync.refreshAfterExternalCreate().catch(() => {})
  return list
}
