/*
 * Lets an author describe a saved script and posts it to the community. The fields live in the
 * shared script form, while the code is taken from the saved script unchanged. Publishing checks
 * the code for the author's own libraries, sends the request, and only then links the saved script
 * to the new id, outdates the trending cache and tells the parent. A refusal found locally and an
 * error thrown by the request end up in the same notice.
 */
import { useEffect, useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { COMMUNITY_LIMITS, type CommunityScript } from '#packages/core/wire/community.ts'
import { watchAccount } from '#scripts/community/communityAccount.ts'
import { CommunityPage } from '#scripts/community/CommunityPage.tsx'
import { communityRequest } from '#scripts/community/communityRequest.ts'
import { postOnce } from '#services/http/postOnce.ts'
import { outdateTrending } from '#scripts/community/trendingCache.ts'
import type { SavedScript } from '#scripts/library/SavedScript.ts'
import { holdGalleryOpen } from '#scripts/gallery/galleryStore.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { ScriptFields } from './ScriptFields.tsx'
import { ownLibrariesOf } from '#scripts/run/requests/savedLibraries.ts'
import { ownLibrariesText, publishedFieldsOf, useScriptForm } from './scriptForm.ts'

interface PublishScriptPageProps {
  script: SavedScript
  onPublished: () => void
  onBack: () => void
}

/** Publishes a copy of a saved script. Later changes of the saved script stay the author's own. */
export function PublishScriptPage({ script, onPublished, onBack }: PublishScriptPageProps) {
  const { t } = useI18n()
  // A saved script may carry more tags than the community accepts, so the surplus is cut before
  // the form starts. Missing tags stay undefined, and the form then begins with an empty list.
  const form = useScriptForm({ ...script, tags: script.tags?.slice(0, COMMUNITY_LIMITS.tags) })
  const { run, isRunning } = useAction()
  const [refusal, setRefusal] = useState('')
  // Whatever holdGalleryOpen returns becomes the effect's cleanup, so it runs as soon as
  // publishing ends or the page unmounts.
  useEffect(() => (isRunning ? holdGalleryOpen() : undefined), [isRunning])

  async function publish(): Promise<void> {
    // Checked before anything is sent: code that uses own libraries stops here with a text naming
    // them. A passing check clears the refusal left by an earlier attempt.
    const ownLibraries = ownLibrariesOf(script.code)
    if (ownLibraries.length > 0) return setRefusal(ownLibrariesText(ownLibraries))
    setRefusal('')
    // Must be taken before the await, because it is the reference for the check afterwards. If the
    // account changed while the request ran, the local script is not linked and onPublished is not
    // called.
    const isSameAccount = watchAccount()
    const { id } = await postOnce(
      `publish ${script.id}`,
      { ...publishedFieldsOf(form.fields), code: script.code },
      (body) => communityRequest<CommunityScript>(['my', 'scripts'], { method: 'POST', body }),
    )
    if (!isSameAccount()) return
    // The stored id is what makes this page show its "again" notice when the same script is opened
    // for publishing later.
    useScriptStore.getState().updateScript(script.id, { publishedId: id })
    outdateTrending()
    onPublished()
  }

  // While the request runs, the fields are inert, Cancel is disabled and the page's back action
  // does nothing, so the form cannot be changed or left through these controls halfway.
  return (
    <CommunityPage title={t('accountUi.community.publish.title')} onBack={() => isRunning || onBack()}>
      <div className="community-page__body" inert={isRunning}>
        {script.publishedId && <InlineNotice tone="info">{t('accountUi.community.publish.again')}</InlineNotice>}
        <ScriptFields form={form} />
      </div>
      {refusal && (
        <InlineNotice className="community-page__notice">
          {t('accountUi.community.publish.failed')} · {refusal}
        </InlineNotice>
      )}
      <DialogFooter>
        <Button variant="secondary" disabled={isRunning} onClick={onBack}>
          {t('common.cancel')}
        </Button>
        <Button
          variant="primary"
          disabled={!form.fields.title.trim()}
          loading={isRunning}
          onClick={() => run(() => publish().catch((failure) => setRefusal(reasonOf(failure))))}
        >
          {t('accountUi.community.publish.submit')}
        </Button>
      </DialogFooter>
    </CommunityPage>
  )
}

/**
 * Walks into the error body one level at a time, since its shape is unknown. A body like { error:
 * { details: { field: 'code' } } } gives the text about bad code; any other failure shows its own
 * message.
 */
function reasonOf(failure: unknown): string {
  const { error } = fieldsOf(failure instanceof HttpError && failure.body)
  const isCode = fieldsOf(fieldsOf(error)['details'])['field'] === 'code'
  return isCode ? t('accountUi.community.publish.badCode') : messageOf(failure)
}
