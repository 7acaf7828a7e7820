/*
 * Joins the form of one published script to the requests that save its fields, replace its code,
 * fetch the code for the studio, unpublish it or delete it. The hook hands back the form's own
 * members with running flags and handlers, and the handlers run the inner functions through
 * `useAction`. Unpublishing and deleting share one action, ask for confirmation first and end in
 * `leave`, which unlinks the saved script before it goes back.
 */
import { t } from '#app/i18n/i18n.ts'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { notify } from '#app/kit/toast/notify.ts'
import type { CommunityScript } from '#packages/core/wire/community.ts'
import { watchAccount } from '#scripts/community/communityAccount.ts'
import { communityRequest } from '#scripts/community/communityRequest.ts'
import { useCommunityStore } from '#scripts/community/CommunityStore.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { numberStudioClick, type StudioScript } from '#scripts/studio/studioCommands.ts'
import { ownLibrariesOf } from '#scripts/run/requests/savedLibraries.ts'
import { ownLibrariesText, publishedFieldsOf, useScriptForm } from './scriptForm.ts'

export interface PublishedScriptHandlers {
  onOpenInStudio: (script: StudioScript, clickNo: number) => unknown
  onBack: () => void
}

/** What an author does with a published script. Every failure ends in a toast, and leaves the form's texts. */
export function usePublishedScriptForm(script: CommunityScript, { onOpenInStudio, onBack }: PublishedScriptHandlers) {
  const { id, title } = script
  const form = useScriptForm(script)
  const [saving, updatingCode, importingCode, removing] = [useAction(), useAction(), useAction(), useAction()]
  // The store's functions are read without a subscription, so a change in the store does not
  // render the form again through this line.
  const { editMyScript, updateMyScriptCode, unpublishMyScript, deleteMyScript } = useCommunityStore.getState()

  async function save(): Promise<void> {
    if (await editMyScript(id, publishedFieldsOf(form.fields))) notify.success(t('accountUi.community.editor.saved'))
    else notify.error(t('accountUi.community.editor.saveFailed'))
  }

  /** It publishes what is in the script editor now. */
  async function updateCode(): Promise<void> {
    // The text is read when the action runs, so it is the latest one and not that of the last
    // render.
    const { currentCode } = useScriptStore.getState()
    const ownLibraries = ownLibrariesOf(currentCode)
    // A text of blanks only, or one in which `ownLibrariesOf` finds something, is refused before
    // any request goes out.
    if (!currentCode.trim()) notify.warning(t('accountUi.community.editor.noCode'))
    else if (ownLibraries.length > 0) notify.warning(ownLibrariesText(ownLibraries))
    else if (await updateMyScriptCode(id, currentCode, form.fields.changelog)) {
      // Only an accepted update empties the changelog and folds its part of the form. After a
      // failure both stay for another try.
      form.change({ changelog: '', showCodeUpdate: false })
      notify.success(t('accountUi.community.editor.updated'))
    } else notify.error(t('accountUi.community.editor.updateFailed'))
  }

  async function testInEditor(): Promise<void> {
    // Both are taken before the request, so that a slow reply still belongs to the account and the
    // click that asked for it.
    const isSameAccount = watchAccount()
    const clickNo = numberStudioClick()
    // A failed request becomes undefined, while a reply without code stays an object. So `{}` ends
    // in `fetchCodeFailed`, and a rejection in `fetchCodeFailedLogin`.
    const reply = await communityRequest<{ code?: string }>(['my', 'scripts', id, 'code']).catch(() => undefined)
    if (!isSameAccount()) return
    if (reply?.code) onOpenInStudio({ code: reply.code, name: title }, clickNo)
    else notify.error(t(`accountUi.community.editor.${reply ? 'fetchCodeFailed' : 'fetchCodeFailedLogin'}`))
  }

  async function unpublish(): Promise<void> {
    if (!(await confirmRemoval('confirmUnpublish', 'accountUi.community.editor.unpublish', title))) return
    if (await unpublishMyScript(id)) leave()
    else notify.error(t('accountUi.community.editor.unpublishFailed'))
  }

  async function remove(): Promise<void> {
    if (!(await confirmRemoval('confirmDelete', 'accountUi.community.common.delete', title))) return
    const outcome = await deleteMyScript(id)
    // This outcome is truthy as well, so after the warning the page is still left. Only a falsy
    // outcome stays and shows the error.
    if (outcome === 'unpublished') notify.warning(t('accountUi.community.editor.onlyUnpublished'))
    if (outcome) leave()
    else notify.error(t('accountUi.community.common.deleteFailed'))
  }

  function leave(): void {
    const store = useScriptStore.getState()
    // The library may hold no script with this `publishedId`, and then only the way back remains.
    const original = store.savedScripts.find(({ publishedId }) => publishedId === id)
    if (original) store.updateScript(original.id, { publishedId: null })
    onBack()
  }

  return {
    ...form,
    /** The form then shows a protection that the service does not give yet, so no new code may go out. */
    isAccessUnsaved: form.fields.visibility !== script.visibility || form.fields.sourceVisible !== script.sourceVisible,
    saving: saving.isRunning,
    updatingCode: updatingCode.isRunning,
    importingCode: importingCode.isRunning,
    handleSave: () => saving.run(save),
    handleUpdateCode: () => updatingCode.run(updateCode),
    handleTestInEditor: () => importingCode.run(testInEditor),
    handleUnpublish: () => removing.run(unpublish),
    handleDelete: () => removing.run(remove),
  }
}

/**
 * The question picks two texts: `confirmDelete` gives the title and `confirmDeleteMessage` the
 * message. The verb comes as a full key, because the callers take it from different groups.
 */
function confirmRemoval(question: 'confirmUnpublish' | 'confirmDelete', verbKey: string, title: string) {
  return confirmDialog({
    title: t(`accountUi.community.editor.${question}`),
    message: t(`accountUi.community.editor.${question}Message`, { title }),
    confirmText: t(verbKey),
    variant: 'danger',
  })
}
