// What the picker's rows of community scripts do.
import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { closeIndicatorPicker } from '#features/indicators/indicatorScreens.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { CommunityScript, CommunityScriptDetail } from '#packages/core/wire/community.ts'
import { watchAccount } from '#scripts/community/communityAccount.ts'
import {
  addToScriptLibrary,
  installCommunityScript,
  installedCopyOf,
} from '#scripts/community/communityInstallService.ts'
import { fetchScriptDetail } from '#scripts/community/communityRequest.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { loadScriptIntoStudio, numberStudioClick } from '#scripts/studio/studioCommands.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { toggleScript } from './pickerScripts.ts'

const log = createLogger('IndicatorModal')

/** The scripts that are being installed. A press on one of them does nothing, so that a second one can't take it off again. */
export const useInstallingScripts = create<ReadonlySet<string>>(() => new Set())
storeStartsFresh(useInstallingScripts)

/** The service hands closed code to its author only. Whoever installed the script while it was open keeps their copy. */
export function isClosedToUser({ id, author, sourceVisible }: CommunityScript): boolean {
  return !sourceVisible && author.id !== currentUserId() && !installedCopyOf(id)
}

/** Only the first time needs the service. After that the installed copy is the user's own. */
export async function toggleCommunityScript(scriptId: string): Promise<void> {
  if (useInstallingScripts.getState().has(scriptId)) return
  const installed = installedCopyOf(scriptId)
  if (installed) return toggleScript(installed)
  setInstalling(scriptId, true)
  await importWithCode(scriptId, (detail, code) => {
    addToScriptLibrary(detail, code)
    // The library keeps one entry for the same title and code, which may have come under another id.
    const item = installedCopyOf(scriptId) ?? StrategyCatalog.query().find((other) => other.code === code)
    if (item) StrategyCatalog.activate(item.id)
  })
  setInstalling(scriptId, false)
}

function setInstalling(scriptId: string, isInstalling: boolean): void {
  const others = [...useInstallingScripts.getState()].filter((id) => id !== scriptId)
  useInstallingScripts.setState(new Set(isInstalling ? [...others, scriptId] : others), true)
}

export function openCommunityScriptInStudio(scriptId: string): Promise<void> {
  const clickNo = numberStudioClick()
  return importWithCode(scriptId, async ({ title }, code) => {
    const isLoaded = await loadScriptIntoStudio({ code, name: title }, undefined, clickNo)
    if (isLoaded) closeIndicatorPicker()
    return isLoaded
  })
}

async function importWithCode(
  scriptId: string,
  importLocally: (detail: CommunityScriptDetail, code: string) => void | Promise<boolean>,
): Promise<void> {
  const isSameAccount = watchAccount()
  try {
    const detail = await fetchScriptDetail(scriptId)
    if (!isSameAccount()) return
    const code = detail.script?.code
    if (code) await installCommunityScript({ scriptId, completeLocalImport: () => importLocally(detail, code) })
    else if (detail.sourceVisible) notify.error(t('configUi.common.scriptSourceEmpty'))
    else notify.info(t('configUi.common.scriptSourceHidden'))
  } catch (error) {
    log.warn('A community script could not be loaded.', error)
    notify.error(t('configUi.common.loadFailedCheckLogin'))
  }
}
