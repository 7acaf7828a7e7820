import { EventEmitter } from 'node:events'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { WebWindow, WebWindowEvents, WebWindowOptions } from '#src/main/shell/Shell.ts'
import type { DevToolsSession } from './DevTools.ts'

const log = createLogger('Shell')

/** Only addresses of the web pass through the browser's network, where `mayLoad` is asked. */
const WEB_ADDRESS = /^(https?|data|about|blob):/i

/** What the browser tells the shell apart by: the window's cookies, and the page in it. */
export interface WebTarget {
  browserContextId: string
  targetId: string
  userAgent: string
}

/** A window that shows pages of the web, in a browser context of its own. It ends with its browser. */
export class BrowserWebWindow extends EventEmitter<WebWindowEvents> implements WebWindow {
  readonly browserContextId: string
  readonly targetId: string
  readonly #frames = new Set<string>()
  /** An address that the host itself has asked for. */
  #ownAddress?: string
  #isClosed = false

  constructor(
    private readonly browser: DevToolsSession,
    private readonly page: DevToolsSession,
    private readonly options: WebWindowOptions,
    private readonly target: WebTarget,
  ) {
    super()
    this.browserContextId = target.browserContextId
    this.targetId = target.targetId
    page.on('Page.frameAttached', ({ frameId }) => this.#frames.add(frameId))
    page.on('Page.windowOpen', ({ url }) => this.emit('blocked-window', url))
    const asked = new Map<string, string>()
    page.on('Network.requestWillBeSent', ({ requestId, request }) => asked.set(requestId, request.url))
    page.on('Network.responseReceived', ({ requestId, response }) => {
      asked.delete(requestId)
      this.emit('request-ended', response.url, response.status)
    })
    page.on('Network.loadingFailed', ({ requestId, errorText }) => {
      const url = asked.get(requestId)
      asked.delete(requestId)
      if (url) this.emit('request-ended', url, errorText)
    })
    // A link of another program's scheme never gets to the network.
    page.on('Page.frameRequestedNavigation', ({ frameId, url }) => {
      if (frameId === this.targetId && !WEB_ADDRESS.test(url)) options.mayLoad(url, false)
    })
  }

  async prepare(): Promise<void> {
    await Promise.all([
      this.page.send('Page.enable'),
      this.page.send('Network.enable'),
      this.page.send('Emulation.setUserAgentOverride', { userAgent: this.options.userAgent(this.target.userAgent) }),
      this.page.send('Runtime.runIfWaitingForDebugger'),
    ])
  }

  /** Whether a document that one of this window's frames asks for may load. Frames within the page are free. */
  mayLoad(frameId: string, url: string, isRedirect: boolean): boolean | undefined {
    if (this.#frames.has(frameId)) return true
    if (frameId !== this.targetId) return undefined
    const isOwn = url === this.#ownAddress
    this.#ownAddress = undefined
    return isOwn || this.options.mayLoad(url, isRedirect)
  }

  load(url: string): void {
    this.#ownAddress = url
    this.page.send('Page.navigate', { url }).catch((error) => {
      if (!this.#isClosed) log.warn(`The page of a web window could not be loaded: ${messageOf(error)}`)
    })
  }

  async fetch(url: string, { headers, ...init }: RequestInit = {}): Promise<Response> {
    const { browserContextId } = this
    const { hostname, pathname } = new URL(url)
    const { cookies } = await this.browser.send('Storage.getCookies', { browserContextId })
    const own = cookies.filter(({ domain, path }) => domain === hostname && isBelow(pathname, path))
    const cookie = own.map(({ name, value }) => `${name}=${value}`).join('; ')
    const given = Object.fromEntries(new Headers(headers))
    const response = await this.options.fetch(url, { ...init, headers: { ...given, ...(cookie && { cookie }) } })
    const set = response.headers.getSetCookie().map((line) => readCookie(line, url))
    if (set.length > 0) await this.browser.send('Storage.setCookies', { browserContextId, cookies: set })
    return response
  }

  focus(): void {
    void this.page.send('Page.bringToFront').catch(() => {})
  }

  close(): void {
    void this.browser.send('Target.closeTarget', { targetId: this.targetId }).catch(() => {})
  }

  /** The browser's window is gone. */
  destroy(): void {
    if (this.#isClosed) return
    this.#isClosed = true
    this.emit('closed')
  }
}

function isBelow(path: string, cookiePath: string): boolean {
  return path === cookiePath || path.startsWith(cookiePath.endsWith('/') ? cookiePath : `${cookiePath}/`)
}

/** Lifetimes are left out: the cookies end with the program. */
function readCookie(line: string, url: string) {
  const [pair = '', ...attributes] = line.split(';').map((part) => part.trim())
  const split = pair.indexOf('=')
  const path = attributes.find((attribute) => /^path=/i.test(attribute))?.slice('path='.length)
  return {
    url,
    name: pair.slice(0, split),
    value: pair.slice(split + 1),
    httpOnly: attributes.some((attribute) => /^httponly$/i.test(attribute)),
    ...(path && { path }),
  }
}
