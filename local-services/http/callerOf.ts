import { setMaxListeners } from 'node:events'
import type { Socket } from 'node:net'
import type { HttpBindings } from '@hono/node-server'
import type { Context } from 'hono'

/** The other end of a request's connection. */
export interface Caller {
  /** Aborts when the connection closes. */
  hangUp: AbortSignal
  /** Drops the connection together with whatever waits to be sent on it. */
  cutOff(): void
}

const PARTY_KEY = 'party'

const callers = new WeakMap<Socket, Caller>()

/**
 * Watches the socket, because the request's own signal is not enough: of several requests pipelined on one socket,
 * Node tells only the one whose reply is being written that the socket has closed.
 */
export function callerOf(context: Context): Caller {
  const { socket } = (context.env as HttpBindings).incoming
  if (!callers.has(socket)) callers.set(socket, watch(socket))
  return callers.get(socket)!
}

/** Whoever a request is for: an account, or one of those in `openDoor.ts` that stand for all without an account. */
export function partyOf(context: Context): string | undefined {
  return context.get(PARTY_KEY) as string | undefined
}

export function nameParty(context: Context, party: string): void {
  context.set(PARTY_KEY, party)
}

function watch(socket: Socket): Caller {
  const closed = new AbortController()
  setMaxListeners(0, closed.signal)
  if (socket.destroyed) closed.abort()
  else socket.once('close', () => closed.abort())
  return { hangUp: closed.signal, cutOff: () => socket.destroy() }
}
