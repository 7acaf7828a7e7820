import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { getRequestListener } from '@hono/node-server'
import { acceptBetweenTurns } from './turns.ts'

export interface LoopbackServer {
  port: number
  origin: string
  /** Closes the server and its open connections, because a stream would never end by itself. */
  close(): Promise<void>
}

interface Listening {
  port: number
  /** What the user should know about other ports when this one is taken. */
  otherPorts?: string
}

/** The time for a whole request with its body. Whoever takes longer gets 408, and its connection is closed. */
const MAX_ARRIVAL_MS = 30_000
const ARRIVAL_CHECK_MS = 5000
/**
 * How long a connection waits for its next request. Node's five seconds can end in the moment in which a busy client
 * sends one, and that request fails.
 */
const KEEP_ALIVE_MS = 60_000
/** A client that reads nothing of its reply for so long is cut off. */
const MAX_SILENCE_MS = 30_000

/**
 * Open connections without a request. Browsers keep a few for the next one; a program that opens thousands would use up
 * what the system allows, often 20,000 or fewer, and then nobody could connect any more.
 */
const MAX_IDLE = 3000

/** Connections beyond those that wait to be accepted are dropped, and their clients try again only after a second. */
const MAX_UNACCEPTED = 4096

type Handler = Parameters<typeof getRequestListener>[0]

export async function serveOnLoopback(handle: Handler, { port, otherPorts = '' }: Listening): Promise<LoopbackServer> {
  const listener = getRequestListener(handle)
  const timing = {
    requestTimeout: MAX_ARRIVAL_MS,
    connectionsCheckingInterval: ARRIVAL_CHECK_MS,
    keepAliveTimeout: KEEP_ALIVE_MS,
  }
  const server = createServer(timing, (request, response) => {
    // The time begins anew with each write, and while the client reads.
    response.setTimeout(MAX_SILENCE_MS, () => response.writableLength > 0 && response.destroy())
    void listener(request, response)
  })
  acceptBetweenTurns(server)
  limitIdle(server)
  try {
    await once(server.listen({ port, host: '127.0.0.1', backlog: MAX_UNACCEPTED }), 'listening')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
    throw new Error(`Port ${port} is taken. End the program that uses it. ${otherPorts}`, { cause: error })
  }
  const bound = (server.address() as AddressInfo).port
  return {
    port: bound,
    origin: `http://127.0.0.1:${bound}`,
    async close() {
      const closed = once(server.close(), 'close')
      server.closeAllConnections()
      await closed
    },
  }
}

/** Closes the connections that have been idle the longest. One whose request never arrives whole is idle, too. */
function limitIdle(server: Server): void {
  const idle = new Set<Socket>()
  const rest = (socket: Socket) => {
    if (socket.destroyed) return
    idle.add(socket)
    if (idle.size <= MAX_IDLE) return
    const [oldest] = idle
    idle.delete(oldest!)
    oldest!.destroy()
  }
  server.on('connection', (socket) => {
    rest(socket)
    socket.once('close', () => idle.delete(socket))
  })
  server.on('request', (request, response) => {
    const { socket } = request
    idle.delete(socket)
    if (hasBody(request)) {
      rest(socket)
      // Node reads what is left of a refused request after its reply.
      request.once('end', () => response.closed || idle.delete(socket))
    }
    response.once('close', () => rest(socket))
  })
}

function hasBody({ headers }: IncomingMessage): boolean {
  return headers['transfer-encoding'] !== undefined || Number(headers['content-length'] ?? 0) > 0
}
