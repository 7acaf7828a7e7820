import type { EventEmitter } from 'node:events'
import { mkdirSync } from 'node:fs'
import { readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { EXTRA_IPC_CHANNELS } from '#packages/core/desktop/channels.ts'
import type { CrashRecord } from '#packages/core/desktop/HostBridge.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isPlainRecord, isRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import type { IpcGate } from './ipc/IpcGate.ts'
import { createMainLogger } from './logger.ts'
import type { Shell, ShellWindow } from './shell/Shell.ts'

const MAX_CRASH_LOGS = 10
const CRASH_UPLOAD_TIMEOUT_MS = 5000
/** After an uncaught exception the host is in an unknown state, but the record needs a moment to reach the disk. */
const EXIT_DELAY_MS = 1000
const SAFE_ID_RE = /^[\w-]{1,64}$/
/** What a page may add to a crash file, in characters and lines. */
const REPORT_LIMITS = { id: 64, reason: 1000, stack: 5000, logLines: 20, logLine: 500 }

const log = createMainLogger('CrashReporter')

interface CrashReporterConfig {
  shell: Shell
  gate: IpcGate
  /** Where each new record is sent. Empty sends none. */
  submitUrl: string
  /** Tests pass a process of their own. */
  hostProcess?: Pick<EventEmitter, 'on'>
}

/** Writes down every process that ends unexpectedly, and sends the record to the operations service. */
export class MainCrashReporter {
  private readonly folder: string

  constructor(private readonly config: CrashReporterConfig) {
    this.folder = join(config.shell.userDataDir, 'crashes')
    mkdirSync(this.folder, { recursive: true })
    this.setupProcessHandlers()
    this.setupIpcHandlers()
    log.info('Crash reporter initialized')
  }

  /** Call it for every window that is created. */
  watchWindow(window: ShellWindow): void {
    window.on('page-gone', ({ reason, exitCode }) => {
      log.error('Renderer process gone:', { reason, exitCode })
      void this.recordCrash({ ...startRecord('renderer'), reason, exitCode })
    })
  }

  /** Never rejects. The record is sent in the background. */
  async recordCrash(record: CrashRecord): Promise<void> {
    const name = `crash-${SAFE_ID_RE.test(record.id) ? record.id : generateId()}.json`
    try {
      await writeFile(join(this.folder, name), JSON.stringify(record, null, 2))
    } catch (error) {
      return log.error('Failed to record crash:', error)
    }
    log.info(`Crash recorded: ${name}`)
    if (this.config.submitUrl) void this.uploadCrash(record)
    await this.cleanupOldCrashes()
  }

  /** Returns the newest first. A file that its process could not finish is left out. */
  async getRecentCrashes(): Promise<CrashRecord[]> {
    try {
      const paths = (await this.listCrashFiles()).slice(0, MAX_CRASH_LOGS)
      const texts = await Promise.all(paths.map((path) => readFile(path, 'utf8').catch(() => '')))
      return texts.map(parseJson).filter((record): record is CrashRecord => isPlainRecord(record))
    } catch (error) {
      log.error('Failed to get recent crashes:', error)
      return []
    }
  }

  async cleanupOldCrashes(): Promise<void> {
    try {
      const old = (await this.listCrashFiles()).slice(MAX_CRASH_LOGS)
      // Another clean-up may have deleted them already.
      await Promise.all(old.map((path) => rm(path, { force: true })))
      if (old.length > 0) log.info(`Cleaned up ${old.length} old crash logs`)
    } catch (error) {
      log.error('Failed to cleanup old crashes:', error)
    }
  }

  private async uploadCrash(record: CrashRecord): Promise<void> {
    const { shell, submitUrl } = this.config
    const { platform, arch } = process
    try {
      const response = await shell.fetch(submitUrl, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ ...record, version: shell.version, platform, arch }),
        signal: AbortSignal.timeout(CRASH_UPLOAD_TIMEOUT_MS),
      })
      if (!response.ok) throw new Error(`Upload failed: ${response.status}`)
      log.info(`Crash uploaded: ${record.id}`)
    } catch (error) {
      log.error('Failed to upload crash:', error)
    }
  }

  /** The newest first. */
  private async listCrashFiles(): Promise<string[]> {
    const names = (await readdir(this.folder)).filter((name) => /^crash-.*\.json$/.test(name))
    const files = await Promise.all(
      names.map(async (name) => {
        const path = join(this.folder, name)
        return { path, time: (await stat(path).catch(() => undefined))?.mtimeMs ?? 0 }
      }),
    )
    return files.sort((one, other) => other.time - one.time).map(({ path }) => path)
  }

  private setupProcessHandlers(): void {
    const { shell, hostProcess = process } = this.config
    let isEnding = false
    hostProcess.on('uncaughtException', (error: unknown) => {
      // Each later one would be logged and written down as well. If that is what fails, there would be no end to it.
      if (isEnding) return
      isEnding = true
      log.error('Uncaught exception:', error)
      void this.recordCrash({ ...startRecord('main'), reason: messageOf(error), ...stackOf(error) })
      setTimeout(() => shell.exit(1), EXIT_DELAY_MS)
    })
    hostProcess.on('unhandledRejection', (failure: unknown) => {
      log.error('Unhandled rejection:', failure)
      const reason = `Unhandled rejection: ${messageOf(failure)}`
      void this.recordCrash({ ...startRecord('main'), reason, ...stackOf(failure) })
    })
    shell.on('child-gone', ({ type, reason, exitCode }) => {
      const isGpu = type === 'GPU'
      log.error(isGpu ? 'GPU process gone:' : 'Child process gone:', { type, reason, exitCode })
      void this.recordCrash({ ...startRecord(isGpu ? 'gpu' : 'plugin'), reason, exitCode })
    })
  }

  private setupIpcHandlers(): void {
    const { gate } = this.config
    const answerNothing = () => undefined
    gate.handle(EXTRA_IPC_CHANNELS.CRASH_RENDERER_REPORT, answerNothing, (_from, report) => {
      void this.recordCrash(cleanReport(report))
    })
    gate.handle(
      EXTRA_IPC_CHANNELS.CRASH_GET_RECENT,
      () => [],
      () => this.getRecentCrashes(),
    )
    gate.handle(EXTRA_IPC_CHANNELS.CRASH_CLEANUP, answerNothing, () => void this.cleanupOldCrashes())
  }
}

