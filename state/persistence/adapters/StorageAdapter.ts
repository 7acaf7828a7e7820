import { getDesktopBridge, type DesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { HOST_STORE_FULL, isIpcErrorReply } from '#packages/core/desktop/HostBridge.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { StorageFullError } from './WebStorage.ts'

const log = createLogger('HostStore')

/** A place that keeps values. Its keys carry their namespace: "<namespace>:<key>". Every failure is a rejection. */
export interface StorageAdapter {
  /** Resolves with undefined when nothing is stored. */
  get(key: string): Promise<unknown>
  /** A caller that already has the value's JSON text passes it, which saves serialising twice. */
  set(key: string, value: unknown, json?: string): Promise<void>
  delete(key: string): Promise<void>
}

export class MemoryStorageAdapter implements StorageAdapter {
  private readonly values = new Map<string, unknown>()

  async get(key: string): Promise<unknown> {
    return structuredClone(this.values.get(key))
  }

  async set(key: string, value: unknown): Promise<void> {
    this.values.set(key, structuredClone(value))
  }

  async delete(key: string): Promise<void> {
    this.values.delete(key)
  }
}

/** The desktop host's settings file. The `raw` operations are for keys outside any namespace. */
export class HostStoreAdapter implements StorageAdapter {
  constructor(private readonly getBridge: () => DesktopBridge = getDesktopBridge) {}

  async get(key: string): Promise<unknown> {
    const reply = await this.getBridge().storeGet?.(key)
    // A failed read resolves with a record of this one field. A stored value that has others too is still a value.
    if (isIpcErrorReply(reply) && Object.keys(reply).length === 1) {
      throw new Error(`storeGet of "${key}" failed: ${reply.error}`)
    }
    return reply
  }

  async set(key: string, value: unknown): Promise<void> {
    requireConfirmation('storeSet', key, await this.getBridge().storeSet?.(key, value))
  }

  async delete(key: string): Promise<void> {
    requireConfirmation('storeDelete', key, await this.getBridge().storeDelete?.(key))
  }

  readonly rawGet = this.get.bind(this)
  readonly rawSet = this.set.bind(this)
  readonly rawDelete = this.delete.bind(this)
}

function requireConfirmation(operation: string, key: string, reply: unknown): void {
  if (reply === true) return
  const isFull = isIpcErrorReply(reply) && reply.error === HOST_STORE_FULL
  const error = new (isFull ? StorageFullError : Error)(
    `${operation} of "${key}" was not confirmed: ${JSON.stringify(reply)}`,
  )
  log.warn(error.message)
  throw error
}
