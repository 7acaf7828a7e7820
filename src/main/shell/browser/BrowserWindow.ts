import { EventEmitter } from 'node:events'
import { delay } from '#packages/core/lifetime/abort.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type {
  Bounds,
  Display,
  Sender,
  ShellWindow,
  Size,
  WindowEvents,
  WindowOptions,
  WindowState,
} from '#src/main/shell/Shell.ts'
import { isBoundsVisible } from '#src/main/shell/isBoundsVisible.ts'
import type { XWindows } from '#src/main/shell/system/XWindows.ts'
import type { DevToolsSession } from './DevTools.ts'
import { RECEIVER_KEY, SEND_BINDING, type PageMessage, type ShellMessage } from './linkMessages.ts'
import { quoteForCall, readMessage, writeMessage } from './messageText.ts'
import { APP_ORIGIN } from './installedApp.ts'
import { PushQueue } from './PushQueue.ts'
import type { KnownDisplays } from './KnownDisplays.ts'
import type { WindowTraffic } from './PageTraffic.ts'

/** What a window needs of the shell, as long as one browser runs. */
export interface WindowHost {
  /** The script that links each document to the shell, as `page/main.ts` is built. */
  linkScript: string
  userAgent: string
  lang: string | undefined
  browser: DevToolsSession
  processId: number
  systemWindows: XWindows | undefined
  /** Those that were there before the window which opens now, also when they are hidden and no longer listed. */
  knownSystemWindows: Set<number>
  /** The address by which the host's services know a page. */
  toFileAddress(address: string): string
  answer(channel: string, from: Sender, args: unknown[]): Promise<unknown>
  hear(channel: string, from: Sender, args: unknown[]): void
  refuseLink(pageId: number, url: string): void
}

interface BrowserBounds {
  left?: number
  top?: number
  width?: number
  height?: number
  windowState?: ShownState
}

type ShownState = Exclude<WindowState, 'hidden'>

interface Context {
  frameId: string
  uniqueId: string
}

/** A page's longest message, in characters. A whole workspace with its scripts takes a tenth of it. */
const MAX_MESSAGE_LENGTH = 64 * 1024 * 1024
/** The page answers a wish to close at once, unless it hangs. */
const CLOSE_ANSWER_MS = 3000
/** The browser takes a few milliseconds to replace a document, and longer when it is busy. */
const CLOSE_RETRY_MS = 20
/** A page that never loads must not keep other windows from opening. */
const SYSTEM_WINDOW_WAIT_MS = 2000
/** A window manager that hangs must not keep pages from showing. */
const WINDOW_MANAGER_WAIT_MS = 20_000
const SYSTEM_WINDOW_POLL_MS = 20
/** How long and how often a window is asked to take a state that the browser still refuses. */
const STATE_WAIT_MS = 10_000
const STATE_RETRY_MS = 20
/** The window manager may still be restoring the window, and then moves it away once more. It may also refuse a place. */
const MAX_PLACEMENTS = 3
/** A page that crashes again sooner than this stays away, until the user reloads it. */
const MIN_RUN_BEFORE_RELOAD_MS = 60_000

const log = createLogger('Shell')

/** A browser window with one page, and the page's end of the messages. It outlives the browser, which may crash. */
export class BrowserWindow extends EventEmitter<WindowEvents> implements ShellWindow, WindowTraffic {
  /** Resolves when the host knows the window, and the page may load. */
  readonly opened: Promise<void>
  load!: () => void
  readonly pageOrigin: string
  bounds: Bounds
  normalBounds: Bounds
  state: WindowState = 'normal'
  isFocused = false
  isDestroyed = false
  /** What a hidden or minimised window returns to. */
  #shownState: WindowState = 'normal'
  /** Hidden by the window manager, and not just minimised for want of one. */
  #isWithdrawn = false
  #isReady = false
  /**
   * Where the host wants the window, until it is there. The browser may open the window maximised, as it was. It then takes
   * its place when it is that no longer.
   */
  #wantedBounds?: Partial<Bounds>
  #placementsLeft = 0
  #placed?: Promise<void>
  #displays?: KnownDisplays
  /** The newest state that the browser was asked for. An older one is given up. */
  #askedState?: symbol
  /** Resolves when the system's window is known, or was looked for in vain. */
  systemWindowSearch?: Promise<void>
  #hasLoaded = false
  /** Runs while the page's answer to the wish to close is awaited. */
  #closeAnswer?: NodeJS.Timeout
  #isClosing = false

