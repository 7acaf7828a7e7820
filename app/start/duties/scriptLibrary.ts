// The scripts' code is no part of the page's first script. It loads once the first chart has its bars.
import { create } from 'zustand'
import { importUntilLoaded } from '#app/platform/importWithRecovery.ts'
import { afterFirstBars } from '#chart/host/firstBars.ts'

const useScriptLibraryStarted = create(() => false)

export function useAreScriptsStarted(): boolean {
  return useScriptLibraryStarted()
}

export function startScriptLibraryLater(): void {
  void afterFirstBars().then(start)
}

async function start(): Promise<void> {
  const { startScriptLibrary } = await importUntilLoaded(() => import('#scripts/library/startScriptLibrary.ts'))
  startScriptLibrary()
  useScriptLibraryStarted.setState(true, true)
}
