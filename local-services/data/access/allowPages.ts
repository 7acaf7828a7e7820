import type { MiddlewareHandler } from 'hono'

const REQUEST_HEADERS = [
  'Accept',
  'Accept-Language',
  'Authorization',
  'Cache-Control',
  'Content-Type',
  'If-None-Match',
  'X-Request-ID',
  'X-Kestrune-Client-Surface',
  'X-Kestrune-Client-Version',
  'X-Kestrune-Realtime-Cohort',
  'X-Kestrune-Realtime-Config-Version',
  'X-Kestrune-Realtime-Transport',
]
const REPLY_HEADERS = ['ETag', 'Retry-After', 'X-Data-Stale', 'X-Data-Fetched-At']
const PREFLIGHT_LIFETIME_SECONDS = 7200

const PREFLIGHT_HEADERS = {
  'Access-Control-Allow-Methods': 'GET,POST',
  'Access-Control-Allow-Headers': REQUEST_HEADERS.join(),
  'Access-Control-Max-Age': String(PREFLIGHT_LIFETIME_SECONDS),
}

/**
 * Allows whatever origin gets this far, so it must stand behind `guardLoopback`. The framework's own middleware
 * rebuilds each reply around a stream; changing the headers in place takes a tenth off a page of bars.
 */
export function allowPages(): MiddlewareHandler {
  return async (context, next) => {
    if (context.req.method === 'OPTIONS') context.res = new Response(null, { status: 204, headers: PREFLIGHT_HEADERS })
    else await next()
    const [origin, { headers }] = [context.req.header('Origin'), context.res]
    headers.append('Vary', 'Origin')
    if (origin === undefined) return
    headers.set('Access-Control-Allow-Origin', origin)
    headers.set('Access-Control-Expose-Headers', REPLY_HEADERS.join())
  }
}
