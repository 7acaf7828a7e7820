import { useEffect, useState, useSyncExternalStore } from 'react'
import { asStringList } from '#packages/core/records/readFields.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'

const NO_KEYS: readonly string[] = []

/** An ordered list of keys that belongs to the current user. A change made before it has loaded goes before the stored list. */
export function usePersistedKeys(storageKey: 'watchlistPinnedSymbols' | 'watchlistMarketSectionOrder') {
  const namespace = useSyncExternalStore(onNamespaceChange, () => persistenceManager.getNamespace())
  const [held, setHeld] = useState<{ namespace: typeof namespace; keys: readonly string[] }>()

  useEffect(() => {
    const context = persistenceManager.captureNamespaceContext()
    void persistenceManager.load(storageKey, { context }).then((stored) => {
      if (!persistenceManager.isCurrent(context)) return
      const keys = [...new Set(asStringList(stored))].filter(Boolean)
      setHeld((before) => (before?.namespace === namespace ? before : { namespace, keys }))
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
