import { InvalidField } from '#local-services/http/Refusal.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Database } from './Database.ts'

/** The owner of what belongs to the service itself. A user's id is a UUID, so no user has this one. */
export const SERVICE_OWNER = 'service'

interface Doc<Body> {
  key: string
  /** Grows with each write, and is never below the time of that write in milliseconds. */
  rev: number
  /** The time of the last write. */
  at: number
  body: Body
}

type Row = Doc<string>

/** A document as it is stored. */
export interface DocText {
  key: string
  rev: number
  at: number
  /** The body's JSON text in UTF-8. */
  json: Buffer
}

const GIB = 2 ** 30
/** What the documents of an account may take in all, besides those of the kinds below. */
const MAX_BYTES_OF_ACCOUNT = 2 * GIB
/** More than any single write needs, so an account that was refused one has less than this left. */
const LITTLE_ROOM_BYTES = 4 * 2 ** 20

/**
 * These kinds have a bound of their own, and the budget leaves them alone. An account that has reached it still syncs its
 * workspace, gets its alerts, and can make room: the service notes down what was deleted, and which write was answered.
 */
const BOUNDED_KINDS = new Set([
  'account',
  'agentPreferences',
  'agentStop',
  'alertHit',
  'answeredRequest',
  'consent',
  'deletedScript',
  'drawings',
  'notice',
  'reviewAnswer',
  'reviewEarlyDeletion',
  'reviewSeries',
  'script',
  'scriptOrigin',
  'scriptVersions',
  'store',
  'watchlist',
  'wechatLink',
])

/**
 * What a document counts for. Else an account could store millions of empty ones, and counting them would hold up
 * everybody. The steps leave room for a mark, such as the time of a deletion. Of a removed document only the row is left.
 */
const COUNTED_BYTES = `CASE WHEN gone THEN 128 ELSE (octet_length(key) + octet_length(body) + 1023) / 1024 * 1024 END`

const ONE = 'owner = ? AND kind = ? AND key = ?'

/**
 * The JSON documents of one owner, by kind and key. A feature stores its records under a kind of its own and needs no
 * table. A route receives the store of the signed-in user, so it cannot reach anybody else's by mistake.
 */
export class Documents {
  constructor(
    private readonly database: Database,
    private readonly owner: string,
    private readonly now: () => number,
  ) {}

  get<Body>(kind: string, key: string): Doc<Body> | undefined {
    const sql = `SELECT key, rev, at, body FROM docs WHERE ${ONE} AND NOT gone`
    const row = this.database.get<Row>(sql, this.owner, kind, key)
    return row && toDoc(row)
  }

  /**
   * Returns the documents in the order in which they were first written. Only for kinds of which there are few: parsing
   * thousands holds up everybody.
   */
  list<Body>(kind: string): Doc<Body>[] {
    const sql = 'SELECT key, rev, at, body FROM docs WHERE owner = ? AND kind = ? AND NOT gone ORDER BY rowid'
    return this.database.all<Row>(sql, this.owner, kind).map((row) => toDoc(row))
  }

  /**
   * The bodies in the order of `list`, each read when its turn comes. For kinds of which there may be any number: together
   * with `Turns`, it neither holds anybody up nor fills the memory.
   */
  *each<Body>(kind: string): Generator<Body, void> {
    for (const key of this.keys(kind)) {
      const doc = this.get<Body>(kind, key)
      if (doc) yield doc.body
    }
  }

  /** The bodies that were first written last, the newest first. */
  newest<Body>(kind: string, count: number): Body[] {
    // The inner query finds them without reading the others' bodies.
    const sql = `SELECT body FROM docs WHERE rowid IN
      (SELECT rowid FROM docs WHERE owner = ? AND kind = ? AND NOT gone ORDER BY rowid DESC LIMIT ?) ORDER BY rowid DESC`
    return this.database.all<Row>(sql, this.owner, kind, count).map(({ body }) => JSON.parse(body) as Body)
  }

  /** For a reply that passes documents on unparsed, which takes a large one a tenth of the time of `get`. */
  getText(kind: string, key: string): DocText | undefined {
    const sql = `SELECT key, rev, at, CAST(body AS BLOB) AS json FROM docs WHERE ${ONE} AND NOT gone`
    return this.database.get<DocText>(sql, this.owner, kind, key)
  }

  /** Whether a document's text is no JSON, which is found out here much faster than by parsing it. */
  isDamaged(kind: string, key: string): boolean {
    const sql = `SELECT json_valid(body) AS isValid FROM docs WHERE ${ONE}`
    return this.database.get<{ isValid: number }>(sql, this.owner, kind, key)?.isValid === 0
  }

