import { once } from 'node:events'
import { readdirSync } from 'node:fs'
import { request, type IncomingMessage } from 'node:http'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { PUBLIC_NETWORK } from '#local-services/operations/alerts/delivery/postAlertWebhook.ts'
import { START_MS } from '#local-services/operations/alerts/alerts.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'

export interface Route {
  service: 'operations' | 'data'
  method: string
  /** With its `:name` parts, such as `:name.svg` where an ending is asked for. */
  path: string
}

/** A sound request. */
export type Sample = [method: string, path: string, body?: object]

export interface Sending {
  method: string
  /** With its query. It is sent as it stands, however odd. */
  path: string
  /** A buffer is sent as it is, anything else as JSON. */
  body?: unknown
  token?: string
  headers?: Record<string, string>
}

export interface Reply {
  status: number
  headers: IncomingMessage['headers']
  /** Of a stream, the first frames. */
  text: string
}

/** In a declared path: what a part has to match, which is anything with a certain ending. */
const PATTERN = /\{(?:\[\^\/\]|\.)\+(.*)\}/

/** The table "secrets" counts failed attempts and forgets used challenges, so a refusal may change it. */
const CHANGING_TABLE = 'secrets'

/** Both services on loopback, with an empty data folder and a clock that stands still. Nothing leaves the machine. */
export class Target extends Owner {
  private constructor(readonly services: TestServices) {
    super()
  }

  static async open(): Promise<Target> {
    const services = await TestServices.open({ hasFaultRoute: false })
    services.clock.set({ startMs: START_MS, speed: 0 })
    services.surroundings.webhookNetwork = { ...PUBLIC_NETWORK, isRefused: () => true }
    await services.restart()
    return new Target(services)
  }

  close(): Promise<void> {
    this.dispose()
    return this.services.close()
  }

  /** In the order in which the services try them. A route for all methods is listed for reading and for writing. */
  get routes(): Route[] {
    const routes = (['operations', 'data'] as const).flatMap((service) =>
      this.services.routes[service]
        .filter(({ method, path }) => path !== '/*' || (method === 'GET' && service === 'operations'))
        .flatMap(({ method, path }) =>
          (method === 'ALL' ? ['GET', 'POST'] : [method]).map((method) => ({
            service,
            method,
            path: path.replace(PATTERN, '$1').replace('\\', ''),
          })),
        ),
    )
    return [...new Map(routes.map((route) => [JSON.stringify(route), route])).values()]
  }

  async send(service: Route['service'], sending: Sending): Promise<Reply> {
    const reply = await this.start(service, sending)
    let text = ''
    const isStream = reply.headers['content-type']?.startsWith('text/event-stream')
    for await (const chunk of reply) {
      text += chunk
      if (isStream) break
    }
    return { status: reply.statusCode!, headers: reply.headers, text }
  }

  /** Returns the id of a stream of market data, which stays open. */
  async openStream(token: string): Promise<string> {
    const reply = await this.start('data', { method: 'GET', path: DATA_ROUTES.stream, token })
    this.own(() => reply.destroy())
    return /"connectionId":"(.+?)"/.exec(String(await once(reply, 'data')))![1]!
  }

  /** Until the alerts have been checked, all questions answered and all canvases run. */
  async settle(): Promise<void> {
    const { alerts, agent, canvases } = this.services.operations
    await alerts.evaluator.settle()
    while (agent.isAnswering || canvases.isWorking) await wait(1)
  }

  /** Every stored row and file as a text, once nothing is at work any more. */
  async stored(): Promise<string[]> {
    await this.settle()
    const { database } = this.services.operations
    const tables = database.all<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table'")
    const rows = tables
      .filter(({ name }) => name !== CHANGING_TABLE)
      .flatMap(({ name }) => database.all(`SELECT * FROM ${name}`).map((row) => `${name} ${JSON.stringify(row)}`))
    // The file of a removed document is deleted a moment after the reply.
    const removed = new Set(database.all<{ key: string }>('SELECT key FROM docs WHERE gone').map(({ key }) => key))
    const files = readdirSync(join(this.services.settings.dataFolder, 'images'))
    return [...rows, ...files.filter((name) => !removed.has(name))]
  }

  private start(service: Route['service'], { method, path, body, token, headers }: Sending): Promise<IncomingMessage> {
    const { pagePort, dataPort } = this.services.settings
    const content = body === undefined || Buffer.isBuffer(body) ? body : Buffer.from(JSON.stringify(body))
    return new Promise((resolve, reject) => {
      request({
        host: '127.0.0.1',
        port: service === 'data' ? dataPort : pagePort,
        method,
        path,
        agent: false,
        headers: {
          ...(content && { 'Content-Length': content.length }),
          ...(token !== undefined && { Authorization: `Bearer ${token}` }),
          ...headers,
        },
      })
        .on('response', resolve)
        .on('error', reject)
        .end(content)
    })
  }
}
