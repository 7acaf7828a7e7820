import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { IPC_CHANNELS } from '#packages/core/desktop/channels.ts'
import { DEV_SERVER_URL } from '#packages/core/desktop/devServer.ts'
import { VERBOSE_BRIDGE_ARG, WINDOW_ROLE_ARG_PREFIX, type WindowIpcRole } from '#packages/core/desktop/windowArgs.ts'
import { MIN_WINDOW_HEIGHT, MIN_WINDOW_WIDTH } from '#packages/core/desktop/windowSizes.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import type { IpcGate } from '#src/main/ipc/IpcGate.ts'
import type { MainLocale } from '#src/main/language/MainLocale.ts'
import { chooseMainLogLevel, createMainLogger } from '#src/main/logger.ts'
import { getDefaultCSP, getProductionCSP } from '#src/main/pages/csp.ts'
import type { LentTokens } from '#src/main/pages/LentTokens.ts'
import { resolveTrustedApiOrigins, TrustedApiHeaders } from '#src/main/pages/trustedApiHeaders.ts'
import type { SettingsStore } from '#src/main/settings/SettingsStore.ts'
import type { Shell, ShellWindow, WindowState as ShellWindowState } from '#src/main/shell/Shell.ts'
import { normalizeWindowState, WINDOW_STATE_KEY, type WindowState } from './windowState.ts'

const SAVE_DELAY_MS = 300
export const CLOSE_TO_TRAY_KEY = 'closeToTray'

const log = createMainLogger('Window')

interface Surroundings {
  shell: Shell
  storage: SettingsStore
  gate: IpcGate
  locale: MainLocale
  isDevelopment: boolean
  /** Adds the host's token to what chart windows ask of the data service. */
  lentTokens: LentTokens
  /** Without an icon in the system's tray, a hidden window could not be found again, nor the program ended. */
  hasTray: () => boolean
}

/**
 * The window of the workbench. Closing it only hides it in the tray, unless there is none, the user has switched that
 * off, or the program quits. It remembers its place, and keeps the host's language in step with the page.
 */
export class MainWindow {
  private window: ShellWindow | undefined
  /** How the window was shown last. A hidden or minimised one comes back like that. */
  private shownState: ShellWindowState = 'normal'
  /** Until the window is ready, the browser moves it about, and its place is not worth saving. */
  private isPlaced = false
  private hasRequestHooks = false
  private isQuitting = false
  private readonly saveTimer = new Timer()

  constructor(private readonly surroundings: Surroundings) {}

  getMainWindow(): ShellWindow | undefined {
    return this.window?.isDestroyed ? undefined : this.window
  }

  /** While the program quits, the window really closes. */
  setAppQuitting(isQuitting: boolean): void {
    this.isQuitting = isQuitting
  }

  isAppQuitting(): boolean {
    return this.isQuitting
  }

  /** Whether closing the window would leave its page running in the tray. */
  get hidesOnClose(): boolean {
    const closeToTray = this.surroundings.hasTray() && this.isCloseToTrayEnabled()
    return shouldHideToTrayOnClose({ appQuitting: this.isQuitting, closeToTray })
  }

  /** The request hooks outlast the window: a later one uses those of the first, with its services. */
  async createWindow({ trustedApiBaseUrls }: { trustedApiBaseUrls: readonly string[] }): Promise<ShellWindow> {
    const { shell, storage, gate, isDevelopment } = this.surroundings
    this.hookRequests(trustedApiBaseUrls)
    const { isMaximized, ...bounds } = normalizeWindowState(storage.get(WINDOW_STATE_KEY), shell.displays)
    const window = await shell.createWindow({
      url: isDevelopment ? DEV_SERVER_URL : pathToFileURL(join(shell.rendererFolder, 'index.html')).href,
      args: getWindowArgs('main'),
      bounds,
      minSize: { width: MIN_WINDOW_WIDTH, height: MIN_WINDOW_HEIGHT },
    })
    this.window = window
    this.shownState = isMaximized ? 'maximized' : 'normal'
    gate.registerWindowIpcRole(window.pageId, 'main')
    this.isPlaced = false
    window.once('ready', () => {
      this.isPlaced = true
      window.setState(this.shownState)
    })
    this.followLanguage(window)
    this.followPlace(window)
    window.on('close', () => this.decideClose(window))
    window.on('close-refused', () => this.setAppQuitting(false))
    window.on('closed', () => {
      this.saveTimer.clear()
      gate.unregisterWindowIpcRole(window.pageId)
      if (this.window === window) this.window = undefined
    })
    return window
  }

