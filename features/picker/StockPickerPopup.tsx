import { useEffect } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { KeyCap } from '#app/kit/button/KeyCap.tsx'
import { Dialog, DialogPortal } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import { DialogCloseButton, DialogDescription, DialogTitle } from '#app/kit/dialog/dialogParts.tsx'
import { usePhoneLayout } from '#app/platform/device/usePhoneLayout.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { MobileStockPickerSheet } from './phone/MobileStockPickerSheet.tsx'
import { BrowseArea, CategoryTabs, PickerInteraction, usePickerModel } from './pickerParts.tsx'
import { PickerSearchInput, PickerSearchResults, PickerSearchScopeTags } from './search/PickerSearch.tsx'
import './StockPickerPopup.css'

/** Any screen opens it with the workspace's `openStockPicker`. */
export function StockPickerPopup() {
  const isOpen = useAppStore((state) => state.stockPickerOpen)
  const isPhone = usePhoneLayout()
  if (!isOpen) return null
  return (
    <>
      <PickerInteraction />
      {isPhone ? (
        <MobileStockPickerSheet />
      ) : (
        <Dialog open onOpenChange={useAppStore.getState().closeStockPicker}>
          <DialogPortal>
            <DialogContent size="lg" className="picker">
              <PickerBody />
            </DialogContent>
          </DialogPortal>
        </Dialog>
      )}
    </>
  )
}

function PickerBody() {
  const { t } = useI18n()
  const { active, categories, locked, search, ...picker } = usePickerModel()
  const { fieldRef } = picker
  useEffect(() => fieldRef.current?.focus({ preventScroll: true }), [fieldRef, active?.key])

  return (
    <>
      <DialogTitle className="sr-only">{t('chartUi.picker.popupTitle')}</DialogTitle>
      <DialogDescription className="sr-only">{t('chartUi.picker.popupDescription')}</DialogDescription>
      <div className="picker__header">
        {search.searching ? (
          <PickerSearchScopeTags model={search} showLoginScopeHint={locked.size > 0} />
        ) : (
          <CategoryTabs categories={categories} activeKey={active?.key} locked={locked} />
        )}
        <KeyCap aria-hidden>Esc</KeyCap>
        <DialogCloseButton label={t('chartUi.common.close')} />
      </div>
      <div className="picker__field">
        <PickerSearchInput
          ref={fieldRef}
          model={search}
          value={picker.keyword}
          onChange={picker.setKeyword}
          autoFocus
        />
      </div>
      <div className="picker__body">
        {/* The list keeps its place while a search covers it. */}
        <div className="picker__layer" inert={search.searching}>
          {active && (
            <BrowseArea
              key={active.key}
              category={active}
              layout="desktop"
              onSelect={picker.handleSelect}
              onUseKeyword={picker.offerKeyword}
            />
          )}
        </div>
        {search.searching && (
          <div className="picker__layer">
            <PickerSearchResults model={search} onUseKeyword={picker.offerKeyword} />
          </div>
        )}
      </div>
    </>
  )
}
