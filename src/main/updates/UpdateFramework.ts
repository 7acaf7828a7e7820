import { EventEmitter } from 'node:events'
import { spawn } from 'node:child_process'
import type { MinSupportedInfo, UpdateInfo } from './UpdateInfo.ts'
import { compareVersions } from './UpdateInfo.ts'
import type { DownloadProgress, UpdateFeed } from './UpdateFeed.ts'
import { SIGNATURE_INVALID_CODE } from './windowsSignature.ts'

/** Nothing is shown, and the program starts again when the installer is done. */
const SILENT_INSTALL = '/S'
const RESTART_AFTER_INSTALL = '--force-run'

interface FrameworkEvents {
  'checking-for-update': []
  'update-available': [UpdateInfo]
  'update-not-available': []
  'download-progress': [DownloadProgress]
  /** The file is whole, and on Windows its signature is good. */
  'update-downloaded': [info: UpdateInfo, path: string]
  error: [Error & { code?: string }]
}

interface FrameworkOptions {
  feed: UpdateFeed
  platform: NodeJS.Platform
  runningVersion: string
  allowPrerelease: boolean
  /** Resolves with the reason for which an installer is rejected. Only Windows has installers to check. */
  verifyInstaller?: (path: string) => Promise<string | undefined>
}

/**
 * Finds and fetches newer versions. It knows nothing of windows and texts. A check that finds one reads `autoDownload`
 * after "update-available" has been heard, so that the listener can decide about this very version.
 */
export class UpdateFramework extends EventEmitter<FrameworkEvents> {
  autoDownload = true
  private found: UpdateInfo | undefined
  private installerPath: string | undefined
  private downloading: Promise<string[]> | undefined

  constructor(private readonly options: FrameworkOptions) {
    super()
  }

  get feedUrl(): string {
    return this.options.feed.url
  }

  readMinSupported(): Promise<MinSupportedInfo | undefined> {
    return this.options.feed.readMinSupported()
  }

  /** Rejects when the feed can't be read. The download goes on by itself, and reports by events. */
  async checkForUpdates(): Promise<UpdateInfo | undefined> {
    const { feed, platform, runningVersion, allowPrerelease } = this.options
    this.emit('checking-for-update')
    const info = await feed.readLatest(platform).catch((error: unknown) => this.fail(error))
    const isWanted =
      compareVersions(info.version, runningVersion) > 0 && (allowPrerelease || !info.version.includes('-'))
    if (!isWanted) {
      this.emit('update-not-available')
      return undefined
    }
    this.found = info
    this.emit('update-available', info)
    if (this.autoDownload) this.downloadUpdate().catch(() => {})
    return info
  }

  /** Resolves with the paths of the downloaded files. Calls during a download share it. */
  downloadUpdate(): Promise<string[]> {
    this.downloading ??= this.download()
      .catch((error: unknown) => this.fail(error))
      .finally(() => (this.downloading = undefined))
    return this.downloading
  }

  /** Call it when the process ends. Without an installer nothing happens. */
  runInstaller({ restarts }: { restarts: boolean }): void {
    if (!this.installerPath) return
    const args = [SILENT_INSTALL, ...(restarts ? [RESTART_AFTER_INSTALL] : [])]
    const installer = spawn(this.installerPath, args, { detached: true, stdio: 'ignore' })
    installer.on('error', () => {})
    installer.unref()
  }

  get hasInstaller(): boolean {
    return this.installerPath !== undefined
  }

  private async download(): Promise<string[]> {
    const { feed, verifyInstaller } = this.options
    const info = this.found
    const [file] = info?.files ?? []
    if (!info || !file) throw new Error('There is no update to download.')
    const path = await feed.download(info.version, file, (progress) => this.emit('download-progress', progress))
    if (verifyInstaller) {
      const reason = await verifyInstaller(path)
      if (reason !== undefined) throw Object.assign(new Error(reason), { code: SIGNATURE_INVALID_CODE })
      this.installerPath = path
    }
    // An accepted installer stays until a newer one is accepted, too.
    feed.keepOnly(path)
    this.emit('update-downloaded', info, path)
    return [path]
  }

  private fail(error: unknown): never {
    const failure = error instanceof Error ? error : new Error(String(error))
    this.emit('error', failure)
    throw failure
  }
}
