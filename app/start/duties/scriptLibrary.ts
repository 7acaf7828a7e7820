// The scripts' code is no part of the page's first script. It loads once the first chart has its bars.
import { create } from 'zustand'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** A page whose chart gets no bars still has scripts to edit and to sync. */
const MAX_WAIT_MS = 3000
const RETRY_DELAY_MS = 10_000

const log = createLogger('ScriptLibrary')

const useScriptLibraryStarted = create(() => false)

export function useAreScriptsStarted(): boolean {
  return useScriptLibraryStarted()
}

export function startScriptLibraryLater(): void {
  const timer = setTimeout(stopWaiting, MAX_WAIT_MS)
  const unsubscribe = useAppStore.subscribe(({ chartSessions }) => {
    if (Object.values(chartSessions).some(({ candles }) => candles.length > 0)) stopWaiting()
  })

  function stopWaiting(): void {
    clearTimeout(timer)
    unsubscribe()
    setTimeout(() => void start(), 0)
  }
}

async function start(): Promise<void> {
  try {
    const { startScriptLibrary } = await importWithRecovery(() => import('#scripts/library/startScriptLibrary.ts'))
    startScriptLibrary()
    useScriptLibraryStarted.setState(true, true)
  } catch (error) {
    log.warn('The scripts could not be loaded.', error)
    setTimeout(() => void start(), RETRY_DELAY_MS)
  }
}
