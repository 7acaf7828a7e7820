// Tabs and devices of one account, each with a sync of its own, against the real service.
import { onTestFinished } from 'vitest'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import type { TestServices } from '#local-services/services.testing.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import type { apiRequest, ApiRequestOptions } from '#services/http/apiRequest.ts'
import { PersistenceManager } from '#state/persistence/PersistenceManager.ts'
import { TestDevice } from '#state/persistence/storage.testing.ts'
import { CloudSync } from './CloudSync.ts'
import type { TabChannel } from './CloudSyncTabCoordinator.ts'

type Answerer = (pass: () => Promise<unknown>, options: ApiRequestOptions) => Promise<unknown>

export const offline: Answerer = () => Promise.reject(new HttpError('No answer', { status: 0, isNetworkError: true }))
export const loseAnswer: Answerer = (pass, options) => pass().then(() => offline(pass, options))

/** For each device, the open channels of its tabs. They deliver at once. */
const channels = new WeakMap<TestDevice, Set<EventTarget>>()

export class SyncedTab {
  readonly persistence: PersistenceManager
  readonly sync: CloudSync
  readonly pushes: ApiRequestOptions[] = []
  /** Stands between this tab and the service. */
  network: Answerer = (pass) => pass()

  constructor(
    private readonly service: TestServices,
    private readonly account: TestAccount,
    readonly device = new TestDevice(),
  ) {
    // On a guest's device the tab opens as theirs, and takes their work along when it signs in.
    this.persistence = new PersistenceManager(device.openTab())
    device.recordUser(account.id)
    this.persistence.setNamespace(account.id)
    const request = ((path: string, options: ApiRequestOptions = {}) => {
      if (options.method === 'POST') this.pushes.push(options)
      return this.network(() => service.call(path, { ...options, token: account.token }), options)
    }) as typeof apiRequest
    const surroundings = { persistence: this.persistence, request, isSignedIn: () => true }
    this.sync = new CloudSync(surroundings, { createChannel: () => openChannel(device) })
    this.sync.beginAuthenticatedSession(account.id)
    this.sync.start()
    onTestFinished(() => this.close())
  }

  get = (key: string) => this.persistence.load(key)
  set = (key: string, value: unknown) => this.persistence.persist(key, value, { intent: 'user' })

  async ids(key = 'chartTemplates'): Promise<string[]> {
    return (((await this.get(key)) ?? []) as { id: string }[]).map(({ id }) => id)
  }

  /** Adds to or deletes from a list, as a store that has followed its storage does. */
  async toggle(id: string, key = 'chartTemplates'): Promise<void> {
    const ids = await this.ids(key)
    const next = ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]
    await this.set(
      key,
      next.map((other) => ({ id: other })),
    )
  }

  /** Pulls, and pushes twice, since a conflict takes a second push. */
  async settle(): Promise<void> {
    await this.sync.resume()
    await this.sync.pushToCloud()
  }

  close(): void {
    this.sync.stop({ clearDirty: false })
  }

  reload(): SyncedTab {
    this.close()
    return this.openSibling()
  }

  openSibling(): SyncedTab {
    return new SyncedTab(this.service, this.account, this.device)
  }
}

function openChannel(device: TestDevice): TabChannel {
  const open = channels.get(device) ?? new Set()
  channels.set(device, open)
  const channel = new EventTarget()
  open.add(channel)
  return Object.assign(channel, {
    close: () => void open.delete(channel),
    postMessage(data: unknown) {
      for (const other of open) if (other !== channel) other.dispatchEvent(new MessageEvent('message', { data }))
    },
  })
}
