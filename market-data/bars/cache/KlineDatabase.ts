import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'

const DATABASE_NAME = 'KestruneDB'
const DATABASE_VERSION = 9
const IDB_ERROR_THRESHOLD = 3
const RECOVERY_INTERVAL_MS = 30_000
/** A database that takes longer is slower than the network. It may be blocked by an older tab, or never answer. */
const PATIENCE_MS = { open: 1000, readonly: 1000, readwrite: 10_000 }

/** No read accepts an older series, so older ones are removed. */
export const MAX_RECORD_AGE_MS = 3 * DAY_MS

/** Why the series that each earlier version stored cannot be kept. */
const CLEARED_UPGRADES: Record<number, string> = {
  1: 'IndexedDB v2 升级：已清空旧 klines 缓存（缓存键结构变更）',
  2: 'IndexedDB v3 升级：已清空旧 klines 缓存（K 线 key 加入 dataSource/prepost/adjust 维度）',
  3: 'IndexedDB v4 升级：已清空旧 klines 缓存（成交量/额单位 手/千元→股/元 迁移）',
  4: 'IndexedDB v5 升级：已清空旧 klines 缓存（港股切换 Infoway provider-open）',
  6: 'IndexedDB v7 升级：已清空旧 klines 缓存（周线锚定周一→周五迁移）',
  8: 'IndexedDB v9 升级：已清空旧 klines 缓存（除权日与换月日的 K 线新增昨收与昨结算价）',
}

type StoreName = 'klines' | 'stocks' | 'quotes'

const log = createLogger('KlineIndexedDbCache')

/**
 * The connection to the page's database of bars. It never fails a caller and never keeps one waiting for long: when the
 * database cannot be opened, closes, or fails three times in a row, operations do nothing until a timer has
 * reconnected.
 */
export class KlineDatabase extends Owner {
  private db: IDBDatabase | undefined
  private opening = Promise.resolve()
  private _useMemoryFallback = false
  private _idbErrorCount = 0
  private recoveryTimer: ReturnType<typeof setInterval> | undefined

  constructor(private readonly factory: IDBFactory | undefined) {
    super()
    this.own(() => this.close())
    if (factory) {
      this.initDB()
      return
    }
    this._useMemoryFallback = true
    if (typeof window === 'undefined') log.info('非浏览器环境，使用内存缓存降级')
    else log.warn('IndexedDB API 不可用，使用内存缓存降级')
  }

  get isMemoryFallback(): boolean {
    return this._useMemoryFallback
  }

  /** Resolves once the current opening has succeeded, failed or taken too long. */
  ready(): Promise<void> {
    return this._useMemoryFallback ? Promise.resolve() : this.opening
  }

  /** Returns the result of the request once its transaction is complete, or nothing when it could not be made. */
  async run<Result>(
    operation: string,
    storeName: StoreName,
    mode: 'readonly' | 'readwrite',
    makeRequest: (store: IDBObjectStore) => IDBRequest<Result>,
  ): Promise<Result | undefined> {
    // With a connection nothing is awaited first, so that a page that is being closed can still begin its writes.
    if (!this.db) await this.ready()
    if (!this.db) return undefined
    try {
      const transaction = this.db.transaction(storeName, mode)
      const request = makeRequest(transaction.objectStore(storeName))
      transaction.commit()
      await within(PATIENCE_MS[mode], completionOf(transaction))
      this._idbErrorCount = 0
      return request.result
    } catch (error) {
      log.warn(`IndexedDB 操作失败 [${operation}] (${++this._idbErrorCount}/${IDB_ERROR_THRESHOLD}):`, error)
      if (this._idbErrorCount >= IDB_ERROR_THRESHOLD) {
        this.fallBack(`IndexedDB 连续失败 ${this._idbErrorCount} 次，切换到内存降级模式`)
      }
      return undefined
    }
  }

