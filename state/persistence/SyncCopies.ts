import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { isMissing, updateTimeOf } from '#packages/core/storage/storedForm.ts'
import { KEY_PREFIX } from './adapters/PageEntries.ts'
import type { PageStorage } from './adapters/pageStorage.ts'
import { HostStoreAdapter } from './adapters/StorageAdapter.ts'
import { cleanupOldData, fitsPageStore, IDB_OVERFLOW_MARKER, isMarker, tellOtherTabs } from './adapters/WebStorage.ts'
import { isSyncedKey } from '#packages/core/storage/storeKeys.ts'

const BUFFER_PREFIX = `${KEY_PREFIX}flush_`

const log = createLogger('PersistenceManager')

/** A key in its namespace. */
export interface Address {
  namespace: string
  key: string
}

/**
 * The copies that are written synchronously, because a closing page cannot wait for an adapter.
 *
 * The shadow copy is an entry of the page's key-value store. In a browser it is the stored value itself; on the desktop
 * it stands beside the host's value, and wins when it is newer. The emergency buffer is an entry of the tab's session
 * store, for values that belong in the indexed database.
 */
export class SyncCopies {
  private readonly isDesktop: boolean

  constructor(private readonly storage: PageStorage) {
    this.isDesktop = storage.adapter instanceof HostStoreAdapter
  }

  /** Returns false when the value is too large, or when the entry must keep pointing to the database. */
  writeShadow(address: Address, json: string): boolean {
    const name = nameOf(KEY_PREFIX, address)
    if (!fitsPageStore(json) || (!this.isDesktop && isMarker(this.storage.entries.get(name)))) return false
    this.storage.entries.set(name, json)
    return true
  }

  /** On the desktop, a value without a shadow copy changes no entry that the other windows could follow. */
  tellOtherWindows(address: Address): void {
    if (this.isDesktop) tellOtherTabs(this.storage.entries, nameOf(KEY_PREFIX, address))
  }

  readShadow(address: Address): unknown {
    const text = this.storage.entries.get(nameOf(KEY_PREFIX, address))
    return text === null || isMarker(text) ? undefined : parseJson(text)
  }

  /** Returns the desktop's shadow copy when it is newer than the host's value, which a closing page failed to write. */
  newerShadow(address: Address, stored: unknown): unknown {
    if (!this.isDesktop || !isSyncedKey(address.key)) return undefined
    const shadow = this.readShadow(address)
    return updateTimeOf(shadow) > updateTimeOf(stored) ? shadow : undefined
  }

  bufferText(address: Address): string | null {
    return this.storage.sessionStore.getItem(nameOf(BUFFER_PREFIX, address))
  }

  /** Returns the buffered value unless the stored one is newer. A buffer that has lost is removed. */
  winningBuffer(address: Address, stored: unknown): unknown {
    const text = this.bufferText(address)
    if (text === null) return undefined
    const buffered = parseJson(text)
    const isStoredUsable = !isMissing(stored) && stored !== IDB_OVERFLOW_MARKER
    if (!isStoredUsable || updateTimeOf(buffered) >= updateTimeOf(stored)) return buffered
    this.removeBuffer(address)
    return undefined
  }

  removeBuffer(address: Address): void {
    this.storage.sessionStore.removeItem(nameOf(BUFFER_PREFIX, address))
  }

  /** A copy that outlived its value would bring it back at the next load. */
  removeAll(address: Address): void {
    if (this.isDesktop) this.storage.entries.remove(nameOf(KEY_PREFIX, address))
    this.removeBuffer(address)
  }

  /** Saves what it can while the page is being hidden. A failure is only logged, so that the other keys get their turn. */
  writeAtPageHide(address: Address, json: string): void {
    const write = () => {
      if (this.writeShadow(address, json)) this.removeBuffer(address)
      else this.writeBuffer(address, json)
    }
    try {
      write()
    } catch {
      cleanupOldData(this.storage.entries)
      try {
        write()
      } catch {
        log.warn('flushPendingWritesSync: localStorage 写入失败（清理后仍不够）:', address.key)
        this.writeBuffer(address, json)
      }
    }
  }

  private writeBuffer(address: Address, json: string): void {
    try {
      this.storage.sessionStore.setItem(nameOf(BUFFER_PREFIX, address), json)
    } catch (error) {
      log.warn('flushPendingWritesSync: 大 key sessionStorage 应急缓冲失败:', address.key, messageOf(error))
    }
  }
}

export function nameOf(prefix: string, { namespace, key }: Address): string {
  return `${prefix}${namespace}:${key}`
}
