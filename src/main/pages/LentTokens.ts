import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { IpcGate } from '#src/main/ipc/IpcGate.ts'
import type { PageRequest, PageResponse } from '#src/main/shell/Shell.ts'

const POST_ROUTES: readonly string[] = [
  DATA_ROUTES.quotes,
  DATA_ROUTES.patterns,
  DATA_ROUTES.wyckoff,
  DATA_ROUTES.resonance,
]
const REFUSED = 401

interface Surroundings {
  gate: Pick<IpcGate, 'getRegisteredWindowIpcRole'>
  dataOrigin: string
  getToken: () => string | null
  onTokenRefused: () => void
}

/**
 * A chart window holds no token, but some readings of the data service need one and don't go through the host. Those
 * requests get the host's token on their way. No other window, service or route does.
 */
export class LentTokens {
  constructor(private readonly surroundings: Surroundings) {}

  authorize(request: PageRequest, headers: Record<string, string>): Record<string, string> {
    const hasOwn = Object.keys(headers).some((name) => name.toLowerCase() === 'authorization')
    const token = !hasOwn && this.isLentTo(request) && this.surroundings.getToken()
    return token ? { ...headers, Authorization: `Bearer ${token}` } : headers
  }

  noteAnswer(response: PageResponse): void {
    if (response.status === REFUSED && this.isLentTo(response)) this.surroundings.onTokenRefused()
  }

  private isLentTo({ url, method, pageId }: Pick<PageRequest, 'url' | 'method' | 'pageId'>): boolean {
    const { gate, dataOrigin } = this.surroundings
    if (gate.getRegisteredWindowIpcRole(pageId) !== 'chart' || !URL.canParse(url)) return false
    const { origin, pathname } = new URL(url)
    if (origin !== new URL(dataOrigin).origin) return false
    return method === 'POST'
      ? POST_ROUTES.includes(pathname)
      : method === 'GET' && (pathname === DATA_ROUTES.dragonHistory || pathname.startsWith(`${DATA_ROUTES.reference}/`))
  }
}
