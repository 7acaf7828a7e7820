// The toolbar's menus whose items other screens bring as rows.
import { Fragment } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { toggleAnalysis } from '#features/analyses/analysisScreens.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import { ChoiceItem } from '#workbench/controls/ChoiceItem.tsx'
import { useShortcutText } from '#workbench/controls/RowControl.tsx'
import { RESEARCH_MENU, STRATEGY_MENU } from '#workbench/places/menus.ts'
import type { AnalysisRow, MenuItemRow, MenuProps } from '#workbench/places/rows.ts'
import { useIsNarrow, useShownRows } from '#workbench/places/useShownRows.ts'

export function AdvancedIndicatorsMenu({ onClose }: MenuProps) {
  // The hook gives the rows that are to be shown; each becomes a component of its own, so that it
  // can call hooks per row.
  return useShownRows(RESEARCH_MENU).map((row) => <AnalysisItem key={row.id} row={row} onClose={onClose} />)
}

export function StrategyMenu({ onClose }: MenuProps) {
  // A separator goes before a row that starts a group, but not before the first shown row, where
  // it would divide nothing.
  return useShownRows(STRATEGY_MENU).map((row, index) => (
    <Fragment key={row.id}>
      {row.startsGroup && index > 0 && <MenuSeparator />}
      <CommandItem row={row} onClose={onClose} />
    </Fragment>
  ))
}

function AnalysisItem({ row, onClose }: MenuProps & { row: AnalysisRow }) {
  const { t } = useI18n()
  // An indicator without a visible field counts as shown; only an explicit false takes the tick
  // away. The selector returns a boolean, so the item renders again only when that answer changes,
  // not on every change of the indicators.
  const isInUse = useAppStore(({ indicators }) =>
    indicators.some(({ type, visible }) => type === row.indicatorType && visible !== false),
  )

  function toggle(): void {
    onClose()
    toggleAnalysis(row.indicatorType)
    recordFirstRunAction('try-advanced-indicator')
  }

  return (
    <ChoiceItem
      {...useItemLook(row)}
      kind="checkbox"
      isChecked={isInUse}
      markLabel={t('toolbar.moreMenu.inUse')}
      onClick={toggle}
    />
  )
}

function CommandItem({ row, onClose }: MenuProps & { row: MenuItemRow }) {
  const isNarrow = useIsNarrow()
  const shortcutText = useShortcutText(row.shortcutId)
  // Closes the menu before the command runs, so whatever the command opens does not compete with
  // an open menu.
  const run = () => {
    onClose()
    row.run()
  }
  return <MenuItem {...useItemLook(row)} trailing={!isNarrow && shortcutText} onClick={run} />
}

/**
 * The look that both kinds of row share, ready to be spread into an item. It calls useI18n and is
 * therefore a hook itself: call it unconditionally, from a component.
 */
function useItemLook({ icon, labelKey, descriptionKey, guideTarget }: AnalysisRow | MenuItemRow) {
  const { t } = useI18n()
  return {
    icon: <Icon icon={icon} />,
    label: t(labelKey),
    description: t(descriptionKey),
    'data-guide-target': guideTarget,
  }
}