  /** Shows the window in front of all others, wherever it was. */
  bringForward(): void {
    const window = this.getMainWindow()
    if (!window) return
    if (!isShown(window.state)) window.setState(this.shownState)
    window.focus()
  }

  /** What a click on the tray's icon does. */
  toggleShown(): void {
    const window = this.getMainWindow()
    if (window && isShown(window.state)) window.setState('hidden')
    else this.bringForward()
  }

  private hookRequests(trustedApiBaseUrls: readonly string[]): void {
    if (this.hasRequestHooks) return
    const { shell, isDevelopment, lentTokens } = this.surroundings
    const origins = resolveTrustedApiOrigins(trustedApiBaseUrls)
    const headers = new TrustedApiHeaders(origins, { clientVersion: shell.version, clientPlatform: process.platform })
    shell.hookRequests({
      csp: isDevelopment ? getDefaultCSP() : getProductionCSP([...origins]),
      origins,
      request: (request) => lentTokens.authorize(request, headers.prepareTrustedApiRequestHeaders(request)),
      response: (response) => {
        lentTokens.noteAnswer(response)
        return headers.prepareTrustedApiResponseHeaders(response)
      },
    })
    this.hasRequestHooks = true
  }

  private followLanguage(window: ShellWindow): void {
    const refresh = () => void this.surroundings.locale.refreshMainLocaleFrom(window)
    for (const event of ['loaded', 'focus', 'blur', 'hide'] as const) window.on(event, refresh)
  }

  private followPlace(window: ShellWindow): void {
    const note = () => {
      if (!this.isPlaced) return
      if (isShown(window.state)) this.shownState = window.state
      this.saveTimer.start(SAVE_DELAY_MS, () =>
        this.saveWindowState(window, 'Failed to save window state on resize/move:'),
      )
    }
    for (const event of ['resize', 'move'] as const) window.on(event, note)
    for (const event of ['maximize', 'unmaximize'] as const) {
      window.on(event, () => {
        note()
        // A window that is hidden while it is maximised comes back maximised.
        if (isShown(window.state)) window.send(IPC_CHANNELS.WINDOW_MAXIMIZE_CHANGE, window.state !== 'normal')
      })
    }
  }

  /** Returns false to keep the window. */
  private decideClose(window: ShellWindow): boolean {
    this.saveTimer.clear()
    if (this.isPlaced) this.saveWindowState(window, 'Failed to save window state:')
    if (!this.hidesOnClose) return true
    window.setState('hidden')
    log.info('[Window] close → hide to tray (closeToTray=true)')
    return false
  }

  private isCloseToTrayEnabled(): boolean {
    return resolveCloseToTray(this.surroundings.storage.get(CLOSE_TO_TRAY_KEY))
  }

  private saveWindowState(window: ShellWindow, complaint: string): void {
    const { x, y, width, height } = window.state === 'normal' ? window.bounds : window.normalBounds
    const state: WindowState = { x, y, width, height, isMaximized: this.shownState === 'maximized' }
    try {
      this.surroundings.storage.set(WINDOW_STATE_KEY, state)
    } catch (error) {
      log.error(`[Window] ${complaint}`, error)
    }
  }
}

/** The arguments that the bridge of a window reads. */
export function getWindowArgs(role: WindowIpcRole): string[] {
  const isVerbose = ['debug', 'info'].includes(chooseMainLogLevel())
  return [WINDOW_ROLE_ARG_PREFIX + role, ...(isVerbose ? [VERBOSE_BRIDGE_ARG] : [])]
}

/** Any stored value but false means on. */
export function resolveCloseToTray(stored: unknown): boolean {
  return stored !== false
}

export function shouldHideToTrayOnClose({ appQuitting, closeToTray }: { appQuitting: boolean; closeToTray: boolean }) {
  return !appQuitting && closeToTray
}

function isShown(state: ShellWindowState): boolean {
  return state !== 'hidden' && state !== 'minimized'
}
