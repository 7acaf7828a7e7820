import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { isAnonymousNamespace, type Namespace } from './namespaces.ts'
import { onUserNamespaceChange, persistenceManager } from './PersistenceManager.ts'

interface Writing<Draft> {
  /** What is being written now, if anything. */
  read: () => Draft | null
  /** Puts the present user's draft back, or nothing. */
  show: (draft: Draft | null) => void
}

/**
 * A session may expire in the middle of a line. What somebody was writing then waits in the page's memory until they have
 * signed in again, and nobody else sees it. A visitor who signs in goes on writing.
 */
export function keepForItsUser<Draft>({ read, show }: Writing<Draft>): void {
  const waiting = new Map<Namespace, Draft>()
  let owner = persistenceManager.getNamespace()
  onUserNamespaceChange((user) => {
    const draft = read()
    const goesOn = draft !== null && isAnonymousNamespace(owner) && !waiting.has(user)
    if (draft !== null && !goesOn) waiting.set(owner, draft)
    owner = user
    if (goesOn) return
    show(waiting.get(user) ?? null)
    waiting.delete(user)
  })
  onStartFresh(() => {
    waiting.clear()
    owner = persistenceManager.getNamespace()
    show(null)
  })
}
