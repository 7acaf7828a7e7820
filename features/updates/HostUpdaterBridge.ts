import { createStore } from 'zustand'
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { isIpcErrorReply } from '#packages/core/desktop/HostBridge.ts'
import type { UpdaterStatus } from '#packages/core/desktop/updater.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { env } from '#services/config/env.ts'
import { isDesktopHost } from '#services/config/shell.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { PENDING_VERSION, type UpgradeAvailableDetail } from '#services/updates/upgradeEvents.ts'

/** A download over a slow line takes minutes. Whoever waits longer is better served by a reload. */
const INSTALL_WAIT_TIMEOUT_MS = 300_000
/** Earlier hosts name this failure only by the beginning of its text. */
const INSTALL_FAILED_PREFIX = '安装更新失败'

export type UpdateState =
  | { status: 'idle' | 'checking' | 'latest' }
  /** The user has to fetch this version from the site. */
  | { status: 'manual'; version: string }
  | { status: 'downloading'; version: string; percent: number }
  /** The program installs it when it ends, or at once when the user asks. */
  | { status: 'downloaded'; version: string }
  | { status: 'error'; message?: string }

const log = createLogger('HostUpdater')

/**
 * The page's side of the desktop's updater. It mirrors how an update stands, has the updater look when another detector
 * knows of a new version, and announces a version that can be installed, or that has to be fetched by hand.
 */
export class HostUpdaterBridge {
  readonly store = createStore<UpdateState>(() => ({ status: 'idle' }))
  private release: Release | undefined
  /** What a detector has said about forcing. The updater itself may not know it. */
  private pending: Pick<UpgradeAvailableDetail, 'forced' | 'forcedReason'> & { version: string } = { version: '' }

  /** Later calls do nothing. */
  start(): void {
    const { onUpdaterStatus, checkForUpdates } = getDesktopBridge()
    if (this.release || !isDesktopHost() || !onUpdaterStatus || !checkForUpdates) return
    this.release = releaseAll(
      onUpdaterStatus((status) => this.handleStatusFromMain(status)),
      eventBus.on('app:upgrade-available', (detail) => this.handleUpgradeAvailable(detail)),
    )
    void this.catchUp()
  }

  stop(): void {
    this.release?.()
    this.release = undefined
  }

  isAvailable(): boolean {
    return this.release !== undefined
  }

  /** Asks the updater to look now. Its own messages tell what it finds. */
  async check(): Promise<void> {
    const isWorking = ['checking', 'downloading', 'downloaded'].includes(this.store.getState().status)
    if (isWorking) return
    this.store.setState({ status: 'checking' }, true)
    const reply = await getDesktopBridge().checkForUpdates?.()
    // The question may never have reached an updater, as in a program that has none.
    const hasFailed = isIpcErrorReply(reply)
    if (hasFailed) log.warn('The updater could not be asked.', reply.error)
    // An answer that names a version is followed by a message about it.
    if (this.store.getState().status !== 'checking' || (reply && !hasFailed)) return
    this.store.setState({ status: hasFailed ? 'error' : 'latest' }, true)
  }

  /** Resolves with false when there is nothing to install. Otherwise the program ends, and comes back as the new version. */
  async applyUpdate(): Promise<boolean> {
    if (!this.isAvailable()) return false
    await this.check()
    if (!(await this.untilDownloaded())) return false
    void getDesktopBridge().installUpdate?.()
    return true
  }

  /** What the updater has told before this page was loaded, it tells again when it is asked. */
  private async catchUp(): Promise<void> {
    const known = await getDesktopBridge().getUpdateInfo?.()
    if (known && !isIpcErrorReply(known)) await this.check()
  }

  private handleStatusFromMain(status: UpdaterStatus): void {
    const before = this.store.getState()
    const next = nextUpdateState(before, status)
    this.store.setState(next, true)
    if (status.type === 'available') {
      const { version, forced, forcedReason, noDownload } = status.data
      const known = [version, ''].includes(this.pending.version) ? this.pending : undefined
      this.pending = {
        version,
        forced: forced ?? known?.forced ?? false,
        forcedReason: forcedReason ?? known?.forcedReason,
      }
      const isRepeated = before.status === 'manual' && before.version === version
      if (noDownload && !isRepeated) this.announce(version, { manualDownloadRequired: true })
    } else if (status.type === 'downloaded') {
      const { version } = status.data
      const isRepeated = before.status === 'downloaded' && before.version === version
      if (!isRepeated) this.announce(version, { readyToInstall: true })
    } else if (status.type === 'error') log.warn('The updater reports a failure.', status.data.message)
  }

  private handleUpgradeAvailable({ source, newVersion, forced, forcedReason }: UpgradeAvailableDetail): void {
    if (source === 'host-updater') return
    const state = this.store.getState()
    if (forced) {
      this.pending = { version: newVersion === PENDING_VERSION ? '' : newVersion, forced, forcedReason }
      if (state.status === 'downloaded' && ['', state.version].includes(this.pending.version)) {
        return this.announce(state.version, { readyToInstall: true })
      }
    }
    void this.check()
  }

  private announce(
    version: string,
    ways: Pick<UpgradeAvailableDetail, 'readyToInstall' | 'manualDownloadRequired'>,
  ): void {
    const { forced, forcedReason } = this.pending
    eventBus.emit('app:upgrade-available', {
      newVersion: version || PENDING_VERSION,
      currentVersion: env.APP_VERSION,
      source: 'host-updater',
      forced,
      forcedReason,
      readyToInstall: false,
      manualDownloadRequired: false,
      ...ways,
    })
  }

  private untilDownloaded(): Promise<boolean> {
    return new Promise((resolve) => {
      const settle = (isDownloaded: boolean) => {
        clearTimeout(timer)
        stop()
        resolve(isDownloaded)
      }
      const look = ({ status }: UpdateState) => {
        if (status !== 'checking' && status !== 'downloading') settle(status === 'downloaded')
      }
      const timer = setTimeout(() => settle(false), INSTALL_WAIT_TIMEOUT_MS)
      const stop = this.store.subscribe(look)
      look(this.store.getState())
    })
  }
}

export const hostUpdaterBridge = new HostUpdaterBridge()

/** A finished download outlasts everything but a newer version, and a failure to install it. */
export function nextUpdateState(state: UpdateState, status: UpdaterStatus): UpdateState {
  const isDownloaded = state.status === 'downloaded'
  switch (status.type) {
    case 'checking':
      return isDownloaded || state.status === 'downloading' ? state : { status: 'checking' }
    case 'not-available':
      return isDownloaded ? state : { status: 'latest' }
    case 'available': {
      const { version, noDownload } = status.data
      if (noDownload) return { status: 'manual', version }
      const isUnderWay = (isDownloaded || state.status === 'downloading') && ['', state.version].includes(version)
      return isUnderWay ? state : { status: 'downloading', version, percent: 0 }
    }
    case 'progress': {
      const { percent } = status.data
      if (isDownloaded) return state
      return { status: 'downloading', version: state.status === 'downloading' ? state.version : '', percent }
    }
    case 'downloaded':
      return { status: 'downloaded', version: status.data.version }
    case 'error': {
      const { message, code } = status.data
      const isInstallFailure = code === 'INSTALL_FAILED' || message.startsWith(INSTALL_FAILED_PREFIX)
      return isDownloaded && !isInstallFailure ? state : { status: 'error', message }
    }
  }
}
