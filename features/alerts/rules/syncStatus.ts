// What the sync tells the panel: how each rule's upload stands, and how the last one went.
import { create } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'

export interface CloudAlertRuleStatus {
  clientId: string
  phase: 'syncing' | 'synced' | 'retry' | 'rejected'
  message?: string
}

export interface CloudAlertSyncResult {
  outcome: 'synced' | 'partial' | 'failed'
  uploadedCount: number
  cloudCount: number
  skippedCount: number
  conflictCount: number
  message: string
  syncedAt: number
}

export interface CloudAlertSyncSummary {
  phase: 'idle' | 'syncing' | CloudAlertSyncResult['outcome']
  result?: CloudAlertSyncResult
}

interface SyncStatus {
  statusByClientId: ReadonlyMap<string, CloudAlertRuleStatus>
  summary: CloudAlertSyncSummary
  /** The last request got no answer, so what the rules say about running may be outdated. */
  isUnreachable: boolean
}

export const useAlertSyncStore = create<SyncStatus>(() => ({
  statusByClientId: new Map(),
  summary: { phase: 'idle' },
  isUnreachable: false,
}))

storeStartsFresh(useAlertSyncStore)

export function publishStatuses(
  clientIds: Iterable<string>,
  phase: CloudAlertRuleStatus['phase'],
  message?: string,
): void {
  const statuses = Array.from(
    clientIds,
    (clientId) => [clientId, { clientId, phase, ...(message && { message }) }] as const,
  )
  if (statuses.length === 0) return
  useAlertSyncStore.setState((state) => ({ statusByClientId: new Map([...state.statusByClientId, ...statuses]) }))
}

/**
 * Resolves to why the service has refused one of the rules, or to undefined: it has taken them, or they wait on this
 * device because it can't be reached.
 */
export function refusalOf(clientIds: readonly string[]): Promise<string | undefined> {
  return new Promise((resolve) => {
    const check = ({ summary, statusByClientId }: SyncStatus): boolean => {
      const statuses = clientIds.flatMap((id) => statusByClientId.get(id) ?? [])
      if (summary.phase === 'syncing' || statuses.some(({ phase }) => phase === 'syncing')) return false
      resolve(statuses.find(({ phase }) => phase === 'rejected')?.message)
      return true
    }
    if (check(useAlertSyncStore.getState())) return
    const release = useAlertSyncStore.subscribe((state) => check(state) && release())
  })
}

export function pendingClientIds(): string[] {
  const statuses = [...useAlertSyncStore.getState().statusByClientId.values()]
  return statuses.filter(({ phase }) => phase === 'syncing' || phase === 'retry').map(({ clientId }) => clientId)
}

export function publishSummary(phase: 'idle' | 'syncing'): void {
  const { summary } = useAlertSyncStore.getState()
  if (summary.phase !== phase) useAlertSyncStore.setState({ summary: { phase } })
}

type Counts = Partial<Pick<CloudAlertSyncResult, 'uploadedCount' | 'cloudCount' | 'skippedCount' | 'conflictCount'>>

export function publishFailure(message: string): CloudAlertSyncResult {
  return publishResult(failureOf(message))
}

export function publishResult(result: CloudAlertSyncResult): CloudAlertSyncResult {
  useAlertSyncStore.setState({ summary: { phase: result.outcome, result } })
  return result
}

export function failureOf(message: string, counts?: Counts): CloudAlertSyncResult {
  return resultOf('failed', message, counts)
}

export function upToDateResultOf(cloudCount: number, skippedCount: number): CloudAlertSyncResult {
  if (skippedCount === 0) return resultOf('synced', t('platformUi.services.cloudAlert.rulesUpToDate'), { cloudCount })
  const message = t('platformUi.services.cloudAlert.rulesUpToDateWithSkipped', { count: skippedCount })
  return resultOf('partial', message, { cloudCount, skippedCount })
}

export function uploadResultOf(counts: Required<Counts>): CloudAlertSyncResult {
  const { uploadedCount: accepted, cloudCount: cloud, skippedCount, conflictCount } = counts
  const parts = [
    t('platformUi.services.cloudAlert.uploadSummary', { accepted, cloud }),
    skippedCount > 0 && t('platformUi.services.cloudAlert.skippedSummary', { count: skippedCount }),
    conflictCount > 0 && t('platformUi.services.cloudAlert.conflictSummary', { count: conflictCount }),
  ].filter(Boolean)
  return resultOf(
    parts.length > 1 ? 'partial' : 'synced',
    parts.join(t('platformUi.services.cloudAlert.joiner')),
    counts,
  )
}

function resultOf(outcome: CloudAlertSyncResult['outcome'], message: string, counts?: Counts): CloudAlertSyncResult {
  const none = { uploadedCount: 0, cloudCount: 0, skippedCount: 0, conflictCount: 0 }
  return { outcome, ...none, ...counts, message, syncedAt: Date.now() }
}
