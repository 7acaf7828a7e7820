import { IPC_CHANNELS } from '#packages/core/desktop/channels.ts'
import type { DesktopEditionConfig } from '#packages/core/desktop/desktopEdition.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { ShellWindow } from '#src/main/shell/Shell.ts'
import type { MainWindow } from '#src/main/window/MainWindow.ts'
import { isOwnLink, parseWechatHandoffDeepLink } from './handoffLink.ts'

const LOGGED_LINK_LENGTH = 96

const log = createMainLogger('DeepLink')

interface Surroundings {
  edition: DesktopEditionConfig
  mainWindow: Pick<MainWindow, 'getMainWindow' | 'bringForward'>
}

/**
 * Brings the tokens of finished sign-ins to the main window's page, which makes sessions of them. The system hands the
 * program links at any time; a token waits until the page has loaded, and only the newest does.
 */
export class DeepLinks {
  private pendingWechatHandoffToken: string | undefined
  /** The window whose page has loaded and can listen. */
  private listening: ShellWindow | undefined

  constructor(private readonly surroundings: Surroundings) {}

  /** Takes a command line, or one link of the system. */
  handleDeepLinkUrls(values: readonly unknown[]): void {
    const { edition } = this.surroundings
    for (const value of values) {
      if (typeof value !== 'string' || !isOwnLink(value, edition.deepLinkScheme)) continue
      const token = parseWechatHandoffDeepLink(value, edition)
      if (token) this.dispatchWechatHandoffToken(token)
      else log.warn(`[DeepLink] Ignored unsupported deep link: ${value.slice(0, LOGGED_LINK_LENGTH)}`)
    }
  }

  readonly dispatchWechatHandoffToken = (token: string): void => {
    const { mainWindow } = this.surroundings
    const window = mainWindow.getMainWindow()
    if (window) mainWindow.bringForward()
    if (window && window === this.listening) window.send(IPC_CHANNELS.WECHAT_DESKTOP_HANDOFF, token)
    else this.pendingWechatHandoffToken = token
  }

  /** Call it for each new main window, before its page has loaded. */
  followWindow(window: ShellWindow): void {
    window.on('navigated', () => {
      if (this.listening === window) this.listening = undefined
    })
    window.on('loaded', () => {
      this.listening = window
      this.flushPendingWechatHandoff()
    })
  }

  flushPendingWechatHandoff(): void {
    const token = this.pendingWechatHandoffToken
    this.pendingWechatHandoffToken = undefined
    if (token) this.dispatchWechatHandoffToken(token)
  }
}
