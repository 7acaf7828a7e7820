/*
 * Builds the 429 reply for an account whose live connections have reached its limit, with a JSON
 * body that describes each held connection and a header that says when to try again.
 */
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { ConnectionLimitBody } from '#packages/core/wire/stream.ts'
import type { StreamConnection } from './StreamConnection.ts'

const RETRY_AFTER_SECONDS = 30

/** Lists the streams that hold the places, so that the user can tell which window to close. */
export function refuseStream(held: StreamConnection[], limit: number, nowMs: number): Response {
  const body: ConnectionLimitBody = {
    error: 'sse_connection_limit',
    message: `An account may have ${limit} live connections at once.`,
    active: held.length,
    limit,
    connections: held.map(({ id, client, connectedAtMs }) => {
      // A clock set back would make the age negative, so it stops at 0. An age of 65,000 ms reads
      // as 1m5s.
      const connectedForMs = Math.max(0, nowMs - connectedAtMs)
      return {
        connectionId: id,
        client: client.surface,
        clientIp: '127.0.0.1',
        userAgent: client.userAgent,
        connectedAtMs,
        connectedFor: `${Math.floor(connectedForMs / MINUTE_MS)}m${Math.floor((connectedForMs % MINUTE_MS) / 1000)}s`,
        connectedForMs,
      }
    }),
  }
  return Response.json(body, { status: 429, headers: { 'Retry-After': String(RETRY_AFTER_SECONDS) } })
}
