/*
 * Upgrades a stored snapshot to the current schema version and writes the difference back. All
 * steps run in memory on a deep copy before the first write, so a failing step leaves storage
 * untouched. The commit then compares the old and new snapshots key by key and sends only the
 * differences through the port.
 */
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { deepClone } from '#packages/core/records/deepClone.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { PERSISTED_SCHEMA_MIGRATIONS, type Snapshot } from './schemaSteps.ts'

/**
 * Raising this needs a step under the former number in the table, or any older snapshot makes the
 * migration throw.
 */
export const CURRENT_SCHEMA_VERSION = 12
export const SCHEMA_VERSION_KEY = '_schemaVersion'

const log = createLogger('SchemaMigration')

/**
 * The calls are awaited one by one, and a rejection ends the commit.
 */
interface SchemaStorePort {
  write(key: string, value: unknown): Promise<void>
  remove(key: string): Promise<void>
}

/** Anything but a whole number from 0 counts as the oldest version. */
export function readSchemaVersion(snapshot: Snapshot): number {
  const version = snapshot[SCHEMA_VERSION_KEY]
  return typeof version === 'number' && Number.isInteger(version) && version >= 0 ? version : 0
}

/** Returns the snapshot in the current form, and never changes the given one. A current or newer one is returned as it is. */
export function runSchemaMigrations(stored: Snapshot, steps = PERSISTED_SCHEMA_MIGRATIONS): Snapshot {
  const storedVersion = readSchemaVersion(stored)
  if (storedVersion > CURRENT_SCHEMA_VERSION) {
    log.warn(`Schema version ${storedVersion} is newer than current ${CURRENT_SCHEMA_VERSION}, skipping migration`)
  }
  // Returns the very object that was passed in, not a copy.
  if (storedVersion >= CURRENT_SCHEMA_VERSION) return stored

  const snapshot = cloneSnapshot(stored)
  log.info(`Migrating schema from v${storedVersion} to v${CURRENT_SCHEMA_VERSION}`)
  for (let version = storedVersion; version < CURRENT_SCHEMA_VERSION; version++) {
    const step = steps[version]
    if (!step) throw new Error(`Migration function for v${version} -> v${version + 1} is missing`)
    try {
      step(snapshot)
      log.info(`Migration v${version} → v${version + 1} completed`)
    } catch (cause) {
      log.error(`Migration v${version} → v${version + 1} failed:`, cause)
      throw new Error(`Migration v${version} -> v${version + 1} failed`, { cause })
    }
  }
  return { ...snapshot, [SCHEMA_VERSION_KEY]: CURRENT_SCHEMA_VERSION }
}

/** Writes what the upgrade changed, and the version last. After a failure half-way, the next start upgrades again. */
export async function commitSchemaUpgrade(stored: Snapshot, port: SchemaStorePort): Promise<Snapshot> {
  const migrated = runSchemaMigrations(stored)
  // The version must be read from `stored`, because `migrated` carries at least the current one in
  // either case.
  if (readSchemaVersion(stored) >= CURRENT_SCHEMA_VERSION) return migrated
  // Both key sets are joined, so that a key deleted by a step is visited too.
  for (const key of Object.keys({ ...stored, ...migrated })) {
    if (key === SCHEMA_VERSION_KEY || isSameStoredValue(stored[key], migrated[key])) continue
    // `in` tells a deleted key from one that is present, whatever its value.
    await (key in migrated ? port.write(key, migrated[key]) : port.remove(key))
  }
  // If an earlier write fails, the old version stays, and the next run applies the steps to a mix
  // of old and upgraded values.
  await port.write(SCHEMA_VERSION_KEY, CURRENT_SCHEMA_VERSION)
  return migrated
}

function cloneSnapshot(stored: Snapshot): Snapshot {
  try {
    return deepClone(stored)
  } catch (cause) {
    throw new Error('Persisted store snapshot is not cloneable; schema migration was not started', { cause })
  }
}
