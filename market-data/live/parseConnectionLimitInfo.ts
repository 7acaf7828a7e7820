import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, isJsonObject, listOf } from '#packages/core/records/readFields.ts'
import type { ConnectionLimitBody } from '#packages/core/wire/stream.ts'

export type HeldConnection = Partial<ConnectionLimitBody['connections'][number]>

/** What the connection-limit dialog shows. A field that the service left out, or filled with nonsense, is absent. */
export interface ConnectionLimitDetail {
  code?: string
  active?: number
  limit?: number
  /** The streams that hold the account's places. Never empty. */
  connections?: HeldConnection[]
}

/** Reads the `payload` of a "market:connection-limit" event, which should be a `ConnectionLimitBody`. */
export function parseConnectionLimitInfo(payload: unknown): ConnectionLimitDetail | undefined {
  if (!isJsonObject(payload)) return undefined
  const connections = listOf(payload['connections'])
    .map(toHeldConnection)
    .filter((connection) => Object.keys(connection).length > 0)
  const { error, active, limit } = payload
  return {
    ...(isFilledText(error) && { code: error }),
    ...(isFiniteNumber(active) && { active }),
    ...(isFiniteNumber(limit) && { limit }),
    ...(connections.length > 0 && { connections }),
  }
}

function toHeldConnection(value: unknown): HeldConnection {
  const { connectionId, client, clientIp, userAgent, connectedFor, connectedAtMs, connectedForMs } = fieldsOf(value)
  const texts = Object.entries({ connectionId, client, clientIp, userAgent, connectedFor })
  const numbers = Object.entries({ connectedAtMs, connectedForMs })
  return Object.fromEntries([
    ...texts.filter(([, text]) => isFilledText(text)),
    ...numbers.filter(([, number]) => isFiniteNumber(number)),
  ])
}

function isFilledText(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== ''
}
