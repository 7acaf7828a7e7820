import type { Context, MiddlewareHandler } from 'hono'
import { DESKTOP_CORS_BRIDGE_ORIGIN } from '#packages/core/desktop/serviceOrigins.ts'

const LOOPBACK_HOST = /^(?:127\.0\.0\.1|localhost|\[::1\])(?::(\d+))?$/i
const HTTP_PORT = 80

type Refuse = (context: Context, code: 'HOST_NOT_ALLOWED' | 'ORIGIN_NOT_ALLOWED', message: string) => Response

/**
 * Any site that the user visits can send requests to this machine. The `Host` rule stops one that points its own
 * name at 127.0.0.1, the `Origin` rule one that calls from its page. `refuseForeignLinks` stops the rest.
 */
export function guardLoopback(isPagePort: (port: number) => boolean, refuse: Refuse): MiddlewareHandler {
  return async (context, next) => {
    const host = context.req.header('Host') ?? new URL(context.req.url).host
    if (!LOOPBACK_HOST.test(host)) return refuse(context, 'HOST_NOT_ALLOWED', 'Only loopback hosts are served.')
    const origin = context.req.header('Origin')
    if (origin !== undefined && !isPageOrigin(origin, isPagePort)) {
      return refuse(context, 'ORIGIN_NOT_ALLOWED', 'Only the workspace page may call this service.')
    }
    await next()
  }
}

/**
 * An image or a link of another site sends a GET request without an `Origin`, which may still write. The browser marks
 * it as "cross-site". Paths that other sites' pages may show or lead to begin with one of `openStarts`.
 */
export function refuseForeignLinks(openStarts: readonly string[], refuse: Refuse): MiddlewareHandler {
  return async (context, next) => {
    const { req } = context
    const isForeign = req.header('Sec-Fetch-Site') === 'cross-site' && req.header('Origin') === undefined
    if (isForeign && !openStarts.some((start) => req.path.startsWith(start))) {
      return refuse(context, 'ORIGIN_NOT_ALLOWED', 'Only the workspace page may call this service.')
    }
    await next()
  }
}

/** No web site can send the desktop's origin, since its scheme is not one of the web's. */
function isPageOrigin(origin: string, isPagePort: (port: number) => boolean): boolean {
  if (origin === DESKTOP_CORS_BRIDGE_ORIGIN) return true
  const match = origin.startsWith('http://') ? LOOPBACK_HOST.exec(origin.slice('http://'.length)) : null
  return match !== null && isPagePort(Number(match[1] ?? HTTP_PORT))
}
