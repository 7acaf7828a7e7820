/*
 * Answers pages through the gate with the program's version and the installer's record, and passes
 * their links on to the shell. A refused sender gets an empty answer and no error, so a refusal
 * looks like having nothing to tell.
 */
import { IPC_CHANNELS } from '#packages/core/desktop/channels.ts'
import { readInstallSource } from '#src/main/installSource.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { NavigationSecurity } from '#src/main/pages/NavigationSecurity.ts'
import type { Shell } from '#src/main/shell/Shell.ts'
import type { IpcGate } from './IpcGate.ts'

const MAX_URL_LENGTH = 2048
const LOGGED_URL_LENGTH = 128

const log = createMainLogger('App')

interface Surroundings {
  shell: Shell
  gate: IpcGate
  navigation: Pick<NavigationSecurity, 'isSystemBrowserUrl'>
  platform?: NodeJS.Platform
}

/** Answers what pages ask about the program, and opens their links in the user's browser. */
export function registerApplicationHandlers({ shell, gate, navigation, platform = process.platform }: Surroundings) {
  gate.handle(
    IPC_CHANNELS.GET_APP_VERSION,
    () => '',
    () => shell.version,
  )
  // Only the installer for Windows leaves a record.
  gate.handle(
    IPC_CHANNELS.GET_INSTALL_SOURCE,
    () => undefined,
    () => (shell.packaged && platform === 'win32' ? readInstallSource(process.execPath) : undefined),
  )
  gate.handle(
    IPC_CHANNELS.OPEN_EXTERNAL,
    () => undefined,
    async (_from, url) => {
      // The value comes from a page and may be of any type. Its length is checked before the
      // address is judged, and an overlong one is not written to the log.
      if (typeof url !== 'string') return
      if (url.length > MAX_URL_LENGTH) return log.warn('[IPC] URL too long')
      if (navigation.isSystemBrowserUrl(url)) return shell.openExternal(url)
      // Cut to 128 characters, so that a page can't fill the log with long lines.
      log.warn(`[IPC] Blocked openExternal for disallowed url: ${url.slice(0, LOGGED_URL_LENGTH)}`)
    },
  )
}