  /** Undefined when there is no such document. */
  revisionOf(kind: string, key: string): number | undefined {
    const sql = `SELECT rev FROM docs WHERE ${ONE} AND NOT gone`
    return this.database.get<{ rev: number }>(sql, this.owner, kind, key)?.rev
  }

  /** The bytes that the documents of a kind take on the disk. */
  bytesOf(kind: string): number {
    const sql = `SELECT total(${COUNTED_BYTES}) AS bytes FROM docs WHERE owner = ? AND kind = ?`
    return this.database.get<{ bytes: number }>(sql, this.owner, kind)!.bytes
  }

  /**
   * Refuses what leaves the account larger than before and above its budget. Call it inside a transaction, which the
   * refusal undoes.
   */
  withinBudget<Result>(write: () => Result): Result {
    const bytesBefore = this.countedBytes()
    const result = write()
    if (this.countedBytes() <= Math.max(bytesBefore, MAX_BYTES_OF_ACCOUNT)) return result
    throw new Failure('STORAGE_LIMIT_REACHED', { details: { limitGiB: MAX_BYTES_OF_ACCOUNT / GIB } })
  }

  /** Whether the budget is all but used up. Then a feature gives up the past versions of what the user writes. */
  get isFull(): boolean {
    return this.countedBytes() > MAX_BYTES_OF_ACCOUNT - LITTLE_ROOM_BYTES
  }

  /** In the order of `list`, for documents that are too many or too large to read in one turn. */
  keys(kind: string): string[] {
    const sql = 'SELECT key FROM docs WHERE owner = ? AND kind = ? AND NOT gone ORDER BY rowid'
    return this.database.all<{ key: string }>(sql, this.owner, kind).map(({ key }) => key)
  }

  /** Whether a document of this kind holds the text, such as the random name of an image. */
  isNamed(kind: string, text: string): boolean {
    const sql = 'SELECT 1 FROM docs WHERE owner = ? AND kind = ? AND NOT gone AND instr(body, ?) LIMIT 1'
    return this.database.get(sql, this.owner, kind, text) !== undefined
  }

  /** Whether a document of this kind fulfils an SQL condition on its `body`. None is parsed here. */
  isAny(kind: string, condition: string): boolean {
    const sql = `SELECT 1 FROM docs WHERE owner = ? AND kind = ? AND NOT gone AND json_valid(body) AND ${condition} LIMIT 1`
    return this.database.get(sql, this.owner, kind) !== undefined
  }

  /** Lists every document of the owner without reading any. */
  keysByKind(): Map<string, string[]> {
    const sql = 'SELECT kind, key FROM docs WHERE owner = ? AND NOT gone ORDER BY rowid'
    const keys = new Map<string, string[]>()
    for (const { kind, key } of this.database.all<{ kind: string; key: string }>(sql, this.owner)) {
      if (!keys.has(kind)) keys.set(kind, [])
      keys.get(kind)!.push(key)
    }
    return keys
  }

  /** The kinds in which there is a document with this key. */
  kindsWith(key: string): string[] {
    const sql = 'SELECT kind FROM docs WHERE owner = ? AND key = ? AND NOT gone'
    return this.database.all<{ kind: string }>(sql, this.owner, key).map(({ kind }) => kind)
  }

  put<Body>(kind: string, key: string, body: Body): Doc<Body> {
    return { ...this.putText(kind, key, JSON.stringify(body)), body }
  }

  /** Takes the body's JSON text, in UTF-8 if it is a buffer, and stores it as it is. */
  putText(kind: string, key: string, json: string | Buffer): Omit<Doc<never>, 'body'> {
    // The driver would read such a key back cut off at the NUL.
    if (key.includes('\0')) throw new InvalidField('key', 'must not hold a NUL character')
    return this.counting(kind, key, () => {
      const at = this.now()
      const rev = Math.max(at, (this.lastRevisionOf(kind, key) ?? 0) + 1)
      const sql = `INSERT INTO docs VALUES (?, ?, ?, ?, ?, 0, CAST(? AS TEXT))
        ON CONFLICT DO UPDATE SET rev = excluded.rev, at = excluded.at, gone = 0, body = excluded.body`
      this.database.run(sql, this.owner, kind, key, rev, at, json)
      return { key, rev, at }
    })
  }

