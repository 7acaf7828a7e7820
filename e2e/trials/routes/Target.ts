import { once } from 'node:events'
import { cpSync, readdirSync, rmSync } from 'node:fs'
import { request, type IncomingMessage } from 'node:http'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { PUBLIC_NETWORK } from '#local-services/operations/alerts/delivery/postAlertWebhook.ts'
import { START_MS } from '#local-services/operations/alerts/alerts.testing.ts'
import type { Database } from '#local-services/operations/storage/Database.ts'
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

/**
 * Both services on loopback, with an empty data folder and a market clock that stands still. Nothing leaves the machine.
 * What one route has done is undone for the next by `restore`, which takes far less time than to furnish new services.
 */
export class Target extends Owner {
  /** In the order in which the services try them. */
  readonly routes: readonly Route[]
  private keptAtMs = 0
  private lastStored: { database: Database; version: string; rows: string[] } | undefined

  private constructor(readonly services: TestServices) {
    super()
    this.routes = listRoutes(services)
    this.own(() => rmSync(this.keptFolder, { recursive: true, force: true }))
  }

  static async open(): Promise<Target> {
    const services = await TestServices.open({ hasFaultRoute: false })
    services.clock.set({ startMs: START_MS, speed: 0 })
    services.surroundings.webhookNetwork = { ...PUBLIC_NETWORK, isRefused: () => true }
    await services.restart()
    return new Target(services)
  }

  /** Stops the services, and keeps what they have stored for `restore`. */
  async keep(): Promise<void> {
    await this.settle()
    await this.services.stop()
    cpSync(this.services.settings.dataFolder, this.keptFolder, { recursive: true })
    this.keptAtMs = Date.now()
  }

  /** Starts the services as they were at `keep`: with its data, and at its time, so that no token or code expires. */
  async restore(): Promise<void> {
    const { services, keptFolder } = this
    const { dataFolder } = services.settings
    await services.stop()
    rmSync(dataFolder, { recursive: true })
    cpSync(keptFolder, dataFolder, { recursive: true })
    const lateMs = Date.now() - this.keptAtMs
    services.surroundings.now = () => Date.now() - lateMs
    await services.restart()
  }

  close(): Promise<void> {
    this.dispose()
    return this.services.close()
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

  /** Every stored row and file as a text, once nothing is at work any more. It is the same list while nothing changes. */
  async stored(): Promise<string[]> {
    await this.settle()
    const { database } = this.services.operations
    const files = readdirSync(join(this.services.settings.dataFolder, 'images'))
    const { changes } = database.get<{ changes: number }>('SELECT total_changes() AS changes')!
    const version = [changes, ...files].join()
    if (this.lastStored?.database !== database || this.lastStored.version !== version)
      this.lastStored = { database, version, rows: this.readStored(files) }
    return this.lastStored.rows
  }

  private readStored(files: string[]): string[] {
    const { database } = this.services.operations
    const tables = database.all<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table'")
    const rows = tables
      .filter(({ name }) => name !== CHANGING_TABLE)
      .flatMap(({ name }) => database.all(`SELECT * FROM ${name}`).map((row) => `${name} ${JSON.stringify(row)}`))
    // The file of a removed document is deleted a moment after the reply.
    const removed = new Set(database.all<{ key: string }>('SELECT key FROM docs WHERE gone').map(({ key }) => key))
    return [...rows, ...files.filter((name) => !removed.has(name))]
  }

  private get keptFolder(): string {
    return `${this.services.settings.dataFolder}-kept`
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

/** A route for all methods is listed for reading and for writing. */
function listRoutes(services: TestServices): Route[] {
  const routes = (['operations', 'data'] as const).flatMap((service) =>
    services.routes[service]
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
