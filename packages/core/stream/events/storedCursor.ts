import { readStored, writeStored, type KeyValueStore } from '#packages/core/stream/streamClient.ts'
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
  const since = Number(readStored(store, key))
  return { since: isWhole(since) ? since : 0, epoch: readStored(store, `${key}:epoch`) || null }
}

export function storeCursor(
  store: KeyValueStore | undefined,
  namespace: string | undefined,
  { since, epoch }: EventsCursor,
): void {
  const key = cursorKeyOf(namespace)
  writeStored(store, key, String(since))
  writeStored(store, `${key}:epoch`, epoch)
}

function cursorKeyOf(namespace: string | undefined): string {
  return `${CURSOR_KEY_PREFIX}:${eventsNamespaceOf(namespace)}`
}
