import { deviceStore } from '#app/platform/browserStores.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { OPERATIONS_ROUTES, type ErrorReport } from '#packages/core/wire/operationsRoutes.ts'
import { httpOriginOf, withoutTrailingSlashes } from '#services/config/address.ts'
import { env } from '#services/config/env.ts'
import { readPageOrigin } from '#services/config/options.ts'
import { operationsClientHeaders, operationsCredentialsMode } from '#services/http/operationsHeaders.ts'
import {
  isErrorRecord,
  RingBuffer,
  toReportable,
  withoutRecords,
  type Breadcrumb,
  type ErrorRecord,
  type MessageLevel,
  type ReportedUser,
} from './errorRecords.ts'

const MAX_ERROR_RECORDS = 100
const MAX_QUEUED_RECORDS = 500
const MAX_BREADCRUMBS = 20
const ERROR_SAVE_DEBOUNCE_MS = 2000
const ANONYMOUS_ERROR_NAMESPACE = '__anon__'
const STORAGE_KEY_PREFIX = 'ks_errors_'
const ERROR_UPLOAD_INTERVAL_MS = 30_000
const ERROR_UPLOAD_MAX_DELAY_MS = 300_000
const ERROR_UPLOAD_TIMEOUT_MS = 10_000
const ERROR_UPLOAD_BATCH_SIZE = 100
const ERROR_REPORT_PATH = OPERATIONS_ROUTES.errorReport
/** The service will never take such a batch, and keeping it would block all that wait behind it. */
const REFUSED_FOR_GOOD = [400, 413]
const LOG_LEVELS = { error: 'error', warning: 'warn', info: 'info' } as const

const log = createLogger('ErrorReporter')

export interface ErrorReporterConfig {
  enabled: boolean
  /** "test" turns storage and page events off. */
  environment: string
  release: string
  platform: string
  /** An absolute address. When it is blank, records are kept but never sent. */
  endpoint: string
  namespace?: string
  uploadIntervalMs?: number
  dsn?: string
}

type Capture = Pick<ErrorRecord, 'type' | 'level' | 'message' | 'stack' | 'context'>

/**
 * Records the page's errors and sends them to the operations service in batches, less often while that fails. Unsent
 * records are stored under the user's namespace, so they survive a reload or a crash. It shows nothing to the user,
 * and none of its methods throws: a failure here would be reported in turn.
 */
export class ErrorReporter extends Owner {
  private readonly config: ErrorReporterConfig & { uploadIntervalMs: number }
  /** The most recent of the records that have not been sent. */
  private readonly records = new RingBuffer<ErrorRecord>(MAX_ERROR_RECORDS)
  private readonly uploadQueue = new RingBuffer<ErrorRecord>(MAX_QUEUED_RECORDS)
  private readonly breadcrumbs = new RingBuffer<Breadcrumb>(MAX_BREADCRUMBS)
  private readonly saveTimer = this.own(new Slot())
  private readonly uploadTimer = this.own(new Slot())
  private readonly usesStorage: boolean
  private user: ReportedUser | undefined
  private namespace: string
  private uploadDelayMs: number
  private isUploading = false

  constructor(config: ErrorReporterConfig) {
    super()
    this.config = { ...config, uploadIntervalMs: config.uploadIntervalMs ?? ERROR_UPLOAD_INTERVAL_MS }
    this.namespace = normalizeNamespace(config.namespace)
    this.uploadDelayMs = this.config.uploadIntervalMs
    this.usesStorage = config.environment !== 'test' && typeof window !== 'undefined'
    if (this.usesStorage) {
      this.takeOverStored()
      this.own(() => this._saveRecordsToStorage())
      this.own(listen(window, 'beforeunload', () => this._saveRecordsToStorage()))
      this.own(listen(document, 'visibilitychange', () => document.hidden && this._saveRecordsToStorage()))
      this.own(listen(window, 'online', () => this._scheduleUpload(0)))
    }
    this._scheduleUpload(this.uploadDelayMs)
    const { environment, release, enabled, platform, dsn, endpoint } = config
    const facts = { environment, release, enabled, platform, hasDsn: Boolean(dsn), hasEndpoint: Boolean(endpoint) }
    log.info('错误上报服务已初始化', { ...facts, namespace: this.namespace })
  }

