import { InvalidField } from '#local-services/http/Refusal.ts'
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

/** Else an account could store millions of empty documents, and counting them would hold up everybody. */
const MIN_COUNTED_BYTES = 2 ** 10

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

  /** Returns the documents in the order in which they were first written. */
  list<Body>(kind: string): Doc<Body>[] {
    const sql = 'SELECT key, rev, at, body FROM docs WHERE owner = ? AND kind = ? AND NOT gone ORDER BY rowid'
    return this.database.all<Row>(sql, this.owner, kind).map((row) => toDoc(row))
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

  /** The bytes that the documents of a kind take on the disk, where a small one takes as much as one of 1 KiB. */
  bytesOf(kind: string): number {
    const sql = `SELECT total(max(${MIN_COUNTED_BYTES}, octet_length(key) + octet_length(body))) AS bytes
      FROM docs WHERE owner = ? AND kind = ?`
    return this.database.get<{ bytes: number }>(sql, this.owner, kind)!.bytes
  }

  /** In the order of `list`, for documents that are too many or too large to read in one turn. */
  keys(kind: string): string[] {
    const sql = 'SELECT key FROM docs WHERE owner = ? AND kind = ? AND NOT gone ORDER BY rowid'
    return this.database.all<{ key: string }>(sql, this.owner, kind).map(({ key }) => key)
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

  put<Body>(kind: string, key: string, body: Body): Doc<Body> {
    return { ...this.putText(kind, key, JSON.stringify(body)), body }
  }

  /** Takes the body's JSON text, in UTF-8 if it is a buffer, and stores it as it is. */
  putText(kind: string, key: string, json: string | Buffer): Omit<Doc<never>, 'body'> {
    // The driver would read such a key back cut off at the NUL.
    if (key.includes('\0')) throw new InvalidField('key', 'must not hold a NUL character')
    const { database, owner } = this
    const at = this.now()
    const old = database.get<{ rev: number }>(`SELECT rev FROM docs WHERE ${ONE}`, owner, kind, key)
    const rev = Math.max(at, (old?.rev ?? 0) + 1)
    const sql = `INSERT INTO docs VALUES (?, ?, ?, ?, ?, 0, CAST(? AS TEXT))
      ON CONFLICT DO UPDATE SET rev = excluded.rev, at = excluded.at, gone = 0, body = excluded.body`
    database.run(sql, owner, kind, key, rev, at, json)
    return { key, rev, at }
  }

  /** Returns whether there was such a document. Its row stays, so that a revision is never used twice for a key. */
  remove(kind: string, key: string): boolean {
    const sql = `UPDATE docs SET gone = 1, body = 'null', rev = max(?, rev + 1), at = ? WHERE ${ONE} AND NOT gone`
    const at = this.now()
    return this.database.run(sql, at, at, this.owner, kind, key) > 0
  }

  /** Erases all but the `count` documents of a kind that were added last. */
  keepNewest(kind: string, count: number): void {
    const sql = `DELETE FROM docs WHERE rowid IN
      (SELECT rowid FROM docs WHERE owner = ? AND kind = ? ORDER BY rowid DESC LIMIT -1 OFFSET ?)`
    this.database.run(sql, this.owner, kind, count)
  }
}

function toDoc<Body>({ key, rev, at, body }: Row): Doc<Body> {
  return { key, rev, at, body: JSON.parse(body) as Body }
}
