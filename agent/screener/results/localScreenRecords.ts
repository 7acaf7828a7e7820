// The screens that the user has run in each conversation. Their results are read anew after a reload.
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  isFilledText,
  isFlag,
  isText,
  nullable,
  optionalOf,
  recordOf,
  type Guard,
} from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { listOf } from '#packages/core/records/readFields.ts'
import type { ScreenSpec } from '#packages/core/screen/ScreenSpec.ts'
import type { NamespaceContext } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { lockAcrossTabs } from '#state/persistence/lockAcrossTabs.ts'
import { readTabJson, writeTabJson } from '#state/persistence/storedJson.ts'

export interface LocalScreenRecord {
  id: string
  spec: ScreenSpec
  specHash: string
  /** YYYY-MM-DD */
  tradeDate: string
  createdAt: number
  /** The turn below which it stands; null above the first. */
  afterTurnId: string | null
  /** The conditions have changed since the first run. */
  edited?: boolean
}

const STORE_KEY = 'agent-screen-results'
const MAX_RECORDS = 20
/** The service keeps conversations for long, and their searches lie nowhere else. */
const MAX_CONVERSATIONS = 500
/** A conversation that the service doesn't know yet. Each tab has its own. */
export const NEW_CONVERSATION = 'new'
const NEW_KEY = `${STORE_KEY}/new`

/** Each reads what the one before has written. */
const changes = new SerialQueue()

export const isLocalScreenRecord: Guard<LocalScreenRecord> = recordOf({
  id: isFilledText,
  spec: (value): value is ScreenSpec => isPlainRecord(value),
  specHash: isText,
  tradeDate: (value): value is string => isText(value) && /^\d{4}-\d\d-\d\d$/.test(value),
  createdAt: isFiniteNumber,
  afterTurnId: nullable(isText),
  edited: optionalOf(isFlag),
})

/** Waits for what is still being stored. */
export function loadLocalScreenResults(slot: string): Promise<LocalScreenRecord[]> {
  return changes.run(async () =>
    readRecords(slot === NEW_CONVERSATION ? readTabJson(NEW_KEY) : (await loadAll())[slot]),
  )
}

/**
 * Puts the records in the place of those before. Screens that another tab has run in the same conversation stay. It
 * keeps the newest, and makes room by forgetting the conversations whose last screen is the oldest.
 */
export function saveLocalScreenResults(
  slot: string,
  records: readonly LocalScreenRecord[],
  before: readonly LocalScreenRecord[] = [],
): Promise<void> {
  const context = persistenceManager.captureNamespaceContext()
  return changes.run(async () => {
    if (slot === NEW_CONVERSATION) writeTabJson(NEW_KEY, records.slice(-MAX_RECORDS))
    else await store(slot, records, before, context)
  })
}

/** The tab's new conversation has got its id. */
export function moveLocalScreenResults(slot: string): Promise<void> {
  const context = persistenceManager.captureNamespaceContext()
  return changes.run(async () => {
    const records = readRecords(readTabJson(NEW_KEY))
    if (records.length > 0 && (await store(slot, records, [], context))) writeTabJson(NEW_KEY, [])
  })
}

/** Resolves to whether the records are stored. */
async function store(
  slot: string,
  records: readonly LocalScreenRecord[],
  before: readonly LocalScreenRecord[],
  context: NamespaceContext,
): Promise<boolean> {
  const own = new Set([...records, ...before].map(({ id }) => id))
  try {
    await lockAcrossTabs(STORE_KEY, async () => {
      const { [slot]: stored, ...rest } = await loadAll(context)
      const foreign = readRecords(stored).filter(({ id }) => !own.has(id))
      const kept = [...foreign, ...records].toSorted((a, b) => a.createdAt - b.createdAt).slice(-MAX_RECORDS)
      const others = Object.entries(rest)
      const oldestFirst = others.toSorted(([, a], [, b]) => latestOf(a) - latestOf(b)).map(([name]) => name)
      const dropped = kept.length > 0 ? oldestFirst.slice(0, Math.max(0, others.length + 1 - MAX_CONVERSATIONS)) : []
      const forgotten = Object.fromEntries(dropped.map((name) => [name, undefined]))
      const entry = kept.length > 0 ? kept : undefined
      const options = { context, throwOnError: true }
      await persistenceManager.persistEntries(STORE_KEY, { ...forgotten, [slot]: entry }, options)
    })
    return true
  } catch {
    return false
  }
}

async function loadAll(context?: NamespaceContext): Promise<Record<string, unknown>> {
  const stored = await persistenceManager.load(STORE_KEY, { context })
  return isPlainRecord(stored) ? stored : {}
}

function readRecords(stored: unknown): LocalScreenRecord[] {
  return listOf(stored).filter(isLocalScreenRecord)
}

function latestOf(stored: unknown): number {
  return Math.max(0, ...readRecords(stored).map(({ createdAt }) => createdAt))
}