  captureException({ message, stack }: Error, context?: Record<string, unknown>): void {
    const record = this.capture({ type: 'exception', level: 'error', message, stack, context })
    if (record) log.error('捕获异常:', record.message, record.context ?? '')
  }

  captureMessage(message: string, level: MessageLevel = 'info'): void {
    const record = this.capture({ type: 'message', level, message })
    if (record) log[LOG_LEVELS[level]]('捕获消息:', record.message)
  }

  /** Null says that nobody is signed in. */
  setUser(user: ReportedUser | null): void {
    this.user = toReportable(user ?? undefined)
    log.info('The user of later records:', user?.id)
  }

  addBreadcrumb(breadcrumb: Breadcrumb): void {
    this.breadcrumbs.push(toReportable(breadcrumb) ?? {})
  }

  /** Moves the unsent records to the new name, where they join those that were left there. */
  setNamespace(name: string | undefined): void {
    const namespace = normalizeNamespace(name)
    if (namespace === this.namespace) return
    const oldKey = this.storageKey
    this.namespace = namespace
    if (this.usesStorage) {
      this.takeOverStored()
      if (this._saveRecordsToStorage() && !deviceStore.remove(oldKey)) log.warn('清理旧命名空间缓存失败:', oldKey)
    }
    log.info('错误上报命名空间已更新', namespace)
  }

  /** Returns the records, oldest first. */
  getRecords(): ErrorRecord[] {
    return this.records.toArray()
  }

  exportRecords(): string {
    const { environment, release } = this.config
    const exportedAt = new Date().toISOString()
    const summary = { exportedAt, environment, release, recordCount: this.records.size, records: this.getRecords() }
    return JSON.stringify(summary, null, 2)
  }

  clearRecords(): void {
    this.records.clear()
    this.uploadQueue.clear()
    this.breadcrumbs.clear()
    this._saveRecordsToStorage()
    log.info('错误记录已清空')
  }

  getConfig(): ErrorReporterConfig {
    return { ...this.config }
  }

  private get storageKey(): string {
    return STORAGE_KEY_PREFIX + this.namespace
  }

  private capture({ type, level, message, stack, context }: Capture): ErrorRecord | undefined {
    if (!this.config.enabled) return undefined
    const record: ErrorRecord = {
      timestamp: new Date().toISOString(),
      type,
      level,
      message: toReportable(message) ?? '',
      stack: toReportable(stack),
      context: toReportable(context),
      breadcrumbs: this.breadcrumbs.toArray(),
      user: this.user,
      namespace: this.namespace,
      platform: this.config.platform,
    }
    this.records.push(record)
    this.uploadQueue.push(record)
    this.saveTimer.set(startTimer(() => this._saveRecordsToStorage(), ERROR_SAVE_DEBOUNCE_MS))
    return record
  }

  /** Puts what is stored under the current name in front of what is held, without doubling a record that is in both. */
  private takeOverStored(): void {
    const stored = deviceStore.getRecord(this.storageKey)
    if (!stored && deviceStore.get(this.storageKey)) log.warn('恢复本地错误记录失败:', this.storageKey)
    const { records, uploadQueue = records } = stored ?? {}
    if (!Array.isArray(records) || !Array.isArray(uploadQueue)) return
    const prepend = (ring: RingBuffer<ErrorRecord>, older: unknown[]) =>
      ring.replace([...withoutRecords(older.filter(isErrorRecord), ring.toArray()), ...ring.toArray()])
    prepend(this.records, records)
    prepend(this.uploadQueue, uploadQueue)
    log.info('已从本地恢复错误记录', { count: records.length, namespace: this.namespace })
  }

