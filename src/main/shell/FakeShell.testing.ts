/*
 * Implements the shell, its windows and its tray in memory, so that host code runs in a test
 * without a screen. What the host asks for is kept in public fields, such as `notices`, `boxes`
 * and a window's `sent`. The test plays a page through `invoke` and `post`, which look up what
 * `handle` and `onMessage` registered, and plays the system by emitting events or calling a
 * window's methods. Flags such as `hasTray` and `refusesToClose` are read at the moment of the
 * call, so they have to be set before it.
 */
import { EventEmitter } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { onTestFinished } from 'vitest'
import type {
  Bounds,
  Box,
  Icon,
  Menu,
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
  WebWindowEvents,
  WebWindowOptions,
  WindowEvents,
  WindowOptions,
  WindowState,
} from './Shell.ts'

/**
 * A shell without windows: a test plays the page and the system, and reads what the host asked for. Its folder goes with the
 * test.
 */
export class FakeShell extends EventEmitter<ShellEvents> implements Shell {
  name = ''
  /**
   * Fully transparent, with four bytes a pixel: an edge of 16 gives 1024 bytes.
   */
  icon: Shell['icon'] = (edge) => ({ width: edge, height: edge, pixels: new Uint8Array(edge * edge * 4) })
  version = '1.2.3'
  packaged = false
  userDataDir = mkdtempSync(join(tmpdir(), 'kestrune-desktop-'))
  /**
   * Fields are set in the order they stand in, so this one has to follow `userDataDir`.
   */
  rendererFolder = join(this.userDataDir, 'renderer')
  systemLocale: string | undefined = 'en_GB'
  displays = [{ bounds: bounds(0, 0, 1920, 1080), workArea: bounds(0, 0, 1920, 1040) }]
  secretStore?: NonNullable<Shell['secretStore']>
  fetch: typeof fetch = () => Promise.reject(new TypeError('The fake shell has no network.'))

  /** Set these to false before the host asks. */
  isFirstInstance = true
  hasTray = true
  canNotify = true

  readonly windows: FakeWindow[] = []
  readonly webWindows: FakeWebWindow[] = []
  readonly schemes: string[] = []
  readonly notices: Notice[] = []
  readonly boxes: Box[] = []
  readonly openedLinks: string[] = []
  menus: Menu[] = []
  tray?: FakeTray
  hooks?: RequestHooks
  started?: StartOptions
  hasQuit = false
  exitCode?: number

  /**
   * One reply for each channel: a second `handle` replaces the first. The same holds for the
   * listeners below.
   */
  readonly #handlers = new Map<string, (from: Sender, ...args: unknown[]) => unknown>()
  readonly #listeners = new Map<string, (from: Sender, ...args: unknown[]) => void>()

  constructor() {
    super()
    // Vitest accepts this only while a test runs, so a shell has to be made inside one.
    onTestFinished(() => rmSync(this.userDataDir, { recursive: true, force: true }))
  }

  lockInstance() {
    return Promise.resolve(this.isFirstInstance)
  }

  start(options: StartOptions) {
    this.started = options
    return Promise.resolve()
  }

  createWindow(options: WindowOptions) {
    // Closed windows stay in the list, so ids count up from 1 and none is given twice.
    const window = new FakeWindow(this.windows.length + 1, options)
    this.windows.push(window)
    return Promise.resolve(window)
  }

  openWebWindow(options: Omit<WebWindowOptions, 'fetch'>) {
    // Hands over the `fetch` of this moment. One that a test assigns later doesn't reach windows
    // already open.
    const window = new FakeWebWindow(options, this.fetch)
    this.webWindows.push(window)
    return Promise.resolve(window)
  }

  registerScheme(scheme: string) {
    this.schemes.push(scheme)
  }

  windowOfPage(pageId: number) {
    return this.windows.find((window) => window.pageId === pageId && !window.isDestroyed)
  }

  handle(channel: string, reply: (from: Sender, ...args: unknown[]) => unknown) {
    this.#handlers.set(channel, reply)
  }

  onMessage(channel: string, listener: (from: Sender, ...args: unknown[]) => void) {
    this.#listeners.set(channel, listener)
  }

  /** A page's request. It rejects as a page's request does when nobody handles the channel. */
  async invoke(from: ShellWindow | Sender, channel: string, ...args: unknown[]) {
    const reply = this.#handlers.get(channel)
    if (!reply) throw new Error(`No handler registered for '${channel}'`)
    // Because the method is async, a reply that throws becomes a rejection as well.
    return reply(this.#senderOf(from), ...args)
  }

  /** A page's one-way message. */
  post(from: ShellWindow | Sender, channel: string, ...args: unknown[]) {
    // A message on a channel without a listener is dropped silently, unlike a request.
    this.#listeners.get(channel)?.(this.#senderOf(from), ...args)
  }

  hookRequests(hooks: RequestHooks) {
    this.hooks = hooks
  }

  setMenu(menus: Menu[]) {
    this.menus = menus
  }

  createTray(icon: Icon, items: MenuItem[]) {
    return this.hasTray ? (this.tray = new FakeTray(icon, items)) : undefined
  }

  notify(notice: Notice) {
    if (this.canNotify) this.notices.push(notice)
    return this.canNotify
  }

  messageBox(_window: ShellWindow, box: Box) {
    this.boxes.push(box)
    return Promise.resolve()
  }

  openExternal(url: string) {
    this.openedLinks.push(url)
    return Promise.resolve()
  }

  /** Closes the windows as a real quit does. The page of a window with `refusesToClose` ends the quit. */
  quit() {
    this.emit('before-quit')
    // `some` stops at the first window that is still there after `close`. When the second of three
    // refuses, the first is gone and the third was never asked. A `close` listener that returns
    // false ends the quit in the same way.
    const isRefused = this.windows.some((window) => (window.close(), !window.isDestroyed))
    if (isRefused) this.emit('quit-refused')
    else this.hasQuit = true
  }

  exit(code: number) {
    this.exitCode = code
  }

  #senderOf(from: ShellWindow | Sender): Sender {
    // Only a sender has a `pageUrl`. A test can therefore pass one of its own to play a foreign
    // page or frame, while a window stands for the top frame of the program's page.
    if ('pageUrl' in from) return from
    const pageUrl = pathToFileURL(join(this.rendererFolder, 'index.html')).href
    return { pageId: from.pageId, pageUrl, frameUrl: pageUrl }
  }
}

