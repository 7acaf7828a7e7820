// The steps by which a signed-in user's stores follow the cloud: after a sign-in, and when the page is shown again.
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import type { NamespaceContext } from '#state/persistence/namespaces.ts'
import { onUserNamespaceChange, persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { refreshUserStores } from '#state/persistence/userStores.ts'
import { cloudSync } from '#state/sync/CloudSync.ts'
import { DEFAULT_SYMBOL, DEFAULT_WATCHLIST_SYMBOLS, isRealWatchlist } from '#state/watchlist/watchlistItems.ts'
import { writeRecoverySnapshot } from '#state/watchlist/watchlistRecovery.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isExternalFeedSymbol } from '#state/workspace/externalFeeds.ts'
import { mergeAppStoreFromCloud } from '#state/workspace/load/mergeAppStoreFromCloud.ts'

/** After this long the page opens on what this device has, and the rest arrives when the service answers. */
const MAX_BOOT_WAIT_MS = 2000

const log = createLogger('UserStores')

/** Drawings stand on a chart, so after a sign-in they are fetched when it has its bars. The page's start says when. */
let whenDrawingsMayLoad = (): Promise<void> => Promise.resolve()

export function loadDrawingsAfter(moment: () => Promise<void>): void {
  whenDrawingsMayLoad = moment
}

/** Announces that the user's stores are ready, also when the cloud fails. If another user has come, it ends silently. */
export async function runPostLoginCloudPipeline(
  context: NamespaceContext,
  { isUnreachable } = { isUnreachable: false },
): Promise<void> {
  await whenLoadedOrLeft(context)
  if (!persistenceManager.isCurrent(context)) return

  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise((resolve) => (timer = setTimeout(resolve, isUnreachable ? 0 : MAX_BOOT_WAIT_MS)))
  const synced = pullAndMerge(context).catch((error) => {
    log.warn('Pull and merge from cloud failed:', messageOf(error))
    return undefined
  })
  await Promise.race([synced, timeout])
  clearTimeout(timer)
  if (!persistenceManager.isCurrent(context)) return
  useAppStore.getState().setCloudSyncDone(true)
  eventBus.emit('auth:user-stores-ready', { namespace: context.namespace ?? '', timestamp: Date.now() })

  const isCurrent = await synced
  if (persistenceManager.isCurrent(context)) {
    useAppStore.getState().setFirstPullOver()
    pruneWorkspaceSymbols()
  }
  await whenDrawingsMayLoad()
  if (isCurrent?.()) await loadDrawings(isCurrent)
}

export async function syncOnVisibility(): Promise<void> {
  if (!useAppStore.getState().isStoreLoaded) return
  try {
    const isCurrent = await pullAndMerge(persistenceManager.captureNamespaceContext())
    if (isCurrent) await loadDrawings(isCurrent)
    if (isCurrent?.()) log.info('Visibility sync complete')
  } catch (error) {
    log.warn('Visibility sync failed:', messageOf(error))
  }
}

/** Keeps the list of a user who has signed out, to refill it from if the service should ever have none. */
export function backupWatchlistOnLogout(
  namespace: string,
  workspace: Pick<AppState, 'watchlist' | 'watchlistGroupAssign' | 'watchlistAddedAt'>,
): void {
  if (!isRealWatchlist(workspace.watchlist)) return
  writeRecoverySnapshot(namespace, workspace)
  log.info(`[Auth] 自选股快照已备份，共 ${workspace.watchlist.length} 条`)
}

export async function forgetDrawingsOnLogout(namespace: string): Promise<void> {
  try {
    const { forgetSyncedDrawings } = await import('#state/drawings/accountSteps.ts')
    await forgetSyncedDrawings(namespace)
  } catch (error) {
    log.warn('登出时清理 drawingsMap 本地缓存失败:', messageOf(error))
  }
}

/** Takes out instruments that exist only in a drill. A delisted one stays, since its history can still be read. */
export function pruneWorkspaceSymbols(): void {
  const workspace = useAppStore.getState()
  const kept = workspace.watchlist.filter((item) => !isExternalFeedSymbol(item))
  if (kept.length < workspace.watchlist.length)
    workspace.replaceLocalWatchlist(kept.length > 0 ? kept : DEFAULT_WATCHLIST_SYMBOLS)
  if (isExternalFeedSymbol(workspace.currentSymbol)) workspace.setCurrentSymbol({ ...(kept[0] ?? DEFAULT_SYMBOL) })
}

/**
 * Brings in everything but the drawings. It resolves to a check whether that still holds, or to undefined when the user
 * changed on the way or the sync is stopped.
 */
async function pullAndMerge(context: NamespaceContext): Promise<(() => boolean) | undefined> {
  const startedAt = Date.now()
  await persistenceManager.flushPendingWrites()
  if (!persistenceManager.isCurrent(context)) return undefined
  persistenceManager.resetLocalModifications()

  const identity = await cloudSync.pullFromCloud()
  const isCurrent = () => cloudSync.isIdentityContextCurrent(identity) && persistenceManager.isCurrent(context)
  if (!isCurrent()) return undefined
  eventBus.emit('workspace:cloud-pulled')
  await refreshUserStores()
  if (!isCurrent()) return undefined
  await mergeAppStoreFromCloud(startedAt, Date.now(), isCurrent)
  if (!isCurrent()) return undefined
  persistenceManager.tabCopies.endCarryOver()
  useAppStore.getState().setCloudPulled()
  await useAppStore.getState().loadWatchlistFromCloud(isCurrent)
  return isCurrent() ? isCurrent : undefined
}

/** The drawings' code is no part of the page's first script. */
async function loadDrawings(isCurrent: () => boolean): Promise<void> {
  try {
    const { loadCloudDrawings } = await import('#state/drawings/accountSteps.ts')
    await loadCloudDrawings(isCurrent)
  } catch (error) {
    log.warn('绘图数据从 API 加载失败:', messageOf(error))
  }
}

/** It watches the flag, not one load, because a load that failed may be tried again from the recovery screen. */
function whenLoadedOrLeft(context: NamespaceContext): Promise<void> {
  return new Promise((resolve) => {
    const check = () => {
      if (persistenceManager.isCurrent(context) && !useAppStore.getState().isStoreLoaded) return
      for (const release of releases) release()
      resolve()
    }
    const releases = [useAppStore.subscribe(check), onUserNamespaceChange(check)]
    check()
  })
}
