import { randomUUID } from 'node:crypto'
import type { Database } from '#local-services/operations/storage/Database.ts'
import { Documents, SERVICE_OWNER } from '#local-services/operations/storage/Documents.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'

const KEPT_MS = 30 * DAY_MS
const MAX_PAYLOAD_LENGTH = 32_000
const MAX_PAYLOAD_DEPTH = 4
/** The desktop drops an event that holds one of these keys, or one that is nested deeply. */
const CREDENTIAL_KEY = /^(?:authorization|accessToken|refreshToken|password|cookie|wsTicket|dataTicket)$/i

interface StoredEvent {
  seq: number
  type: string
  /** The payload as JSON text. */
  payload: string
}

/**
 * The business events of all accounts, numbered in one rising sequence that never uses a number twice. Listeners only
 * learn that an account has news and then read on from their own cursor, so they can neither miss nor repeat an event.
 */
export class EventLog {
  /** Names this database. A cursor from another epoch means nothing here. */
  readonly epoch: string
  private readonly listeners = new Set<(account: string) => void>()

  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {
    const docs = new Documents(database, SERVICE_OWNER, now)
    this.epoch = docs.get<string>('eventLog', 'epoch')?.body ?? database.transaction(() => this.begin(docs))
  }

  /** The number of the last event of any account, even when that event has been deleted. */
  get newest(): number {
    return this.database.get<{ seq: number }>("SELECT seq FROM sqlite_sequence WHERE name = 'events'")!.seq
  }

  /** Inside a transaction, the event goes out when that commits, and not at all when it fails. */
  publish(account: string, type: string, payload: unknown): void {
    const text = JSON.stringify(payload ?? null)
    if (type === 'force_logout') throw new Error('A stored "force_logout" would hit the next sign-in too.')
    if (text.length > MAX_PAYLOAD_LENGTH || !isFitToSend(payload, MAX_PAYLOAD_DEPTH)) {
      throw new Error(`The payload of "${type}" is too long, too deep, or holds a key that names a credential.`)
    }
    this.database.run('INSERT INTO events VALUES (NULL, ?, ?, ?, ?)', account, type, text, this.now())
    for (const listener of this.listeners) this.database.afterCommit(() => listener(account))
  }

  onPublished(listener: (account: string) => void): Release {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  readAfter(account: string, after: number, limit: number): StoredEvent[] {
    const sql = 'SELECT seq, type, payload FROM events WHERE owner = ? AND seq > ? ORDER BY seq LIMIT ?'
    return this.database.all(sql, account, after, limit)
  }

  hasDeletedAfter(after: number): boolean {
    const { oldest } = this.database.get<{ oldest: number | null }>('SELECT min(seq) AS oldest FROM events')!
    return after + 1 < (oldest ?? this.newest + 1)
  }

  /** Deletes only from the front, even when the clock has jumped, because `hasDeletedAfter` looks only there. */
  deleteExpired(): void {
    const sql = 'DELETE FROM events WHERE seq < ifnull((SELECT min(seq) FROM events WHERE at >= ?), ?)'
    this.database.run(sql, this.now() - KEPT_MS, this.newest + 1)
  }

  /** An empty log stands at 1, because a cursor of 0 means "from now" and would skip what happens during a reconnect. */
  private begin(docs: Documents): string {
    this.database.run("INSERT INTO sqlite_sequence VALUES ('events', 1)")
    return docs.put('eventLog', 'epoch', randomUUID()).body
  }
}

function isFitToSend(value: unknown, levelsLeft: number): boolean {
  if (!isRecord(value)) return true
  return (
    levelsLeft > 0 &&
    Object.entries(value).every(([key, member]) => !CREDENTIAL_KEY.test(key) && isFitToSend(member, levelsLeft - 1))
  )
}
