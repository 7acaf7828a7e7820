import { accessSync, closeSync, constants, existsSync, openSync } from 'node:fs'
import Libsql from 'libsql'
import { createLogger } from '#packages/core/logging/createLogger.ts'

/**
 * The driver ends the whole process on a boolean or an undefined, so the types keep them out. It does so, too, on text
 * that is no UTF-8, which `json_extract` makes of half an emoji: select the body, and read its texts here.
 */
type Value = string | number | null | Buffer

/** How long to wait for another process that writes to the same file, such as a service that is still ending. */
const BUSY_TIMEOUT_MS = 2000
const IN_MEMORY = ':memory:'
const DISK_FULL_CODES = new Set<unknown>(['SQLITE_FULL', 'SQLITE_IOERR_SHMSIZE', 'ENOSPC', 'EDQUOT'])
/** The driver has no name for the last one, a folder that takes no new file. */
const REFUSAL_CODES = new Set<unknown>([
  'EACCES',
  'EPERM',
  'EROFS',
  'SQLITE_CANTOPEN',
  'SQLITE_READONLY',
  'UNKNOWN_SQLITE_ERROR_1544',
])
const DAMAGE_CODES = new Set<unknown>(['SQLITE_CORRUPT', 'SQLITE_NOTADB'])

/**
 * The version of the tables below, which each file bears. A change that older services could not live with raises it,
 * and brings a step that changes the older files. A new table, or a new kind of document, needs neither.
 */
const TABLES_VERSION = 1

const SCHEMA = `
  CREATE TABLE IF NOT EXISTS users (
    id TEXT PRIMARY KEY, username TEXT NOT NULL, usernameKey TEXT NOT NULL UNIQUE, name TEXT, email TEXT UNIQUE,
    phone TEXT UNIQUE, passwordHash TEXT, avatar TEXT, createdAt INTEGER NOT NULL);
  CREATE TABLE IF NOT EXISTS identities (
    provider TEXT NOT NULL, subject TEXT NOT NULL, userId TEXT NOT NULL,
    PRIMARY KEY (provider, subject), UNIQUE (provider, userId));
  CREATE TABLE IF NOT EXISTS sessions (
    id TEXT PRIMARY KEY, userId TEXT NOT NULL, mode TEXT NOT NULL, secretHash TEXT NOT NULL, previousHash TEXT,
    generation INTEGER NOT NULL, expiresAt INTEGER NOT NULL, endedBy TEXT);
  CREATE TABLE IF NOT EXISTS secrets (
    kind TEXT NOT NULL, key TEXT NOT NULL, hash TEXT, owner TEXT, expiresAt INTEGER NOT NULL, tries INTEGER NOT NULL,
    PRIMARY KEY (kind, key));
  CREATE TABLE IF NOT EXISTS docs (
    owner TEXT NOT NULL, kind TEXT NOT NULL, key TEXT NOT NULL, rev INTEGER NOT NULL, at INTEGER NOT NULL,
    gone INTEGER NOT NULL, body TEXT NOT NULL, PRIMARY KEY (owner, kind, key));
  CREATE TABLE IF NOT EXISTS countedBytes (owner TEXT PRIMARY KEY, bytes INTEGER NOT NULL);
  CREATE TABLE IF NOT EXISTS sealedSecrets (handle TEXT PRIMARY KEY, owner TEXT NOT NULL, sealed TEXT NOT NULL);
  CREATE TABLE IF NOT EXISTS events (
    seq INTEGER PRIMARY KEY AUTOINCREMENT, owner TEXT NOT NULL, type TEXT NOT NULL, payload TEXT NOT NULL,
    at INTEGER NOT NULL);
  CREATE INDEX IF NOT EXISTS eventsOfOwner ON events (owner, seq);`

const log = createLogger('Database')

/**
 * The service's one SQLite file. Every call is synchronous, so nothing else can run inside a transaction, and a
 * transaction is on disk when it returns.
 */
export class Database {
  private readonly connection: Libsql.Database
  private readonly statements = new Map<string, Libsql.Statement<unknown[]>>()
  /** What to run once the open transaction is on disk. Undefined outside a transaction. */
  private whenCommitted: (() => void)[] | undefined

  constructor(private readonly file: string) {
    if (file !== IN_MEMORY) prepareFile(file)
    this.connection = new Libsql(file, { timeout: BUSY_TIMEOUT_MS })
    try {
      this.get('PRAGMA journal_mode = WAL')
      this.connection.exec('PRAGMA synchronous = FULL')
      this.transaction(() => this.prepareTables())
    } catch (error) {
      this.connection.close()
      throw error
    }
  }

