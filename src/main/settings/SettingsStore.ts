import { closeSync, openSync, readFileSync, renameSync, rmSync, statSync, writevSync } from 'node:fs'
import { join } from 'node:path'
import { HOST_STORE_FULL } from '#packages/core/desktop/HostBridge.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'

export const MAIN_STORE_FILE_NAME = 'a-stock-brindlecove'
/**
 * A larger file would hold up every start. No change makes it larger than this, and one that is larger all the same is set
 * aside, so that the settings begin anew.
 */
const MAX_STORE_BYTES = 64 * 1024 * 1024
/** The user's settings and sealed credentials are nobody else's business. */
const FILE_MODE = 0o600
/** Systems take at most 1024 pieces in one write. */
const PIECES_A_WRITE = 1000

/** What a read returns for a key that was never stored. */
const DEFAULTS: Record<string, unknown> = { theme: 'light', windowState: null, alerts: [], closeToTray: true }

const [OPENING, SEPARATOR, CLOSING] = ['{\n', ',\n', '\n}\n'].map((text) => Buffer.from(text)) as [
  Buffer,
  Buffer,
  Buffer,
]

/**
 * The settings file of the desktop host: one JSON object, which also holds what the pages store. Every change is written
 * at once, beside the file, and then takes its place, so that a process which ends at any moment leaves a whole file.
 * A change that could not be written has not happened.
 *
 * Each entry is kept as the text that stands in the file. A small write among large values then costs little more than
 * writing the file, and nobody can change a stored value by holding on to it.
 */
export class SettingsStore {
  /** The lines of the file by their keys, such as `"uiZoom":120`. */
  private lines: ReadonlyMap<string, Buffer>

  constructor(
    private readonly path: string,
    values: Record<string, unknown> = {},
  ) {
    this.lines = new Map(Object.entries(values).map(([key, value]) => [key, toLine(key, value)]))
  }

  get(key: string): unknown {
    const line = this.lines.get(key)
    if (!line) return Object.hasOwn(DEFAULTS, key) ? structuredClone(DEFAULTS[key]) : undefined
    return JSON.parse(line.toString('utf8', Buffer.byteLength(JSON.stringify(key)) + 1))
  }

  /** Storing undefined deletes the key. */
  set(key: string, value: unknown): void {
    this.change([[key, value]])
  }

  delete(key: string): void {
    this.change([[key, undefined]])
  }

  has(key: string): boolean {
    return this.lines.has(key)
  }

  /** In the order of the file. */
  keys(): string[] {
    return [...this.lines.keys()]
  }

  /**
   * Makes several changes in one write, of which either all or none happen. Undefined deletes a key. Pages often delete
   * what is not there and store what has not changed, and neither costs a write.
   */
  change(changes: Iterable<readonly [key: string, value: unknown]>): void {
    const lines = new Map(this.lines)
    let hasChanged = false
    for (const [key, value] of changes) {
      const line = value === undefined ? undefined : toLine(key, value)
      const before = lines.get(key)
      if (line ? before?.equals(line) : !before) continue
      hasChanged = true
      if (line) lines.set(key, line)
      else lines.delete(key)
    }
    if (hasChanged) this.write(lines)
  }

  /** Afterwards every read returns its default. */
  clear(): void {
    this.write(new Map())
  }

  private write(lines: ReadonlyMap<string, Buffer>): void {
    const pieces = [OPENING]
    for (const line of lines.values()) pieces.push(line, SEPARATOR)
    if (lines.size > 0) pieces.pop()
    pieces.push(CLOSING)
    if (bytesOf(pieces) > MAX_STORE_BYTES && bytesOf(lines.values()) > bytesOf(this.lines.values()))
      throw new Error(HOST_STORE_FULL)

    const nextPath = `${this.path}.next`
    try {
      writePieces(nextPath, pieces)
      renameSync(nextPath, this.path)
    } catch (error) {
      rmSync(nextPath, { force: true })
      throw (error as NodeJS.ErrnoException).code === 'ENOSPC' ? new Error(HOST_STORE_FULL, { cause: error }) : error
    }
    this.lines = lines
  }
}

export function settingsFilePath(userDataDir: string): string {
  return join(userDataDir, `${MAIN_STORE_FILE_NAME}.json`)
}

/** Opens the settings, whatever an earlier run has left. A file that cannot be used is kept beside the new one. */
export function initStorage(userDataDir: string): SettingsStore {
  const path = settingsFilePath(userDataDir)
  quarantineBloatedStore(path)
  const store = new SettingsStore(path, readValues(path))
  // Earlier versions could store a copy of the whole file under this name.
  if (store.has('store')) store.delete('store')
  return store
}

function quarantineBloatedStore(path: string): void {
  const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0
  if (size > MAX_STORE_BYTES) setAside(path, 'bloated', 'oversized')
}

/** A file that cannot be read may be whole, so that failure is the caller's. */
function readValues(path: string): Record<string, unknown> {
  if (!statSync(path, { throwIfNoEntry: false })) return {}
  const values = parseJson(readFileSync(path, 'utf8'))
  if (isPlainRecord(values)) return values
  setAside(path, 'damaged', 'damaged')
  return {}
}

function setAside(path: string, ending: string, fault: string): void {
  const backupPath = `${path}.bak-${ending}-${Date.now()}`
  renameSync(path, backupPath)
  console.warn(`[Storage] ${fault} store quarantined: ${backupPath}`)
}

function toLine(key: string, value: unknown): Buffer {
  const json = JSON.stringify(value)
  if (json === undefined) throw new TypeError(`The value of "${key}" cannot be stored.`)
  return Buffer.from(`${JSON.stringify(key)}:${json}`)
}

function bytesOf(pieces: Iterable<Buffer>): number {
  let sum = 0
  for (const piece of pieces) sum += piece.length
  return sum
}

function writePieces(path: string, pieces: Buffer[]): void {
  const file = openSync(path, 'w', FILE_MODE)
  try {
    for (let start = 0; start < pieces.length; start += PIECES_A_WRITE) {
      const part = pieces.slice(start, start + PIECES_A_WRITE)
      const expected = bytesOf(part)
      // A disk that fills up during a write takes part of it and reports no failure.
      if (writevSync(file, part) !== expected) throw new Error(HOST_STORE_FULL)
    }
  } finally {
    closeSync(file)
  }
}
