/*
 * Keeps the received position of the event log in a key-value store, as two entries per namespace:
 * the number under the cursor key, and the epoch under the same key with `:epoch` added.
 */
import type { KeyValueStore } from '#packages/core/stream/streamClient.ts'
import { isWhole } from '#packages/core/wire/contract.ts'

const CURSOR_KEY_PREFIX = 'kestrune.operations.events.since'
const ANONYMOUS_NAMESPACE = '__anon__'

/** How far the service's event log has been received. Numbers of different epochs say nothing about each other. */
export interface EventsCursor {
  /** 0 means "from now". */
  since: number
  epoch: string | null
}

export function eventsNamespaceOf(namespace: string | undefined): string {
  return namespace?.trim() || ANONYMOUS_NAMESPACE
}

export function loadCursor(store: KeyValueStore | undefined, namespace: string | undefined): EventsCursor {
  const key = cursorKeyOf(namespace)
  // No store gives NaN, which like other unusable text is read as 0.
  const since = Number(store?.get(key))
  return { since: isWhole(since) ? since : 0, epoch: store?.get(`${key}:epoch`) || null }
}

export function storeCursor(
  store: KeyValueStore | undefined,
  namespace: string | undefined,
  { since, epoch }: EventsCursor,
): void {
  const key = cursorKeyOf(namespace)
  store?.set(key, String(since))
  // An epoch left from an earlier cursor would be paired with the new number on the next load, so
  // it is removed.
  if (epoch) store?.set(`${key}:epoch`, epoch)
  else store?.remove(`${key}:epoch`)
}

function cursorKeyOf(namespace: string | undefined): string {
  return `${CURSOR_KEY_PREFIX}:${eventsNamespaceOf(namespace)}`
}
