// What an error report holds, and how it is kept safe to store and to send.
import { isRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'

/** Longer texts are cut, so that one enormous message can neither fill the storage nor get its batch refused. */
const MAX_TEXT_LENGTH = 8000
const HIDDEN = '[hidden]'
/** Members whose value is a secret. */
const SECRET_NAME = /password|token|secret|authorization|cookie/i
/** Secrets inside a text: a bearer token, or a parameter of an address, such as a stack's line may quote. */
const SECRET_IN_TEXT = /(Bearer\s+|[?#&](?:handoff|\w*token|ticket|code|password)=)[^\s&"')]+/gi

export type MessageLevel = 'error' | 'warning' | 'info'
export type Breadcrumb = Record<string, unknown>
export type ReportedUser = { id: string } & Record<string, unknown>

export interface ErrorRecord {
  /** The time is in ISO 8601 format. */
  timestamp: string
  type: 'exception' | 'message'
  level: MessageLevel
  message: string
  stack?: string
  context?: Record<string, unknown>
  breadcrumbs: Breadcrumb[]
  user?: ReportedUser
  /** The namespace at the time of the capture. */
  namespace: string
  platform: string
}

/**
 * Returns a copy without secrets that can be written as JSON. A value that cannot, such as one with a cycle, gives
 * nothing: kept, it would make every later save and upload fail.
 */
export function toReportable<Value>(value: Value): Value | undefined {
  try {
    return parseJson(JSON.stringify(value, withoutSecrets)) as Value | undefined
  } catch {
    return undefined
  }
}

export function isErrorRecord(stored: unknown): stored is ErrorRecord {
  return isRecord(stored) && typeof stored['message'] === 'string'
}

/** Returns the records without those that were sent. Of two equal records of which one was sent, one stays. */
export function withoutRecords(records: ErrorRecord[], sent: ErrorRecord[]): ErrorRecord[] {
  const counts = new Map<string, number>()
  for (const identity of sent.map(identityOf)) counts.set(identity, (counts.get(identity) ?? 0) + 1)
  return records.filter((record) => {
    const identity = identityOf(record)
    const count = counts.get(identity)
    if (count) counts.set(identity, count - 1)
    return !count
  })
}

function identityOf({ timestamp, type, level, message, stack, namespace, platform }: ErrorRecord): string {
  return JSON.stringify([timestamp, type, level, message, stack, namespace, platform])
}

function withoutSecrets(name: string, value: unknown): unknown {
  if (SECRET_NAME.test(name)) return HIDDEN
  return typeof value === 'string' ? value.slice(0, MAX_TEXT_LENGTH).replaceAll(SECRET_IN_TEXT, `$1${HIDDEN}`) : value
}

/** Keeps the newest entries, up to its capacity. */
export class RingBuffer<Entry> {
  private entries: Entry[] = []

  constructor(private readonly capacity: number) {}

  get size(): number {
    return this.entries.length
  }

  push(entry: Entry): void {
    if (this.entries.push(entry) > this.capacity) this.entries.shift()
  }

  /** Returns the entries, oldest first. */
  toArray(): Entry[] {
    return [...this.entries]
  }

  replace(entries: Entry[]): void {
    this.entries = entries.slice(-this.capacity)
  }

  clear(): void {
    this.entries = []
  }
}
