// The agent installs a script that others have published.
import { createJournaledActionKit } from '#agent/actions/journal/createJournaledActionKit.ts'
import { t } from '#app/i18n/i18n.ts'
import type { CommunityInstall } from '#packages/core/agent/actions/scriptActions.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { sha256Hex } from '#packages/core/math/sha256Hex.ts'
import type { CommunityScriptDetail } from '#packages/core/wire/community.ts'
import { addToScriptLibrary, legacyIdOf, recordCommunityInstall } from '#scripts/community/communityInstallService.ts'
import { communityRequest } from '#scripts/community/communityRequest.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'

/**
 * What begin records before the install; undo gets it as local and judge as before.
 */
interface Installed {
  installKey: string
  /** The copy is the user's own, who may have changed it since. */
  sourceSha256: string
}

const store = useScriptStore.getState

export const communityInstallKit = createJournaledActionKit<CommunityInstall, Installed, { installed: false }>({
  prefix: 'community-install',
  type: 'community_install',
  payload: ({ communityInstall }) => communityInstall,
  confirms: () => true,
  undoable: () => true,

  async run({ payload: { scriptId }, signal, assertIdentity, begin }) {
    const installKey = legacyIdOf(scriptId)
    const isInstalled = () => store().isScriptInstalled(installKey)
    // Checked here to spare the request, and again after it, since the script may have been
    // installed while the service was answering.
    if (isInstalled()) return { errorCode: 'already_installed' }
    let detail: CommunityScriptDetail
    try {
      detail = await communityRequest(['scripts', scriptId], { priority: 'high', signal })
    } catch (failure) {
      // An abort is thrown on instead of becoming an outcome; a 404 turns into script_missing, and
      // a 500 into sync_failed.
      if (isAbortError(failure)) throw failure
      return { errorCode: failure instanceof HttpError && failure.status === 404 ? 'script_missing' : 'sync_failed' }
    }
    assertIdentity()
    const code = detail.script?.code
    if (!code) return { errorCode: 'script_missing' }
    if (isInstalled()) return { errorCode: 'already_installed' }
    // The hash is taken of the downloaded text, and undo later compares the copy with it.
    const local = { installKey, sourceSha256: sha256Hex(code) }
    // The record is made before the library changes, so that a run cut off in between can still be
    // judged.
    await begin({ installed: false }, local)
    addToScriptLibrary(detail, code)
    // The store tells whether the script has really been added, and only then is
    // recordCommunityInstall called.
    if (!isInstalled()) return { errorCode: 'sync_failed' }
    const { warning } = await recordCommunityInstall(scriptId)
    return { objectIds: [installKey], local, ...(warning && { note: warning }) }
  },

  async undo({ local: { installKey, sourceSha256 } }) {
    // A copy that is already gone passes this check; one that has been edited stops the undo, so
    // that the user's text is not removed.
    const copy = StrategyCatalog.getByLegacyId(installKey)
    if (copy && sha256Hex(copy.code) !== sourceSha256) {
      throw new Error(t('chartAgent.memberActions.script.undoChanged'))
    }
    store().uninstallScript(installKey)
    return { objectIds: [installKey] }
  },

  async judge({ before }) {
    // The install key decides, not the text, so a copy that was edited in the meantime still
    // counts as installed.
    const isInstalled = before !== undefined && store().isScriptInstalled(before.installKey)
    return isInstalled ? { objectIds: [before.installKey], local: before } : { errorCode: 'run_interrupted' }
  },
})
