import { createCipheriv, createDecipheriv, pbkdf2Sync, randomBytes } from 'node:crypto'
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { Shell } from '#src/main/shell/Shell.ts'

const ALGORITHM = 'aes-256-gcm'
const KEY_LENGTH = 32
const IV_LENGTH = 16
const SALT_LENGTH = 64
const PBKDF2_ITERATIONS = 100_000
/** Deriving a key takes tens of milliseconds, and the same few records are opened again and again. */
const DERIVED_KEY_CACHE_MAX = 32
/** Begins every record that the system's own store has sealed. */
const PLATFORM_PREFIX = 'ks2:'

const ENCRYPT_FAILURE = 'Failed to encrypt data'
const DECRYPT_FAILURE = 'Failed to decrypt data - data may be corrupted or tampered'

const log = createMainLogger('Encryption')

interface SealedRecord {
  encrypted: string
  iv: string
  authTag: string
  salt: string
}

/**
 * Seals short texts for the settings file, and opens them again. The system's own store for secrets does it where there
 * is one. Else a random key in the user-data folder does, which keeps the texts from whoever gets to see the settings
 * file alone. A record tells which of the two has sealed it, so both kinds open side by side.
 */
export class SecureStorage {
  readonly backend: 'platform' | 'file'
  private readonly folder: string
  private readonly safeKeyPath: string
  /** The raw key of earlier versions. */
  private readonly legacyKeyPath: string
  private readonly derivedKeyCache = new Map<string, Buffer>()
  /** Beside the system's store it is there only while records of the file key wait for their move. */
  private masterKey: Buffer | undefined

  /** Throws when the key file cannot be read or written. What it has sealed is lost only when the file is. */
  constructor(
    userDataDir: string,
    private readonly secretStore: Shell['secretStore'],
  ) {
    this.folder = join(userDataDir, '.secure')
    this.safeKeyPath = join(this.folder, 'key.safe')
    this.legacyKeyPath = join(this.folder, 'key')
    this.backend = secretStore ? 'platform' : 'file'
    this.masterKey = secretStore ? (this.readFileKey() ?? this.readLegacyFileKey()) : this.ensureKey()
  }

  encryptToString(text: string): string {
    if (!this.secretStore) return Buffer.from(JSON.stringify(this.encrypt(text))).toString('base64')
    try {
      return PLATFORM_PREFIX + this.secretStore.encrypt(text).toString('base64')
    } catch (error) {
      log.error('safeStorage encryption failed:', error)
      throw new Error(ENCRYPT_FAILURE, { cause: error })
    }
  }

  decryptFromString(record: string): string {
    if (!record.startsWith(PLATFORM_PREFIX)) return this.decrypt(JSON.parse(Buffer.from(record, 'base64').toString()))
    try {
      if (!this.secretStore) throw new Error('This system has no store for secrets.')
      return this.secretStore.decrypt(Buffer.from(record.slice(PLATFORM_PREFIX.length), 'base64'))
    } catch (error) {
      log.error('safeStorage decryption failed:', error)
      throw new Error(DECRYPT_FAILURE, { cause: error })
    }
  }

  hasFileKey(): boolean {
    return existsSync(this.safeKeyPath) || existsSync(this.legacyKeyPath)
  }

  /** For when the system's store has taken over every record. A file that stays is tried again at the next start. */
  deleteFileKey(): void {
    for (const [path, label] of [
      [this.safeKeyPath, 'safe'],
      [this.legacyKeyPath, 'legacy'],
    ] as const) {
      if (!existsSync(path)) continue
      try {
        rmSync(path)
        log.warn(`Removed local encryption key file (${label}) after platform-backend migration`)
      } catch (error) {
        log.error(`Failed to remove local encryption key file (${label}):`, messageOf(error))
      }
    }
    this.masterKey = undefined
    this.derivedKeyCache.clear()
  }

  private encrypt(text: string): SealedRecord {
    try {
      const salt = randomBytes(SALT_LENGTH)
      const iv = randomBytes(IV_LENGTH)
      const cipher = createCipheriv(ALGORITHM, this.deriveKey(salt), iv)
      const encrypted = cipher.update(text, 'utf8', 'hex') + cipher.final('hex')
      const authTag = cipher.getAuthTag().toString('hex')
      return { encrypted, iv: iv.toString('hex'), authTag, salt: salt.toString('hex') }
    } catch (error) {
      log.error('Encryption failed:', error)
      throw new Error(ENCRYPT_FAILURE, { cause: error })
    }
  }

