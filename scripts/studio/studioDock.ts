// What the workbench knows of the studio. The page's first script holds this file, so it imports nothing of the scripts.
import { create } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

interface LoadStrategyRequest {
  code: string
  title: string
}

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    'open-script-editor': undefined
    'toggle-script-editor': undefined
    'backtest:load-strategy': LoadStrategyRequest
    'backtest:flash-run-btn': undefined
  }
}

const log = createLogger('ScriptStudio')

/** A copy of the script store's `editorVisible`, because that store loads only after the first chart. */
const useDockOpen = create(() => false)
onStartFresh(() => showStudioDock(false))

export function useIsStudioOpen(): boolean {
  return useDockOpen()
}

export function showStudioDock(isOpen: boolean): void {
  useDockOpen.setState(isOpen, true)
}

export const openStudioLater = () => withCommands(({ openStudio }) => openStudio())
export const toggleStudioLater = () => withCommands(({ toggleStudio }) => toggleStudio())
export const loadStrategyLater = (request: LoadStrategyRequest) =>
  withCommands(({ loadStrategy }) => void loadStrategy(request))
export const editScriptLater = (catalogId: string) =>
  withCommands(({ editCatalogScript }) => void editCatalogScript(catalogId))

function withCommands(use: (commands: typeof import('./studioCommands.ts')) => void): void {
  importWithRecovery(() => import('./studioCommands.ts')).then(use, (error: unknown) => {
    log.error('The studio could not be loaded.', error)
    notify.error(t('scriptStudio.editor.loadFailed'))
  })
}
