import type { SessionWorkspace } from '#services/auth/SessionHost.ts'
import { NamespaceChangedError, type NamespaceContext } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { flushPendingNoteEdits } from '#state/review/pendingNoteEdits.ts'
import { cloudSync } from '#state/sync/CloudSync.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { loadAppStoreFromPersistence } from '#state/workspace/load/loadAppStore.ts'
import { backupWatchlistOnLogout, forgetDrawingsOnLogout, runPostLoginCloudPipeline } from './userStoreLifecycle.ts'

/** The workspace's share in signing in and out. It relies on `startWorkspace`, which exchanges the stores at a switch. */
export const sessionWorkspace: SessionWorkspace = {
  flushPendingWritesSync: () => persistenceManager.flushPendingWritesSync(),
  enterUserNamespace: (userId, way) => switchTo(userId, way).ready,

  startPostLoginPipeline(userId, service) {
    const context = persistenceManager.captureNamespaceContext()
    if (context.namespace === userId) void runPostLoginCloudPipeline(context, service)
  },

  bindCloudSync(userId, identity) {
    cloudSync.beginAuthenticatedSession(userId)
    if (identity?.userId === userId) cloudSync.bindTrustedIdentity(userId, identity.sessionIdentity)
    cloudSync.start()
  },

  stopCloudSync: () => cloudSync.stop({ clearDirty: false }),

  async leaveUserNamespace() {
    const left = persistenceManager.getNamespace()
    // The switch resets the store, so the lists of the user who leaves are taken first.
    const workspace = useAppStore.getState()
    const { namespace } = switchTo(persistenceManager.anonymousNamespace)
    const hasLeftUser = left !== null && left !== namespace
    if (hasLeftUser && workspace.isStoreLoaded) backupWatchlistOnLogout(left, workspace)
    const loaded = loadAppStoreFromPersistence().catch((error) => {
      if (!(error instanceof NamespaceChangedError)) throw error
    })
    await Promise.all([loaded, hasLeftUser && forgetDrawingsOnLogout(left)])
  },

  closeAccountDialog: () => useAppStore.getState().setAccountModalVisible(false),
}

function switchTo(namespace: string, way?: { isFollowing: boolean }): NamespaceContext {
  // A note editor that is still shown would write its text into the next user's review.
  flushPendingNoteEdits()
  persistenceManager.flushPendingWritesSync()
  return persistenceManager.setNamespace(namespace, way)
}
