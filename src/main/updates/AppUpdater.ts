/*
 * Links the update framework to the main window, the log files and the end of the process. Checks
 * start from timers or from a page's call, but pages follow their course through status messages,
 * which the framework's events set off. What a check or a download finds is kept in fields, and
 * the installation reads it later. The installation itself waits for the process to end: elsewhere
 * the framework starts its installer then, while a Mac gets a helper script that is started
 * shortly before. A refused quit takes the request back.
 */
import { appendFileSync, existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { EXTRA_IPC_CHANNELS } from '#packages/core/desktop/channels.ts'
import type { UpdaterStatus } from '#packages/core/desktop/updater.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { IpcGate } from '#src/main/ipc/IpcGate.ts'
import { asErrorReply } from '#src/main/ipc/IpcGate.ts'
import type { MainLocale } from '#src/main/language/MainLocale.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { Shell } from '#src/main/shell/Shell.ts'
import type { MainWindow } from '#src/main/window/MainWindow.ts'
import {
  preflightSelfUpdate,
  resolveAppBundlePath,
  spawnSelfUpdateInstaller,
  type SelfUpdateInstaller,
} from './macInstaller.ts'
import type { DownloadProgress } from './UpdateFeed.ts'
import type { UpdateFramework } from './UpdateFramework.ts'
import { compareVersions, type UpdateInfo } from './UpdateInfo.ts'
import { SIGNATURE_INVALID_CODE, SIGNATURE_UNVERIFIABLE_CODE } from './windowsSignature.ts'

const FIRST_CHECK_MS = 10_000
const UPDATE_INTERVAL_MS = 30 * 60_000
const PROGRESS_LOG_STEP = 10

const consoleLog = createMainLogger('Updater')

interface AppUpdaterOptions {
  shell: Shell
  gate: IpcGate
  locale: Pick<MainLocale, 'mt'>
  mainWindow: Pick<MainWindow, 'getMainWindow'>
  framework: UpdateFramework
  platform: NodeJS.Platform
  executablePath?: string
  /** Runs the listener when the process really ends. */
  onProcessEnd: (listener: () => void) => void
}

/**
 * Exists only when the running version is below `minVersion`. Undefined in its place means that
 * nobody is forced.
 */
interface ForcedUpdateVerdict {
  minVersion: string
  reason?: string
}

/**
 * Keeps the installed program current: it looks for newer versions, fetches them in the background and installs one when
 * the user asks, or when the program ends. The main window hears of every step.
 */
export class AppUpdater {
  /**
   * The version last announced or downloaded. A later check that finds nothing leaves it set,
   * because an installation at the end still needs it.
   */
  private updateInfo: UpdateInfo | undefined
  private firstCheckTimer: NodeJS.Timeout | undefined
  private checkTimer: NodeJS.Timeout | undefined
  /**
   * Checks repeat every half hour, and without this the same minimum would be announced at each of
   * them.
   */
  private lastMinSupportedNotified: string | undefined
  /**
   * No real step is -1, so the first report of a run is logged even at 0 percent.
   */
  private lastLoggedProgressBucket = -1
  /** On a Mac, the archive that this run has downloaded. */
  private downloadedZipPath: string | undefined
  /** On a Mac, the script that installs the archive once this process has ended. */
  private selfUpdate: SelfUpdateInstaller | undefined
  /**
   * Only ever rises. Two readings that differ tell that something failed between them.
   */
  private failureCount = 0
  /** The version whose installer wasn't accepted. It isn't downloaded again. */
  private manualDownloadVersion: string | undefined
  /** The user has asked for the installation, and wants the program back afterwards. */
  private restartsAfterInstall = false
  private readonly logsFolder: string

  constructor(private readonly options: AppUpdaterOptions) {
    const { shell } = options
    this.logsFolder = join(shell.userDataDir, 'logs')
    // Listeners and handlers are in place before a check can run, since checks begin only with
    // `start` or a page's call.
    this.followFramework()
    this.registerHandlers()
    shell.on('quit-refused', () => this.forgetInstallation())
    options.onProcessEnd(() => this.installAtEnd())
  }

  start(): void {
    // A second call replaces the timers, so checks never run on two schedules.
    this.stop()
    this.firstCheckTimer = setTimeout(() => void this.checkForUpdates(), FIRST_CHECK_MS)
    // Neither timer keeps the process alive by itself.
    this.firstCheckTimer.unref()
    // Counted from the start and not from the first check: checks come after 10 seconds, 30
    // minutes, 60 minutes and so on.
    this.checkTimer = setInterval(() => void this.checkForUpdates(), UPDATE_INTERVAL_MS)
    this.checkTimer.unref()
  }

  stop(): void {
    clearTimeout(this.firstCheckTimer)
    clearInterval(this.checkTimer)
  }

  /** Resolves with undefined when there is no newer version, and when the feed can't be read. */
  async checkForUpdates(): Promise<UpdateInfo | undefined> {
    const { framework } = this.options
    this.trace('info', `checkForUpdates 开始 feed=${framework.feedUrl}`)
    try {
      const info = await framework.checkForUpdates()
      this.trace('info', `checkForUpdates 完成 version=${info?.version ?? 'n/a'}`)
      return info
    } catch (error) {
      // The framework has emitted "error" before it rejects, so the window already knows. Here the
      // failure is only logged, and the timers' calls can't end in an unhandled rejection.
      this.trace('error', 'checkForUpdates 失败:', error)
      return undefined
    }
  }

  /**
   * The result tells only whether the download ended well. It is false, too, when no check has
   * found a version yet. A call during a running download waits for that one.
   */
  async downloadUpdate(): Promise<boolean> {
    this.trace('info', 'downloadUpdate 开始（IPC 显式触发）')
    try {
      await this.options.framework.downloadUpdate()
      this.trace('info', 'downloadUpdate 完成')
      return true
    } catch (error) {
      this.trace('error', 'downloadUpdate 失败:', error)
      return false
    }
  }

  /**
   * Starts no installer itself except for the Mac's helper. Elsewhere it notes the wish and quits,
   * and `installAtEnd` does the rest.
   */
  installUpdate(): void {
    const { shell, platform, framework, locale } = this.options
    if (platform === 'darwin') return this.installViaSelfUpdate({ isInteractive: true })
    this.trace('info', 'installUpdate')
    if (!framework.hasInstaller) {
      const message = locale.mt('updater.installFailedHint', { error: locale.mt('updater.packageNotReady') })
      return this.notify({ type: 'error', data: { code: 'INSTALL_FAILED', message } })
    }
    // Must be set before the quit, because `installAtEnd` reads it when the process ends.
    this.restartsAfterInstall = true
    shell.quit()
  }

  /** The user has asked for the installation, and then stayed. */
  private forgetInstallation(): void {
    // Otherwise a later, ordinary quit would bring the program back. On a Mac, `installAtEnd` also
    // does nothing while `selfUpdate` is set, so clearing it lets the archive be installed at a
    // later end.
    this.restartsAfterInstall = false
    this.selfUpdate?.cancel()
    this.selfUpdate = undefined
  }

  private registerHandlers(): void {
    const { gate } = this.options
    gate.handle(EXTRA_IPC_CHANNELS.UPDATER_CHECK, asErrorReply, () => this.checkForUpdates())
    gate.handle(EXTRA_IPC_CHANNELS.UPDATER_DOWNLOAD, asErrorReply, () => this.downloadUpdate())
    gate.handle(EXTRA_IPC_CHANNELS.UPDATER_INSTALL, asErrorReply, () => {
      // The page must have its answer before the program asks it to close.
      setImmediate(() => this.installUpdate())
      return { success: true }
    })
    // Lets a page catch up on a version whose announcement it has missed.
    gate.handle(
      EXTRA_IPC_CHANNELS.UPDATER_GET_INFO,
      () => undefined,
      () => this.updateInfo,
    )
  }

  private followFramework(): void {
    const { framework } = this.options
    framework.on('checking-for-update', () => {
      consoleLog.info('Checking for update...')
      this.notify({ type: 'checking' })
    })
    framework.on('update-available', (info) => void this.announceAvailable(info))
    framework.on('update-not-available', () => void this.announceNone())
    framework.on('download-progress', (progress) => this.reportProgress(progress))
    framework.on('update-downloaded', (info, path) => {
      this.trace('info', `更新下载完成 version=${info.version}，等待安装`)
      this.updateInfo = info
      // Elsewhere the framework keeps the path of the accepted installer itself.
      if (this.options.platform === 'darwin') this.downloadedZipPath = path
      const { version, releaseDate } = info
      this.notify({ type: 'downloaded', data: { version, ...this.notesOf(info), releaseDate, percent: 100 } })
    })
    // An emitter without a listener for "error" throws, so this one must stay. It hears of failed
    // checks as well as failed downloads.
    framework.on('error', (error) => {
      this.trace('error', error)
      // Counted for every kind of error, because `announceAvailable` may be waiting and must then
      // keep quiet.
      this.failureCount++
      if (error.code === SIGNATURE_INVALID_CODE) this.handleSignatureFailure('SIGNATURE_INVALID')
      else if (error.code === SIGNATURE_UNVERIFIABLE_CODE) this.handleSignatureFailure('SIGNATURE_UNVERIFIABLE')
      else this.notify({ type: 'error', data: { message: error.message } })
    })
  }

  private async announceAvailable(info: UpdateInfo): Promise<void> {
    const { framework, platform } = this.options
    const { version, releaseDate } = info
    consoleLog.info('Update available:', version)
    this.updateInfo = info
    // Before any rejection the field is undefined, which equals no version.
    const isRejected = version === this.manualDownloadVersion
    // Linux has no installer of ours. The site says how to update there.
    const isManual = isRejected || !['win32', 'darwin'].includes(platform)
    // The framework reads this as soon as its emit returns. It must therefore be set before the
    // first await, or the download would follow the decision made for an earlier version.
    framework.autoDownload = !isManual
    if (isRejected) this.trace('warn', `版本 ${version} 的安装包签名此前未通过校验，不再自动下载，引导官网手动下载`)
    // Read before the wait. If the count goes from 0 to 1 while the minimum is being looked up,
    // the download has already failed and the announcement is dropped.
    const failuresBefore = this.failureCount
    const forced = await this.findForcedUpdate(info)
    // The download has begun meanwhile. Pages that have heard of its failure would now wait for its end.
    if (this.failureCount > failuresBefore) return
    // Flags that don't apply are left out of the message, not sent as false.
    this.notify({
      type: 'available',
      data: {
        version,
        ...this.notesOf(info),
        releaseDate,
        ...(forced && { forced: true }),
        ...(forced?.reason && { forcedReason: forced.reason }),
        ...(isManual && { noDownload: true }),
      },
    })
  }

  /** The running version may have become too old without a newer one on the feed. The user is told of that once. */
  private async announceNone(): Promise<void> {
    consoleLog.info('Update not available')
    const forced = await this.findForcedUpdate()
    // With 1.0.0 running and a minimum of 2.0.0, the first check announces the forced update and
    // the next ones report "not-available". A minimum raised to 2.1.0 is announced again.
    if (!forced || forced.minVersion === this.lastMinSupportedNotified) return this.notify({ type: 'not-available' })
    const { minVersion: version, reason } = forced
    this.lastMinSupportedNotified = version
    this.trace('warn', '[updater] update-not-available 但 minSupportedVersion 已升级，老客户端被锁定')
    const releaseNotes = reason ?? this.options.locale.mt('updater.forcedDefaultNotes')
    const releaseDate = new Date().toISOString()
    // The feed offers no newer version here, so the minimum stands in as the version, the current
    // time as the date, and there is nothing to download.
    const data = { version, releaseNotes, releaseDate, forced: true, noDownload: true } as const
    this.notify({ type: 'available', data: { ...data, ...(reason && { forcedReason: reason }) } })
  }

  /** A feed that doesn't answer forces nobody. */
  private async findForcedUpdate(info?: UpdateInfo): Promise<ForcedUpdateVerdict | undefined> {
    const { framework, shell } = this.options
    try {
      // A minimum in the version's own description wins, and the separate document isn't read
      // then. Only that document can bring a reason.
      const minimum = info?.minSupportedVersion
        ? { version: info.minSupportedVersion }
        : await framework.readMinSupported()
      // A version equal to the minimum is still good enough: 2.0.0 against 2.0.0 compares as 0 and
      // forces nothing.
      if (!minimum || compareVersions(shell.version, minimum.version) >= 0) return undefined
      const { version: minVersion, reason } = minimum
      this.trace('warn', `[updater] 当前版本 ${shell.version} 低于 minSupportedVersion ${minVersion}，标记为强制升级`)
      return { minVersion, ...(reason && { reason }) }
    } catch (error) {
      this.trace('warn', '[updater] fetchMinSupportedVersion failed:', error)
      return undefined
    }
  }

  private reportProgress({ percent, transferred, total, bytesPerSecond }: DownloadProgress): void {
    consoleLog.info(`Download progress: ${percent.toFixed(2)}%`)
    // Rounds down to a step of ten: 47.3 gives 40, and so does 49.9, which is then not logged to
    // the file again. 50.1 gives 50 and is. The window gets every report.
    const bucket = Math.floor(percent / PROGRESS_LOG_STEP) * PROGRESS_LOG_STEP
    if (bucket !== this.lastLoggedProgressBucket) {
      this.lastLoggedProgressBucket = bucket
      const speed = Math.round(bytesPerSecond / 1024)
      this.trace('info', `下载进度 ${percent.toFixed(1)}% (${transferred}/${total} bytes, ${speed} KB/s)`)
    }
    this.notify({ type: 'progress', data: { percent, transferred, total, bytesPerSecond } })
  }

  /** The pages first leave their downloading state, and then offer the download by hand. */
  private handleSignatureFailure(code: 'SIGNATURE_INVALID' | 'SIGNATURE_UNVERIFIABLE'): void {
    const { locale } = this.options
    const info = this.updateInfo
    // The next check would find the same version and fetch it again. `announceAvailable` compares
    // against this and turns the download off, while a version with another number is fetched as
    // usual.
    this.manualDownloadVersion = info?.version
    const message = locale.mt(
      code === 'SIGNATURE_INVALID' ? 'updater.signatureInvalid' : 'updater.signatureUnverifiable',
    )
    this.notify({ type: 'error', data: { code, message } })
    if (!info) return
    const { version, releaseDate } = info
    // The explanation takes the place of the version's own notes.
    this.notify({ type: 'available', data: { version, releaseNotes: message, releaseDate, noDownload: true } })
  }

  /**
   * Runs at an ordinary quit, too, so a finished download is installed without a request, and then
   * without a restart. Where no installer has been accepted, the framework does nothing.
   */
  private installAtEnd(): void {
    const { platform, framework } = this.options
    if (platform !== 'darwin') return framework.runInstaller({ restarts: this.restartsAfterInstall })
    // A set `selfUpdate` means that the helper already waits, and a second one would replace the
    // same program. The other conditions keep a quit without an update from being logged as a
    // failed installation.
    if (this.selfUpdate || !this.updateInfo || !this.downloadedZipPath || !existsSync(this.downloadedZipPath)) return
    this.trace('info', 'mac before-quit：检测到就绪更新包，走静默自替换安装')
    this.installViaSelfUpdate({ isInteractive: false })
  }

  private installViaSelfUpdate({ isInteractive }: { isInteractive: boolean }): void {
    const { shell, locale } = this.options
    try {
      this.spawnSelfUpdate()
      // Quits only once the helper has started. If that fails, the program stays open and the
      // window shows the reason.
      if (isInteractive) shell.quit()
    } catch (error) {
      const reason = messageOf(error)
      this.trace('error', `mac 自替换安装前置失败：${reason}`)
      // At the end of the process the failure goes to the log only.
      if (!isInteractive) return
      this.notify({
        type: 'error',
        data: { code: 'INSTALL_FAILED', message: locale.mt('updater.installFailed', { reason }) },
      })
    }
  }

  /** Throws the reason, in the user's language. */
  private spawnSelfUpdate(): void {
    const { shell, locale, executablePath = process.execPath } = this.options
    // `mt` is handed on as a plain function and would lose its `this` unbound.
    const { mt } = { mt: locale.mt.bind(locale) }
    const expectedVersion = this.updateInfo?.version
    const zipPath = this.downloadedZipPath
    if (!expectedVersion) throw new Error(mt('updater.noDetectedVersion'))
    // The archive may have been deleted since its download, so the path alone isn't enough.
    if (!zipPath || !existsSync(zipPath)) throw new Error(mt('updater.packageNotReady'))
    const appPath = resolveAppBundlePath(executablePath)
    if (!appPath) throw new Error(mt('updater.notAppBundle'))
    const preflight = preflightSelfUpdate({ appBundlePath: appPath, zipPath, expectedVersion }, mt)
    if (!preflight.ok) throw new Error(preflight.reason)

    const workDir = join(shell.userDataDir, 'self-update')
    const logPath = join(this.logsFolder, 'updater-install.log')
    try {
      const context = { appPath, zipPath, expectedVersion, workDir, logPath, parentPid: process.pid }
      // Assigned only when the start succeeds. After a failure the field doesn't claim a waiting
      // helper, and the user can try again.
      this.selfUpdate = spawnSelfUpdateInstaller(context)
      this.trace('info', `mac 自替换助手已拉起 pid=${this.selfUpdate.pid}，退出主进程等待换包`)
    } catch (error) {
      // The user reads the translated text, and the original error stays attached as the cause.
      throw new Error(mt('updater.helperSpawnFailed', { error: messageOf(error) }), { cause: error })
    }
  }

  private notesOf({ releaseNotes }: UpdateInfo): { releaseNotes?: string } {
    const notes = normalizeReleaseNotes(releaseNotes, (version) =>
      this.options.locale.mt('updater.releaseVersion', { version }),
    )
    // An empty object, so that spreading it into a message leaves `releaseNotes` out altogether.
    return notes === undefined ? {} : { releaseNotes: notes }
  }

  private notify(status: UpdaterStatus): void {
    // Without a main window the status is dropped, not kept for later.
    this.options.mainWindow.getMainWindow()?.send(EXTRA_IPC_CHANNELS.UPDATER_STATUS, status)
  }

  /** To the console and to a file, because most failures show only on the users' machines. */
  private trace(level: 'info' | 'warn' | 'error', ...parts: unknown[]): void {
    const text = parts
      .map((part) => (part instanceof Error ? `${part.message}\n${part.stack}` : String(part)))
      .join(' ')
    consoleLog[level](text)
    try {
      // Done for each line, so logging goes on if the folder is deleted meanwhile. The synchronous
      // writes keep the lines in order and get the last ones out while the process ends.
      mkdirSync(this.logsFolder, { recursive: true })
      const line = `${new Date().toISOString()} [${level.toUpperCase()}] ${text}\n`
      appendFileSync(join(this.logsFolder, 'updater.log'), line)
    } catch {
      // A log that can't be written is no reason to do without updates.
    }
  }
}

/** A feed has one text, or a list with a text for each version since the last. */
export function normalizeReleaseNotes(notes: unknown, headingOf: (version: string) => string): string | undefined {
  // A single text is returned as it is, even when empty. Anything that is neither text nor list
  // gives undefined.
  if (typeof notes === 'string') return notes
  if (!Array.isArray(notes)) return undefined
  const entries = notes.map((entry: unknown) => {
    if (typeof entry === 'string') return entry
    const { version, note } = fieldsOf(entry)
    const named = trimmedText(version)
    // An entry without a version or a note simply lacks that line. For version 1.2 with the note
    // "Faster", followed by the text "Older", the result is the heading for 1.2, "Faster", a blank
    // line and "Older".
    return [named && headingOf(named), trimmedText(note)].filter(Boolean).join('\n')
  })
  // Entries without any text leave no gap, and an empty list gives an empty text.
  return entries.filter(Boolean).join('\n\n')
}