export class FakeWindow extends EventEmitter<WindowEvents> implements ShellWindow {
  readonly pageId: number
  bounds: Bounds
  normalBounds: Bounds
  state: WindowState = 'hidden'
  isFocused = false
  isDestroyed = false
  isOnTop = false
  isFlashing = false
  title = ''
  /** What the page says when it is to close with unsaved work. */
  refusesToClose = false
  /**
   * The last state in which the window could be seen, for `show` to return to. A new window is
   * hidden and first appears as normal.
   */
  #shownState: WindowState = 'normal'
  readonly sent: { channel: string; args: unknown[] }[] = []
  /** What the page answers to `evaluate`. */
  evaluate: (code: string) => Promise<unknown> = () => Promise.resolve(undefined)

  constructor(
    readonly id: number,
    readonly options: WindowOptions,
  ) {
    super()
    // Another number than the window's, so that a mix-up of the two shows.
    this.pageId = 100 + id
    // Partial bounds fill up from the default: a width of 900 alone leaves x and y at 10 and the
    // height at 800.
    this.bounds = this.normalBounds = { ...bounds(10, 10, 1280, 800), ...options.bounds }
  }

  send(channel: string, ...args: unknown[]) {
    this.sent.push({ channel, args })
  }

  setBounds(change: Partial<Bounds>) {
    this.bounds = this.normalBounds = { ...this.bounds, ...change }
    this.emit('resize')
  }

  setState(state: WindowState) {
    const before = this.state
    this.state = state
    // `normalBounds` stays as it was, which is what lets `normal` restore the old place. Hiding
    // and minimising leave both alone.
    if (state === 'maximized' || state === 'fullscreen') this.bounds = displayAround(this.bounds)
    else if (state === 'normal') this.bounds = this.normalBounds
    if (state !== 'hidden' && state !== 'minimized') this.#shownState = state
    // Events come after all fields are set, so listeners read the new state. Fullscreen counts as
    // maximised here. Minimising a maximised window emits `unmaximize` and then `hide`, and a
    // later `show` emits `maximize` again.
    if (state === 'maximized' || state === 'fullscreen') this.emit('maximize')
    else if (before === 'maximized' || before === 'fullscreen') this.emit('unmaximize')
    if (state === 'hidden' || state === 'minimized') this.emit('hide')
  }

  show() {
    if (this.state === 'hidden' || this.state === 'minimized') this.setState(this.#shownState)
  }

  focus() {
    this.isFocused = true
    this.emit('focus')
  }

  setOnTop(isOnTop: boolean) {
    this.isOnTop = isOnTop
    return true
  }

  flash(isFlashing: boolean) {
    this.isFlashing = isFlashing
  }

  setTitle(title: string) {
    this.title = title
  }

  close() {
    if (this.isDestroyed) return
    // `emit` would tell only whether there were listeners, not what they returned, so they are
    // called by hand. Each one runs, even after another has returned false.
    const listeners = this.listeners('close') as (() => unknown)[]
    if (listeners.map((listener) => listener()).includes(false)) return
    if (this.refusesToClose) {
      this.emit('close-refused')
      return
    }
    // Set before the event, so that `closed` listeners find the window destroyed and a further
    // `close` does nothing.
    this.isDestroyed = true
    this.emit('closed')
  }
}

/** A test plays its page by asking `options.mayLoad`. */
export class FakeWebWindow extends EventEmitter<WebWindowEvents> implements WebWindow {
  readonly loaded: string[] = []
  focusCount = 0

  constructor(
    readonly options: Omit<WebWindowOptions, 'fetch'>,
    readonly fetch: WebWindow['fetch'],
  ) {
    super()
  }

  load(url: string) {
    // Only recorded. `mayLoad` isn't asked, as the interface promises for addresses given to
    // `load`.
    this.loaded.push(url)
  }

  focus() {
    this.focusCount++
  }

  close() {
    this.emit('closed')
  }
}

export class FakeTray extends EventEmitter<{ click: [] }> implements Tray {
  toolTip = ''
  isDestroyed = false

  constructor(
    public icon: Icon,
    public items: MenuItem[],
  ) {
    super()
  }

  setIcon(icon: Icon) {
    this.icon = icon
  }

  setToolTip(text: string) {
    this.toolTip = text
  }

  setItems(items: MenuItem[]) {
    this.items = items
  }

  destroy() {
    this.isDestroyed = true
  }
}

/** What a maximised window covers. The displays of the tests have one size, and stand side by side. */
function displayAround({ x }: Bounds): Bounds {
  // Rounds down to the left edge of the display that holds the window's left edge: an x of 10
  // gives 0, 2000 gives 1920, and -10 gives -1920. The height leaves out the 40 px of the system's
  // bar.
  return bounds(1920 * Math.floor(x / 1920), 0, 1920, 1040)
}

function bounds(x: number, y: number, width: number, height: number): Bounds {
  return { x, y, width, height }
}
