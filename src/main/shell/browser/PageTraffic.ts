import { DEV_SERVER_URL } from '#packages/core/desktop/devServer.ts'
import type { PageRequest, RequestHooks } from '#src/main/shell/Shell.ts'
import type { DevToolsSession } from './DevTools.ts'
import { APP_ORIGIN } from './installedApp.ts'

/** The window whose top frame or workers send a request. */
export interface WindowTraffic {
  pageId: number
  /** The origin of the window's page: the program's own, or the development server's. */
  pageOrigin: string
  /** Resolves when the window's page may load its first document. */
  opened: Promise<unknown>
}

interface Surroundings {
  find(frameId: string): WindowTraffic | undefined
  /** Whether a document may load in a window for the web; undefined for a frame of any other window. */
  mayLoadInWeb(frameId: string, url: string, isRedirect: boolean): boolean | undefined
  /** A window's page wanted to leave the program. */
  refuseLink(pageId: number, url: string): void
}

type Paused = Parameters<Parameters<typeof onPaused>[1]>[0]

/**
 * Requests pause here when the host has a say in them: documents, of which only the program's own load, and calls to the
 * services, whose headers the host rewrites in both directions.
 */
export class PageTraffic {
  #hooks?: RequestHooks

  constructor(
    private readonly browser: DevToolsSession,
    private readonly surroundings: Surroundings,
  ) {
    onPaused(browser, (request) => void this.#treat(request).catch(() => {}))
  }

  async follow(hooks: RequestHooks | undefined): Promise<void> {
    this.#hooks = hooks
    const services = [...(hooks?.origins ?? [])].map((origin) => ({ urlPattern: `${origin}/*` }))
    await this.browser.send('Fetch.enable', {
      patterns: [
        { urlPattern: '*', resourceType: 'Document' },
        { urlPattern: `${DEV_SERVER_URL}/*`, resourceType: 'Document', requestStage: 'Response' },
        ...services,
        ...services.map((service) => ({ ...service, requestStage: 'Response' as const })),
      ],
    })
  }

  async #treat(paused: Paused): Promise<unknown> {
    const { requestId, request, frameId, resourceType, redirectedRequestId } = paused
    const { origin, pathname, search } = new URL(request.url)
    const window = this.surroundings.find(frameId)
    if (resourceType === 'Document') {
      const mayLoad = this.surroundings.mayLoadInWeb(frameId, request.url, redirectedRequestId !== undefined)
      if (mayLoad === true) return this.#letPass(paused)
      if (mayLoad === false) return this.#refuse(paused, undefined)
      await window?.opened
      const pageOrigin = window?.pageOrigin ?? APP_ORIGIN
      // An app's window begins with an address of the app's own, and the development server has another.
      if (origin === APP_ORIGIN && pageOrigin !== APP_ORIGIN) {
        return this.#redirect(requestId, pageOrigin + pathname + search)
      }
      if (origin !== APP_ORIGIN) return origin === pageOrigin ? this.#letLoad(paused) : this.#refuse(paused, window)
    }
    if (window && this.#hooks?.origins.has(origin)) return this.#rewrite(paused, window, this.#hooks)
    return this.#letPass(paused)
  }

  async #redirect(requestId: string, address: string) {
    const responseHeaders = toList({ Location: address })
    await this.browser.send('Fetch.fulfillRequest', { requestId, responseCode: 302, responseHeaders })
  }

  /** A document of the development server gets the host's policy, as one from the disk does. */
  async #letLoad({ requestId, responseStatusCode, responseHeaders = [] }: Paused) {
    if (responseStatusCode === undefined) return this.browser.send('Fetch.continueRequest', { requestId })
    const policy = { name: 'Content-Security-Policy', value: this.#hooks?.csp ?? '' }
    return this.browser.send('Fetch.continueResponse', {
      requestId,
      responseCode: responseStatusCode,
      responseHeaders: [...responseHeaders, policy],
    })
  }

  async #refuse({ requestId, request, redirectedRequestId }: Paused, window: WindowTraffic | undefined) {
    await this.browser.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    // A redirect is the server's doing and not the user's, who would wonder about a page that opens.
    if (window && !redirectedRequestId) this.surroundings.refuseLink(window.pageId, request.url)
  }

  async #rewrite(paused: Paused, { pageId }: WindowTraffic, hooks: RequestHooks) {
    const { requestId, request, responseStatusCode, responseHeaders = [], responseErrorReason } = paused
    const { url, method } = request
    if (responseErrorReason) return this.#letPass(paused)
    if (responseStatusCode === undefined) {
      const headers = hooks.request({ url, method, pageId, headers: this.#withoutOrigin(request.headers) })
      return this.browser.send('Fetch.continueRequest', { requestId, headers: toList(headers) })
    }
    const headers = hooks.response({
      url,
      method,
      pageId,
      status: responseStatusCode,
      headers: collect(responseHeaders),
    })
    return this.browser.send('Fetch.continueResponse', {
      requestId,
      responseCode: responseStatusCode,
      responseHeaders: Object.entries(headers).flatMap(([name, values]) =>
        values.map((value) => ({ name, value: isAllowedOrigin(name) && value === 'null' ? APP_ORIGIN : value })),
      ),
    })
  }

  /** The host's services know the page as a file, whose origin is "null". */
  #withoutOrigin(headers: PageRequest['headers']): PageRequest['headers'] {
    const isOwnOrigin = ([name, value]: [string, string]) => name.toLowerCase() === 'origin' && value === APP_ORIGIN
    return Object.fromEntries(
      Object.entries(headers).map((header) => (isOwnOrigin(header) ? [header[0], 'null'] : header)),
    )
  }

  async #letPass({ requestId, responseStatusCode }: Paused) {
    await this.browser.send(responseStatusCode === undefined ? 'Fetch.continueRequest' : 'Fetch.continueResponse', {
      requestId,
    })
  }
}

function onPaused(
  browser: DevToolsSession,
  listener: (request: Parameters<Parameters<typeof browser.on<'Fetch.requestPaused'>>[1]>[0]) => void,
) {
  browser.on('Fetch.requestPaused', listener)
}

function toList(headers: Record<string, string>) {
  return Object.entries(headers).map(([name, value]) => ({ name, value }))
}

function collect(headers: { name: string; value: string }[]): Record<string, string[]> {
  const collected: Record<string, string[]> = {}
  for (const { name, value } of headers) (collected[name] ??= []).push(value)
  return collected
}

function isAllowedOrigin(name: string): boolean {
  return name.toLowerCase() === 'access-control-allow-origin'
}
