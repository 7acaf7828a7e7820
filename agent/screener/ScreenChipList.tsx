/*
 * Draws the chips of a screen with a button for adding another. What can be done to a chip depends
 * on the chip and on the handlers given: an editable one is a button, another is plain text, and
 * the remove button needs `onRemove`. Clicks are only reported, and the list changes when the
 * parent passes new chips.
 */
import { Plus, X } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { ScreenChip } from './screenChips.ts'
import './screener.css'

interface ScreenChipListProps {
  chips: readonly ScreenChip[]
  /** What the service has refused, by chip. */
  invalid?: ReadonlyMap<string, string> | undefined
  /**
   * Blocks editing and adding, and takes the remove buttons away altogether.
   */
  disabled?: boolean
  /**
   * Blocks adding alone, as when the screen is full; the chips can still be changed and removed.
   */
  addDisabled?: boolean
  addTitle?: string | undefined
  onEdit: (chip: ScreenChip) => void
  onRemove?: ((chip: ScreenChip) => void) | undefined
  onAdd: () => void
}

/**
 * The handlers are gathered in `on`, so that whether `onRemove` was given can be asked for each
 * chip.
 */
export function ScreenChipList({
  chips,
  invalid,
  disabled = false,
  addDisabled,
  addTitle,
  ...on
}: ScreenChipListProps) {
  const { t } = useI18n()
  return (
    <div className="screen-chips" role="group" aria-label={t('chartAgentScreen.chip.aria')}>
      {chips.map((chip) => {
        const issue = invalid?.get(chip.id)
        // Only a condition from `where` gets the read-only hint. A universe setting that cannot be
        // edited shows as text without it.
        const isReadOnly = !chip.editable && chip.target.kind === 'where'
        // The refusal is part of the button's name, so it is not told by the tooltip alone.
        // Without one, `filter` drops the empty part and no separator is left hanging.
        const editLabel = [t('chartAgentScreen.chip.edit', { label: chip.label }), issue].filter(Boolean).join(' · ')
        return (
          <Tooltip key={chip.id} content={issue ?? (isReadOnly ? t('chartAgentScreen.chip.readonly') : undefined)}>
            <span className="screen-chip" data-chip={chip.id} data-invalid={issue !== undefined || undefined}>
              {chip.editable ? (
                <button type="button" aria-label={editLabel} disabled={disabled} onClick={() => on.onEdit(chip)}>
                  {chip.label}
                </button>
              ) : (
                <span>{chip.label}</span>
              )}
              {on.onRemove && !disabled && (
                <IconButton
                  size="xs"
                  icon={<Icon icon={X} size="sm" />}
                  aria-label={t('chartAgentScreen.chip.remove', { label: chip.label })}
                  onClick={() => on.onRemove!(chip)}
                />
              )}
            </span>
          </Tooltip>
        )
      })}
      <Tooltip content={addTitle}>
        <Button
          size="sm"
          variant="ghost"
          className="screen-chips__add"
          icon={<Icon icon={Plus} size="sm" />}
          disabled={disabled || addDisabled}
          onClick={disabled || addDisabled ? undefined : on.onAdd}
        >
          {t('chartAgentScreen.launcher.add')}
        </Button>
      </Tooltip>
    </div>
  )
}
