/*
 * Shows the composer's tools behind a plus button and passes the choice to the callbacks.
 * `shownTool` decides which of three menus stands at the button: the list of tools, the structure
 * picker or the watchlist groups. All three take the same dropdown props, so one can replace
 * another while the dropdown stays open.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { StructurePickerPopover } from '#agent/asking/structure/StructurePickerPopover.tsx'
import { SkillItems } from '#agent/skills/SkillItems.tsx'
import { watchlistGroupsSummary } from '#agent/research/watchlistGroups.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { MenuOrSheet } from '#app/kit/menu/MenuOrSheet.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import type { StructureChoice } from '#packages/core/agent/TurnRequest.ts'
import type { ComposerTool } from './buildComposerTools.ts'

interface ComposerToolMenuProps {
  menuTools: readonly ComposerTool[]
  builtinSkills: readonly ComposerTool[]
  disabled: boolean
  /** Checks the whole watchlist, or one group of it. */
  onCheckup: (group?: { id: string; name: string }) => void
  onAnalyze: (choice: StructureChoice) => void
  onUseSkill: (text: string) => void
  /** The questions of the open conversation. */
  questions: readonly string[]
}

export function ComposerToolMenu({
  menuTools,
  builtinSkills,
  disabled,
  onCheckup,
  onAnalyze,
  onUseSkill,
  questions,
}: ComposerToolMenuProps) {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  /** A tool that needs a choice leads to another menu. */
  const [shownTool, setShownTool] = useState<string>()
  // Clearing `shownTool` as well makes the next opening start at the list of tools, not at the
  // submenu that was left.
  const close = () => {
    dropdown.onClose()
    setShownTool(undefined)
  }
  const label = t('chartAgent.composer.tools')
  // The two keys that lead to a submenu only set `shownTool` and leave the dropdown open. Their
  // `run` is not called here; the choice goes out through `onCheckup` or `onAnalyze` instead.
  const itemOf = ({ key, icon, label: name, hint, detail, disabled: isOff, run }: ComposerTool) => (
    <MenuItem
      key={key}
      icon={<Icon icon={icon} />}
      label={name}
      description={hint}
      trailing={detail}
      aria-disabled={isOff}
      onClick={
        key === 'checkup' || key === 'one-click-pick'
          ? () => setShownTool(key)
          : () => {
              close()
              run()
            }
      }
    />
  )
  return (
    <>
      <IconButton {...button} icon={<Icon icon={Plus} />} aria-label={label} aria-haspopup="menu" disabled={disabled} />
      {shownTool === 'one-click-pick' ? (
        <StructurePickerPopover {...dropdown} onClose={close} disabled={disabled} onAnalyze={onAnalyze} />
      ) : shownTool === 'checkup' ? (
        <CheckupMenu
          {...dropdown}
          onClose={close}
          onPick={(group) => {
            // `group` is undefined when the whole watchlist was picked, and is passed on as such.
            close()
            onCheckup(group)
          }}
        />
      ) : (
        <MenuOrSheet {...dropdown} onClose={close} placement="top-start" label={label}>
          {menuTools.map(itemOf)}
          {builtinSkills.length > 0 && <MenuSeparator />}
          {builtinSkills.map(itemOf)}
          <MenuSeparator />
          <SkillItems disabled={disabled} questions={questions} onUse={onUseSkill} onClose={close} />
        </MenuOrSheet>
      )}
    </>
  )
}

/**
 * Derived from the hook, so the dropdown props can be spread through without being listed again.
 */
type CheckupMenuProps = ReturnType<typeof useDropdown>['dropdown'] & {
  onPick: (group?: { id: string; name: string }) => void
}

function CheckupMenu({ onPick, ...dropdown }: CheckupMenuProps) {
  const { t } = useI18n()
  // With `default` holding 12, Metals 3 and Energy 0, only Metals is listed, with 3 beside it. The
  // separator goes too when no group is left.
  const groups = watchlistGroupsSummary().filter(({ id, count }) => id !== 'default' && count > 0)
  return (
    <MenuOrSheet {...dropdown} placement="top-start" label={t('agentCards.checkup.menu')}>
      <MenuItem label={t('agentCards.checkup.all')} onClick={() => onPick()} />
      {groups.length > 0 && <MenuSeparator />}
      {groups.map(({ id, name, count }) => (
        <MenuItem key={id} label={name} trailing={count} onClick={() => onPick({ id, name })} />
      ))}
    </MenuOrSheet>
  )
}
