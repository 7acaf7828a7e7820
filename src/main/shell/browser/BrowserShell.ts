import { EventEmitter } from 'node:events'
import { mkdirSync, readFileSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import { raceWithTimeout } from '#packages/core/lifetime/raceWithTimeout.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type {
  Bitmap,
  Box,
  Icon,
  MenuItem,
  Notice,
  RequestHooks,
  Sender,
  Shell,
  ShellEvents,
  ShellWindow,
  StartOptions,
  Tray,
  WebWindow,
  WebWindowOptions,
  WindowOptions,
} from '#src/main/shell/Shell.ts'
import type { LinuxDesktop } from '#src/main/shell/system/LinuxDesktop.ts'
import { openLink } from '#src/main/shell/system/openLink.ts'
import { registerLinuxScheme } from '#src/main/shell/system/registerLinuxScheme.ts'
import { systemFetch } from '#src/main/shell/system/systemFetch.ts'
import { XWindows } from '#src/main/shell/system/XWindows.ts'
import { BrowserProcess, type BrowserEnd } from './BrowserProcess.ts'
import { BrowserWebWindow } from './BrowserWebWindow.ts'
import { BrowserWindow, type WindowHost } from './BrowserWindow.ts'
import { InstanceLock } from './InstanceLock.ts'
import { APP_ORIGIN, launchApp } from './installedApp.ts'
import { KnownDisplays } from './KnownDisplays.ts'
import { PageAddresses } from './PageAddresses.ts'
import { PageFiles } from './PageFiles.ts'
import { PageServer } from './PageServer.ts'
import { PageTraffic } from './PageTraffic.ts'
import { showPageNotice } from './showPageNotice.ts'

type Reply = (from: Sender, ...args: unknown[]) => unknown

export interface BrowserShellOptions {
  /** The path of the installed browser. */
  program: string
  userDataDir: string
  rendererFolder: string
  /** The built script of `page/main.ts`. */
  linkScriptFile: string
  version: string
  packaged: boolean
  /** For tests, which have no display, and go on when the program ends. */
  headless?: boolean
  endProcess?: (code: number) => unknown
}

/** The browser reports neither the moves of a window nor changes of the displays. */
const WATCH_INTERVAL_MS = 1000
/** A browser that ends again sooner than this can't run here at all. */
const MIN_RUN_MS = 60_000
/**
 * How much longer than the browser the desktop's message bus may take to start. It counts from there, because on a busy
 * machine both take longer. A bus that hangs is as good as none.
 */
const DESKTOP_WAIT_MS = 2000

const GRANTED = ['microphone', 'local-network-access', 'loopback-network', 'local-network']
/** Whatever else a page could ask the user for. The host permits notifications when it has no other way to show one. */
const DENIED = ['camera', 'geolocation', 'notifications', 'midi', 'clipboard-read', 'idle-detection', 'local-fonts']

const log = createLogger('Shell')

/** Shows the program's windows with the Chromium, Chrome or Edge that the user has installed. */
export class BrowserShell extends EventEmitter<ShellEvents> implements Shell {
  name = 'Kestrune'
  icon = emptyIcon
  readonly version: string
  readonly packaged: boolean
  readonly userDataDir: string
  readonly rendererFolder: string
  readonly fetch = systemFetch

  readonly #lock: InstanceLock
  readonly #files: PageFiles
  readonly #addresses: PageAddresses
  readonly #displays: KnownDisplays
  readonly #handlers = new Map<string, Reply>()
  readonly #listeners = new Map<string, Reply>()
  readonly #windows = new Set<BrowserWindow>()
  readonly #webWindows = new Set<BrowserWebWindow>()
  /** The browser contexts of the web windows, by the names of their partitions. */
  readonly #contextIds = new Set<string>()
  readonly #partitions = new Map<string, Promise<string>>()

  #startOptions?: StartOptions
  #pageServer?: PageServer
  #desktop?: LinuxDesktop
  #hooks?: RequestHooks
  #running?: { browser: BrowserProcess; traffic: PageTraffic; host: WindowHost }
  #graphicsProcessId?: number
  #lastRecoveryMs = -Infinity
  #watch?: NodeJS.Timeout
  #lastId = 0
  #isQuitting = false
  /** Windows open one after the other, since the browser doesn't say which page belongs to which wish. */
  #opening: Promise<unknown> = Promise.resolve()
  #takePage?: (sessionId: string, targetId: string) => void
  #takeWebPage?: (sessionId: string, targetId: string) => void