  #host?: WindowHost
  #page?: DevToolsSession
  #targetId = ''
  #browserWindowId = 0
  #systemWindow?: number
  #isOnTop = false
  readonly #pushes = new PushQueue((quoted) => this.#linked && this.#call(this.#linked, quoted))
  readonly #contexts = new Map<number, Context>()
  /** The document that has said hello last. */
  #linked?: Context
  #url = ''
  /** Where the page is about to go. */
  #leavingFor?: 'reload' | 'elsewhere'
  #hasRetriedLink = false
  #lastCrashMs = 0

  constructor(
    readonly id: number,
    readonly pageId: number,
    readonly options: WindowOptions,
  ) {
    super()
    this.opened = new Promise((resolve) => (this.load = resolve))
    const { protocol, origin } = new URL(options.url)
    this.pageOrigin = protocol === 'file:' ? APP_ORIGIN : origin
    this.bounds = this.normalBounds = { x: 0, y: 0, ...options.minSize, ...options.bounds }
  }

  get targetId(): string {
    return this.#targetId
  }

  get pageUrl(): string {
    return this.#host?.toFileAddress(this.#url) ?? ''
  }

  /** Links a page that waits for it. The page's first document may load only after this has resolved. */
  async attach(host: WindowHost, page: DevToolsSession, targetId: string): Promise<void> {
    this.#host = host
    this.#page = page
    this.#targetId = targetId
    this.#systemWindow = undefined
    this.#browserWindowId = 0
    this.#hasLoaded = false
    this.systemWindowSearch = this.#findSystemWindow(host).catch((error) => log.warn(messageOf(error)))
    this.#linked = undefined
    this.#contexts.clear()
    this.#listen(page)
    const { userAgent, lang, linkScript } = host
    const acceptLanguage = lang && { acceptLanguage: lang }
    const windowArguments = `const KESTRUNE_WINDOW_ARGS = ${JSON.stringify(this.options.args)};`
    await Promise.all([
      page.send('Page.enable'),
      page.send('Runtime.enable'),
      page.send('Inspector.enable'),
      page.send('Runtime.addBinding', { name: SEND_BINDING }),
      page.send('Page.addScriptToEvaluateOnNewDocument', { source: `{${windowArguments}${linkScript}}` }),
      page.send('Emulation.setUserAgentOverride', { userAgent, ...acceptLanguage }),
      ...(lang ? [page.send('Emulation.setLocaleOverride', { locale: lang.replaceAll('-', '_') })] : []),
      page.send('Runtime.runIfWaitingForDebugger'),
    ])
    // The program may have quit while the window opened.
    if (this.#isClosing) this.#closePage()
  }

  /** Reads place and state, which the browser doesn't report by itself. */
  async refreshBounds(): Promise<void> {
    if (this.isDestroyed || !this.#host) return
    const { windowId, bounds } = await this.#host.browser.send('Browser.getWindowForTarget', {
      targetId: this.#targetId,
    })
    this.#browserWindowId = windowId
    const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = bounds
    this.#takeBounds({ x: left, y: top, width, height }, windowState)
  }

  async readDisplays(): Promise<Display[]> {
    const { screenInfos } = await this.#page!.send('Emulation.getScreenInfos')
    const displays = screenInfos.map((screen) => ({
      isPrimary: screen.isPrimary,
      bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
      workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
    }))
    const [primary, others] = [displays.filter((one) => one.isPrimary), displays.filter((one) => !one.isPrimary)]
    return [...primary, ...others].map(({ bounds, workArea }) => ({ bounds, workArea }))
  }

