/*
 * Renders the studio's list of scripts and handles opening, renaming, moving and deleting from it.
 * Scripts come from the strategy catalogue and folders from the script store, and changes are
 * written to those two rather than to local copies, so the rows follow by subscription. The only
 * local state is the id of the row being renamed, which script rows and folder rows share. A
 * rename runs from a row's name or menu through that id to a text field, which reports the new
 * name and then ends the renaming when it loses focus. Deletions wait for a confirmation before
 * they touch either store.
 */
import { Folder, FolderInput, FolderPlus } from 'lucide-react'
import { useState, type KeyboardEvent, type MouseEvent } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { compareNames } from '#app/i18n/compareNames.ts'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { Input } from '#app/kit/form/field/Input.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { RowMenu } from '#app/kit/menu/RowMenu.tsx'
import { PanelHeader } from '#app/kit/status/PanelHeader.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { parseCatalogId } from '#scripts/library/catalog/catalogIds.ts'
import type { StrategyCatalogItem } from '#scripts/library/catalog/catalogItems.ts'
import { StrategyCatalog, useStrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import type { ScriptFolder } from '#scripts/library/store/ScriptState.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { MAX_SCRIPT_NAME_LENGTH } from '#scripts/library/SavedScript.ts'
import { openCatalogScriptInStudio } from '#scripts/studio/studioCommands.ts'
import './ScriptSidebar.css'

/** The catalogue skips a field that is undefined, so an empty id takes a script out of its folder. */
const ROOT_FOLDER_ID = ''

interface Renaming {
  isRenaming: boolean
  setRenaming: (isRenaming: boolean) => void
}

/** The user's own scripts and installed strategies by name: first those without a folder, then each folder with its own. */
export function ScriptSidebar() {
  useI18n()
  const folders = useScriptStore((state) => state.scriptFolders)
  // The filter builds a new array on each call. The shallow comparison keeps the previous one
  // while its items are the same, so that unrelated catalogue changes don't render the sidebar
  // again.
  const own = useStrategyCatalog(useShallow(({ items }) => items.filter(isListed)))
  // One id serves scripts and folders alike, so at most one name field is open. Undefined means
  // that nothing is being renamed.
  const [renamedId, setRenamedId] = useState<string>()
  // Ending a renaming clears the shared id whichever row holds it, so one field has to end before
  // the next one starts.
  const renaming = (id: string): Renaming => ({
    isRenaming: renamedId === id,
    setRenaming: (isRenaming) => setRenamedId(isRenaming ? id : undefined),
  })
  // A folder id that matches no existing folder counts as the root. With folders a and b, a script
  // that points to c is found in neither and falls back to the empty id, so it is listed at the
  // top instead of vanishing.
  const rowsOf = (folderId: string) =>
    own
      .filter((item) => (folders.find(({ id }) => id === item.folderId)?.id ?? ROOT_FOLDER_ID) === folderId)
      .toSorted((a, b) => compareNames(a.title, b.title))
      .map((item) => (
        <ScriptRow key={item.id} item={item} folderId={folderId} folders={folders} {...renaming(item.id)} />
      ))

  // The folder exists under its default name before the renaming starts. Its row therefore appears
  // with the field open, and leaving the text unchanged keeps the default name.
  function addFolder(): void {
    const id = `folder_${Date.now()}`
    useScriptStore.getState().addFolder({ id, name: t('scriptStudio.sidebar.newFolder') })
    setRenamedId(id)
  }

  // The count covers the scripts in all folders, not the folders. The text for an empty list
  // depends on scripts alone, so empty folders are still listed below it.
  return (
    <aside className="script-sidebar" aria-label={t('scriptStudio.sidebar.title')}>
      <PanelHeader
        title={t('scriptStudio.sidebar.title')}
        count={own.length}
        actions={
          <Tooltip content={t('scriptStudio.sidebar.newFolder')}>
            <IconButton
              size="sm"
              icon={<Icon icon={FolderPlus} size="sm" />}
              aria-label={t('scriptStudio.sidebar.newFolder')}
              onClick={addFolder}
            />
          </Tooltip>
        }
      />
      <div className="script-sidebar__list">
        {own.length === 0 && <p>{t('scriptStudio.sidebar.empty')}</p>}
        {rowsOf(ROOT_FOLDER_ID)}
        {folders.map((folder) => (
          <div key={folder.id} role="group" aria-label={folder.name}>
            <FolderRow folder={folder} {...renaming(folder.id)} />
            {rowsOf(folder.id)}
          </div>
        ))}
      </div>
    </aside>
  )
}

/** An installed indicator is used in the picker of indicators, and a strategy only here. */
function isListed({ source, kind }: StrategyCatalogItem): boolean {
  return source === 'custom' || (source === 'community' && kind === 'strategy')
}

interface ScriptRowProps extends Renaming {
  item: StrategyCatalogItem
  /**
   * The folder as `rowsOf` resolved it, not the item's own field, so the select has an option for
   * it even when the script's folder is gone.
   */
  folderId: string
  folders: readonly ScriptFolder[]
}

/**
 * Own scripts can be renamed and moved, while an installed strategy can only be opened or
 * uninstalled.
 */
function ScriptRow({ item, folderId, folders, isRenaming, setRenaming }: ScriptRowProps) {
  const { id, title, kind } = item
  const isOwn = item.source === 'custom'
  // The store holds the bare key, so the catalogue id is parsed before the comparison. Selecting a
  // boolean means that a change of script renders again only the rows whose answer flips.
  const isActive = useScriptStore(({ currentScriptId }) => currentScriptId === parseCatalogId(id).key)

  // A right click asks for the deletion directly, in place of the browser's own menu.
  function askToDelete(event: MouseEvent): void {
    event.preventDefault()
    void deleteScript(item)
  }

  // The second click of a double click has a detail of 2 and is ignored, so the script opens once
  // before its renaming starts. A press of Enter on the button has a detail of 0 and opens it as
  // well.
  return (
    <div className="script-sidebar__row" data-active={isActive || undefined}>
      <span className="script-sidebar__kind" aria-hidden>
        {kind === 'strategy' ? 'S' : 'I'}
      </span>
      {isRenaming ? (
        <NameField
          label={t('scriptStudio.sidebar.renameScriptAria')}
          name={title}
          onRename={(name) => StrategyCatalog.updateScript(id, { title: name })}
          onEnd={() => setRenaming(false)}
        />
      ) : (
        <button
          type="button"
          className="script-sidebar__name"
          title={isOwn ? t('scriptStudio.sidebar.doubleClickRename') : undefined}
          aria-label={t('scriptStudio.sidebar.loadScriptAria', { title })}
          aria-current={isActive}
          onClick={(event) => event.detail < 2 && void openCatalogScriptInStudio(id)}
          onDoubleClick={() => isOwn && setRenaming(true)}
          onContextMenu={askToDelete}
        >
          {title}
        </button>
      )}
      {isOwn && folders.length > 0 && (
        <span className="script-sidebar__action script-sidebar__move">
          <Icon icon={FolderInput} size="sm" aria-hidden />
          <select
            title={t('scriptStudio.sidebar.moveToFolder')}
            aria-label={t('scriptStudio.sidebar.moveToFolder')}
            value={folderId}
            onChange={(event) => StrategyCatalog.updateScript(id, { folderId: event.target.value })}
          >
            <option value={ROOT_FOLDER_ID}>{t('scriptStudio.sidebar.root')}</option>
            {folders.map((folder) => (
              <option key={folder.id} value={folder.id}>
                {folder.name}
              </option>
            ))}
          </select>
        </span>
      )}
      {/* In a narrow window its sheet would give the focus back to the button, which ends the renaming. */}
      {!isRenaming && (
        <Actions
          name={title}
          onRename={isOwn ? () => setRenaming(true) : undefined}
          deleteLabel={isOwn ? undefined : t('configUi.indicator.uninstall')}
          onDelete={() => void deleteScript(item)}
        />
      )}
    </div>
  )
}

function FolderRow({ folder, isRenaming, setRenaming }: Renaming & { folder: ScriptFolder }) {
  return (
    <div className="script-sidebar__row script-sidebar__row--folder">
      <Icon icon={Folder} size="sm" aria-hidden />
      {isRenaming ? (
        <NameField
          label={t('scriptStudio.sidebar.renameFolderAria')}
          name={folder.name}
          onRename={(name) => useScriptStore.getState().renameFolder(folder.id, name)}
          onEnd={() => setRenaming(false)}
        />
      ) : (
        <span
          className="script-sidebar__name"
          title={t('scriptStudio.sidebar.doubleClickRename')}
          onDoubleClick={() => setRenaming(true)}
        >
          {folder.name}
        </span>
      )}
      {!isRenaming && (
        <Actions name={folder.name} onRename={() => setRenaming(true)} onDelete={() => void deleteFolder(folder)} />
      )}
    </div>
  )
}

interface ActionsProps {
  name: string
  /**
   * Undefined leaves the rename entry out of the menu.
   */
  onRename: (() => void) | undefined
  deleteLabel?: string | undefined
  onDelete: () => void
}

/**
 * The default label also applies when a caller passes undefined, which is how a row of an own
 * script gets the plain delete text.
 */
function Actions({ name, onRename, deleteLabel = t('scriptStudio.common.delete'), onDelete }: ActionsProps) {
  return (
    <RowMenu className="script-sidebar__action" label={t('scriptStudio.sidebar.actionsAria', { name })}>
      {(after) => (
        <>
          {onRename && <MenuItem label={t('scriptStudio.sidebar.rename')} onClick={after(onRename)} />}
          <MenuItem danger label={deleteLabel} onClick={after(onDelete)} />
        </>
      )}
    </RowMenu>
  )
}

interface NameFieldProps {
  label: string
  name: string
  /**
   * Receives trimmed text that is neither empty nor equal to the current name.
   */
  onRename: (name: string) => void
  onEnd: () => void
}

/**
 * The input keeps its own text, and losing the focus is the single way to finish. Enter, Escape
 * and a click elsewhere all end in `commit`: typing " Trend " over "Draft" renames to "Trend".
 */
function NameField({ label, name, onRename, onEnd }: NameFieldProps) {
  function finishByKey(event: KeyboardEvent<HTMLInputElement>): void {
    // While an input method is composing, Enter and Escape belong to its suggestions and must not
    // end the renaming.
    if (isComposingKeyEvent(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return
    // The dialog around it stays open for an Escape that somebody has claimed.
    event.preventDefault()
    // Has to come before the blur, because `commit` reads whatever the field holds at that moment.
    if (event.key === 'Escape') event.currentTarget.value = name
    event.currentTarget.blur()
  }

  function commit(typed: string): void {
    // Blank text keeps the old name, and an unchanged one causes no write. The renaming ends in
    // either case.
    if (typed && typed !== name) onRename(typed)
    onEnd()
  }

  return (
    <Input
      autoFocus
      fullWidth
      size="sm"
      aria-label={label}
      maxLength={MAX_SCRIPT_NAME_LENGTH}
      defaultValue={name}
      onFocus={(event) => event.target.select()}
      onKeyDown={finishByKey}
      onBlur={(event) => commit(event.target.value.trim())}
    />
  )
}

/**
 * The source decides only the wording of the question. The removal is the same call for both
 * kinds.
 */
async function deleteScript({ id, title, source }: StrategyCatalogItem): Promise<void> {
  // The author of an installed strategy may have withdrawn it, so the question doesn't promise that it can come back.
  const message = t('scriptStudio.sidebar.deleteScriptMessage', { title })
  const isConfirmed =
    source === 'custom'
      ? await confirmDeletion(t('scriptStudio.sidebar.deleteScript'), message)
      : await confirmDeletion(t('configUi.indicator.uninstallTitle'), message, t('configUi.indicator.uninstall'))
  if (isConfirmed) StrategyCatalog.removeScript(id)
}

/**
 * Deleting a folder keeps its scripts, which move to the root.
 */
async function deleteFolder({ id, name }: ScriptFolder): Promise<void> {
  const message = t('scriptStudio.sidebar.deleteFolderMessage', { name })
  if (!(await confirmDeletion(t('scriptStudio.sidebar.deleteFolder'), message))) return
  // Goes through the whole catalogue and not just the listed items, so that nothing in it still
  // points to the folder once it is removed.
  for (const item of StrategyCatalog.query())
    if (item.folderId === id) StrategyCatalog.updateScript(item.id, { folderId: ROOT_FOLDER_ID })
  useScriptStore.getState().removeFolder(id)
}

function confirmDeletion(
  title: string,
  message: string,
  confirmText = t('scriptStudio.common.delete'),
): Promise<boolean> {
  return confirmDialog({ title, message, confirmText, variant: 'danger' })
}
