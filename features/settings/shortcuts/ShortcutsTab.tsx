/*
 * Lists the shortcuts in groups that can be searched, and lets each be changed, disabled or
 * restored. The store's `customShortcuts` holds the changes; the tab derives the groups and counts
 * from it on each render, so a change made in a row shows up without further wiring. The tab
 * itself keeps only the search text and the id of the edited row. That row mounts
 * `ShortcutEditor`, which has the new binding assigned and reports back through `onDone`.
 */
import { Search } from 'lucide-react'
import { useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button, type ButtonProps } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { SettingsSection } from '#app/kit/settings/SettingsSection.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { UNBOUND_SHORTCUT } from '#packages/core/shortcuts/customShortcuts.ts'
import type { ShortcutId } from '#packages/core/shortcuts/shortcutTable.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { KeyCaps, ShortcutEditor } from './ShortcutEditor.tsx'
import { listShortcutGroups, restoreShortcut, type ShortcutRow } from './shortcutRows.ts'
import './ShortcutsTab.css'

export function ShortcutsTab() {
  const { t } = useI18n()
  const custom = useAppStore((state) => state.customShortcuts)
  const [search, setSearch] = useState('')
  // One id for the whole list, so opening an editor closes the one that was open.
  const [editedId, setEditedId] = useState<ShortcutId>()
  const groups = listShortcutGroups(custom, search, t)
  // Counts disabled shortcuts as well. With three entries, one of them unbound, the summary gets a
  // `count` of 3 and a `disabled` of 1.
  const count = Object.keys(custom).length
  const disabled = Object.values(custom).filter((binding) => binding === UNBOUND_SHORTCUT).length
  const countKey = disabled > 0 ? 'settings.shortcuts.customCountWithDisabled' : 'settings.shortcuts.customCount'
  return (
    <div data-setting-key="shortcuts">
      <SettingsSection
        title={t('settings.shortcuts.summaryTitle')}
        description={t('settings.shortcuts.summaryDesc')}
        scope={count > 0 ? t(countKey, { count, disabled }) : t('settings.shortcuts.defaultScheme')}
        contentClassName="shortcuts-tab__search"
      >
        <SearchField
          placeholder={t('settings.shortcuts.searchPlaceholder')}
          aria-label={t('settings.shortcuts.searchAria')}
          value={search}
          onChange={(event) => {
            // An input method types past the editor. Its row may vanish, and must not come back taking every key.
            setEditedId(undefined)
            setSearch(event.target.value)
          }}
        />
        {count > 0 && (
          <Tooltip content={t('settings.shortcuts.resetAllTooltip')}>
            <Button
              aria-label={t('settings.shortcuts.resetAllTooltip')}
              onClick={useAppStore.getState().resetAllShortcuts}
            >
              {t('settings.shortcuts.resetAll', { count })}
            </Button>
          </Tooltip>
        )}
      </SettingsSection>
      {groups.map(({ title, rows }) => (
        <SettingsSection key={title} title={title}>
          {rows.map((row) => (
            <Row key={row.id} row={row} isEdited={row.id === editedId} onEdit={setEditedId} />
          ))}
        </SettingsSection>
      ))}
      {groups.length === 0 && (
        <EmptyState icon={<Icon icon={Search} size="lg" />} title={t('settings.shortcuts.empty')} />
      )}
    </div>
  )
}

interface RowProps {
  row: ShortcutRow
  isEdited: boolean
  /**
   * An id opens the editor of that row, and undefined closes whichever is open.
   */
  onEdit: (id: ShortcutId | undefined) => void
}

function Row({ row: { id, label, description, binding, isCustom, isDisabled }, isEdited, onEdit }: RowProps) {
  const { t } = useI18n()
  // This button stays mounted in each state of the row, which makes it the place for the focus to
  // return to.
  const editButton = useRef<HTMLButtonElement>(null)
  // The other buttons vanish once they have acted, and would take the keyboard's place in the list with them.
  const keepingFocus = (act: () => void) => () => {
    // The focus has to move first, while the button that was pressed is still there.
    // `keepingFocus` returns a handler and does nothing until that is called.
    editButton.current?.focus()
    act()
  }
  // A disabled row offers no second disabling, and a row being edited keeps only its edit button,
  // which then closes the editor. So the row's other buttons cannot change the binding while the
  // editor is open.
  return (
    <div className="shortcut-row" role="group" aria-label={label}>
      <div className="shortcut-row__info">
        <div className="ks-setting__label">
          {label}
          {isCustom && (
            <Badge tone={isDisabled ? 'neutral' : 'accent'}>
              {t(isDisabled ? 'settings.shortcuts.disabled' : 'settings.shortcuts.custom')}
            </Badge>
          )}
        </div>
        {description !== label && <p className="ks-setting-note">{description}</p>}
      </div>
      <div className="shortcut-row__actions">
        {isCustom && !isEdited && (
          <RowButton action="restore" label={label} onClick={keepingFocus(() => restoreShortcut(id))} />
        )}
        {!isDisabled && !isEdited && (
          <RowButton
            action="disable"
            label={label}
            onClick={keepingFocus(() => useAppStore.getState().setCustomShortcut(id, UNBOUND_SHORTCUT))}
          />
        )}
        <RowButton
          ref={editButton}
          action="edit"
          label={label}
          aria-pressed={isEdited}
          onClick={() => onEdit(isEdited ? undefined : id)}
        />
      </div>
      <KeyCaps binding={binding} isCustom={isCustom} />
      {isEdited && <ShortcutEditor id={id} onDone={keepingFocus(() => onEdit(undefined))} />}
    </div>
  )
}

/**
 * Builds its texts from `action`: `edit` gives `edit`, `editTooltip` and `editAria` under
 * `settings.shortcuts`, so a new action needs all three messages. `rest` is spread last and
 * carries the `ref` through to the button.
 */
function RowButton({
  action,
  label,
  ...rest
}: ButtonProps & { action: 'edit' | 'disable' | 'restore'; label: string }) {
  const { t } = useI18n()
  return (
    <Tooltip content={t(`settings.shortcuts.${action}Tooltip`)}>
      <Button size="sm" variant="ghost" aria-label={t(`settings.shortcuts.${action}Aria`, { label })} {...rest}>
        {t(`settings.shortcuts.${action}`)}
      </Button>
    </Tooltip>
  )
}
