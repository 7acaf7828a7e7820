/*
 * Shows the stock picker while the workspace store says it is open, as a sheet on phones and as a
 * modal dialog elsewhere. The open flag lives in the store, so dismissing the dialog calls the
 * store's close action, and the resulting state change takes the popup away. On the desktop, a
 * single picker model feeds the header, the search field and the body, which keeps them in step on
 * keyword and category.
 */
import { useEffect } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { KeyCap } from '#app/kit/button/KeyCap.tsx'
import { Dialog, DialogPortal } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import { DialogCloseButton, DialogDescription, DialogTitle } from '#app/kit/dialog/dialogParts.tsx'
import { FilmButton } from '#app/kit/film/Film.tsx'
import { usePhoneLayout } from '#app/platform/device/usePhoneLayout.ts'
import { teachVideoCategoryState } from '#features/education/videos/teachVideoScreen.ts'
import { filmPosterUrl, filmUrl } from '#packages/core/wire/teachVideos.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { MobileStockPickerSheet } from './phone/MobileStockPickerSheet.tsx'
import { CategoryTabs, PickerBody, PickerInteraction, usePickerModel } from './pickerParts.tsx'
import { PickerSearchInput, PickerSearchScopeTags } from './search/PickerSearch.tsx'
import './StockPickerPopup.css'

/** Any screen opens it with the workspace's `openStockPicker`. */
export function StockPickerPopup() {
  const isOpen = useAppStore((state) => state.stockPickerOpen)
  const isPhone = usePhoneLayout()
  // The hooks above must run on each render, so this return comes after them. While closed nothing
  // below is mounted, so the panel's effects start anew at the next opening.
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
              <PickerPanel />
            </DialogContent>
          </DialogPortal>
        </Dialog>
      )}
    </>
  )
}

function PickerPanel() {
  const { t } = useI18n()
  const picker = usePickerModel()
  const { active, categories, locked, search, fieldRef } = picker
  // Runs on mount and again when the active category changes, so typing goes on in the search
  // field after a click on a tab. `preventScroll` keeps the focus from moving the page.
  useEffect(() => fieldRef.current?.focus({ preventScroll: true }), [fieldRef, active?.key])

  // While a search runs, the scope tags take the place of the category tabs. The film button is
  // left out when its teaching category is empty.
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
        {teachVideoCategoryState('stock-picker') !== 'empty' && (
          <FilmButton
            title={t('chartMisc.tutorial.stockPicker')}
            label={t('chartMisc.tutorial.stockPickerAria')}
            src={filmUrl('learning-stock-picker')}
            poster={filmPosterUrl('learning-stock-picker')}
          />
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
      <PickerBody model={picker} layout="desktop" />
    </>
  )
}
