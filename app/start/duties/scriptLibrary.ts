// The scripts' code is no part of the page's first script. It loads once the first chart has its bars.
import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { importWithTexts } from '#app/i18n/i18n.ts'
import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { afterFirstBars } from '#chart/host/firstBars.ts'

const useScriptsUsed = create(() => false)
storeStartsFresh(useScriptsUsed)

/** Whether the charts need the code that runs scripts and draws their results. Few people have a script on a chart. */
export function useAreScriptsUsed(): boolean {
  return useScriptsUsed()
}

export function startScriptLibraryLater(): void {
  void afterFirstBars().then(start)
}

async function start(): Promise<void> {
  const { startScriptLibrary, whenScriptsAreUsed } = await importWithTexts(
    () => import('#scripts/library/startScriptLibrary.ts'),
    'view',
  )
  startScriptLibrary()
  if (isDetachedChartWindow()) {
    const { keepScriptsOfChartWindow } = await import('#features/chart-windows/scriptsOfChartWindow.ts')
    await keepScriptsOfChartWindow()
  }
  await whenScriptsAreUsed()
  useScriptsUsed.setState(true, true)
}