  initDB(): void {
    if (!this.factory) return
    const isRecovery = this._useMemoryFallback
    // An opening that comes late is still taken: the tab that blocked it may have been closed by then.
    const opened = openDatabase(this.factory).then((db) => this.adopt(db, isRecovery))
    this.opening = within(PATIENCE_MS.open, opened).catch((error: unknown) => {
      if (this.db) return
      this.fallBack(
        isRecovery ? 'IndexedDB 恢复失败，将在下次定时器重试' : 'IndexedDB 初始化失败，使用内存缓存降级:',
        error,
      )
    })
  }

  /** Transactions that have begun are completed first. */
  close(): void {
    clearInterval(this.recoveryTimer)
    this.recoveryTimer = undefined
    this.db?.close()
    this.db = undefined
  }

  private adopt(db: IDBDatabase, isRecovery: boolean): void {
    if (this.isDisposed) return db.close()
    this.close()
    this.db = db
    this._useMemoryFallback = false
    this._idbErrorCount = 0
    // A tab with a newer version cannot upgrade the database while this one holds it open.
    for (const event of ['close', 'versionchange']) {
      listen(db, event, () => db === this.db && this.fallBack('IndexedDB 连接被意外关闭，切换到内存降级'))
    }
    log.info(isRecovery ? 'IndexedDB 连接已恢复' : 'IndexedDB 初始化成功')
    void this.run('sweep', 'klines', 'readonly', expiredKeys).then((keys = []) => {
      for (const key of keys) void this.run('sweep', 'klines', 'readwrite', (store) => store.delete(key))
    })
  }

  private fallBack(...logged: unknown[]): void {
    if (this.isDisposed) return
    log.warn(...logged)
    this.db?.close()
    this.db = undefined
    this._useMemoryFallback = true
    if (this.recoveryTimer) return
    log.info(`已启动 IndexedDB 恢复定时器，每 ${RECOVERY_INTERVAL_MS / 1000}s 尝试一次`)
    this.recoveryTimer = setInterval(() => {
      log.info('尝试恢复 IndexedDB 连接...')
      this.initDB()
    }, RECOVERY_INTERVAL_MS)
  }
}

function openDatabase(factory: IDBFactory): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = factory.open(DATABASE_NAME, DATABASE_VERSION)
    request.addEventListener('upgradeneeded', ({ oldVersion }) => {
      if (oldVersion === 0) createStores(request.result)
      else upgradeKlines(request.transaction!.objectStore('klines'), oldVersion)
    })
    request.addEventListener('success', () => resolve(request.result))
    request.addEventListener('error', () => reject(new Error('IndexedDB 打开失败:', { cause: request.error })))
  })
}

function createStores(db: IDBDatabase): void {
  const klines = db.createObjectStore('klines', { keyPath: 'key' })
  klines.createIndex('by-symbol', 'symbol')
  klines.createIndex('by-updated', 'updatedAt')
  db.createObjectStore('stocks', { keyPath: 'symbol' }).createIndex('by-updated', 'updatedAt')
  db.createObjectStore('quotes', { keyPath: 'symbol' })
  db.createObjectStore('userData')
}

function upgradeKlines(klines: IDBObjectStore, oldVersion: number): void {
  klines.clear()
  if (CLEARED_UPGRADES[oldVersion]) log.info(CLEARED_UPGRADES[oldVersion])
}

function expiredKeys(klines: IDBObjectStore): IDBRequest<IDBValidKey[]> {
  return klines.index('by-updated').getAllKeys(IDBKeyRange.upperBound(Date.now() - MAX_RECORD_AGE_MS))
}

/** A full disk aborts the transaction after its request has succeeded, so only completion counts. */
function completionOf(transaction: IDBTransaction): Promise<unknown> {
  return new Promise((resolve, reject) => {
    transaction.addEventListener('complete', resolve)
    transaction.addEventListener('abort', () => reject(transaction.error ?? new Error('The transaction was aborted')))
  })
}

function within<Result>(limitMs: number, work: Promise<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(`The database did not answer within ${limitMs} ms`)), limitMs)
    void work.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}
