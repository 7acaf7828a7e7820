/*
 * Draws a picker's scripts folder by folder, a row for each script with a star, a press area that
 * switches it on or off, and small tools. The list keeps the id of the row being renamed and the
 * cursor comes from the picker, so a row holds no state of its own. Toggling, starring and
 * grouping are left to pickerScripts, while renaming, deleting and uninstalling go from here to
 * StrategyCatalog, the last two after a confirmation. Rows show the items they are handed, so a
 * change becomes visible once the caller passes new ones.
 */
import { Check, Code, Download, Pencil, Plus, Trash2 } from 'lucide-react'
import { memo, useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { hasPagePart } from '#app/platform/pageParts.ts'
import { NameField } from '#features/indicators/NameField.tsx'
import { FavoriteStar } from '#features/indicators/picker/FavoriteStar.tsx'
import type { StrategyCatalogItem } from '#scripts/library/catalog/catalogItems.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { MAX_SCRIPT_NAME_LENGTH } from '#scripts/library/SavedScript.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isFavoriteCatalogIndicator } from '#state/workspace/charts/indicatorLists.ts'
import { groupScriptsByFolder, toggleScript, toggleScriptStar } from './pickerScripts.ts'
import { openScriptEditor } from './ScriptEditorHost.tsx'
import '#features/indicators/picker/IndicatorModal.css'
import './ScriptList.css'

/**
 * The label takes the script's name as a parameter, because several rows carry the same icons and
 * a screen reader has to tell them apart. The tooltip key also serves as the React key, so it must
 * be unique within a row.
 */
type Tool = [icon: Glyph, tooltipKey: string, labelKey: string, run: () => unknown]

/**
 * Looked up by a script's source, except that a script whose lifecycle is 'available' takes that
 * entry whatever its source. A built-in script thus moves from 'available' to 'builtin' once it is
 * installed.
 */
const ORIGIN_KEYS = {
  custom: { label: 'configUi.common.script', tag: 'configUi.common.script' },
  community: { label: 'configUi.common.community', tag: 'configUi.common.community' },
  builtin: { label: 'configUi.indicator.builtinInstalled', tag: 'configUi.indicator.tagInstalled' },
  available: { label: 'configUi.indicator.builtinPending', tag: 'configUi.indicator.tagBuiltin' },
}

/** The row that Enter toggles, in a picker that has arrow keys. Only that row's controls are tab stops. */
export interface RowCursor {
  /**
   * While this is undefined no row is current, which takes the controls of every row out of the
   * tab order.
   */
  id: string | undefined
  /**
   * Called with the row's id when anything inside the row gets the focus, so that a click or a tab
   * moves the cursor along.
   */
  moveTo: (id: string) => void
}

interface ScriptListProps {
  /**
   * Shown in the order given within each folder, so sorting and filtering are up to the caller.
   */
  items: StrategyCatalogItem[]
  offersNew: boolean
  cursor?: RowCursor
}

/** The pickers' area of scripts. With `offersNew` it also shows while it is empty. */
export function ScriptList({ items, offersNew: isNewWanted, cursor }: ScriptListProps) {
  // A page without script editing has no editor to open, so the button stays away there even if
  // the picker asks for it.
  const offersNew = isNewWanted && hasPagePart('script-editing')
  const { t } = useI18n()
  const folders = useScriptStore((state) => state.scriptFolders)
  // Kept here and not in the rows, so that at most one row is being renamed. Starting on a second
  // row ends the first.
  const [renamedId, setRenamedId] = useState<string>()
  // Has to stay below the hooks, since React needs the same hooks in every render, whether or not
  // there are scripts.
  if (items.length === 0 && !offersNew) return null
  const groups = groupScriptsByFolder(items, folders, t)
  // Headings appear as soon as one group belongs to an existing folder. If all scripts are
  // ungrouped, or their folders are gone, the lone fallback title would tell the user nothing.
  const hasFolders = groups.some(({ key }) => folders.some(({ id }) => id === key))
  return (
    <section className="script-list" aria-label={t('configUi.indicator.scripts')}>
      <header>
        <h3>{t('configUi.indicator.scripts')}</h3>
        {offersNew && (
          <Button variant="ghost" size="sm" icon={<Icon icon={Plus} size="sm" />} onClick={() => openScriptEditor()}>
            {t('configUi.indicator.newScript')}
          </Button>
        )}
      </header>
      {groups.map((group) => (
        <div key={group.key}>
          {hasFolders && <h4>{group.name}</h4>}
          {group.items.map((item) => (
            <ScriptRow
              key={item.id}
              item={item}
              isCurrent={cursor && cursor.id === item.id}
              onFocus={cursor?.moveTo}
              isRenaming={item.id === renamedId}
              onRename={setRenamedId}
            />
          ))}
        </div>
      ))}
    </section>
  )
}

interface ScriptRowProps {
  /**
   * Also handed to the actions, which read id, title, source and lifecycle from it as they were
   * when the row was drawn.
   */
  item: StrategyCatalogItem
  /** Absent in a picker without a cursor. */
  isCurrent: boolean | undefined
  isRenaming: boolean
  onFocus: ((id: string) => void) | undefined
  /**
   * Gets the row's id to start renaming, and undefined to end it.
   */
  onRename: (id: string | undefined) => void
}

/**
 * Memoised, so a cursor move redraws the row it leaves and the row it enters, provided that the
 * items and `moveTo` keep their identity between renders. That is why the row gets a boolean and
 * not the cursor itself.
 */
const ScriptRow = memo(function ScriptRow({ item, isCurrent, isRenaming, onFocus, onRename }: ScriptRowProps) {
  const { t } = useI18n()
  const { id, title, source, lifecycle, description } = item
  // Selects a boolean and not the list of favourites, so starring one script does not redraw the
  // others.
  const isFavorite = useAppStore((state) => isFavoriteCatalogIndicator(state.favoriteIndicators, id))
  const origin = ORIGIN_KEYS[lifecycle === 'available' ? lifecycle : source]
  // Compares with false on purpose. Without a cursor `isCurrent` is undefined, and then every row
  // must remain reachable with the Tab key.
  const tabIndex = isCurrent === false ? -1 : 0
  return (
    <div
      className="indicator-row script-row"
      data-source={source}
      data-current={isCurrent || undefined}
      onFocus={() => onFocus?.(id)}
    >
      <FavoriteStar isFavorite={isFavorite} tabIndex={tabIndex} onToggle={() => void toggleScriptStar(item)} />
      {isRenaming ? (
        <NameField
          className="script-row__name-field"
          label={t('configUi.indicator.renameAria')}
          placeholder={t('configUi.indicator.renamePlaceholder')}
          initialName={title}
          maxLength={MAX_SCRIPT_NAME_LENGTH}
          onCommit={(name) => rename(item, name.trim())}
          onClose={() => onRename(undefined)}
        />
      ) : (
        <button
          type="button"
          className="indicator-row__toggle"
          title={description || undefined}
          aria-pressed={lifecycle === 'active'}
          tabIndex={tabIndex}
          onClick={() => toggleScript(item)}
        >
          <span className="indicator-row__swatch" />
          <span className="indicator-row__texts">
            <span className="indicator-row__name">
              <span>{title || id}</span>
            </span>
            <span className="indicator-row__brief">Pine · {t(origin.label)}</span>
          </span>
          <span className="indicator-row__tag">{t(origin.tag)}</span>
          <span className="indicator-row__check">{lifecycle === 'active' && <Icon icon={Check} />}</span>
        </button>
      )}
      <span className="script-row__tools">
        {toolsOf(item, () => onRename(id)).map(([icon, tooltipKey, labelKey, run]) => (
          <IconButton
            key={tooltipKey}
            size="sm"
            icon={<Icon icon={icon} size="sm" />}
            title={t(tooltipKey)}
            aria-label={t(labelKey, { name: title })}
            tabIndex={tabIndex}
            onClick={() => void run()}
          />
        ))}
      </span>
    </div>
  )
})

/**
 * The user's own scripts can be renamed, edited and deleted. Those of others can be installed or
 * uninstalled, depending on whether they are there yet.
 */
function toolsOf(item: StrategyCatalogItem, startRenaming: () => void): Tool[] {
  if (item.source === 'custom') {
    // Deleting goes too, not just the editor, so on such a page an own script can be toggled and
    // starred but not changed.
    if (!hasPagePart('script-editing')) return []
    return [
      [Pencil, 'configUi.common.rename', 'configUi.common.renameTarget', startRenaming],
      [Code, 'configUi.common.editScript', 'configUi.common.editScriptTarget', () => openScriptEditor(item)],
      [Trash2, 'configUi.common.deleteScript', 'configUi.common.deleteScriptTarget', () => remove(item)],
    ]
  }
  // Installing is the same call as pressing the row: an available script is not active, so
  // `toggleScript` activates it.
  return item.lifecycle === 'available'
    ? [
        [
          Download,
          'configUi.indicator.installAndEnable',
          'configUi.indicator.installAndEnableAria',
          () => toggleScript(item),
        ],
      ]
    : [[Trash2, 'configUi.indicator.uninstall', 'configUi.indicator.uninstallAria', () => uninstall(item)]]
}

/**
 * Returns whether the name is acceptable. An empty one gives false and writes nothing. An
 * unchanged one gives true but skips the write, so " RSI " on a script titled "RSI", trimmed by
 * the caller, leaves the catalog alone.
 */
function rename({ id, title }: StrategyCatalogItem, name: string): boolean {
  if (name && name !== title) StrategyCatalog.updateScript(id, { title: name })
  return name !== ''
}

/**
 * Uses the module's `t`, since a hook can't be called outside a component. The id is taken before
 * the dialog opens, so the answer applies to the script that was named in it.
 */
async function remove({ id, title: name }: StrategyCatalogItem): Promise<void> {
  const isConfirmed = await confirmDialog({
    title: t('configUi.common.deleteScript'),
    message: t('configUi.indicator.removeMessage', { name }),
    confirmText: t('configUi.common.deleteScript'),
    variant: 'danger',
  })
  if (isConfirmed) StrategyCatalog.removeScript(id)
}

async function uninstall({ id, title: name }: StrategyCatalogItem): Promise<void> {
  const isConfirmed = await confirmDialog({
    title: t('configUi.indicator.uninstallTitle'),
    message: t('configUi.indicator.uninstallMessage', { name }),
    confirmText: t('configUi.indicator.uninstall'),
    variant: 'danger',
  })
  if (isConfirmed) StrategyCatalog.uninstall(id)
}

/** Asks first. A script that others have written is only uninstalled. */
export function removeScript(item: StrategyCatalogItem): Promise<void> {
  // Chosen by source alone, as in `toolsOf`, so that both ways to remove a script ask the same
  // question.
  return item.source === 'custom' ? remove(item) : uninstall(item)
}
