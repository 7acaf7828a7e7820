// What the page's services need around them in a Node test: an address, storage, a network and a workspace.
import { onTestFinished, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { useConfirmStore } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { toastStore } from '#app/kit/toast/toastStore.ts'
import type { DesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import type { OperationsAuthSession } from '#packages/core/desktop/HostBridge.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { startFresh } from '#packages/core/lifetime/startFresh.ts'
import { useAuthStore } from './auth/AuthStore.ts'
import type { SessionHost } from './auth/SessionHost.ts'
import { startSession } from './auth/startSession.ts'
import { env } from './config/env.ts'

/**
 * The chosen key also decides which native object the page gets: `desktopBridge`, `Capacitor` or
 * neither.
 */
const USER_AGENTS = { browser: 'Mozilla/5.0 (X11; Linux)', desktop: 'Mozilla/5.0 KestruneDesktop/3', phone: 'Android' }

interface SentRequest {
  /** Below `/api/v1/`, without the query. */
  route: string
  query: Record<string, string>
  headers: Headers
  body: unknown
  init: RequestInit
}

/** `pass` sends the request on to the service. */
type Answerer = (request: SentRequest, pass: () => Promise<Response>) => Response | Promise<Response>

interface PageOptions {
  shell?: keyof typeof USER_AGENTS
  /** Requests without a prepared answer go here. Without it they fail like a dead network. */
  service?: { pageOrigin: string }
  /**
   * It is resolved against the official site's address, so a path with a query is enough. Without
   * it the page opens at `/`.
   */
  address?: string
}

export function success(data?: unknown): Response {
  // JSON leaves out an undefined `data`, so `success()` has the body `{"success":true}`.
  return Response.json({ success: true, data })
}

export function refusal(status: number, code: string, more?: object): Response {
  // `more` is spread last and at the top level. For example, `refusal(429, 'X', { wait: 5 })` puts
  // `wait` beside `error`, not inside it.
  return Response.json({ success: false, error: { code, message: `refused: ${code}` }, ...more }, { status })
}

/**
 * It throws the kind of error that `fetch` gives for a dead connection. The return type `never`
 * lets it stand as an answerer or after `??`.
 */
export function noAnswer(): never {
  throw new TypeError('fetch failed')
}

/** Replaces the globals of a page until the test ends. The page speaks English. */
export async function openTestPage(options: PageOptions = {}): Promise<TestPage> {
  await speak('en')
  const page = new TestPage(options)
  // Vitest accepts this hook only while a test runs, so a page has to be opened in a test or its
  // `beforeEach`, not at the top of a file.
  onTestFinished(() => page.close())
  return page
}

/**
 * Code under test reaches this object through stubbed globals. Its requests arrive in `fetch`,
 * which records them and takes the answer from `answerers`, or else from the service. What it does
 * to the session's surroundings can be read afterwards from `steps`, `vault`, the storages and
 * `logged`.
 */
export class TestPage {
  readonly requests: SentRequest[] = []
  readonly storage = createStorage()
  readonly tabStorage = createStorage()
  readonly window = new EventTarget()
  readonly document = Object.assign(new EventTarget(), { hidden: false, referrer: '' })
  readonly navigator = { userAgent: '', onLine: true }
  /**
   * A `URL` keeps `href`, `origin` and `search` in step with each other. `assign` is a mock, so a
   * navigation is recorded but the address doesn't move.
   */
  readonly location = Object.assign(new URL(env.OFFICIAL_SITE_URL), { assign: vi.fn() })
  /** The calls that the session made to the workspace, in order. */
  readonly steps: string[] = []
  readonly host = this.createHost()
  /** What the desktop host or the phone's secure storage holds. */
  readonly vault = new Map<string, unknown>()
  /**
   * `createBridge` takes `vault` from the page at once, so this field must stay below that one.
   */
  readonly bridge = this.createBridge()
  /**
   * One entry holds the arguments of one `console.warn` or `console.error` call.
   */
  readonly logged: unknown[][] = []
  /** The browser's session cookie, as "name=value". */
  cookie = ''

  private readonly answerers = new Map<string, Answerer>()
  /**
   * It is captured before the constructor stubs `fetch`. Taken later, it would be the page's own
   * `fetch`, and passing a request on would run in a circle.
   */
  private readonly realFetch = fetch
  private stopSession: Release | undefined

  constructor(private readonly options: PageOptions) {
    const { shell = 'browser', address = '/' } = options
    this.navigator.userAgent = USER_AGENTS[shell]
    this.goTo(address)
    const globals = {
      window: this.window,
      document: this.document,
      navigator: this.navigator,
      location: this.location,
      history: { replaceState: (_state: unknown, _title: string, next: string) => this.goTo(next) },
      localStorage: this.storage,
      sessionStorage: this.tabStorage,
      fetch: (url: string, init: RequestInit = {}) => this.fetch(url, init),
      ...(shell === 'desktop' && { desktopBridge: this.bridge }),
      ...(shell === 'phone' && { Capacitor: this.createPhoneShell() }),
    }
    // `close` undoes these stubs and the console spies below.
    for (const [name, value] of Object.entries(globals)) vi.stubGlobal(name, value)
    for (const level of ['warn', 'error'] as const) {
      vi.spyOn(console, level).mockImplementation((...values) => this.logged.push(values))
    }
    // These two stores belong to their modules and outlive a page, so the toasts and questions of
    // an earlier test are cleared here.
    toastStore.setState({ toasts: [] })
    useConfirmStore.setState({ questions: [], isAnswered: false })
  }

  get toasts(): string[] {
    return toastStore.getState().toasts.map((toast) => toast.title)
  }

  get questions() {
    return useConfirmStore.getState().questions.map((question) => question.options)
  }

  get routes(): string[] {
    return this.requests.map((request) => request.route)
  }

  goTo(address: string): void {
    // The one `URL` object is changed in place, so the stubbed global follows. From `/a?x=1`, the
    // address `?x=2` leads to `/a?x=2`.
    this.location.href = new URL(address, this.location).href
  }

  /** Starts the session, as after a reload if it was running. Storage, vault and cookie stay. */
  start(): void {
    // The old session ends before `steps` is emptied, so whatever it does to the host while
    // stopping doesn't count for the new one. `requests` isn't emptied and goes on growing across
    // reloads.
    this.stopSession?.()
    startFresh()
    this.steps.length = 0
    this.stopSession = startSession(this.host)
  }

  async load(): Promise<void> {
    this.start()
    await this.restored()
  }

  restored(): Promise<void> {
    return until(() => !useAuthStore.getState().isRestoring)
  }

  answer(route: string, answerer: Answerer): void {
    // One route has one answerer. It stays until another replaces it, and a later call wins.
    this.answerers.set(route, answerer)
  }

  /** Answers the next request to the route only. */
  answerOnce(route: string, answerer: Answerer): void {
    this.answer(route, (request, pass) => {
      // The entry goes before the answerer runs, so that one may already prepare the next answer.
      // A lasting answer set earlier for the route was overwritten and doesn't come back: later
      // requests go to the service.
      this.answerers.delete(route)
      return answerer(request, pass)
    })
  }

  /** Lets the service handle the next request to the route, but holds its answer back until `release`. */
  holdAnswer(route: string) {
    const gate = createGate()
    this.answerOnce(route, async (_request, pass) => {
      // The service has already done its work when the gate is reached, while the page still
      // waits. That is the state in which a test can let something else happen.
      const response = await pass()
      await gate.wait()
      return response
    })
    return gate
  }

  /** Does what a write of another tab does. */
  hearFromOtherTab(key: string, newValue: string): void {
    // The value is stored before the event, because listeners may read the storage instead of the
    // event. A browser doesn't send this event to the tab that wrote, hence the dispatch by hand.
    this.storage.setItem(key, newValue)
    this.window.dispatchEvent(Object.assign(new Event('storage'), { key, newValue }))
  }

  close(): void {
    // The session stops first, while the page's globals and any fake timers are still in place for
    // its clean-up.
    this.stopSession?.()
    vi.useRealTimers()
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
  }

  private async fetch(url: string, init: RequestInit): Promise<Response> {
    // Requests to other addresses go to the real network and don't appear in `requests`.
    if (!url.startsWith(env.OPERATIONS_API_URL)) return this.realFetch(url, init)
    const { pathname, search, searchParams } = new URL(url)
    const request: SentRequest = {
      route: pathname.replace('/api/v1/', ''),
      query: Object.fromEntries(searchParams),
      headers: new Headers(init.headers),
      body: typeof init.body === 'string' ? JSON.parse(init.body) : init.body,
      init,
    }
    // It is recorded before it is answered, so refused, failed and held requests count as well.
    this.requests.push(request)
    const pass = () => this.passToService(pathname + search, init)
    // An answerer that throws, like `noAnswer`, makes this async method reject, just as a failed
    // `fetch` would.
    const answer = this.answerers.get(request.route)?.(request, pass) ?? pass()
    // Prepared answers know nothing of the signal, so the abort is raced against them here. Even a
    // request held at a gate rejects when the caller aborts, and the late answer is then ignored.
    return new Promise((resolve, reject) => {
      init.signal?.addEventListener('abort', () => reject(init.signal?.reason))
      Promise.resolve(answer).then(resolve, reject)
    })
  }

  private async passToService(path: string, init: RequestInit): Promise<Response> {
    // Without a service, `noAnswer` throws here and the request fails like a lost connection.
    const origin = this.options.service?.pageOrigin ?? noAnswer()
    const headers = new Headers(init.headers)
    // Node's `fetch` keeps no cookies, so the page does it by hand, and only for requests that ask
    // for them.
    const hasCookies = init.credentials === 'include'
    if (hasCookies && this.cookie) headers.set('Cookie', this.cookie)
    // The signal is removed so that the service finishes a request that the page gave up. The
    // page's side of the abort is handled in `fetch`.
    const response = await this.realFetch(origin + path, { ...init, headers, signal: null })
    const cookie = response.headers.get('Set-Cookie')?.split(';')[0]
    // From `sid=abc; Path=/` the part `sid=abc` is kept. An empty value, `sid=`, is how a service
    // clears its cookie, so nothing is kept then.
    if (hasCookies && cookie) this.cookie = cookie.endsWith('=') ? '' : cookie
    return response
  }

  private createHost(): SessionHost {
    // `join` turns an undefined word into nothing and `trim` removes the space left over: `bind`
    // without an identity is noted as `bind u1`, otherwise as `bind u1 with identity`.
    const note = (...words: unknown[]) => void this.steps.push(words.join(' ').trim())
    return {
      flushPendingWritesSync: () => note('flush'),
      enterUserNamespace: async (userId) => note('enter', userId),
      bindCloudSync: (userId, identity) => note('bind', userId, identity && 'with identity'),
      startPostLoginPipeline: (userId) => note('pipeline', userId),
      stopCloudSync: () => note('stop sync'),
      leaveUserNamespace: async () => note('leave'),
      closeAccountDialog: () => note('close dialog'),
      stopRealtimePolling: () => note('stop streams'),
    }
  }

  private createBridge(): DesktopBridge {
    const { vault } = this
    // Null means removal, so a committed null session leaves no entry behind. The answer is true
    // in both cases.
    const keep = async (key: string, value: unknown) => (
      value === null ? vault.delete(key) : vault.set(key, value),
      true
    )
    return {
      authSessionGet: async () => (vault.get('session') as OperationsAuthSession | undefined) ?? null,
      authSessionCommit: (pair) => keep('session', pair),
      authAccessTokenSet: (token) => keep('hostToken', token),
      storeGet: async (key) => vault.get(key),
      storeSet: keep,
      storeDelete: (key) => keep(key, null),
    }
  }

  private createPhoneShell() {
    const SecureStorage = {
      // A missing key reads as null, not undefined.
      get: async (key: string) => this.vault.get(key) ?? null,
      set: async (key: string, value: unknown) => void this.vault.set(key, value),
      remove: async (key: string) => this.vault.delete(key),
    }
    return { isNativePlatform: () => true, Plugins: { SecureStorage } }
  }
}

/** A place where the code under test waits until the test lets it go on. */
export function createGate() {
  // Promise executors run at once, so both variables hold the real resolvers before the object
  // below is built.
  let arrive = () => {}
  let release = () => {}
  const reached = new Promise<void>((resolve) => (arrive = resolve))
  const released = new Promise<void>((resolve) => (release = resolve))
  // `wait` first reports the arrival through `reached` and then blocks. A gate released beforehand
  // stays open, and later waits pass straight through.
  return { reached, release, wait: () => (arrive(), released) }
}

export async function until(holds: () => unknown): Promise<void> {
  // It checks every 5 ms and fails after a minute.
  await vi.waitUntil(holds, { timeout: 60_000, interval: 5 })
}

function createStorage() {
  const entries = new Map<string, string>()
  return {
    entries,
    isFull: false,
    getItem: (key: string) => entries.get(key) ?? null,
    // This is a method and not an arrow function because it reads `isFull` from the storage
    // object. A test can set that flag at any time; writes then throw as in a full browser
    // storage, and the old entries stay.
    setItem(key: string, value: string) {
      if (this.isFull) throw new DOMException('The storage is full.', 'QuotaExceededError')
      entries.set(key, value)
    },
    removeItem: (key: string) => void entries.delete(key),
  }
}
