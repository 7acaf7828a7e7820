// The studio comes back as high as the user left it.
import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { registerUserStore } from '#state/persistence/userStores.ts'

const STORAGE_KEY = 'workspacePanelEditorHeight'
/** Shares of the height that the studio has together with the charts. */
export const STUDIO_HEIGHT_LIMITS = { min: 0.2, max: 0.8 }

const log = createLogger('ScriptStudio')
const useHeight = create<{ ratio: number | null }>(() => ({ ratio: null }))
storeStartsFresh(useHeight)

registerUserStore(Object.assign(useHeight, { persist: { rehydrate: load, getOptions: () => ({ name: STORAGE_KEY }) } }))

/** Null while the user has never changed it. */
export function useStudioHeight(): number | null {
  return useHeight(({ ratio }) => ratio)
}

export function setStudioHeight(ratio: number): void {
  useHeight.setState({ ratio })
  // A drag changes it with every move.
  persistenceManager.persistDebounced(STORAGE_KEY, ratio, undefined, { intent: 'user' })
}

async function load(): Promise<void> {
  const context = persistenceManager.captureNamespaceContext()
  try {
    const ratio = await persistenceManager.load(STORAGE_KEY, { context, throwOnError: true })
    const { min, max } = STUDIO_HEIGHT_LIMITS
    if (isFiniteNumber(ratio) && ratio >= min && ratio <= max) useHeight.setState({ ratio })
  } catch (error) {
    if (persistenceManager.isCurrent(context)) log.warn('The height of the studio could not be read.', error)
  }
}
