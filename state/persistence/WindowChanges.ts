import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { asStringList, fieldsOf } from '#packages/core/records/readFields.ts'
import { CHART_CONTENT_KEYS, VIEW_STORE_KEYS } from '#packages/core/storage/storeKeys.ts'
import { MADE_LIST_KEYS } from '#packages/core/storage/madeLists.ts'
import { asJsonRecord, type RecordChanges } from './recordChanges.ts'
import { isQuotaFailure, KEY_PREFIX, type PageEntries } from './adapters/PageEntries.ts'
import { StorageFullError } from './adapters/WebStorage.ts'

const ENTRY_PREFIX = `${KEY_PREFIX}window-change:`

/** What a chart window shows is its own, and the desktop host keeps that for it. What people have made belongs to all. */
export const KEYS_OF_CHART_WINDOW: ReadonlySet<string> = new Set(
  [...VIEW_STORE_KEYS, ...CHART_CONTENT_KEYS].filter((key) => !MADE_LIST_KEYS.has(key)),
)

/** Of a record that belongs to all, these fields are the window's own in the same way. */
const FIELDS_OF_CHART_WINDOW: Readonly<Record<string, readonly string[]>> = {
  chartSettings: ['showVolume'],
  'indicator-templates-storage': ['activeTemplateId'],
}

const log = createLogger('WindowChanges')

export interface WindowChange {
  namespace: string
  key: string
  /** Absent when the key is removed. */
  value?: unknown
  /** In place of a value: the entries of a record that change. */
  changes?: RecordChanges
  intent?: string
  /** The entries of the key's lists that the window has seen, as `namesOfEntries` names them. */
  seen: readonly string[]
}

/** Returns the record as it is for a window that keeps its own fields. The record comes from another window. */
export function withOwnFields<Value>(key: string, value: Value, own: unknown): Value {
  const names = FIELDS_OF_CHART_WINDOW[key]
  if (!names || !isPlainRecord(value)) return value
  // A store that is kept whole has its fields one level deeper.
  if (isPlainRecord(value['state']))
    return { ...value, state: withOwnFields(key, value['state'], fieldsOf(own)['state']) }
  const isOwn = ([name]: [string, unknown]) => names.includes(name)
  const shared = Object.entries(value).filter((entry) => !isOwn(entry))
  return Object.fromEntries([...shared, ...Object.entries(fieldsOf(own)).filter(isOwn)]) as Value
}

/**
 * The way of a chart window's changes to the main window, which stores them. Each waits in an entry of the key-value
 * store that both share, so it outlasts the window that sent it, and a reload of the main one. The main window removes
 * the entry once the change is stored, or replaces it by the reason why it can't be.
 */
export class WindowChanges {
  private readonly waiting = new Map<string, { key: string; resolve(): void; reject(error: Error): void }>()
  private lastNumber = 0

  /** It lives as long as the page's entries. */
  constructor(private readonly entries: PageEntries) {
    entries.onChangeElsewhere((name, text) => this.hearAnswer(name, text))
  }

  /** In a chart window. The change is on its way when this returns, and stored when the promise resolves. */
  send(change: WindowChange): Promise<void> {
    if (KEYS_OF_CHART_WINDOW.has(change.key)) return Promise.resolve()
    const order = `${Date.now()}-${String(++this.lastNumber).padStart(6, '0')}`
    const name = `${ENTRY_PREFIX}${order}-${crypto.randomUUID()}`
    const text = JSON.stringify({ ...change, changes: change.changes && asJsonRecord(change.changes) })
    try {
      this.entries.set(name, text)
    } catch (error) {
      if (!isQuotaFailure(error)) throw error
      throw new StorageFullError(`No room to send the change of "${change.key}"`, { cause: error })
    }
    return new Promise((resolve, reject) => this.waiting.set(name, { key: change.key, resolve, reject }))
  }

  /** Whether the main window has yet to store a change of this key that was made here. */
  isSending(key: string): boolean {
    return [...this.waiting.values()].some((change) => change.key === key)
  }

  /** In the main window: stores the changes one after the other, beginning with those that were left waiting. */
  receive(store: (change: WindowChange) => Promise<void>): Release {
    const queue = new SerialQueue()
    const take = async (name: string) => {
      const change = readChange(this.entries.get(name))
      // A window that has closed can't take its answer away.
      if (!change) return this.entries.remove(name)
      try {
        await store(change)
        this.entries.remove(name)
      } catch (error) {
        log.warn(`The change of "${change.key}" in a chart window could not be stored.`, error)
        this.entries.set(name, JSON.stringify({ failure: messageOf(error) }))
      }
    }
    const left = this.entries.names().filter((name) => name.startsWith(ENTRY_PREFIX))
    for (const name of left.sort()) void queue.run(() => take(name))
    return this.entries.onChangeElsewhere((name, text) => {
      if (name.startsWith(ENTRY_PREFIX) && text !== null) void queue.run(() => take(name))
    })
  }

  private hearAnswer(name: string, text: string | null): void {
    const sender = this.waiting.get(name)
    if (!sender) return
    this.waiting.delete(name)
    if (text === null) return sender.resolve()
    this.entries.remove(name)
    sender.reject(new Error(String(fieldsOf(parseJson(text))['failure'])))
  }
}

function readChange(text: string | null): WindowChange | undefined {
  const { namespace, key, value, changes, intent, seen } = fieldsOf(parseJson(text ?? ''))
  if (typeof namespace !== 'string' || typeof key !== 'string') return undefined
  return {
    namespace,
    key,
    value,
    ...(isPlainRecord(changes) && { changes }),
    ...(typeof intent === 'string' && { intent }),
    seen: asStringList(seen),
  }
}
