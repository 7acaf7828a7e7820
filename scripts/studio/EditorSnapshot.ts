// Saves and runs take time. Each notes what the editor held when it began, and checks that again after every wait.
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import type { NamespaceContext } from '#state/persistence/namespaces.ts'
import { onUserNamespaceChange, persistenceManager } from '#state/persistence/PersistenceManager.ts'

/**
 * The user is held twice, as the login and as the storage namespace, and `isSameUser` requires
 * both to match.
 */
export interface EditorSnapshot {
  code: string
  scriptId: string | null
  identity: { isLoggedIn: boolean; userId: string | null }
  context: NamespaceContext
}

/**
 * Reads everything in one synchronous step, so the parts belong to the same moment.
 */
export function captureEditor(): EditorSnapshot {
  const { currentCode: code, currentScriptId: scriptId } = useScriptStore.getState()
  return { code, scriptId, identity: currentIdentity(), context: persistenceManager.captureNamespaceContext() }
}

export function isSameUser({ identity, context }: EditorSnapshot): boolean {
  const { isLoggedIn, userId } = currentIdentity()
  return persistenceManager.isCurrent(context) && isLoggedIn === identity.isLoggedIn && userId === identity.userId
}

/**
 * Compares the text itself, so an edit that was undone during the wait still counts as unchanged.
 */
export function isStillInEditor(snapshot: EditorSnapshot): boolean {
  const { currentCode, currentScriptId } = useScriptStore.getState()
  return currentCode === snapshot.code && currentScriptId === snapshot.scriptId && isSameUser(snapshot)
}

/** The listener runs whenever `isSameUser` may have a new answer. */
export function onUserChange(listener: () => void): Release {
  // Either source can change the answer, so both are followed, and the one returned release ends
  // both. The login store also reports other changes, so the listener may run when the answer is
  // the same.
  return releaseAll(useAuthStore.subscribe(listener), onUserNamespaceChange(listener))
}

/**
 * A missing user gives null, so two signed-out moments compare as equal.
 */
function currentIdentity(): EditorSnapshot['identity'] {
  const { isLoggedIn, user } = useAuthStore.getState()
  return { isLoggedIn, userId: user?.id ?? null }
}
