/*
 * Assembles the updater at startup. A feed that downloads into a pending folder goes into a
 * framework that knows the running version, and that goes into the updater, which is started
 * before it is handed back. Building and starting share one try block, so a failure there is
 * logged and the caller goes on without an updater, just as it does in development.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { delay } from '#packages/core/lifetime/abort.ts'
import { DESKTOP_EDITION } from '#packages/core/desktop/desktopEdition.ts'
import type { IpcGate } from '#src/main/ipc/IpcGate.ts'
import type { MainLocale } from '#src/main/language/MainLocale.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { Shell } from '#src/main/shell/Shell.ts'
import type { MainWindow } from '#src/main/window/MainWindow.ts'
import { AppUpdater } from './AppUpdater.ts'
import { UpdateFeed } from './UpdateFeed.ts'
import { UpdateFramework } from './UpdateFramework.ts'
import { runProbeDefault, verifyWindowsUpdateSignature } from './windowsSignature.ts'

const log = createMainLogger('Updater')

interface Surroundings {
  shell: Shell
  gate: IpcGate
  locale: MainLocale
  mainWindow: MainWindow
  environment: Record<string, string | undefined>
  feedUrl: string
}

/** A program that runs from its sources has no updater, unless it is told to have one. */
export function initAutoUpdater({ environment, feedUrl, ...host }: Surroundings): AppUpdater | undefined {
  const { shell } = host
  const { platform } = process
  // Nothing but the exact text `true` counts; `1` or `TRUE` leaves the updater off.
  if (!shell.packaged && environment['KS_ENABLE_DEV_UPDATER'] !== 'true') {
    log.info('[Updater] Disabled in development mode')
    return undefined
  }
  try {
    const { updaterCacheDirName, publisherNames } = DESKTOP_EDITION
    // A Mac clears this folder by itself when the disk is full.
    const cacheRoot = platform === 'darwin' ? join(homedir(), 'Library', 'Caches') : shell.userDataDir
    const logger = { info: log.info, warn: log.warn }
    const framework = new UpdateFramework({
      feed: new UpdateFeed(feedUrl, shell.fetch, join(cacheRoot, updaterCacheDirName, 'pending')),
      platform,
      runningVersion: shell.version,
      allowPrerelease: false,
      ...(platform === 'win32' && {
        // Other platforms spread `false` here, which adds no key, so the framework gets no check
        // at all.
        verifyInstaller: (path: string) =>
          verifyWindowsUpdateSignature(publisherNames, path, { runProbe: runProbeDefault, sleep: delay, logger }),
      }),
    })
    // Node runs `exit` listeners to their end but waits for nothing they leave pending, so a
    // listener must do its work synchronously.
    const onProcessEnd = (listener: () => void) => void process.once('exit', listener)
    const updater = new AppUpdater({ ...host, framework, platform, onProcessEnd })
    updater.start()
    log.info('[Updater] Started with feed URL:', feedUrl)
    return updater
  } catch (error) {
    log.error('[Updater] Failed to initialize:', error)
    return undefined
  }
}
