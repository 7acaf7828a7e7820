import { Hono } from 'hono'
import { guardLoopback } from '#local-services/http/guardLoopback.ts'

export function createDataService({ isPagePort }: { isPagePort: (port: number) => boolean }): Hono {
  const app = new Hono()
  app.use(guardLoopback(isPagePort, (context, code, message) => context.json({ error: { code, message } }, 403)))
  app.notFound((context) =>
    context.json({ error: { code: 'not_found', message: `There is no ${context.req.path}.` } }, 404),
  )
  return app
}
