import { normalizeOperationsAuthSession, type OperationsAuthSession } from '#packages/core/desktop/HostBridge.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { createMainLogger } from '#src/main/logger.ts'
import { isLegacyCipher, type SecureStorage } from './SecureStorage.ts'
import {
  ENCRYPTED_PREFIX,
  isSensitiveStoreKey,
  OPERATIONS_AUTH_LEGACY_KEYS,
  OPERATIONS_AUTH_SESSION_KEY,
  redactStoreKeyForLog,
  sealedNameOf,
} from './sensitiveKeys.ts'
import type { SettingsStore } from './SettingsStore.ts'

type Change = readonly [name: string, value: unknown]

const log = createMainLogger('SecureStorage')

/**
 * The settings as the pages see them. The value of a sensitive key rests in the file only as a sealed record, under its
 * own name; every other key passes through. A sealed record that does not open denies the value, even when an older
 * plain copy is still there.
 */
export class SecureStoreWrapper {
  private opened: SecureStorage | undefined

  constructor(
    private readonly store: SettingsStore,
    /** Called at the first need, and again after a failure. */
    private readonly openSecureStorage: () => SecureStorage,
  ) {}

  /** Every failure looks like a missing value. */
  get(key: string): unknown {
    if (!isSensitiveStoreKey(key)) return this.store.get(key)
    const name = sealedNameOf(key)
    if (this.store.has(name)) return this.openSealed(name)?.value
    const plain = this.store.get(key)
    if (plain === undefined || plain === null) return undefined
    try {
      this.set(key, plain)
      return plain
    } catch {
      this.tryToRemovePlain(key)
      log.warn(`Failed to migrate legacy key "${redactStoreKeyForLog(key)}" during read; access denied`)
      return undefined
    }
  }

  set(key: string, value: unknown): void {
    try {
      if (!isSensitiveStoreKey(key)) return this.store.set(key, value)
      // Sealing comes first: when it fails, the file stays as it was.
      this.store.change([
        [sealedNameOf(key), value === undefined ? undefined : this.seal(value)],
        [key, undefined],
      ])
      log.debug(`Encrypted and stored key "${redactStoreKeyForLog(key)}"`)
    } catch (error) {
      log.error(`Failed to set key "${redactStoreKeyForLog(key)}":`, messageOf(error))
      throw error
    }
  }

  delete(key: string): void {
    try {
      purgeSensitiveRawKey(this.store, key)
    } catch (error) {
      log.error(`Failed to delete key "${redactStoreKeyForLog(key)}":`, messageOf(error))
      throw error
    }
  }

  clear(): void {
    this.store.clear()
    log.warn('Store cleared')
  }

  /**
   * A complete pair that an earlier version kept apart becomes the session first. It throws while the key of a stored
   * session cannot be read: whoever took that for "signed out" would delete the session.
   */
  getOperationsAuthSession(): OperationsAuthSession | null {
    const hasRecord = [OPERATIONS_AUTH_SESSION_KEY, sealedNameOf(OPERATIONS_AUTH_SESSION_KEY)].some((name) =>
      this.store.has(name),
    )
    if (hasRecord) this.getSecureStorage()
    const session = normalizeOperationsAuthSession(this.get(OPERATIONS_AUTH_SESSION_KEY))
    // A record that is there but unusable is never replaced by older tokens.
    if (session || hasRecord) return session
    const legacy = normalizeOperationsAuthSession({
      accessToken: this.get('operations_access_token') ?? this.get('cloud_api_token'),
      refreshToken: this.get('operations_refresh_token'),
    })
    if (legacy) this.commitOperationsAuthSession(legacy)
    return legacy
  }

  /** Replaces the pair, or removes it for null. Both tokens change in one write, together with every older copy. */
  commitOperationsAuthSession(session: OperationsAuthSession | null): void {
    const pair = normalizeOperationsAuthSession(session)
    if (session && !pair) throw new Error('invalid operations auth session')
    const removals = removalsOfSession()
    this.store.change(pair ? [...removals, [sealedNameOf(OPERATIONS_AUTH_SESSION_KEY), this.seal(pair)]] : removals)
  }

