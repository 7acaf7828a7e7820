// The scripts' code is no part of the page's first script. It loads once the first chart has its bars.
import { create } from 'zustand'
import { importWithTexts } from '#app/i18n/i18n.ts'
import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { afterFirstBars } from '#chart/host/firstBars.ts'

const useScriptLibraryStarted = create(() => false)

export function useAreScriptsStarted(): boolean {
  return useScriptLibraryStarted()
}

export function startScriptLibraryLater(): void {
  void afterFirstBars().then(start)
}

async function start(): Promise<void> {
  const { startScriptLibrary } = await importWithTexts(() => import('#scripts/library/startScriptLibrary.ts'))
  startScriptLibrary()
  if (isDetachedChartWindow()) {
    const { keepScriptsOfChartWindow } = await import('#features/chart-windows/scriptsOfChartWindow.ts')
    await keepScriptsOfChartWindow()
  }
  useScriptLibraryStarted.setState(true, true)
}
