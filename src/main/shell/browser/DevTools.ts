import { EventEmitter } from 'node:events'
import type { Readable, Writable } from 'node:stream'
import type { CDPSession } from 'playwright'

/** The commands and events of the browser or of one page, by the names of the browser's own protocol. */
export interface DevToolsSession extends Pick<CDPSession, 'send' | 'on' | 'off'> {
  /** For a command that comes often: `params` is its JSON text already, and nobody hears how it went. */
  post: (method: string, params: string) => void
}

interface Waiting {
  method: string
  resolve: (result: never) => void
  reject: (error: Error) => void
}

interface Incoming {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: never
  error?: { message: string }
}

const END = 0

/**
 * The connection to a browser that was started with `--remote-debugging-pipe`. Messages are JSON texts that end with a
 * zero byte. Once the browser is gone, every command rejects.
 */
export class DevTools {
  readonly #waiting = new Map<number, Waiting>()
  readonly #sessions = new Map<string | undefined, EventEmitter>()
  readonly browser = this.session()
  #lastId = 0
  #unfinished: Buffer[] = []
  #isClosed = false

  constructor(
    private readonly input: Writable,
    output: Readable,
  ) {
    // The browser may end while a command is on its way. `close` then answers the command.
    input.on('error', () => {})
    output.on('data', (chunk: Buffer) => this.#read(chunk))
    output.on('close', () => this.#close())
    output.on('error', () => this.#close())
  }

  /** A page's session begins when the browser reports that it has attached to the page. */
  session(sessionId?: string): DevToolsSession {
    const events = new EventEmitter()
    this.#sessions.set(sessionId, events)
    const send = (method: string, params: object = {}) => this.#send(method, params, sessionId)
    const post = (method: string, params: string) => {
      if (!this.#isClosed)
        this.input.write(
          `${JSON.stringify({ id: ++this.#lastId, method, sessionId }).slice(0, -1)},"params":${params}}\0`,
        )
    }
    return Object.assign(events, { send, post }) as unknown as DevToolsSession
  }

  endSession(sessionId: string): void {
    this.#sessions.delete(sessionId)
  }

  #send(method: string, params: object, sessionId: string | undefined) {
    return new Promise((resolve, reject) => {
      if (this.#isClosed) return reject(new Error(`${method}: the browser has ended`))
      const id = ++this.#lastId
      this.#waiting.set(id, { method, resolve, reject })
      this.input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
  }

  #read(chunk: Buffer) {
    let start = 0
    for (let end = chunk.indexOf(END); end >= 0; end = chunk.indexOf(END, start)) {
      const text = Buffer.concat([...this.#unfinished, chunk.subarray(start, end)]).toString()
      this.#unfinished = []
      start = end + 1
      this.#take(JSON.parse(text) as Incoming)
    }
    if (start < chunk.length) this.#unfinished.push(chunk.subarray(start))
  }

  #take({ id, sessionId, method, params, result, error }: Incoming) {
    if (id === undefined) {
      this.#sessions.get(sessionId)?.emit(method!, params)
      return
    }
    const command = this.#waiting.get(id)
    this.#waiting.delete(id)
    if (error) command?.reject(new Error(`${command.method}: ${error.message}`))
    else command?.resolve(result!)
  }

  #close() {
    this.#isClosed = true
    for (const { method, reject } of this.#waiting.values()) reject(new Error(`${method}: the browser has ended`))
    this.#waiting.clear()
  }
}
