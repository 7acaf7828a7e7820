// The drawings' share in a sign-in and a sign-out.
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { nameOf } from '#state/persistence/SyncCopies.ts'
import { BACKGROUND } from './cloud/drawingsApi.ts'
import { PREFERENCES_KEY, useDrawingsStore } from './DrawingsStore.ts'
import { useDrawingTemplatesStore } from './DrawingTemplatesStore.ts'
import { DRAWINGS_CACHE_KEY } from './storage/storageKeys.ts'
import { readDrawingRecoveryArea } from './storage/recoveryArea.ts'
import { forgetCachedRevisions, NEVER_SENT, readCachedRevisions } from './storage/syncedLists.ts'

const log = createLogger('UserStores')

export async function loadCloudDrawings(isCurrent: () => boolean): Promise<void> {
  if (isCurrent()) await migrateLegacyDrawingCompositions()
  if (isCurrent()) await useDrawingsStore.getState().loadDrawingsFromCloud(isCurrent)
}

/** Takes over what another device has changed, and hands it to the charts. */
export async function fetchChangedDrawings(keys: readonly string[]): Promise<void> {
  const { fetchDrawingsForSymbol } = useDrawingsStore.getState()
  await Promise.all(keys.map((key) => fetchDrawingsForSymbol(key, undefined, BACKGROUND)))
}

/**
 * Deletes the cached drawings of a user who has signed out, except the lists that the cloud does not have. An empty map
 * stays, or the guest's drawings would be copied to this user again at their next sign-in.
 */
export async function forgetSyncedDrawings(namespace: string): Promise<void> {
  const { adapter } = persistenceManager.storage
  const name = nameOf('', { namespace, key: DRAWINGS_CACHE_KEY })
  const cached = Object.entries(fieldsOf(await adapter.get(name)))
  if (cached.length === 0 || persistenceManager.getNamespace() === namespace) return
  const unsent = readDrawingRecoveryArea(namespace)?.pending ?? []
  const synced = Object.entries(readCachedRevisions(namespace)).flatMap(([key, revision]) =>
    revision === NEVER_SENT || unsent.includes(key) ? [] : [key],
  )
  forgetCachedRevisions(namespace, synced)
  await adapter.set(name, Object.fromEntries(cached.filter(([key]) => !synced.includes(key))))
}

/** Early versions kept the compositions among the drawing bar's preferences, which never leave the device. */
async function migrateLegacyDrawingCompositions(): Promise<void> {
  const options = { context: persistenceManager.captureNamespaceContext(), throwOnError: true }
  try {
    const stored = fieldsOf(await persistenceManager.load(PREFERENCES_KEY, options))
    const { drawingTemplates, ...state } = fieldsOf(stored['state'])
    if (drawingTemplates === undefined) return
    await useDrawingTemplatesStore.persist.rehydrate()
    persistenceManager.assertNamespaceContext(options.context)
    const count = useDrawingTemplatesStore.getState().importLegacyCompositions(drawingTemplates)
    if (count > 0) log.info(`已迁移 ${count} 个旧绘图组合到独立同步存储`)
    await persistenceManager.persist(PREFERENCES_KEY, { ...stored, state }, options)
  } catch (error) {
    log.warn('旧绘图组合迁移失败:', messageOf(error))
  }
}
