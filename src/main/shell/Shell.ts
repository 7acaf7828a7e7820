import type { EventEmitter } from 'node:events'

/**
 * What the desktop host needs from the program that shows its windows. The host's services know only this interface, so
 * that another shell can take the place of `browser/`, and tests bring `FakeShell.testing.ts`.
 *
 * The shell keeps pages from becoming a web browser: it loads documents of the program's own page only, opens no window
 * that the host didn't ask for, and grants the top frame the microphone and nothing else. Services hear of a page by a
 * file address below `rendererFolder`, or by that of the development server, whatever address the shell really uses.
 */
export interface Shell extends EventEmitter<ShellEvents> {
  /** The program's name and icon, for its windows and the system's lists of programs. They take effect with `start`. */
  name: string
  icon: (edge: number) => Bitmap
  readonly version: string
  /** Whether the program runs from an installed package, and not from a development checkout. */
  readonly packaged: boolean
  readonly userDataDir: string
  /** The folder of the built page, with its `index.html`. */
  readonly rendererFolder: string
  /** The system's language tag, such as `en_GB`, or undefined where the system names none. */
  readonly systemLocale: string | undefined
  /** The first one is the primary display. The list is empty before `start`. */
  readonly displays: readonly Display[]

  /** Resolves with false when another process of the same user data runs. That one hears of `argv`. */
  lockInstance(argv: string[]): Promise<boolean>
  /** Windows, tray and notices exist only afterwards. It rejects when no window can ever be shown. */
  start(options: StartOptions): Promise<void>

  /** Resolves before the page begins to load, so that the host can register the window and listen first. */
  createWindow(options: WindowOptions): Promise<ShellWindow>
  /** Opens a window for pages of the web, empty at first. It has cookies of its own and no bridge. */
  openWebWindow(options: Omit<WebWindowOptions, 'fetch'>): Promise<WebWindow>
  /** Has the system open links of this scheme with the program. It then hears of them by `open-url` or a second start. */
  registerScheme(scheme: string): void
  /** The window whose page has this id, as a message's sender names it. */
  windowOfPage(pageId: number): ShellWindow | undefined

  /** Answers a page's requests on a channel. A rejection reaches the page as a failed request. */
  handle(channel: string, reply: (from: Sender, ...args: unknown[]) => unknown): void
  /** Hears the pages' one-way messages on a channel. */
  onMessage(channel: string, listener: (from: Sender, ...args: unknown[]) => void): void
  hookRequests(hooks: RequestHooks): void

  setMenu(menus: Menu[]): void
  /** Returns undefined where the system has no tray. */
  createTray(icon: Icon, items: MenuItem[]): Tray | undefined
  /** Returns false where the system shows no notices. */
  notify(notice: Notice): boolean
  /** Resolves when the user has dismissed the box. */
  messageBox(window: ShellWindow, box: Box): Promise<void>
  openExternal(url: string): Promise<void>

  /** Follows the system's proxy, as pages do, except for this machine's own addresses. */
  fetch: typeof fetch
  /** The system's store for secrets, where it has a usable one. */
  readonly secretStore?: { encrypt(text: string): Buffer; decrypt(sealed: Buffer): string }

  /**
   * Emits `before-quit`, closes the windows in the order of their opening and ends the process. The first page that
   * refuses to close keeps its window and all that were opened after it.
   */
  quit(): void
  /** Ends the process at once. */
  exit(code: number): void
}

export interface ShellEvents {
  /** Another process was started with these arguments, and has ended in favour of this one. */
  'second-instance': [argv: string[]]
  /** The system hands over a link of a registered scheme (macOS). */
  'open-url': [url: string]
  /** The user calls the running program by its icon (macOS). */
  activate: []
  'window-all-closed': []
  'before-quit': []
  /** A page asks its user about unsaved work before it closes, and the quit waits for the answer. */
  'quit-asks': []
  /** A page refused to close, so the quit that `before-quit` announced ends here. */
  'quit-refused': []
  'display-removed': []
  'child-gone': [ProcessEnd & { type: string }]
  /** A page wanted to go to, or to open, an address outside the program. The shell has refused it. */
  'open-link': [window: ShellWindow, url: string]
}

export interface ProcessEnd {
  /** Such as `crashed`, `oom`, `killed` or `clean-exit`. */
  reason: string
  exitCode: number
}

export interface StartOptions {
  gpu: boolean
  /** The language of the shell's own texts. Without it the shell follows the system. */
  lang?: string
  proxy: 'direct' | 'system'
  /** Appended to the user agent of the pages. */
  userAgentSuffix: string
  /** The content of `meta` elements in the head of the program's own pages, by their names. */
  pageMeta?: Record<string, string>
}

export interface WindowOptions {
  /** The address of the page: a file below `rendererFolder`, or one of the development server. */
  url: string
  /** What the bridge of the window's page reads as its arguments. */
  args: string[]
  /** Without it the system places the window, and the shell chooses its size. */
  bounds?: Partial<Bounds>
  minSize: Size
}

export interface WebWindowOptions {
  /** Windows of one name share their cookies, which last until the program ends. */
  partition: string
  title: string
  bounds: Size & Partial<Bounds>
  /** Makes the pages' user agent from the browser's own. */
  userAgent: (own: string) => string
  /** Whether the window's page may go to an address. It isn't asked about those that `load` is given. */
  mayLoad: (url: string, isRedirect: boolean) => boolean
  fetch: typeof fetch
}

