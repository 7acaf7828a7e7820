import { useEffect, useState, useSyncExternalStore } from 'react'
import { asStringList } from '#packages/core/records/readFields.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'

const NO_KEYS: readonly string[] = []

/** An ordered list of keys that belongs to the current user. A change made before it has loaded goes before the stored list. */
export function usePersistedKeys(storageKey: 'watchlistPinnedSymbols' | 'watchlistMarketSectionOrder') {
  const namespace = useSyncExternalStore(onNamespaceChange, () => persistenceManager.getNamespace())
  const [held, setHeld] = useState<{ namespace: typeof namespace; keys: readonly string[] }>()

  useEffect(() => {
    const context = persistenceManager.captureNamespaceContext()
    const read = async ({ isNews }: { isNews: boolean }) => {
      const stored = await persistenceManager.load(storageKey, { context })
      if (!persistenceManager.isCurrent(context)) return
      const keys = [...new Set(asStringList(stored))].filter(Boolean)
      setHeld((before) => (before?.namespace === namespace && !isNews ? before : { namespace, keys }))
    }
    void read({ isNews: false })
    // Another tab has stored the list. This one would write over that with its next change.
    return eventBus.on('persistence:cloud-written', ({ key }) => {
      if (key === storageKey) void read({ isNews: true })
    })
  }, [storageKey, namespace])

  function setKeys(keys: readonly string[]): void {
    if (persistenceManager.getNamespace() !== namespace) return
    setHeld({ namespace, keys })
    void persistenceManager.persist(storageKey, keys, { intent: 'user' })
  }

  return [held?.namespace === namespace ? held.keys : NO_KEYS, setKeys] as const
}

function onNamespaceChange(listener: () => void) {
  return persistenceManager.onNamespaceChange(listener)
}
