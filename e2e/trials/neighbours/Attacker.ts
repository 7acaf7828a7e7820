import { Agent, request, type ClientRequest, type IncomingMessage } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import type { ServicesAddress } from '#e2e/harness/ServicesProcess.ts'
import type { Attack } from './attacks.ts'

/** A program that never rests after a refusal would only measure how fast Node refuses. */
const REST_MS = 1000

interface Manner {
  /** Sends the whole body unless given. */
  send?: (sent: ClientRequest, body: Buffer) => void
  /** Reads the whole reply unless given. */
  read?: (reply: IncomingMessage) => void
}

export const MANNERS = {
  ordinary: {},
  'never ends its body': { send: (sent, body) => sent.write(body.subarray(1)) },
  /** A byte every ten seconds. */
  'sends slowly': {
    send(sent, body) {
      let sentBytes = 0
      const timer = setInterval(() => sent.write(body.subarray(sentBytes, ++sentBytes)), 10_000)
      sent.flushHeaders()
      sent.on('close', () => clearInterval(timer))
    },
  },
  'reads nothing': { read: () => {} },
  /** At 1 kB a second. */
  'reads slowly': {
    read(reply) {
      const timer = setInterval(() => reply.read(1000), 1000)
      reply.on('close', () => clearInterval(timer))
    },
  },
  'leaves early': {
    send(sent, body) {
      sent.end(body)
      setTimeout(() => sent.destroy(), 50)
    },
  },
} satisfies Record<string, Manner>

/** Repeats the requests of one attack until it is ended. */
export class Attacker {
  /** By status. */
  readonly outcomes: Record<string, number> = {}
  private readonly connections = new Agent({ keepAlive: true })
  private isOver = false
  private count = 0

  constructor(
    private readonly attack: Attack,
    private readonly services: ServicesAddress,
    private readonly token: string,
  ) {
    for (let index = 0; index < attack.atOnce; index++) void this.repeat()
  }

  end(): void {
    this.isOver = true
    this.connections.destroy()
  }

  private async repeat(): Promise<void> {
    while (!this.isOver) {
      const outcome = await this.send()
      this.outcomes[outcome] = (this.outcomes[outcome] ?? 0) + 1
      if (outcome !== 200) await wait(REST_MS)
    }
  }

  private async send(): Promise<number | 'cut off'> {
    const { isVisitor, manner = 'ordinary' } = this.attack
    const { path, body, method = body ? 'POST' : 'GET', headers } = this.attack.request(this.count++)
    const content = Buffer.from(typeof body === 'string' ? body : body ? JSON.stringify(body) : '')
    const origin = path.startsWith('/api/') ? this.services.productOrigin : this.services.dataOrigin
    const sent = request(origin + path, {
      method,
      agent: this.connections,
      headers: {
        'Content-Length': content.length,
        ...(!isVisitor && { Authorization: `Bearer ${this.token}` }),
        ...headers,
      },
    })
    const { send = () => sent.end(content), read = (reply) => reply.resume() }: Manner = MANNERS[manner]
    let outcome: number | 'cut off' = 'cut off'
    sent.on('error', () => {})
    sent.on('response', (reply) => {
      outcome = reply.statusCode!
      reply.on('error', () => {})
      read(reply)
    })
    send(sent, content)
    await new Promise((resolve) => sent.on('close', resolve))
    return outcome
  }
}