  constructor(private readonly options: BrowserShellOptions) {
    super()
    this.version = options.version
    this.packaged = options.packaged
    this.userDataDir = options.userDataDir
    this.rendererFolder = options.rendererFolder
    mkdirSync(this.userDataDir, { recursive: true, mode: 0o700 })
    this.#lock = new InstanceLock(options.userDataDir)
    this.#files = new PageFiles(options.rendererFolder)
    this.#addresses = new PageAddresses(options.rendererFolder)
    this.#displays = new KnownDisplays(options.userDataDir)
  }

  get displays() {
    return this.#displays.list
  }

  get systemLocale(): string | undefined {
    return Intl.DateTimeFormat().resolvedOptions().locale
  }

  lockInstance(argv: string[]): Promise<boolean> {
    return this.#lock.take(argv, (other) => this.emit('second-instance', other))
  }

  async start(options: StartOptions): Promise<void> {
    this.#startOptions = options
    this.#files.meta = options.pageMeta ?? {}
    const connecting = this.options.headless ? Promise.resolve() : this.#connectDesktop()
    await this.#startBrowser(options.gpu)
    await raceWithTimeout(connecting, DESKTOP_WAIT_MS)
    this.#watch = setInterval(() => void this.#refresh(), WATCH_INTERVAL_MS)
  }

