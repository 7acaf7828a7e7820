/*
 * Turns the rows of HELP_MENU that useShownRows lets through into menu items. Each item can decide
 * through a hook of its row whether it is offered, and a click closes the menu before the row's
 * action runs.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { shortcutDisplayText } from '#state/shortcuts/shortcutHelp.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { HELP_MENU } from '#workbench/places/helpMenu.ts'
import type { HelpRow, MenuProps } from '#workbench/places/rows.ts'
import { useShownRows } from '#workbench/places/useShownRows.ts'

const useAlways = () => true

export function HelpMenu({ onClose }: MenuProps) {
  return useShownRows(HELP_MENU).map((row) => <HelpItem key={row.id} row={row} onClose={onClose} />)
}

function HelpItem({ row, onClose }: MenuProps & { row: HelpRow }) {
  const { t } = useI18n()
  // The default keeps the number of hook calls the same for a row without a hook of its own. React
  // needs a row to keep the same hook while it is mounted.
  const { useIsOffered = useAlways } = row
  const shortcut = useAppStore((state) =>
    shortcutDisplayText(['SHOW_SHORTCUTS', 'SHOW_SHORTCUTS_ALT'], state.customShortcuts),
  )
  // Asked after the other hooks, so leaving early skips none of them.
  if (!useIsOffered()) return null
  const choose = () => {
    onClose()
    row.run()
  }
  return (
    <>
      {row.startsGroup && <MenuSeparator />}
      <MenuItem
        icon={<Icon icon={row.icon} />}
        label={t(row.labelKey)}
        description={t(row.descriptionKey, { shortcut: shortcut || t('settings.shortcuts.unbound') })}
        aria-haspopup="dialog"
        onClick={choose}
      />
    </>
  )
}
