import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { eventBus } from '#services/events/pageEvents.ts'

export type AlertsTab = 'current' | 'all' | 'manage' | 'history'

/** Which list the alerts panel shows. Each new panel starts with the current instrument's, unless another was asked for. */
export const useAlertsTab = create<{ tab: AlertsTab }>(() => ({ tab: 'current' }))
storeStartsFresh(useAlertsTab)

/** Opens the panel, too. */
export function showAlertsTab(tab: AlertsTab): void {
  useAlertsTab.setState({ tab })
  eventBus.emit('open-alert-create')
}
