// The scripts' code is no part of the page's first script. It loads once the first chart has its bars.
import { create } from 'zustand'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import { afterFirstBars } from '#chart/host/firstBars.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

const RETRY_DELAY_MS = 10_000

const log = createLogger('ScriptLibrary')

const useScriptLibraryStarted = create(() => false)

export function useAreScriptsStarted(): boolean {
  return useScriptLibraryStarted()
}

export function startScriptLibraryLater(): void {
  void afterFirstBars().then(start)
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