  /** Returns whether the stored entry is now up to date. */
  private _saveRecordsToStorage(): boolean {
    if (!this.usesStorage) return false
    const stored = { records: this.records.toArray(), uploadQueue: this.uploadQueue.toArray() }
    const isSaved =
      this.records.size + this.uploadQueue.size === 0
        ? deviceStore.remove(this.storageKey)
        : deviceStore.set(this.storageKey, JSON.stringify(stored))
    if (!isSaved) log.warn('保存错误记录到本地失败:', this.storageKey)
    return isSaved
  }

  private _scheduleUpload(delayMs: number): void {
    if (this.config.endpoint.trim()) this.uploadTimer.set(startTimer(() => void this._uploadOnce(), delayMs))
  }

  private async _uploadOnce(): Promise<void> {
    // The running upload schedules the next one when it ends.
    if (this.isUploading) return
    if (globalThis.navigator?.onLine === false) {
      log.info('当前离线，跳过错误上报')
    } else {
      const batch = this.uploadQueue.toArray().slice(0, ERROR_UPLOAD_BATCH_SIZE)
      this.isUploading = true
      const isDone = batch.length === 0 || (await this.upload(batch))
      this.isUploading = false
      this.uploadDelayMs = isDone ? this.config.uploadIntervalMs : this.longerDelayMs()
    }
    this._scheduleUpload(this.uploadDelayMs)
  }

  /** Resolves to false when the batch is to be sent again. */
  private async upload(batch: ErrorRecord[]): Promise<boolean> {
    const { endpoint, environment, release, platform } = this.config
    const report: ErrorReport = { records: batch, environment, release, platform }
    try {
      const { ok, status } = await fetch(endpoint.trim(), {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', ...operationsClientHeaders() },
        credentials: operationsCredentialsMode(),
        body: JSON.stringify(report),
        signal: AbortSignal.timeout(ERROR_UPLOAD_TIMEOUT_MS),
      })
      const isDone = ok || REFUSED_FOR_GOOD.includes(status)
      if (ok) log.info('错误记录上报成功', { count: batch.length })
      else log.warn('错误记录上报失败（非 2xx）', isDone ? { status } : { status, nextDelayMs: this.longerDelayMs() })
      if (isDone) this.forget(batch)
      return isDone
    } catch (failure) {
      log.warn('错误记录上报请求失败', { message: messageOf(failure), nextDelayMs: this.longerDelayMs() })
      return false
    }
  }

  /** Records are removed by identity, not by position, because the queue may have changed during the request. */
  private forget(batch: ErrorRecord[]): void {
    for (const ring of [this.records, this.uploadQueue]) ring.replace(withoutRecords(ring.toArray(), batch))
    // After disposal the stored entry belongs to the next reporter.
    if (!this.isDisposed) this._saveRecordsToStorage()
  }

  private longerDelayMs(): number {
    return Math.min(2 * this.uploadDelayMs, ERROR_UPLOAD_MAX_DELAY_MS)
  }
}

export function resolveErrorReportEndpoint(): string {
  return buildErrorReportEndpoint(readPageOrigin(), env.OPERATIONS_API_URL)
}

/** A browser page reports to its own origin, and a desktop page, which has none, to the operations service. */
export function buildErrorReportEndpoint(pageOrigin: string, operationsOrigin: string): string {
  const base = [pageOrigin, operationsOrigin].find(httpOriginOf)
  return base ? withoutTrailingSlashes(base) + ERROR_REPORT_PATH : ''
}

function normalizeNamespace(name: string | undefined): string {
  return name?.trim() || ANONYMOUS_ERROR_NAMESPACE
}

function startTimer(run: () => void, delayMs: number) {
  const timer = setTimeout(run, delayMs)
  return () => clearTimeout(timer)
}
