import { useUsesSheets } from '#chart/host/useUsesSheets.ts'
import { openIndicatorSettings } from '#features/indicators/indicatorScreens.ts'
import { IndicatorModal } from './IndicatorModal.tsx'
import { IndicatorListSheet } from './phone/IndicatorListSheet.tsx'
import { ScriptEditorHost } from './scripts/ScriptEditorHost.tsx'

/** The dialog, or in a narrow window the phone's list. */
export function IndicatorPicker({ open, onClose }: { open: boolean; onClose: () => void }) {
  // The dialog would cover the lines that are being edited.
  function edit(type: string): void {
    onClose()
    openIndicatorSettings(type)
  }

  return (
    <>
      {useUsesSheets() ? (
        <IndicatorListSheet open={open} onClose={onClose} />
      ) : (
        <IndicatorModal isOpen={open} onClose={onClose} setEditingIndicator={edit} />
      )}
      <ScriptEditorHost />
    </>
  )
}