export interface WebWindow extends EventEmitter<WebWindowEvents> {
  load(url: string): void
  /** Sends a request with the window's cookies, and keeps those of the answer. */
  fetch(url: string, init?: RequestInit): Promise<Response>
  focus(): void
  close(): void
}

export interface WebWindowEvents {
  /** The page wanted to open another window, which it can't. */
  'blocked-window': [url: string]
  /** A request has ended, with the status of its answer or with the reason why there is none. */
  'request-ended': [url: string, outcome: number | string]
  closed: []
}

export interface ShellWindow extends EventEmitter<WindowEvents> {
  readonly id: number
  readonly pageId: number
  readonly bounds: Bounds
  /** The bounds that the window returns to when it is no longer maximised. */
  readonly normalBounds: Bounds
  readonly state: WindowState
  readonly isFocused: boolean
  readonly isDestroyed: boolean

  send(channel: string, ...args: unknown[]): void
  /** Resolves with the value of an expression in the page, and rejects when it throws. */
  evaluate(code: string): Promise<unknown>
  setBounds(bounds: Partial<Bounds>): void
  /** A hidden window is shown by any other state. */
  setState(state: WindowState): void
  /** Brings a hidden or minimised window back as it was, maximised perhaps. */
  show(): void
  focus(): void
  /** Returns false where a window can't be kept above the others. */
  setOnTop(isOnTop: boolean): boolean
  /** Draws attention to the window in the system's list of windows. */
  flash(isFlashing: boolean): void
  setTitle(title: string): void
  /**
   * Closes the window unless a `close` listener keeps it. The page isn't asked about unsaved work: it calls this itself
   * when the user agreed. The system's close button and `quit` ask the page first, by the event in `closeRequest.ts`.
   */
  close(): void
}

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen' | 'hidden'

export interface WindowEvents {
  /**
   * The page can be shown for the first time. A shell may have shown the window already, as an empty one in the colour
   * of the page.
   */
  ready: []
  loaded: []
  'load-failed': [reason: string]
  /** The page begins to load a document anew, by a reload or by going elsewhere. */
  navigated: [url: string]
  /** A document has taken the place of the one before, whose last messages have been heard. */
  'new-document': []
  'page-gone': [ProcessEnd]
  focus: []
  blur: []
  resize: []
  move: []
  maximize: []
  unmaximize: []
  /** The window was minimised or hidden. */
  hide: []
  /** The window is to close. When a listener returns false, it stays. */
  close: []
  /** The page asked the user about unsaved work, and the user wants to stay. */
  'close-refused': []
  /** The page asks its user about unsaved work first. */
  'close-asks': []
  closed: []
}

/** Where a message comes from. `frameUrl` is absent when the shell can't tell the frame from its page. */
export interface Sender {
  pageId: number
  frameUrl?: string
  pageUrl: string
}

/** How the shell treats traffic between pages and the services. Both rewrites see only the traffic with `origins`. */
export interface RequestHooks {
  /** The header `Content-Security-Policy` of every document. */
  csp: string
  origins: ReadonlySet<string>
  request: (request: PageRequest) => Record<string, string>
  response: (response: PageResponse) => Record<string, string[]>
}

export interface PageRequest {
  url: string
  method: string
  headers: Record<string, string>
  pageId: number
}

export interface PageResponse {
  url: string
  method: string
  status: number
  headers: Record<string, string[]>
  pageId: number
}

export interface Size {
  width: number
  height: number
}

/** In CSS px of the desktop, which all displays share. */
export interface Bounds extends Size {
  x: number
  y: number
}

export interface Display {
  bounds: Bounds
  /** Without the system's own bars. */
  workArea: Bounds
}

/** Rows from the top, four bytes a pixel: blue, green, red, alpha. */
export interface Bitmap extends Size {
  pixels: Uint8Array
}

/** One picture in one or several sizes, the smallest first. */
export type Icon = readonly Bitmap[]

export interface Menu {
  label: string
  items: MenuItem[]
}

export type MenuItem =
  | { type: 'separator' }
  | { type: 'standard'; label: string; action: StandardAction }
  | { type: 'action'; label: string; click: () => void }
  | { type: 'checkbox'; label: string; isChecked: boolean; click: (isChecked: boolean) => void }

/** What a shell does by itself, on the focused window or the whole program. */
export type StandardAction =
  | 'about'
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'showAll'
  | 'quit'
  | 'closeWindow'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'delete'
  | 'selectAll'
  | 'reload'
  | 'forceReload'
  | 'devTools'
  | 'actualSize'
  | 'zoomIn'
  | 'zoomOut'
  | 'toggleFullScreen'
  | 'minimize'
  | 'zoom'
  | 'bringAllToFront'

/** The icon in the system's tray. */
export interface Tray extends EventEmitter<{ click: [] }> {
  setIcon(icon: Icon): void
  setToolTip(text: string): void
  setItems(items: MenuItem[]): void
  destroy(): void
}

export interface Notice {
  title: string
  body: string
  /** A picture file. */
  iconPath?: string
  /** Keeps the notice until the user acts. */
  isPersistent?: boolean
  onClick?: () => void
}

/** A warning with one button. */
export interface Box {
  message: string
  detail: string
  button: string
}
