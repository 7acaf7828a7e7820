import { isAbsolute, relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import { DESKTOP_EDITION, isSiteHost } from '#packages/core/desktop/desktopEdition.ts'
import { DEV_SERVER_URL } from '#packages/core/desktop/devServer.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import type { MainLocale } from '#src/main/language/MainLocale.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { Shell, ShellWindow } from '#src/main/shell/Shell.ts'

const BLOCKED_NOTICE_INTERVAL_MS = 3000
const LOGGED_URL_LENGTH = 128
const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '[::1]', '::1']

const log = createMainLogger('NavigationSecurity')

interface Surroundings {
  shell: Shell
  locale: MainLocale
  isDevelopment: boolean
  edition?: typeof DESKTOP_EDITION
  now?: () => number
}

/**
 * Keeps the windows on the program's own pages. The shell refuses every other address and reports it; a web address then
 * opens in the user's browser, and for anything else the user is told that it was blocked.
 */
export class NavigationSecurity {
  private lastNoticeAt = -Infinity

  constructor(private readonly surroundings: Surroundings) {}

  registerNavigationGuards(): Release {
    const { shell } = this.surroundings
    const open = (window: ShellWindow, url: string) => void this.openInSystemBrowser(window, url)
    shell.on('open-link', open)
    return () => void shell.off('open-link', open)
  }

  /** Whether the address is one of the program's own pages. Only their messages count. */
  isTrustedRendererUrl(text: string): boolean {
    if (!URL.canParse(text)) return false
    const url = new URL(text)
    return this.isLocalRendererFile(url) || (this.surroundings.isDevelopment && url.origin === DEV_SERVER_URL)
  }

  isSystemBrowserUrl(text: string): boolean {
    if (!URL.canParse(text)) return false
    const url = new URL(text)
    if (this.isAllowedExternalUrl(url)) return true
    const isOpenWeb = /^https?:$/.test(url.protocol) && url.hostname !== '' && !LOOPBACK_HOSTS.includes(url.hostname)
    return isOpenWeb && url.username === '' && url.password === ''
  }

  async openInSystemBrowser(window: ShellWindow, url: string): Promise<void> {
    if (!this.isSystemBrowserUrl(url)) {
      log.warn(`[Navigation] Blocked external open: ${describe(url)}`)
      return this.notifyBlockedLink(window, url)
    }
    try {
      await this.surroundings.shell.openExternal(url)
    } catch (error) {
      log.warn('[Navigation] System browser failed to open link', error)
    }
  }

  /** A page that tries again and again shows one notice only. */
  private async notifyBlockedLink(window: ShellWindow, url: string): Promise<void> {
    const { shell, locale, now = Date.now } = this.surroundings
    if (now() - this.lastNoticeAt < BLOCKED_NOTICE_INTERVAL_MS) return
    this.lastNoticeAt = now()
    const detail = URL.canParse(url)
      ? locale.mt('nav.blockedScheme', { brand: locale.mainBrand(), scheme: new URL(url).protocol })
      : locale.mt('nav.blockedMalformed')
    try {
      await shell.messageBox(window, { message: locale.mt('nav.blockedTitle'), detail, button: locale.mt('nav.ok') })
    } catch (error) {
      log.warn('[Navigation] Failed to show blocked-link notice', error)
    }
  }

  private isLocalRendererFile(url: URL): boolean {
    if (url.protocol !== 'file:' || url.host !== '') return false
    try {
      const path = relative(this.surroundings.shell.rendererFolder, fileURLToPath(url))
      return path !== '' && !isAbsolute(path) && !/^\.\.([/\\]|$)/.test(path)
    } catch {
      // Some file addresses name no path on this system, as those with an encoded slash.
      return false
    }
  }

  /** An installed program opens the site over https only. One under development also opens pages of this machine. */
  private isAllowedExternalUrl({ protocol, hostname }: URL): boolean {
    const { shell, edition = DESKTOP_EDITION } = this.surroundings
    if (protocol !== 'https:' && (shell.packaged || protocol !== 'http:')) return false
    return isSiteHost(hostname, edition) || (!shell.packaged && LOOPBACK_HOSTS.includes(hostname))
  }
}

function describe(url: string): string {
  if (!URL.canParse(url)) return 'malformed url'
  const { protocol, hostname } = new URL(url)
  return `${protocol}//${hostname}`.slice(0, LOGGED_URL_LENGTH)
}
