import { serveStatic } from '@hono/node-server/serve-static'
import { Hono, type Context } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { guardLoopback } from '#local-services/http/guardLoopback.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

const log = createLogger('Operations')

interface OperationsOptions {
  pageFolder: string
  isPagePort: (port: number) => boolean
}

/** The built page. A path under /api/ is never answered with it. */
export function createOperationsService({ pageFolder, isPagePort }: OperationsOptions): Hono {
  const app = new Hono()
  app.use(guardLoopback(isPagePort, (context, code, message) => fail(context, 403, code, message)))
  app.all('/api/*', (context) => context.notFound())

  app.get('*', async (context, next) => {
    await next()
    // Files under /assets/ carry their hash in their name; everything else may change with the next build.
    const isFinal = context.res.ok && context.req.path.startsWith('/assets/')
    context.header('Cache-Control', isFinal ? 'public, max-age=31536000, immutable' : 'no-cache')
  })
  app.get('*', serveStatic({ root: pageFolder }))
  // A script that is gone must fail as such; HTML in its place would only give a confusing syntax error.
  app.get('/assets/*', (context) => context.notFound())
  app.get('*', serveStatic({ root: pageFolder, path: 'index.html' }))

  app.notFound((context) => fail(context, 404, 'NOT_FOUND', `There is no ${context.req.method} ${context.req.path}.`))
  app.onError((error, context) => {
    log.error(`${context.req.method} ${context.req.path} failed`, error)
    return fail(context, 500, 'INTERNAL_ERROR', 'The service failed to answer.')
  })
  return app
}

function fail(context: Context, status: ContentfulStatusCode, code: string, message: string): Response {
  return context.json({ success: false, error: { code, message } }, status)
}