function startRecord(type: CrashRecord['type']): CrashRecord {
  return { id: generateId(), timestamp: Date.now(), type }
}

function generateId(): string {
  return `${Date.now()}-${Math.random().toString(36).slice(2, 11)}`
}

function stackOf(failure: unknown): Pick<CrashRecord, 'stack'> {
  return failure instanceof Error ? { stack: failure.stack } : {}
}

/** Whatever a page sends, the record has its form and a bounded size. */
function cleanReport(report: unknown): CrashRecord {
  const { id, timestamp, reason, exitCode, stack, logs } = isRecord(report) ? report : {}
  const cut = (value: unknown, length: number) => (typeof value === 'string' ? value.slice(0, length) : undefined)
  return {
    id: cut(id, REPORT_LIMITS.id) ?? generateId(),
    timestamp: isFiniteNumber(timestamp) ? timestamp : Date.now(),
    type: 'renderer',
    reason: cut(reason, REPORT_LIMITS.reason),
    exitCode: isFiniteNumber(exitCode) ? exitCode : undefined,
    stack: cut(stack, REPORT_LIMITS.stack),
    logs: Array.isArray(logs)
      ? logs.slice(0, REPORT_LIMITS.logLines).map((line) => cut(line, REPORT_LIMITS.logLine) ?? '')
      : undefined,
  }
}
