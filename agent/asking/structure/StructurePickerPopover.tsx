/*
 * Shows the structure picker in a dropdown, starting from the remembered choice and offering what
 * the current stock supports. Starting closes the dropdown, stores the choice and then runs the
 * analysis.
 */
import type { ComponentProps } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import type { useDropdown } from '#app/kit/menu/useDropdown.ts'
import type { StructureChoice } from '#packages/core/agent/TurnRequest.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { loadStructureChoice, saveStructureChoice, structureTimeframesOf } from './structureChoice.ts'
import { StructurePicker } from './StructurePicker.tsx'

type StructurePickerPopoverProps = ReturnType<typeof useDropdown>['dropdown'] &
  Pick<ComponentProps<typeof StructurePicker>, 'disabled'> & {
    /** Runs the analysis. The choice is remembered. */
    onAnalyze: (choice: StructureChoice) => void
  }

/**
 * Everything but `disabled` and `onAnalyze` goes to the portal unchanged, so the caller's
 * `useDropdown` stays in charge of the dropdown.
 */
export function StructurePickerPopover({ disabled, onAnalyze, ...dropdown }: StructurePickerPopoverProps) {
  const { t } = useI18n()
  const stock = useAppStore(selectCurrentStock)
  return (
    <DropdownPortal
      {...dropdown}
      role="dialog"
      autoFocus
      className="ks-popover"
      placement="top-start"
      ariaLabel={t('chartAgentStructure.set.picker.title')}
    >
      <StructurePicker
        initial={loadStructureChoice()}
        available={structureTimeframesOf(stock)}
        disabled={disabled}
        onStart={(choice) => {
          // `dropdown` also holds the `onClose` that the portal receives, so starting closes it in
          // the same way.
          dropdown.onClose()
          // Stored before the analysis is started, so an error thrown there does not lose the
          // choice.
          saveStructureChoice(choice)
          onAnalyze(choice)
        }}
      />
    </DropdownPortal>
  )
}