  /** Moves a window that has just opened to where it was, or where the host wants it. The page loads meanwhile. */
  place(displays: KnownDisplays): void {
    this.#displays = displays
    const wanted: Partial<Bounds> = (this.#isReady ? this.normalBounds : this.options.bounds) ?? {}
    const { x, y, ...size } = wanted
    const whole = { ...this.normalBounds, ...wanted }
    const move = async () => {
      displays.take(await this.readDisplays())
      const isVisible = x !== undefined && y !== undefined && isBoundsVisible(whole, displays.list)
      const opensAt = isVisible ? { x, y, ...size } : size
      this.#wantedBounds = atLeast({ ...opensAt, ...this.#wantedBounds }, this.options.minSize)
      this.#placementsLeft = MAX_PLACEMENTS
      await this.refreshBounds()
    }
    this.#placed = move().catch((error) => log.warn(messageOf(error)))
  }

  send(channel: string, ...args: unknown[]): void {
    if (this.#linked) this.#pushes.add(channel, args)
  }

  async evaluate(code: string): Promise<unknown> {
    if (!this.#page) throw new Error('The window has no page.')
    const { result, exceptionDetails } = await this.#page.send('Runtime.evaluate', {
      expression: code,
      awaitPromise: true,
      returnByValue: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  setBounds(bounds: Partial<Bounds>): void {
    // A window that is still on its way to an earlier place would otherwise be sent back there.
    this.#wantedBounds = atLeast({ ...this.#wantedBounds, ...bounds }, this.options.minSize)
    this.#placementsLeft = MAX_PLACEMENTS
    this.#move(this.#wantedBounds)
  }

  setState(state: WindowState): void {
    if (state === this.state) return
    this.#askedState = undefined
    if (state === 'hidden') {
      this.#hide()
    } else if (this.#isWithdrawn) {
      this.#isWithdrawn = false
      const isAsBefore = state === this.#shownState
      const shown = this.#host!.systemWindows!.show(this.#systemWindow!)
      void shown.then(() => (isAsBefore ? undefined : this.#writeState(state)))
    } else {
      void this.#writeState(state)
    }
    this.#takeState(state)
  }

  show(): void {
    if (this.state === 'hidden' || this.state === 'minimized') this.setState(this.#shownState)
  }

  focus(): void {
    void this.#page?.send('Page.bringToFront').catch(() => {})
    if (this.#systemWindow) void this.#host?.systemWindows?.activate(this.#systemWindow)
  }

  setOnTop(isOnTop: boolean): boolean {
    if (!this.#systemWindow) return false
    this.#isOnTop = isOnTop
    void this.#host?.systemWindows?.mark(this.#systemWindow, '_NET_WM_STATE_ABOVE', isOnTop)
    return true
  }

  flash(isFlashing: boolean): void {
    if (!this.#systemWindow) return
    void this.#host?.systemWindows?.mark(this.#systemWindow, '_NET_WM_STATE_DEMANDS_ATTENTION', isFlashing)
  }

  setTitle(title: string): void {
    void this.evaluate(`document.title = ${JSON.stringify(title)}`).catch(() => {})
  }

  close(): void {
    if (this.isDestroyed || this.#isClosing) return
    const listeners = this.listeners('close') as (() => unknown)[]
    // Every listener hears of it, also after one that keeps the window.
    if (listeners.map((listener) => listener()).includes(false)) return
    this.#isClosing = true
    this.#closePage()
  }

  /** Has the page ask about unsaved work, and closes the window when it has nothing against it. */
  askToClose(): void {
    if (this.isDestroyed || this.#closeAnswer) return
    if (!this.#linked) return this.close()
    this.#closeAnswer = setTimeout(() => this.#takeCloseAnswer('free'), CLOSE_ANSWER_MS)
    this.#post('close')
  }

  /**
   * A browser that is just replacing the page's document refuses to close the page, or agrees and forgets it. So this goes
   * on until the browser agrees, and once more for each new document. Otherwise the window would stay on the screen without
   * a host, as those of a user who signs out did: their pages begin anew at that moment.
   */
  #closePage(): void {
    const findPage = () => this.#host!.browser.send('Target.getTargetInfo', { targetId: this.#targetId })
    this.#page
      ?.send('Page.close')
      .catch(() => findPage().then(() => setTimeout(() => this.#closePage(), CLOSE_RETRY_MS)))
      // The page has gone, alone or with its browser.
      .catch(() => this.destroy())
  }

  /** The browser's window is gone. */
  destroy(): void {
    if (this.isDestroyed) return
    this.isDestroyed = true
    clearTimeout(this.#closeAnswer)
    this.emit('closed')
  }

  #listen(page: DevToolsSession) {
    const isTop = (frameId: string) => frameId === this.#targetId

    page.on('Runtime.executionContextCreated', ({ context }) => {
      const { frameId, isDefault } = (context.auxData ?? {}) as { frameId?: string; isDefault?: boolean }
      if (frameId && isDefault) this.#contexts.set(context.id, { frameId, uniqueId: context.uniqueId })
    })
    page.on('Runtime.executionContextDestroyed', ({ executionContextId }) => this.#contexts.delete(executionContextId))
    page.on('Runtime.executionContextsCleared', () => this.#contexts.clear())
    page.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      const context = this.#contexts.get(executionContextId)
      // A frame within the page has a binding too, but no business with the host.
      if (name !== SEND_BINDING || !context || !isTop(context.frameId)) return
      try {
        this.#take(payload, context)
      } catch (error) {
        log.warn('A message of the page could not be read.', messageOf(error))
      }
    })

    page.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      if (!isTop(frameId) || /sameDocument/i.test(navigationType)) return
      this.#leavingFor = /reload/i.test(navigationType) ? 'reload' : 'elsewhere'
      this.emit('navigated', this.#host!.toFileAddress(url))
    })
    page.on('Page.frameNavigated', ({ frame }) => {
      if (!isTop(frame.id)) return
      this.#leavingFor = undefined
      this.#linked = undefined
      this.#url = frame.url + (frame.urlFragment ?? '')
      this.emit('new-document')
      if (this.#isClosing) this.#closePage()
      if (frame.unreachableUrl) this.emit('load-failed', `${frame.unreachableUrl} can't be reached.`)
    })
    // A navigation that led nowhere, as one that was refused, replaces no document.
    page.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (isTop(frameId)) this.#leavingFor = undefined
    })
    page.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (isTop(frameId)) this.#url = url
    })
    page.on('Page.domContentEventFired', () => void this.#becomeReady())
    page.on('Page.loadEventFired', () => this.emit('loaded'))

    page.on('Page.windowOpen', ({ url }) => this.#host!.refuseLink(this.pageId, url))
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return
      // The page asks its user before a reload, or when the system's close button was pressed. All else goes on.
      const leavingFor = this.#leavingFor
      const accept = this.#isClosing || leavingFor === 'elsewhere'
      void page.send('Page.handleJavaScriptDialog', { accept }).catch(() => {})
      if (accept) return
      this.#leavingFor = undefined
      if (leavingFor === 'reload') this.#post('reload')
      else this.askToClose()
    })
    page.on('Inspector.targetCrashed', () => this.#recover())
  }

  async #becomeReady() {
    if (!this.#linked) {
      // Seen once: a document that ran without the link. A reload has always mended it.
      if (!this.#hasRetriedLink) await this.#page?.send('Page.reload').catch(() => {})
      this.#hasRetriedLink = true
      return
    }
    this.#hasRetriedLink = false
    // The browser asks before closing only a page that the user has touched. This counts as a touch.
    await this.#page?.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => {})
    this.#hasLoaded = true
    await Promise.all([this.#placed, this.systemWindowSearch])
    // A browser that has replaced a crashed one shows every window, and none above the others.
    if (this.#isOnTop) this.setOnTop(true)
    if (this.state === 'hidden') this.#hide()
    if (!this.#isReady) this.emit('ready')
    this.#isReady = true
  }

  /**
   * The window appears in the system's list a little later than its page in the browser, and where the system has no such
   * list, never. The last look is when the page is there, unless a busy window manager has yet to take the window in.
   */
  async #findSystemWindow({ systemWindows, knownSystemWindows, processId }: WindowHost) {
    const startMs = performance.now()
    while (systemWindows && !this.isDestroyed) {
      const elapsedMs = performance.now() - startMs
      const isPageThere = this.#hasLoaded || elapsedMs > SYSTEM_WINDOW_WAIT_MS
      const isUnlisted = isPageThere && (await systemWindows.hasUnlisted(processId, knownSystemWindows))
      this.#systemWindow = (await systemWindows.listOf(processId)).find((id) => !knownSystemWindows.has(id))
      if (this.#systemWindow) knownSystemWindows.add(this.#systemWindow)
      if (this.#systemWindow || (isPageThere && !isUnlisted) || elapsedMs > WINDOW_MANAGER_WAIT_MS) return
      await delay(SYSTEM_WINDOW_POLL_MS)
    }
  }

  #hide() {
    const systemWindows = this.#host?.systemWindows
    this.#isWithdrawn = Boolean(systemWindows && this.#systemWindow)
    if (this.#isWithdrawn) void systemWindows!.hide(this.#systemWindow!)
    else void this.#writeState('minimized')
  }

  #recover() {
    this.#linked = undefined
    this.emit('page-gone', { reason: 'crashed', exitCode: 1 })
    const now = Date.now()
    if (now - this.#lastCrashMs > MIN_RUN_BEFORE_RELOAD_MS) void this.#page?.send('Page.reload').catch(() => {})
    this.#lastCrashMs = now
  }

  #take(text: string, context: Context) {
    if (text.length > MAX_MESSAGE_LENGTH) return
    const message = readMessage(text) as PageMessage
    const from: Sender = { pageId: this.pageId, pageUrl: this.pageUrl, frameUrl: this.pageUrl }
    switch (message[0]) {
      case 'hello':
        this.#linked = context
        break
      case 'request': {
        const [, id, channel, args] = message
        this.#host!.answer(channel, from, args).then(
          (value) => this.#reply(context, ['reply', id, value]),
          (error: unknown) =>
            this.#reply(context, ['failure', id, error instanceof Error ? error.message : String(error)]),
        )
        break
      }
      case 'message':
        this.#host!.hear(message[1], from, message[2])
        break
      case 'link':
        this.#host!.refuseLink(this.pageId, message[1])
        break
      case 'focus':
        this.isFocused = message[1]
        this.emit(message[1] ? 'focus' : 'blur')
        break
      case 'resize':
        void this.refreshBounds().catch(() => {})
        break
      case 'close':
        this.#takeCloseAnswer(message[1])
        break
    }
  }

  #takeCloseAnswer(answer: 'taken' | 'asking' | 'free' | 'refused') {
    clearTimeout(this.#closeAnswer)
    this.#closeAnswer = undefined
    if (answer === 'asking') {
      this.show()
      this.focus()
      this.emit('close-asks')
    }
    if (answer === 'free') this.close()
    if (answer === 'refused') this.emit('close-refused')
  }

  #reply(to: Context, message: ShellMessage) {
    let text: string
    try {
      text = writeMessage(message)
    } catch (error) {
      // The handler's value can't be copied. The page must hear something, or it would wait for ever.
      text = writeMessage(['failure', message[1], String(error)])
    }
    this.#pushes.flush()
    this.#call(to, quoteForCall(text))
  }

  /** A page without a link hears nothing, as one that hasn't loaded yet. */
  #post(...message: ShellMessage) {
    if (this.#linked) this.#call(this.#linked, quoteForCall(writeMessage(message)))
  }

  #call({ uniqueId }: Context, quoted: string) {
    const script = `globalThis[Symbol.for('${RECEIVER_KEY}')]('${quoted}')`
    // The document may have gone meanwhile, and whoever waited in it too.
    this.#page?.post('Runtime.evaluate', `{"uniqueContextId":${JSON.stringify(uniqueId)},"expression":"${script}"}`)
  }

  /**
   * The browser refuses to minimise or maximise a window in full screen, unless that is normal first. Normal it is only when
   * the window manager has answered, so the browser is asked until it agrees.
   */
  async #writeState(windowState: ShownState) {
    const asked = (this.#askedState = Symbol(windowState))
    const host = this.#host
    const deadlineMs = performance.now() + STATE_WAIT_MS
    let isLeaving = this.state === 'fullscreen'
    if (isLeaving) void this.#write({ windowState: 'normal' }).catch(() => {})
    while (this.#askedState === asked && this.#host === host && !this.isDestroyed) {
      try {
        return await this.#write({ windowState })
      } catch (error) {
        if (performance.now() > deadlineMs) return log.warn(messageOf(error))
      }
      if (!isLeaving) void this.#write({ windowState: 'normal' }).catch(() => {})
      isLeaving = true
      await delay(STATE_RETRY_MS)
    }
  }

  #move({ x, y, width, height }: Partial<Bounds>) {
    // The first look at a window that opens moves it.
    if (!this.#browserWindowId) return
    this.#write({ left: x, top: y, width, height }).catch((error) => log.warn(messageOf(error)))
  }

  async #write(bounds: BrowserBounds): Promise<void> {
    await this.#host?.browser.send('Browser.setWindowBounds', { windowId: this.#browserWindowId, bounds })
  }

  #takeBounds(next: Bounds, windowState: ShownState) {
    const { minSize } = this.options
    const last = this.bounds
    this.bounds = next
    // A window that was hidden for want of a better way looks minimised, and the user may bring it back.
    if (this.state !== 'hidden' || (!this.#isWithdrawn && windowState !== 'minimized')) this.#takeState(windowState)
    if (this.state !== 'normal') return
    if (this.#wantedBounds && this.#placementsLeft > 0 && !isPlacedAt(next, this.#wantedBounds)) {
      this.#placementsLeft--
      this.normalBounds = { ...next, ...this.#wantedBounds }
      return this.#move(this.#wantedBounds)
    }
    this.#wantedBounds = undefined
    // The browser hears of a new size and of the state that goes with it one after the other. A window that fills a display
    // may just be becoming maximised, and must not forget where it was.
    if (!this.#displays?.list.some(({ workArea }) => covers(next, workArea))) this.normalBounds = next
    if (isTooSmall(next, minSize)) this.#move(atLeast(next, minSize))
    if (last.width !== next.width || last.height !== next.height) this.emit('resize')
    if (last.x !== next.x || last.y !== next.y) this.emit('move')
  }

  #takeState(state: WindowState) {
    const before = this.state
    if (state === before) return
    this.state = state
    if (state !== 'hidden' && state !== 'minimized') this.#shownState = state
    const isLarge = (some: WindowState) => some === 'maximized' || some === 'fullscreen'
    if (isLarge(state) && !isLarge(before)) this.emit('maximize')
    if (state === 'normal' && isLarge(before)) this.emit('unmaximize')
    if (state === 'hidden' || state === 'minimized') this.emit('hide')
  }
}

function isPlacedAt(bounds: Bounds, wanted: Partial<Bounds>): boolean {
  return (['x', 'y', 'width', 'height'] as const).every((side) => (wanted[side] ?? bounds[side]) === bounds[side])
}

function atLeast({ width, height, ...place }: Partial<Bounds>, minSize: Size): Partial<Bounds> {
  return {
    ...place,
    ...(width && { width: Math.max(width, minSize.width) }),
    ...(height && { height: Math.max(height, minSize.height) }),
  }
}

function covers(window: Bounds, area: Bounds): boolean {
  const isWide = window.x <= area.x && window.x + window.width >= area.x + area.width
  return isWide && window.y <= area.y && window.y + window.height >= area.y + area.height
}

function isTooSmall({ width, height }: Size, minSize: Size): boolean {
  return width < minSize.width || height < minSize.height
}
