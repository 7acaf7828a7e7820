/*
 * Lets pages from the one desktop origin read this service's answers. Requests from elsewhere pass
 * through unchanged, a preflight is answered here with 204 and never reaches a handler, and both
 * remaining paths end in the same added headers.
 */
import type { MiddlewareHandler } from 'hono'
import { DESKTOP_CORS_BRIDGE_ORIGIN } from '#packages/core/desktop/serviceOrigins.ts'

const PREFLIGHT_LIFETIME_SECONDS = 7200

/** A desktop window's page has another origin than this service, so the browser asks for leave first. */
export const allowDesktop: MiddlewareHandler = async (context, next) => {
  const { req } = context
  if (req.header('Origin') !== DESKTOP_CORS_BRIDGE_ORIGIN) return next()
  if (req.method === 'OPTIONS') {
    const headers = {
      'Access-Control-Allow-Methods': 'GET,POST,PUT,PATCH,DELETE',
      'Access-Control-Allow-Headers': req.header('Access-Control-Request-Headers') ?? '',
      'Access-Control-Max-Age': String(PREFLIGHT_LIFETIME_SECONDS),
    }
    context.res = new Response(null, { status: 204, headers })
  } else await next()
  // Read only now, because the handler behind `next` has set `context.res` by this point.
  const { headers } = context.res
  headers.append('Vary', 'Origin')
  headers.set('Access-Control-Allow-Origin', DESKTOP_CORS_BRIDGE_ORIGIN)
  headers.set('Access-Control-Expose-Headers', 'Retry-After')
}