  private decrypt({ encrypted, iv, authTag, salt }: SealedRecord): string {
    try {
      const key = this.deriveKey(Buffer.from(salt, 'hex'))
      // Without the length, a shortened tag would be accepted and could be guessed.
      const decipher = createDecipheriv(ALGORITHM, key, Buffer.from(iv, 'hex'), { authTagLength: 16 })
      decipher.setAuthTag(Buffer.from(authTag, 'hex'))
      return decipher.update(encrypted, 'hex', 'utf8') + decipher.final('utf8')
    } catch (error) {
      log.error('Decryption failed:', error)
      throw new Error(DECRYPT_FAILURE, { cause: error })
    }
  }

  private deriveKey(salt: Buffer): Buffer {
    if (!this.masterKey) throw new Error('Master key not initialized')
    const name = salt.toString('hex')
    const cached = this.derivedKeyCache.get(name)
    if (cached) return cached
    const key = pbkdf2Sync(this.masterKey, salt, PBKDF2_ITERATIONS, KEY_LENGTH, 'sha512')
    const [oldest] = this.derivedKeyCache.keys()
    if (oldest !== undefined && this.derivedKeyCache.size >= DERIVED_KEY_CACHE_MAX) this.derivedKeyCache.delete(oldest)
    this.derivedKeyCache.set(name, key)
    return key
  }

  private ensureKey(): Buffer {
    if (!existsSync(this.folder)) {
      mkdirSync(this.folder, { recursive: true, mode: 0o700 })
      restrictPermissions(this.folder)
    }
    const current = this.readFileKey()
    if (current) return current
    const legacy = this.readLegacyFileKey()
    if (legacy) {
      this.writeFileKey(legacy)
      this.removeLegacyFileKey()
      log.info('Migrated legacy encryption key into local key file')
      return legacy
    }
    if (existsSync(this.safeKeyPath)) {
      log.warn('Discarded previous keychain-protected key file; encrypted caches will be re-created')
    }
    const key = randomBytes(KEY_LENGTH)
    this.writeFileKey(key)
    log.info('Generated new local encryption key')
    return key
  }

  /** Undefined when there is no key, or one that an earlier version had sealed elsewhere. */
  private readFileKey(): Buffer | undefined {
    const text = readIfPresent(this.safeKeyPath)?.toString('utf8')
    const key = text === undefined ? undefined : Buffer.from(text.trim(), 'base64')
    return key?.length === KEY_LENGTH ? key : undefined
  }

  private readLegacyFileKey(): Buffer | undefined {
    const key = readIfPresent(this.legacyKeyPath)
    if (!key || key.length === KEY_LENGTH) return key
    log.warn('Ignoring invalid legacy encryption key length')
    return undefined
  }

  private writeFileKey(key: Buffer): void {
    const nextPath = `${this.safeKeyPath}.tmp-${process.pid}-${randomBytes(6).toString('hex')}`
    try {
      writeFileSync(nextPath, key.toString('base64'), { mode: 0o600 })
      restrictPermissions(nextPath)
      renameSync(nextPath, this.safeKeyPath)
    } catch (error) {
      rmSync(nextPath, { force: true })
      log.error('Failed to persist local encryption key:', error)
      throw new Error('failed to persist local encryption key', { cause: error })
    }
  }

  private removeLegacyFileKey(): void {
    try {
      rmSync(this.legacyKeyPath)
    } catch (error) {
      log.error('Failed to remove legacy plaintext encryption key:', error)
      throw new Error('legacy plaintext encryption key could not be removed', { cause: error })
    }
  }
}

/** Whether the key file has sealed this record, and not the system's store. */
export function isLegacyCipher(record: unknown): record is string {
  return typeof record === 'string' && !record.startsWith(PLATFORM_PREFIX)
}

/**
 * A file that is there but can't be read right now may hold the key of every sealed record. So that failure is the
 * caller's, and nobody mistakes it for a missing key and makes a new one.
 */
function readIfPresent(path: string): Buffer | undefined {
  try {
    return readFileSync(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    log.error('Failed to read local encryption key:', error)
    throw error
  }
}

/** Elsewhere the file's mode is enough. */
function restrictPermissions(path: string): void {
  if (process.platform !== 'win32') return
  try {
    const user = process.env['USERNAME'] ?? ''
    execFileSync('icacls', [path, '/inheritance:r', '/grant:r', `${user}:(F)`, '/T'], {
      stdio: 'ignore',
      windowsHide: true,
    })
  } catch (error) {
    log.warn('Failed to set Windows ACL permissions:', error)
  }
}