  /** The driver adds a `_metadata` field to the row, so never spread it into a reply. */
  get<Row>(sql: string, ...values: Value[]): Row | undefined {
    return this.use(sql, (statement) => statement.get(values)) as Row | undefined
  }

  all<Row>(sql: string, ...values: Value[]): Row[] {
    return this.use(sql, (statement) => statement.all(values)) as Row[]
  }

  /** Returns the number of rows changed. */
  run(sql: string, ...values: Value[]): number {
    return this.use(sql, (statement) => statement.run(values)).changes
  }

  /** Adds what a feature needs beside the tables, such as an index over its documents. */
  define(sql: string): void {
    this.connection.exec(sql)
  }

  /** Undoes all of `work` when it throws. Inside another transaction, the work becomes part of that one. */
  transaction<Result>(work: () => Result): Result {
    if (this.whenCommitted) return work()
    const callbacks: (() => void)[] = []
    let result: Result
    this.run('BEGIN IMMEDIATE')
    try {
      this.whenCommitted = callbacks
      result = work()
      if (result instanceof Promise) throw new Error('A transaction cannot wait.')
      this.run('COMMIT')
    } catch (error) {
      // After a full disk SQLite has rolled back by itself, and a second rollback would hide that error.
      if (this.connection.inTransaction) this.run('ROLLBACK')
      throw error
    } finally {
      this.whenCommitted = undefined
    }
    callbacks.forEach(runGuarded)
    return result
  }

  /** For effects that cannot be undone, such as telling a client. They are dropped when the transaction fails. */
  afterCommit(callback: () => void): void {
    if (this.whenCommitted) this.whenCommitted.push(callback)
    else runGuarded(callback)
  }

  /** Leaves everything in the one file. The driver alone would leave the newest part in the log beside it. */
  dispose(): void {
    try {
      this.get('PRAGMA wal_checkpoint(TRUNCATE)')
    } catch (error) {
      log.warn(`${this.file}-wal keeps what could not be written into ${this.file}`, error)
    }
    this.statements.clear()
    this.connection.close()
  }

  private prepareTables(): void {
    const { user_version: version } = this.get<{ user_version: number }>('PRAGMA user_version')!
    if (version > TABLES_VERSION) {
      throw new Error(
        `${this.file} was written by a newer version of Kestrune. Update the project folder, or set KESTRUNE_DATA_DIR to another folder.`,
      )
    }
    this.connection.exec(SCHEMA)
    // Files from before the first version bear a 0, and have the same tables.
    if (version < TABLES_VERSION) this.connection.exec(`PRAGMA user_version = ${TABLES_VERSION}`)
  }

  private use<Result>(sql: string, run: (statement: Libsql.Statement<unknown[]>) => Result): Result {
    try {
      return run(this.prepare(sql))
    } catch (error) {
      if (!hasCode(error, DAMAGE_CODES)) throw error
      throw new Error(
        `${this.file} is damaged. Stop the services, and put a copy of the whole data folder in its place. Without a copy, move the folder away to begin anew.`,
        { cause: error },
      )
    }
  }

  private prepare(sql: string): Libsql.Statement<unknown[]> {
    if (!this.connection.open) throw new Error('The database is closed.')
    if (!this.statements.has(sql)) this.statements.set(sql, this.connection.prepare(sql))
    return this.statements.get(sql)!
  }
}

/** Whether a write of the database, or of any other file, failed for want of room. */
export function isDiskFull(error: unknown): boolean {
  return hasCode(error, DISK_FULL_CODES)
}

/** Whether the system has refused the user who runs the services. */
export function isRefused(error: unknown): boolean {
  return hasCode(error, REFUSAL_CODES)
}

function hasCode(error: unknown, codes: Set<unknown>): boolean {
  return error instanceof Error && 'code' in error && codes.has(error.code)
}

/** The change is stored by now, so a failing effect must not make its request look failed. */
function runGuarded(callback: () => void): void {
  try {
    callback()
  } catch (error) {
    log.error('A step after a commit failed', error)
  }
}

/** A start on existing data writes nothing that must succeed, so that nobody would hear of a file that can't be changed. */
export function prepareFile(file: string): void {
  // The log beside it takes over its mode.
  if (existsSync(file)) accessSync(file, constants.W_OK)
  else closeSync(openSync(file, 'wx', 0o600))
}
