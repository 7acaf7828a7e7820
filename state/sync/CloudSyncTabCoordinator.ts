import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import type { PageEntries } from '#state/persistence/adapters/PageEntries.ts'

const HEARTBEAT_MS = 2000
const LEASE_MS = 6000

export type TabChannel = Pick<BroadcastChannel, 'postMessage' | 'close' | 'addEventListener'>

export interface TabCoordinatorOptions {
  tabId?: string
  heartbeatMs?: number
  leaseMs?: number
  /** Returns the key-value store that all tabs share. */
  storage(): PageEntries
  createChannel?: (name: string) => TabChannel
  getDirtyKeys(): string[]
  onRemoteDirty(keys: string[]): void
  onLeadershipChange(isWriter: boolean): void
}

interface CloudSyncLease {
  ownerId: string
  expiresAt: number
}

type CloudSyncTabMessage = { type: 'release' | 'request-dirty' } | { type: 'dirty'; keys: string[] }

/**
 * Elects the one tab that pushes a user's changes. The writer holds a lease in the shared key-value store and renews it
 * at every heartbeat; the others tell it over a broadcast channel which keys they have changed. When the store or the
 * channel fails, every tab writes as if it were alone, which the service's revisions make safe.
 */
export class CloudSyncTabCoordinator {
  private readonly tabId: string
  private namespace: string | undefined
  /** Present while the tabs are coordinated. */
  private channel: TabChannel | undefined
  private heartbeatTimer: ReturnType<typeof setInterval> | undefined
  private leader = true

  constructor(private readonly options: TabCoordinatorOptions) {
    this.tabId = options.tabId ?? `${Date.now().toString(36)}-${Math.random().toString(36).slice(2)}`
  }

  start(namespace: string): void {
    if (namespace === this.namespace && this.channel) return
    this.stop()
    this.namespace = namespace
    const { createChannel = (name) => new BroadcastChannel(name), heartbeatMs = HEARTBEAT_MS } = this.options
    try {
      this.channel = createChannel(`kestrune-cloud-sync:${namespace}`)
    } catch {
      return
    }
    this.channel.addEventListener('message', (event) => this.handleMessage((event as MessageEvent).data))
    this.heartbeatTimer = setInterval(() => this.tick(), heartbeatMs)
    this.tick()
  }

  stop(): void {
    this.releaseLease()
    this.endCoordination()
    this.namespace = undefined
    this.leader = true
  }

  /** Lets another tab, or this tab after its reload, take over at once. If the page lives on, it competes again. */
  releaseLease(): void {
    this.withStorage((storage, leaseKey) => {
      if (readLease(storage, leaseKey)?.ownerId !== this.tabId) return
      storage.remove(leaseKey)
      this.post({ type: 'release' })
    })
  }

  canWrite(): boolean {
    this.withStorage((storage, leaseKey) => {
      const lease = readLease(storage, leaseKey)
      this.setLeader(lease?.ownerId === this.tabId && lease.expiresAt > Date.now())
    })
    return this.leader
  }

  notifyDirty(keys: readonly string[]): void {
    const distinct = [...new Set(keys)].filter(Boolean)
    if (distinct.length > 0) this.post({ type: 'dirty', keys: distinct })
  }

  /** When two tabs take over in the same moment, the one whose entry was overwritten sees that at its next check. */
  private tick(): void {
    this.withStorage((storage, leaseKey) => {
      const lease = readLease(storage, leaseKey)
      if (lease && lease.ownerId !== this.tabId && lease.expiresAt > Date.now()) return
      const expiresAt = Date.now() + (this.options.leaseMs ?? LEASE_MS)
      storage.set(leaseKey, JSON.stringify({ ownerId: this.tabId, expiresAt }))
    })
    this.canWrite()
  }

  private handleMessage(message: unknown): void {
    const { type, senderId, keys } = fieldsOf(message)
    if (typeof senderId !== 'string' || senderId === this.tabId) return
    if (type === 'release') this.tick()
    if (type === 'request-dirty') this.notifyDirty(this.options.getDirtyKeys())
    const texts = listOf(keys).filter((key) => typeof key === 'string')
    if (type === 'dirty' && texts.length > 0 && this.canWrite()) this.options.onRemoteDirty(texts)
  }

  private setLeader(isWriter: boolean): void {
    if (isWriter === this.leader) return
    this.leader = isWriter
    this.options.onLeadershipChange(isWriter)
    if (isWriter) this.post({ type: 'request-dirty' })
  }

  private post(message: CloudSyncTabMessage): void {
    // oxlint-disable-next-line unicorn/require-post-message-target-origin -- A broadcast channel takes no origin.
    this.channel?.postMessage({ ...message, senderId: this.tabId })
  }

  private withStorage(use: (storage: PageEntries, leaseKey: string) => void): void {
    if (!this.channel) return
    try {
      use(this.options.storage(), `kestrune_cloud_sync_writer:${encodeURIComponent(this.namespace!)}`)
    } catch {
      this.endCoordination()
      this.setLeader(true)
    }
  }

  private endCoordination(): void {
    clearInterval(this.heartbeatTimer)
    this.channel?.close()
    this.channel = undefined
  }
}

function readLease(storage: PageEntries, leaseKey: string): CloudSyncLease | undefined {
  const { ownerId, expiresAt } = fieldsOf(parseJson(storage.get(leaseKey) ?? ''))
  return typeof ownerId === 'string' && isFiniteNumber(expiresAt) ? { ownerId, expiresAt } : undefined
}