  /** Moves what the key file has sealed to the system's own store, and retires the key once nothing is left. */
  migrateFileCipherToPlatformBackend(): void {
    const storage = this.getSecureStorage()
    if (storage.backend !== 'platform') return
    const names = this.store
      .keys()
      .filter((name) => name.startsWith(ENCRYPTED_PREFIX) && isLegacyCipher(this.store.get(name)))
    if (names.length === 0) {
      if (storage.hasFileKey()) storage.deleteFileKey()
      return
    }
    const moved = names.flatMap((name) => {
      try {
        return [[name, resealForPlatform(storage, this.store.get(name) as string)] as const]
      } catch (error) {
        log.error(`Failed to re-encrypt key "${redactStoreKeyForLog(name)}" for platform backend:`, messageOf(error))
        return []
      }
    })
    if (moved.length > 0) this.store.change(moved)
    const failures = names.length - moved.length
    if (failures > 0) {
      log.warn(
        `Platform-backend cipher migration incomplete (${failures} failed); legacy key file kept for next startup`,
      )
      return
    }
    storage.deleteFileKey()
    log.info(`Re-encrypted ${moved.length} ciphers onto the platform backend; legacy key file removed`)
  }

  /** Seals what an earlier version has left in plain text. A value that cannot be sealed is dropped. */
  migrateSensitiveData(): void {
    for (const key of this.store.keys()) {
      if (key.startsWith(ENCRYPTED_PREFIX) || !isSensitiveStoreKey(key)) continue
      const value = this.store.get(key)
      if (value !== undefined && value !== null) this.sealPlainValue(key, value)
    }
  }

  private sealPlainValue(key: string, value: unknown): void {
    const name = redactStoreKeyForLog(key)
    try {
      if (!this.store.has(sealedNameOf(key))) {
        this.set(key, value)
        log.info(`Migrated sensitive key "${name}" to encrypted storage`)
        return
      }
      const isSealedWhole = this.openSealed(sealedNameOf(key)) !== undefined
      this.store.delete(key)
      if (isSealedWhole) log.info(`Removed legacy plaintext residue for key "${name}"`)
      else log.warn(`Discarded legacy plaintext for key "${name}" because ciphertext is invalid; access remains denied`)
    } catch (error) {
      this.tryToRemovePlain(key)
      log.error(`Failed to migrate key "${name}":`, messageOf(error))
    }
  }

  private tryToRemovePlain(key: string): void {
    try {
      this.store.delete(key)
    } catch {
      // The caller reports its own failure, and the next start tries again.
    }
  }

  private seal(value: unknown): string {
    return this.getSecureStorage().encryptToString(JSON.stringify(value))
  }

  /** Undefined for an entry that does not open, or opens to something that is no JSON text. */
  private openSealed(name: string): { value: unknown } | undefined {
    const record = this.store.get(name)
    if (typeof record !== 'string' || record === '') return undefined
    let text: string
    try {
      text = this.getSecureStorage().decryptFromString(record)
    } catch (error) {
      log.error('Failed to decrypt sensitive store value:', messageOf(error))
      return undefined
    }
    try {
      return { value: JSON.parse(text) }
    } catch {
      // The parser's own message would quote the value.
      log.error(`Failed to parse decrypted key "${redactStoreKeyForLog(name)}"`)
      return undefined
    }
  }

  private getSecureStorage(): SecureStorage {
    return (this.opened ??= this.openSecureStorage())
  }
}

/** Removes the session and every older copy of its tokens, for when nothing can be sealed or opened. */
export function purgeOperationsAuthSessionRaw(store: SettingsStore): void {
  store.change(removalsOfSession())
}

/** Removes a key in both forms, in one write. */
export function purgeSensitiveRawKey(store: SettingsStore, key: string): void {
  store.change(isSensitiveStoreKey(key) ? removalsOf(key) : [[key, undefined]])
}

function removalsOfSession(): Change[] {
  return [OPERATIONS_AUTH_SESSION_KEY, ...OPERATIONS_AUTH_LEGACY_KEYS].flatMap(removalsOf)
}

function removalsOf(key: string): Change[] {
  return [
    [key, undefined],
    [sealedNameOf(key), undefined],
  ]
}

function resealForPlatform(storage: SecureStorage, record: string): string {
  const text = storage.decryptFromString(record)
  const sealed = storage.encryptToString(text)
  if (storage.decryptFromString(sealed) !== text) throw new Error('re-encryption roundtrip mismatch')
  return sealed
}
