import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { CommunityScriptDetail } from '#packages/core/wire/community.ts'
import { watchAccount } from '#scripts/community/communityAccount.ts'
import {
  addToScriptLibrary,
  installCommunityScript,
  installedCopyOf,
} from '#scripts/community/communityInstallService.ts'
import { communityKindLabels } from '#scripts/community/communityLabels.ts'
import { fetchScriptDetail } from '#scripts/community/communityRequest.ts'
import { makeCatalogId } from '#scripts/library/catalog/catalogIds.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { loadScriptIntoStudio, numberStudioClick, type StudioScript } from '#scripts/studio/studioCommands.ts'
import { localizedBuiltinTemplates } from '#scripts/templates/localizeScriptTemplate.ts'
import { closeScriptGallery } from './galleryStore.ts'

const log = createLogger('ScriptGallery')

/** The id of the script that is being installed or loaded. */
export const useInstallingMarker = create<string | null>(() => null)
storeStartsFresh(useInstallingMarker)

/**
 * Installs an indicator into the library or loads a strategy into the editor, and closes the gallery. A template is
 * known by its id alone, since anybody may publish a script under a template's title.
 */
export async function installGalleryScript(id: string): Promise<void> {
  useInstallingMarker.setState(id, true)
  try {
    const template = localizedBuiltinTemplates.find((template) => id === template.id || id === `builtin_${template.id}`)
    if (!template) await installFromCommunity(id)
    else if (template.kind === 'strategy') await openInStudio({ code: template.code, name: template.title })
    else finishInstall(() => StrategyCatalog.install(makeCatalogId('builtin', template.id)))
  } catch (error) {
    log.warn('A script could not be installed.', error)
    notify.error(t('accountUi.community.gallery.loadNetworkFailed'))
  } finally {
    useInstallingMarker.setState((marked) => (marked === id ? null : marked), true)
  }
}

/** The gallery stays open when the user keeps the editor's unsaved text. */
export async function openInStudio(script: StudioScript, clickNo?: number): Promise<boolean> {
  const isLoaded = await loadScriptIntoStudio(script, undefined, clickNo)
  if (isLoaded) closeScriptGallery()
  return isLoaded
}

async function installFromCommunity(scriptId: string): Promise<void> {
  const isSameAccount = watchAccount()
  const clickNo = numberStudioClick()
  const detail = await fetchScriptDetail(scriptId)
  if (!isSameAccount()) return
  const code = detail.script?.code
  if (code) {
    await installCommunityScript({
      scriptId,
      completeLocalImport: () =>
        detail.kind === 'strategy'
          ? openInStudio({ code, name: detail.title }, clickNo)
          : installIndicator(detail, code),
    })
  } else if (detail.sourceVisible) notify.error(t('accountUi.community.gallery.emptyCode'))
  else notify.info(t('accountUi.community.gallery.closedSourceNoCode'))
}

/** An installed copy is the user's own, so another version never replaces it. Returns whether this one is installed. */
function installIndicator(detail: CommunityScriptDetail, code: string): boolean {
  const copy = installedCopyOf(detail.id)
  const isOtherInstalled = !!copy && copy.code !== code
  if (isOtherInstalled) notify.info(t('accountUi.community.gallery.otherVersionInstalled'))
  else finishInstall(() => addToScriptLibrary(detail, code))
  return !isOtherInstalled
}

function finishInstall(install: () => void): void {
  install()
  closeScriptGallery()
  notify.success(communityKindLabels('indicator').done)
}
