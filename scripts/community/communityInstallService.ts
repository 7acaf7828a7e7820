import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import type { CommunityScriptDetail } from '#packages/core/wire/community.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { communityRequest } from './communityRequest.ts'

interface CommunityInstall {
  scriptId: string
  /** Gives false when the user has declined, as for unsaved text in the editor. No install is counted then. */
  completeLocalImport: () => boolean | void | Promise<boolean | void>
  /** By default the warning is shown as a toast. */
  onCloudRecordFailure?: (warning: string) => void
}

/** Imports first, and then has the service count the install. A failure of the second never undoes the first. */
export async function installCommunityScript(install: CommunityInstall): Promise<void> {
  const { scriptId, completeLocalImport, onCloudRecordFailure = notify.warning } = install
  if ((await completeLocalImport()) === false) return
  void recordCommunityInstall(scriptId).then(({ warning }) => warning && onCloudRecordFailure(warning))
}

export async function recordCommunityInstall(scriptId: string): Promise<{ cloudRecorded: boolean; warning?: string }> {
  try {
    await communityRequest(['scripts', scriptId, 'install'], { method: 'POST' })
    return { cloudRecorded: true }
  } catch {
    return { cloudRecorded: false, warning: t('platformUi.services.community.cloudRecordFailed') }
  }
}

/** The id under which the script store and the catalogue know a community script. */
export function legacyIdOf(scriptId: string): string {
  return scriptId.startsWith('builtin_') ? scriptId : `community_${scriptId}`
}

export function installedCopyOf(scriptId: string) {
  return StrategyCatalog.getByLegacyId(legacyIdOf(scriptId))
}

export function addToScriptLibrary({ id, title, description, kind, tags }: CommunityScriptDetail, code: string): void {
  useScriptStore.getState().installScript(legacyIdOf(id), { title, description, code, kind, language: 'pine', tags })
}
