/*
 * Lets an author edit a script that is already published. The page follows the script in the
 * store's list and builds one form object from it, which the fields, the code update and the
 * footer buttons all share. Saving, deleting, unpublishing and sending code are done by that
 * form's handlers; the components here decide which controls are offered. A removed script keeps
 * its fields, Save, Delete and the editor test, but loses the link, the viewers, the code update
 * and Unpublish.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { COMMUNITY_LIMITS, type CommunityScript, type PublishedStatus } from '#packages/core/wire/community.ts'
import { CommunityCopyLinkButton } from '#scripts/community/communityButtons.tsx'
import { CommunityPage } from '#scripts/community/CommunityPage.tsx'
import { useCommunityStore } from '#scripts/community/CommunityStore.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { readScriptDeclarationTitle } from '#pine/reading/declarationTitle.ts'
import { ScriptFields } from './ScriptFields.tsx'
import { ScriptViewersPanel } from './ScriptViewersPanel.tsx'
import { usePublishedScriptForm, type PublishedScriptHandlers } from './usePublishedScriptForm.ts'

/**
 * Number of leading code lines shown before a new version is sent, enough to recognise the script
 * without filling the page.
 */
const PREVIEW_LINES = 6

/**
 * One tone and one label per status. The const assertion keeps the values as literal types, so a
 * label key stays a specific key and not just any string.
 */
export const STATUS_BADGES = {
  active: { tone: 'success', labelKey: 'accountUi.community.myPublished.filterActive' },
  review: { tone: 'warning', labelKey: 'accountUi.community.myPublished.filterReview' },
  removed: { tone: 'danger', labelKey: 'accountUi.community.myPublished.filterRemoved' },
} as const

export function PublishedStatusBadge({ status }: { status: PublishedStatus }) {
  const { t } = useI18n()
  // A status from the service that is not in the table is shown as active. Without the fallback,
  // destructuring undefined would throw and take the page down.
  const { tone, labelKey } = STATUS_BADGES[status] ?? STATUS_BADGES.active
  return <Badge tone={tone}>{t(labelKey)}</Badge>
}

/**
 * The script is renamed to "opened" because it is only the state at the moment of opening. The
 * remaining props are collected as handlers and passed on to the form in one piece.
 */
export function PublishedScriptPage({
  script: opened,
  ...handlers
}: { script: CommunityScript } & PublishedScriptHandlers) {
  const { t } = useI18n()
  // The store's entry is preferred, so a status or version that changes there shows up while the
  // page is open. The opened script fills in when the list has no entry with this id.
  const script = useCommunityStore(({ myScripts }) => myScripts.find(({ id }) => id === opened.id)) ?? opened
  const form = usePublishedScriptForm(script, handlers)
  const { fields, change } = form
  const isRemoved = script.status === 'removed'
  // The viewers panel follows the visibility chosen in the form, not the saved one, so it appears
  // as soon as "private" is picked. The code update is tested against removal a second time below
  // its toggle, which hides an open section if the script gets removed meanwhile.
  return (
    <CommunityPage
      title={script.title}
      marks={
        <>
          <PublishedStatusBadge status={script.status} />
          {!isRemoved && <CommunityCopyLinkButton scriptId={script.id} title={script.title} announce />}
        </>
      }
      onBack={handlers.onBack}
    >
      <div className="community-page__body">
        <ScriptFields form={form} />
        {fields.visibility === 'private' && !isRemoved && <ScriptViewersPanel scriptId={script.id} />}
        <section className="community-section">
          <div className="community-line">
            <h4 className="community-line__fill">
              {t('accountUi.community.editor.code', { version: script.version })}
            </h4>
            <Button variant="secondary" size="sm" loading={form.importingCode} onClick={form.handleTestInEditor}>
              {t('accountUi.community.editor.testInEditor')}
            </Button>
            {!isRemoved && (
              <Button
                variant="secondary"
                size="sm"
                aria-expanded={fields.showCodeUpdate}
                onClick={() => change({ showCodeUpdate: !fields.showCodeUpdate })}
              >
                {t('accountUi.community.editor.updateCode')}
              </Button>
            )}
          </div>
          {fields.showCodeUpdate && !isRemoved && <CodeUpdate form={form} />}
        </section>
      </div>
      {form.isAccessUnsaved && (
        <InlineNotice className="community-page__notice">{t('accountUi.community.editor.accessUnsaved')}</InlineNotice>
      )}
      <DialogFooter>
        <Button variant="ghost" onClick={form.handleDelete}>
          {t('accountUi.community.common.delete')}
        </Button>
        {!isRemoved && (
          <Button variant="ghost" onClick={form.handleUnpublish}>
            {t('accountUi.community.editor.unpublish')}
          </Button>
        )}
        <Button
          variant="primary"
          className="community-line__end"
          disabled={!fields.title.trim()}
          loading={form.saving}
          onClick={form.handleSave}
        >
          {t('accountUi.community.editor.save')}
        </Button>
      </DialogFooter>
    </CommunityPage>
  )
}

/** The editor may hold any script, so this shows which one would go out. */
function CodeUpdate({ form }: { form: ReturnType<typeof usePublishedScriptForm> }) {
  const { t } = useI18n()
  // Subscribes to the editor's code, so title and preview change along with it. This is separate
  // from the published script that the rest of the page edits.
  const code = useScriptStore((state) => state.currentCode)
  // Blank code ends here, which also keeps the changelog field and the publish button from being
  // offered with nothing to send.
  if (!code.trim()) return <p className="community-note">{t('accountUi.community.editor.noCode')}</p>
  // The title is read from the code itself, and '--' stands in when the reader finds none.
  const title = readScriptDeclarationTitle(code) ?? '--'
  // The limit given to split drops everything past it: code of 40 lines yields the first 6, joined
  // again for the preview. Sending a version is blocked while isAccessUnsaved is set, the same
  // flag that brings up the notice on the page.
  return (
    <>
      <p className="community-text">{t('accountUi.community.editor.updateFrom', { title })}</p>
      <pre className="community-code">{code.split('\n', PREVIEW_LINES).join('\n')}</pre>
      <div className="community-line">
        <Input
          autoFocus
          className="community-line__fill"
          maxLength={COMMUNITY_LIMITS.changelogLength}
          aria-label={t('accountUi.community.editor.changelog')}
          placeholder={t('accountUi.community.editor.changelog')}
          value={form.fields.changelog}
          onChange={(event) => form.change({ changelog: event.target.value })}
        />
        <Button
          variant="secondary"
          disabled={form.isAccessUnsaved}
          loading={form.updatingCode}
          onClick={form.handleUpdateCode}
        >
          {t('accountUi.community.editor.publishVersion')}
        </Button>
      </div>
    </>
  )
}
