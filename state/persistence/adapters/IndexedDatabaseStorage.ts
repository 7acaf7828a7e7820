/*
 * Stores values under string keys in one object store of the browser's IndexedDB. The operations
 * share one promise of a connection, which the constructor already starts, so calls made while it
 * opens wait for the same one. Each then runs a single request in a transaction of its own. Losing
 * the connection clears the promise, which later calls find missing.
 */
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { StorageAdapter } from './StorageAdapter.ts'

export const DB_NAME = 'KestrunePersistenceDB'
const STORE_NAME = 'store'
const VERSION = 1
const INIT_TIMEOUT_MS = 10_000

const log = createLogger('IndexedDB')

/**
 * Keeps values in the browser's indexed database: those too large for the key-value store, or all of them where that
 * store is forbidden. A connection that fails or is taken away is opened again by the next operation.
 */
export class IndexedDatabaseStorage implements StorageAdapter {
  private connection: Promise<IDBDatabase> | undefined

  constructor(private readonly getFactory: () => Pick<IDBFactory, 'open'> = () => indexedDB) {
    // The operation that first needs the connection reports a failure.
    this.ensureDB().catch(() => {})
  }

  async get(key: string): Promise<unknown> {
    try {
      return await this.transact('readonly', `getting "${key}"`, (store) => store.get(key))
    } catch (error) {
      log.warn(`Failed to get key "${key}" from IndexedDB:`, error)
      throw error
    }
  }

  async set(key: string, value: unknown): Promise<void> {
    try {
      await this.transact('readwrite', `setting "${key}"`, (store) => store.put(value, key))
    } catch (error) {
      log.error(`Failed to set key "${key}" in IndexedDB:`, error)
      throw error
    }
  }

  async delete(key: string): Promise<void> {
    try {
      await this.transact('readwrite', `deleting "${key}"`, (store) => store.delete(key))
    } catch (error) {
      log.warn(`Failed to delete key "${key}" from IndexedDB:`, error)
      throw error
    }
  }

  ensureDB(): Promise<IDBDatabase> {
    if (this.connection) return this.connection
    const forget = () => {
      // A late close event of an older connection must not drop the one that has replaced it.
      if (this.connection === connection) this.connection = undefined
    }
    const connection = openDatabase(this.getFactory, forget)
    connection.catch(forget)
    return (this.connection = connection)
  }

  /** Resolves only when the transaction has completed, since a request can succeed and its transaction still abort. */
  private async transact(
    mode: IDBTransactionMode,
    doing: string,
    ask: (store: IDBObjectStore) => IDBRequest,
  ): Promise<unknown> {
    // Nothing may be awaited between here and the request: a transaction left without requests
    // completes by itself, and asking it after that throws.
    const transaction = (await this.ensureDB()).transaction(STORE_NAME, mode)
    const request = ask(transaction.objectStore(STORE_NAME))
    return new Promise((resolve, reject) => {
      transaction.oncomplete = () => resolve(request.result)
      transaction.onerror = () =>
        reject(request.error ?? transaction.error ?? new Error(`IndexedDB transaction failed while ${doing}`))
      // After a failed request this comes second and changes nothing, but a commit that fails, for
      // lack of room for example, is reported only here.
      transaction.onabort = () => reject(transaction.error ?? new Error('Transaction aborted'))
    })
  }
}

function openDatabase(getFactory: () => Pick<IDBFactory, 'open'>, onClose: () => void): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = getFactory().open(DB_NAME, VERSION)
    // An open request can't be cancelled, so it may still succeed after the timeout or after
    // `onblocked`. Its database is then closed, since no caller will ever receive it and it could
    // hold up an upgrade.
    let hasFailed = false
    const fail = (error: Error) => {
      hasFailed = true
      clearTimeout(timer)
      log.error('Failed to open IndexedDB:', error)
      reject(error)
    }
    const timer = setTimeout(
      () => fail(new Error(`IndexedDB initialization timed out after ${INIT_TIMEOUT_MS}ms`)),
      INIT_TIMEOUT_MS,
    )
    request.onerror = () => fail(request.error ?? new Error('IndexedDB initialization failed'))
    request.onblocked = () => fail(new Error('IndexedDB initialization blocked by another open connection'))
    request.onupgradeneeded = () => {
      if (!request.result.objectStoreNames.contains(STORE_NAME)) request.result.createObjectStore(STORE_NAME)
    }
    request.onsuccess = () => {
      const database = request.result
      if (hasFailed) return database.close()
      clearTimeout(timer)
      database.onclose = onClose
      // Another connection wants to upgrade or delete the database and waits until this one is
      // closed. Closing it by a call fires no close event, so `onClose` has to be called here.
      database.onversionchange = () => {
        database.close()
        onClose()
      }
      log.info('IndexedDB opened successfully')
      resolve(database)
    }
  })
}