  /** Gives a document a new time, as if it had been written again. Returns whether there is one. */
  touch(kind: string, key: string): boolean {
    const at = this.now()
    const sql = `UPDATE docs SET rev = max(?, rev + 1), at = ? WHERE ${ONE} AND NOT gone`
    return this.database.run(sql, at, at, this.owner, kind, key) > 0
  }

  /** Returns whether there was such a document. Its row stays, so that a revision is never used twice for a key. */
  remove(kind: string, key: string): boolean {
    return this.counting(kind, key, () => {
      const sql = `UPDATE docs SET gone = 1, body = 'null', rev = max(?, rev + 1), at = ? WHERE ${ONE} AND NOT gone`
      const at = this.now()
      return this.database.run(sql, at, at, this.owner, kind, key) > 0
    })
  }

  /** Removes a document without a trace. Its key must never be used again. */
  erase(kind: string, key: string): void {
    this.eraseWhere(kind, 'key = ?', key)
  }

  /** Erases all but the `count` documents of a kind that were added last. */
  keepNewest(kind: string, count: number): void {
    const surplus = 'SELECT rowid FROM docs WHERE owner = ? AND kind = ? ORDER BY rowid DESC LIMIT -1 OFFSET ?'
    this.eraseWhere(kind, `rowid IN (${surplus})`, this.owner, kind, count)
  }

  /** Erases the documents of a kind that were added first, until the others take at most so many bytes. */
  keepNewestBytes(kind: string, maxBytes: number): void {
    if (this.bytesOf(kind) <= maxBytes) return
    const newest = `sum(${COUNTED_BYTES}) OVER (ORDER BY rowid DESC)`
    const sums = `SELECT rowid, ${newest} AS bytes FROM docs WHERE owner = ? AND kind = ?`
    this.eraseWhere(kind, `rowid IN (SELECT rowid FROM (${sums}) WHERE bytes > ?)`, this.owner, kind, maxBytes)
  }

  private eraseWhere(kind: string, condition: string, ...values: (string | number)[]): void {
    const rows = `FROM docs WHERE owner = ? AND kind = ? AND ${condition}`
    const given = [this.owner, kind, ...values]
    if (BOUNDED_KINDS.has(kind)) return void this.database.run(`DELETE ${rows}`, ...given)
    this.database.transaction(() => {
      // A DELETE that returned the sizes would read every body.
      const sql = `SELECT total(${COUNTED_BYTES}) AS bytes ${rows}`
      const { bytes } = this.database.get<{ bytes: number }>(sql, ...given)!
      this.database.run(`DELETE ${rows}`, ...given)
      this.count(-bytes)
    })
  }

  /** Also that of a removed document. */
  private lastRevisionOf(kind: string, key: string): number | undefined {
    return this.database.get<{ rev: number }>(`SELECT rev FROM docs WHERE ${ONE}`, this.owner, kind, key)?.rev
  }

  /** Writes one document, and keeps the sum for the budget. */
  private counting<Result>(kind: string, key: string, write: () => Result): Result {
    if (BOUNDED_KINDS.has(kind)) return write()
    const sql = `SELECT ${COUNTED_BYTES} AS bytes FROM docs WHERE ${ONE}`
    const measure = () => this.database.get<{ bytes: number }>(sql, this.owner, kind, key)?.bytes ?? 0
    return this.database.transaction(() => {
      const bytesBefore = measure()
      const result = write()
      this.count(measure() - bytesBefore)
      return result
    })
  }

  /** Changes nothing before `countedBytes` has first been asked. */
  private count(addedBytes: number): void {
    const sql = 'UPDATE countedBytes SET bytes = bytes + ? WHERE owner = ?'
    if (addedBytes !== 0) this.database.run(sql, addedBytes, this.owner)
  }

  /** The sum is kept beside the documents. The first call adds up those that were stored before there was one. */
  private countedBytes(): number {
    const known = this.database.get<{ bytes: number }>('SELECT bytes FROM countedBytes WHERE owner = ?', this.owner)
    if (known) return known.bytes
    const sql = `INSERT INTO countedBytes SELECT ?, total(${COUNTED_BYTES}) FROM docs
      WHERE owner = ? AND kind NOT IN (${[...BOUNDED_KINDS].map((kind) => `'${kind}'`).join()}) RETURNING bytes`
    return this.database.get<{ bytes: number }>(sql, this.owner, this.owner)!.bytes
  }
}

function toDoc<Body>({ key, rev, at, body }: Row): Doc<Body> {
  return { key, rev, at, body: JSON.parse(body) as Body }
}