  async createWindow(options: WindowOptions): Promise<ShellWindow> {
    const id = ++this.#lastId
    const window = new BrowserWindow(id, id, options)
    this.#windows.add(window)
    window.on('closed', () => this.#forget(window))
    window.on('close-refused', () => this.#stay())
    window.on('close-asks', () => this.#isQuitting && this.emit('quit-asks'))
    await this.#open(window)
    // The caller first gets the window, and then its page's messages.
    setImmediate(() => window.load())
    return window
  }

  async openWebWindow(options: Omit<WebWindowOptions, 'fetch'>): Promise<WebWindow> {
    const { browser } = this.#running!
    const tools = browser.devTools.browser
    const browserContextId = await (this.#partitions.get(options.partition) ?? this.#createPartition(options.partition))
    const { x: left, y: top, width, height } = options.bounds
    const attached = new Promise<BrowserWebWindow>((resolve) => {
      this.#takeWebPage = (sessionId, targetId) => {
        this.#takeWebPage = undefined
        const target = { browserContextId, targetId, userAgent: browser.userAgent }
        const page = browser.devTools.session(sessionId)
        resolve(new BrowserWebWindow(tools, page, { ...options, fetch: this.fetch }, target))
      }
    })
    // The title stands until the first page has one of its own.
    const url = `data:text/html,<title>${encodeURIComponent(options.title)}</title>`
    await tools.send('Target.createTarget', { url, browserContextId, newWindow: true, left, top, width, height })
    const window = await attached
    this.#webWindows.add(window)
    window.on('closed', () => this.#webWindows.delete(window))
    await window.prepare()
    return window
  }

  registerScheme(scheme: string): void {
    // On a Mac and on Windows, the installer enters the scheme.
    if (process.platform === 'linux')
      void registerLinuxScheme(scheme, this.name).catch((error) => log.warn(messageOf(error)))
  }

  windowOfPage(pageId: number): BrowserWindow | undefined {
    return [...this.#windows].find((window) => window.pageId === pageId)
  }

  handle(channel: string, reply: Reply): void {
    this.#handlers.set(channel, reply)
  }

  onMessage(channel: string, listener: Reply): void {
    this.#listeners.set(channel, listener)
  }

  hookRequests(hooks: RequestHooks): void {
    this.#hooks = hooks
    this.#files.policy = hooks.csp
    void this.#running?.traffic.follow(hooks)
  }

  /** Chromium's own keys do what the entries would. */
  setMenu(): void {}

  createTray(icon: Icon, items: MenuItem[]): Tray | undefined {
    return this.#desktop?.createTray(this.name, icon, items)
  }

  notify(notice: Notice): boolean {
    return this.#desktop?.notify(notice) ?? this.#notifyByPage(notice)
  }

  async messageBox(window: ShellWindow, { message, detail }: Box): Promise<void> {
    await window.evaluate(`alert(${JSON.stringify(`${message}\n\n${detail}`)})`)
  }

  openExternal(url: string): Promise<void> {
    return openLink(url)
  }

  quit(): void {
    if (this.#isQuitting) return
    this.#isQuitting = this.#lock.isLeaving = true
    this.emit('before-quit')
    this.#quitOn()
  }

  /** The process that owns the windows, as the system lists them. */
  get browserProcessId(): number | undefined {
    return this.#running?.browser.processId
  }

  exit(code: number): void {
    const { browser } = this.#running ?? {}
    this.#running = undefined
    clearInterval(this.#watch)
    this.#lock.isLeaving = true
    // The browser saves what the pages have stored before it ends.
    const { endProcess = (status: number) => process.exit(status) } = this.options
    void Promise.resolve(browser?.close()).finally(async () => {
      this.#pageServer?.close()
      // The lock ends with the process, which first ends its services. The next one would otherwise rely on these.
      await endProcess(code)
      this.#lock.release()
    })
  }

  /** On Windows and on a Mac only the browser can show notices, and only for a page. The main window is the first. */
  #notifyByPage({ iconPath, ...notice }: Notice): boolean {
    const [window] = this.#windows
    if (!window || !this.#running) return false
    const tools = this.#running.browser.devTools.browser
    const permission = { origin: APP_ORIGIN, permission: { name: 'notifications' }, setting: 'granted' } as const
    const icon = iconPath && this.#addresses.toApp(pathToFileURL(iconPath).href)
    tools
      .send('Browser.setPermission', permission)
      .then(() => showPageNotice(window, { ...notice, icon }))
      .catch((error) => log.warn('A notice could not be shown.', messageOf(error)))
    return true
  }

  /** Loaded while the browser starts. */
  async #connectDesktop() {
    try {
      const { LinuxDesktop } = await import('#src/main/shell/system/LinuxDesktop.ts')
      this.#desktop = await LinuxDesktop.connect(this)
    } catch (error) {
      log.warn('The desktop offers neither tray nor notices.', messageOf(error))
    }
  }

  async #startBrowser(gpu: boolean) {
    const { lang, proxy, userAgentSuffix } = this.#startOptions!
    const { program, userDataDir: folder, headless } = this.options
    const { resolverRule } = (this.#pageServer ??= await PageServer.start(this.#files, this))
    const [browser, systemWindows] = await Promise.all([
      BrowserProcess.start({ program, folder, gpu, lang, proxy, headless, resolverRule }),
      headless ? undefined : XWindows.connect(),
    ])
    const tools = browser.devTools.browser
    const traffic = new PageTraffic(tools, {
      find: (frameId) => [...this.#windows].find((window) => window.targetId === frameId),
      refuseLink: (pageId, url) => this.#refuseLink(pageId, url),
      mayLoadInWeb: (frameId, url, isRedirect) => {
        for (const window of this.#webWindows) {
          const mayLoad = window.mayLoad(frameId, url, isRedirect)
          if (mayLoad !== undefined) return mayLoad
        }
        return undefined
      },
    })
    const host: WindowHost = {
      linkScript: readFileSync(this.options.linkScriptFile, 'utf8'),
      userAgent: `${browser.userAgent} ${userAgentSuffix}`,
      lang,
      browser: tools,
      systemWindows,
      knownSystemWindows: new Set(),
      processId: browser.processId,
      toFileAddress: (url) => this.#addresses.toFile(url),
      answer: async (channel, from, args) => {
        const reply = this.#handlers.get(channel)
        if (!reply) throw new Error(`No handler registered for '${channel}'`)
        return reply(from, ...args)
      },
      hear: (channel, from, args) => this.#listeners.get(channel)?.(from, ...args),
      refuseLink: (pageId, url) => this.#refuseLink(pageId, url),
    }
    this.#running = { browser, traffic, host }
    void browser.ended.then((end) => this.#recover(browser, end))

    tools.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const { targetId, openerId, browserContextId } = targetInfo
      const isWeb = (this.#contextIds as ReadonlySet<unknown>).has(browserContextId)
      if (isWeb && this.#takeWebPage && !openerId) return this.#takeWebPage(sessionId, targetId)
      if (!isWeb && this.#takePage && !openerId) return this.#takePage(sessionId, targetId)
      // A link to a new window, or the browser's own key for one. `Page.windowOpen` has told the link's address. The page
      // behind it waits until the new one runs.
      void tools.send('Target.closeTarget', { targetId }).catch(() => {})
      void browser.devTools
        .session(sessionId)
        .send('Runtime.runIfWaitingForDebugger')
        .catch(() => {})
    })
    tools.on('Target.detachedFromTarget', ({ sessionId }) => browser.devTools.endSession(sessionId))
    tools.on('Target.targetDestroyed', ({ targetId }) => {
      if (this.#running?.browser !== browser) return
      for (const window of this.#windows) if (window.targetId === targetId) window.destroy()
      for (const window of this.#webWindows) if (window.targetId === targetId) window.destroy()
    })
    const permit = (setting: 'granted' | 'denied') => (name: string) =>
      tools.send('Browser.setPermission', { origin: APP_ORIGIN, permission: { name }, setting }).catch(() => {})
    // The browser does as it is told in this order, so the first window needn't wait for its answers.
    const filter = [{ type: 'page' }]
    const told = [
      traffic.follow(this.#hooks),
      tools.send('Target.setDiscoverTargets', { discover: true, filter }),
      tools.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter }),
      ...GRANTED.map(permit('granted')),
      ...DENIED.map(permit('denied')),
    ]
    Promise.all(told).catch((error) => log.warn(messageOf(error)))
  }

  /** Its pages may ask the user for nothing. */
  #createPartition(name: string): Promise<string> {
    const tools = this.#running!.browser.devTools.browser
    const created = tools
      .send('Target.createBrowserContext', { disposeOnDetach: true })
      .then(({ browserContextId }) => {
        this.#contextIds.add(browserContextId)
        for (const permission of [...GRANTED, ...DENIED]) {
          const setting = { permission: { name: permission }, setting: 'denied', browserContextId } as const
          tools.send('Browser.setPermission', setting).catch(() => {})
        }
        return browserContextId
      })
    this.#partitions.set(name, created)
    return created
  }

  /** Shows a window in the browser that runs now, at the place that the window has or wants. */
  #open(window: BrowserWindow): Promise<void> {
    const open = async () => {
      const { browser, host } = this.#running!
      for (const id of (await host.systemWindows?.listOf(host.processId)) ?? []) host.knownSystemWindows.add(id)
      const attached = new Promise<void>((resolve, reject) => {
        this.#takePage = (sessionId, targetId) => {
          this.#takePage = undefined
          window.attach(host, browser.devTools.session(sessionId), targetId).then(resolve, reject)
        }
      })
      await Promise.all([launchApp(host.browser, this.#addresses.toApp(window.options.url)), attached])
      window.place(this.#displays)
    }
    const opened = this.#opening.then(open)
    this.#opening = opened.then(() => window.systemWindowSearch).catch(() => {})
    return opened
  }

  #refuseLink(pageId: number, url: string) {
    const window = this.windowOfPage(pageId)
    if (window) this.emit('open-link', window, url)
  }

  /** One window after the other, so that a page which wants to stay keeps the windows that were opened after it. */
  #quitOn() {
    const [next] = this.#windows
    if (next) next.askToClose()
    else this.exit(0)
  }

  #stay() {
    if (!this.#isQuitting) return
    this.#isQuitting = this.#lock.isLeaving = false
    this.emit('quit-refused')
  }

  #forget(window: BrowserWindow) {
    this.#windows.delete(window)
    if (this.#isQuitting) this.#quitOn()
    else if (this.#windows.size === 0) this.emit('window-all-closed')
  }

  async #refresh() {
    const windows = [...this.#windows]
    if (this.#running) await this.#watchGraphics(this.#running.browser).catch(() => {})
    await Promise.all(windows.map((window) => window.refreshBounds())).catch(() => {})
    const screens = await windows[0]?.readDisplays().catch(() => undefined)
    if (screens && this.#displays.take(screens)) this.emit('display-removed')
  }

  /** The browser starts a new process for its graphics when the old one has crashed, and says nothing of it. */
  async #watchGraphics(browser: BrowserProcess) {
    const { processInfo } = await browser.devTools.browser.send('SystemInfo.getProcessInfo')
    const id = processInfo.find(({ type }) => type === 'GPU')?.id
    const last = this.#graphicsProcessId
    this.#graphicsProcessId = id
    if (last !== undefined && last !== id) this.emit('child-gone', { type: 'GPU', reason: 'crashed', exitCode: 1 })
  }

  /** The browser has ended by itself. It crashes when its graphics have crashed thrice, so the next one goes without. */
  async #recover(browser: BrowserProcess, { exitCode, hasCrashed }: BrowserEnd) {
    if (this.#running?.browser !== browser) return
    this.#graphicsProcessId = undefined
    this.#partitions.clear()
    for (const window of this.#webWindows) window.destroy()
    this.emit('child-gone', {
      type: hasCrashed ? 'GPU' : 'browser',
      reason: hasCrashed ? 'crashed' : 'killed',
      exitCode,
    })
    try {
      const now = performance.now()
      if (now - this.#lastRecoveryMs < MIN_RUN_MS) throw new Error('The browser ends again and again.')
      this.#lastRecoveryMs = now
      this.#startOptions!.gpu &&= !hasCrashed
      await this.#startBrowser(this.#startOptions!.gpu)
      for (const window of this.#windows) await this.#open(window)
    } catch (error) {
      log.error(messageOf(error))
      this.exit(1)
    }
  }
}

function emptyIcon(edge: number): Bitmap {
  return { width: edge, height: edge, pixels: new Uint8Array(edge * edge * 4) }
}
