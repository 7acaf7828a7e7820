import { useI18n } from '#app/i18n/useI18n.ts'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { PickerSelectOverrideContext } from '#features/picker/select/usePickerSelect.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { MobileStockPickerBody } from './MobileStockPickerBody.tsx'

/** Of the visible height. A strip of the page shows above, which closes the sheet. */
const PICKER_HEIGHT = 0.92

/** The picker that any screen opens with the workspace's `openStockPicker`. */
export function MobileStockPickerSheet() {
  const { t } = useI18n()
  const isOpen = useAppStore((state) => state.stockPickerOpen)
  return (
    <PickerSheet
      title={t('shellUi.stockPicker.sheetTitle')}
      open={isOpen}
      onClose={useAppStore.getState().closeStockPicker}
    />
  )
}

interface ComparePickerSheetProps {
  open: boolean
  onClose: () => void
  /** Gets the chosen instrument, which is not opened. */
  onPick: (stock: StockInfo) => void
}

export function ComparePickerSheet({ open, onClose, onPick }: ComparePickerSheetProps) {
  const { t } = useI18n()
  return (
    <PickerSelectOverrideContext value={onPick}>
      <PickerSheet title={t('chartScaleCompare.mobile.add')} open={open} onClose={onClose} />
    </PickerSelectOverrideContext>
  )
}

function PickerSheet({ title, open, onClose }: { title: string; open: boolean; onClose: () => void }) {
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      title={title}
      height={PICKER_HEIGHT}
      autoFocus={false}
      upright
      noPadding
      className="picker-sheet"
    >
      <MobileStockPickerBody onClose={onClose} />
    </BottomSheet>
  )
}
