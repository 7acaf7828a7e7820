import { useStrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { chartWindowUiStore } from './chartWindowView.ts'

/**
 * Puts the window's own scripts on its chart, and from then on keeps them with its view. A new window begins with those
 * of the main one. It resolves when the library has loaded, before any script has run. This file loads with the library.
 */
export async function keepScriptsOfChartWindow(): Promise<void> {
  await whenLibraryIsLoaded()
  const { scriptIds } = chartWindowUiStore.getState()
  if (scriptIds) useScriptStore.setState({ activeScriptIds: scriptIds })
  const follow = () => {
    const { items } = useStrategyCatalog.getState()
    const { activeScriptIds } = useScriptStore.getState()
    const scriptCount = items.filter(({ kind, lifecycle }) => kind === 'indicator' && lifecycle === 'active').length
    const before = chartWindowUiStore.getState()
    if (before.scriptIds !== activeScriptIds || before.scriptCount !== scriptCount)
      chartWindowUiStore.setState({ scriptIds: activeScriptIds, scriptCount })
  }
  follow()
  useStrategyCatalog.subscribe(follow)
}

function whenLibraryIsLoaded(): Promise<void> {
  return new Promise((resolve) => {
    if (useScriptStore.getState().isLoaded) return resolve()
    const release = useScriptStore.subscribe(({ isLoaded }) => {
      if (!isLoaded) return
      release()
      resolve()
    })
  })
}
