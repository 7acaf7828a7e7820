/*
 * Lists the user's saved scripts from the script store, with search, a choice of kind, a summary
 * and buttons to publish, edit or delete. The store holds the data, while the search and the kind
 * are local and only narrow what is drawn. Opening or creating a script goes through openInStudio,
 * which closes the gallery once the editor has taken the text. An empty library is believed only
 * after the first sync has filled it.
 */
import { Code, Pencil, Plus, SearchX, Star, Trash2, Upload } from 'lucide-react'
import { useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { listTexts } from '#app/i18n/joinTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { listAsOneStop } from '#app/kit/focus/asOneStop.ts'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { holdsSearchText, toSearchText } from '#packages/core/records/toSearchText.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import { formatCommunityRelativeTime } from '#scripts/community/communityLabels.ts'
import { SCRIPT_LANGUAGE_LABELS } from '#scripts/editor/translateScriptMessage.ts'
import { GalleryRow, GallerySearch, KindChoice } from '#scripts/gallery/GalleryRow.tsx'
import { openInStudio } from '#scripts/gallery/installGalleryScript.ts'
import type { SavedScript } from '#scripts/library/SavedScript.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { noteFirstSync, useFirstSync } from '#state/sync/firstSync.ts'

interface MyCustomScriptsTabProps {
  /**
   * Called whether or not there is an account, so the caller decides what a signed-out user gets
   * to see.
   */
  onPublish: (script: SavedScript) => void
}

export function MyCustomScriptsTab({ onPublish }: MyCustomScriptsTabProps) {
  const { t } = useI18n()
  const scripts = useScriptStore((state) => state.savedScripts)
  // The empty string stands for both kinds.
  const [kind, setKind] = useState<ScriptKind | ''>('')
  const [search, setSearch] = useState('')
  const shown = filterOwnScripts(scripts, kind, search)
  const firstSync = useFirstSync('scripts')
  // Scripts that are present are shown whatever the sync says. With none, "waiting" gives the
  // skeleton, "filled" the empty state, and any other state an error with a retry.
  const isUnknown = scripts.length === 0 && firstSync !== 'filled'
  // No scriptId is passed, unlike in a row's edit, because there is no saved script to name yet.
  const startScript = () => void openInStudio({ code: '' })
  // After the unknown case, the order separates two kinds of emptiness: scripts that exist but are
  // hidden by the search or the kind get the "no match" text, and only a library with none invites
  // the user to write the first.
  return (
    <>
      <div className="gallery-toolbar">
        <GallerySearch
          label={t('accountUi.community.myScripts.searchPlaceholder')}
          value={search}
          onChange={setSearch}
        />
        <KindChoice kinds={['', 'strategy', 'indicator']} value={kind} onChange={setKind} />
        <Button variant="secondary" icon={<Icon icon={Plus} size="sm" />} onClick={startScript}>
          {t('accountUi.community.myScripts.newScript')}
        </Button>
      </div>
      {!isUnknown && <Statistics scripts={scripts} />}
      {isUnknown ? (
        firstSync === 'waiting' ? (
          <SkeletonRows className="gallery-skeleton" label={t('common.loading')} />
        ) : (
          <ErrorState message={t('accountUi.community.gallery.loadFailed')} onRetry={readAgain} />
        )
      ) : shown.length > 0 ? (
        <ul ref={listAsOneStop} className="gallery-list">
          {shown.map((script) => (
            <OwnScriptRow key={script.id} script={script} onPublish={onPublish} />
          ))}
        </ul>
      ) : scripts.length > 0 ? (
        <EmptyState
          icon={<Icon icon={SearchX} size="lg" />}
          title={t('accountUi.community.myScripts.noMatch')}
          description={t('accountUi.community.myScripts.noMatchHint')}
        />
      ) : (
        <EmptyState
          icon={<Icon icon={Code} size="lg" />}
          title={t('accountUi.community.myScripts.emptyTitle')}
          description={
            <>
              {t('accountUi.community.myScripts.emptyDescLine1')}
              <br />
              {t('accountUi.community.myScripts.emptyDescLine2')}
            </>
          }
          action={{ label: t('accountUi.community.myScripts.openEditor'), onClick: startScript }}
        />
      )}
    </>
  )
}

/**
 * The mark is set before the sync starts, so it can't overwrite an outcome that the sync notes.
 * Nothing is awaited here, since the tab follows the stores.
 */
function readAgain(): void {
  noteFirstSync('scripts', 'begun')
  void useScriptStore.getState().syncToCloud()
}

/**
 * A script stays when its title or its code holds the text. The newest change comes first:
 * updatedAt values of 100, 300 and 200 come out as 300, 200, 100. The sort works on the filters'
 * new array, so the store's own order is untouched.
 */
function filterOwnScripts(scripts: readonly SavedScript[], kind: ScriptKind | '', search: string): SavedScript[] {
  // Prepared once here, outside the loop, since it is the same for each script.
  const text = toSearchText(search)
  return scripts
    .filter((script) => !kind || script.kind === kind)
    .filter(({ title, code }) => [title, code].some((own) => holdsSearchText(own, text)))
    .sort((first, second) => second.updatedAt - first.updatedAt)
}

/**
 * Receives the whole library and not the filtered rows, so the numbers hold still while the user
 * searches.
 */
function Statistics({ scripts }: { scripts: readonly SavedScript[] }) {
  const { t } = useI18n()
  // Indicators are what remains after the strategies: 5 scripts with 2 strategies give 3
  // indicators. A third kind would be counted among them.
  const strategies = scripts.filter(({ kind }) => kind === 'strategy').length
  const published = scripts.filter(({ publishedId }) => publishedId).length
  // The published count is left out when it is zero, while the other counts are shown even then.
  const counts = [
    t('accountUi.community.myScripts.totalScriptsSuffix'),
    t('accountUi.community.myScripts.strategyCount', { count: strategies }),
    t('accountUi.community.myScripts.indicatorCount', { count: scripts.length - strategies }),
    ...(published > 0 ? [t('accountUi.community.myScripts.publishedCount', { count: published })] : []),
  ]
  return (
    <p className="gallery-summary">
      <span>
        {t('accountUi.community.myScripts.totalScriptsPrefix')}
        <b>{scripts.length}</b>
        {counts.join(' · ')}
      </span>
      <span>{useSyncText()}</span>
    </p>
  )
}

/**
 * The checks run from the most pressing to the least: a running or failed sync hides the older
 * facts, then comes a library never synced, then one with scripts that have no cloudId. The time
 * is shown only when none of these apply. The t used here is the plain import, so a change of
 * language arrives through the render of Statistics.
 */
function useSyncText(): string {
  const status = useScriptStore((state) => state.cloudSyncStatus)
  const lastSyncAt = useScriptStore((state) => state.lastSyncAt)
  // The selector gives a boolean, so a change to a script causes a render here only when the
  // answer flips.
  const hasLocal = useScriptStore(({ savedScripts }) => savedScripts.some(({ cloudId }) => !cloudId))
  if (status === 'syncing') return t('accountUi.community.myScripts.syncing')
  if (status === 'error') return t('accountUi.community.myScripts.syncFailed')
  if (!lastSyncAt) return t('accountUi.community.myScripts.localOnly')
  if (hasLocal) return t('accountUi.community.myScripts.someLocal')
  // lastSyncAt is text and has to be parsed into milliseconds, while a script's updatedAt is a
  // number already.
  const time = formatCommunityRelativeTime(Date.parse(lastSyncAt))
  return t('accountUi.community.myScripts.synced', { time })
}

/**
 * The line count is the number of line breaks plus one, so "a\nb\n" counts as 3 and empty code as
 * 1. The buttons look the same in each row, so their labels add the title to tell them apart for a
 * screen reader.
 */
function OwnScriptRow({ script, onPublish }: MyCustomScriptsTabProps & { script: SavedScript }) {
  const { t } = useI18n()
  const { id, kind, title, code, language, updatedAt } = script
  // Serves both the row itself and the pencil button. The scriptId tells the editor which saved
  // script the code belongs to.
  const edit = () => void openInStudio({ code, scriptId: id })
  return (
    <GalleryRow
      kind={kind}
      title={title}
      marks={
        <>
          {script.publishedId && <Badge tone="success">{t('accountUi.community.common.published')}</Badge>}
          {script.favorited && (
            <span role="img" className="gallery-row__mark" aria-label={t('accountUi.community.common.favorited')}>
              <Icon icon={Star} size="sm" fill="currentColor" />
            </span>
          )}
        </>
      }
      facts={[
        SCRIPT_LANGUAGE_LABELS[language],
        t('accountUi.community.common.lines', { count: code.split('\n').length }),
        formatCommunityRelativeTime(updatedAt),
      ]}
      open={{ label: t('accountUi.community.myScripts.loadScriptAria', { title }), run: edit }}
    >
      <IconButton
        icon={<Icon icon={Upload} />}
        title={t('accountUi.community.publish.tooltip')}
        aria-label={listTexts([t('accountUi.community.publish.tooltip'), title])}
        onClick={() => onPublish(script)}
      />
      <IconButton
        icon={<Icon icon={Pencil} />}
        title={t('accountUi.community.myScripts.editTooltip')}
        aria-label={listTexts([t('accountUi.community.myScripts.editAria'), title])}
        onClick={edit}
      />
      <IconButton
        icon={<Icon icon={Trash2} />}
        title={t('accountUi.community.myScripts.deleteTitle')}
        aria-label={listTexts([t('accountUi.community.myScripts.deleteAria'), title])}
        onClick={() => void remove(script)}
      />
    </GalleryRow>
  )
}

/**
 * Nothing is removed until the user confirms, and declining leaves the script as it was.
 */
async function remove({ id, title }: SavedScript): Promise<void> {
  const isConfirmed = await confirmDialog({
    title: t('accountUi.community.myScripts.deleteTitle'),
    message: t('accountUi.community.myScripts.deleteMessage', { title }),
    confirmText: t('accountUi.community.common.delete'),
    variant: 'danger',
  })
  // The store is read through getState because this runs outside a component, where its hook can't
  // be called.
  if (isConfirmed) useScriptStore.getState().removeScript(id)
}
