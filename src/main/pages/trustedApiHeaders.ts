import { randomUUID } from 'node:crypto'
import { DESKTOP_CORS_BRIDGE_ORIGIN } from '#packages/core/desktop/serviceOrigins.ts'
import type { PageRequest, PageResponse } from '#src/main/shell/Shell.ts'

/** These say who asks and on whose behalf. The host sets them, and what a page has written in them is dropped. */
const RENDERER_UNTRUSTED_API_HEADERS = [
  'X-Trace-Id',
  'X-Request-Id',
  'X-Sub-Id',
  'X-Client-Type',
  'X-Client-Version',
  'X-Client-Platform',
  'X-Kestrune-User-Name',
  'X-AI-Call-Id',
  'X-Tab-Id',
  'X-Chart-Index',
]

type Headers<Value> = Record<string, Value>

interface Client {
  clientVersion: string
  clientPlatform: string
}

/** Rewrites the headers of the pages' requests to the services, and of the answers. */
export class TrustedApiHeaders {
  /** One for each window, which keeps it through reloads. */
  private readonly tabIds = new Map<number, string>()

  constructor(
    private readonly trustedOrigins: ReadonlySet<string>,
    private readonly client: Client,
  ) {}

  prepareTrustedApiRequestHeaders({ url, method, headers, pageId }: PageRequest): Headers<string> {
    if (!isTrustedApiUrl(url, this.trustedOrigins)) return headers
    const own = removeRequestHeaders(headers, RENDERER_UNTRUSTED_API_HEADERS)
    // A page loaded from a file has this origin, and so has any other program's.
    const origin = readRequestHeader(own, 'Origin').trim().toLowerCase()
    const cleaned = origin === 'null' ? replaceHeader(own, 'Origin', DESKTOP_CORS_BRIDGE_ORIGIN) : own
    if (method.toUpperCase() === 'OPTIONS') return cleaned
    const { clientVersion, clientPlatform } = this.client
    return {
      ...cleaned,
      'X-Client-Type': 'electron',
      'X-Trace-Id': `trace_electron_${randomUUID()}`,
      'X-Request-Id': `request_electron_${randomUUID()}`,
      'X-Tab-Id': this.tabIdOf(pageId),
      'X-Client-Version': clientVersion,
      'X-Client-Platform': clientPlatform,
    }
  }

  /** The page's own check compares the allowed origin with the one that it knows of itself. */
  prepareTrustedApiResponseHeaders({ url, headers }: PageResponse): Headers<string[]> {
    if (!isTrustedApiUrl(url, this.trustedOrigins)) return headers
    const allowed = headers[findHeaderName(headers, 'Access-Control-Allow-Origin') ?? '']
    if (!allowed?.includes(DESKTOP_CORS_BRIDGE_ORIGIN)) return headers
    return replaceHeader(headers, 'Access-Control-Allow-Origin', ['null'])
  }

  private tabIdOf(pageId: number): string {
    const tabId = this.tabIds.get(pageId) ?? `tab_${randomUUID()}`
    this.tabIds.set(pageId, tabId)
    return tabId
  }
}

/** Addresses that are not http(s) are skipped. */
export function resolveTrustedApiOrigins(baseUrls: readonly string[]): Set<string> {
  const urls = baseUrls.filter((text) => URL.canParse(text)).map((text) => new URL(text))
  return new Set(urls.filter(({ protocol }) => /^https?:$/.test(protocol)).map(({ origin }) => origin))
}

function isTrustedApiUrl(url: string, trustedOrigins: ReadonlySet<string>): boolean {
  return URL.canParse(url) && trustedOrigins.has(new URL(url).origin)
}

/** Header names differ in their case from sender to sender. */
function findHeaderName(headers: Headers<unknown>, name: string): string | undefined {
  return Object.keys(headers).find((other) => other.toLowerCase() === name.toLowerCase())
}

function readRequestHeader(headers: Headers<string>, name: string): string {
  return headers[findHeaderName(headers, name) ?? ''] ?? ''
}

function removeRequestHeaders<Value>(headers: Headers<Value>, names: readonly string[]): Headers<Value> {
  const removed = new Set(names.map((name) => name.toLowerCase()))
  return Object.fromEntries(Object.entries(headers).filter(([name]) => !removed.has(name.toLowerCase())))
}

function replaceHeader<Value>(headers: Headers<Value>, name: string, value: Value): Headers<Value> {
  return { ...removeRequestHeaders(headers, [name]), [name]: value }
}
