/*
 * Arranges the phone picker around one model that feeds the header, the field and the body. The
 * header holds the category tabs while the user browses and the scope tags during a search. Escape
 * calls the same `onClose` that the sheet uses.
 */
import { useEffect, useState } from 'react'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { BOARDS_CATEGORY } from '#features/picker/categories/categoryRules.ts'
import { CategoryTabs, PickerBody, usePickerModel } from '#features/picker/pickerParts.tsx'
import { PickerSearchInput, PickerSearchScopeTags } from '#features/picker/search/PickerSearch.tsx'
import '#features/picker/StockPickerPopup.css'

/** The picker of a phone, for a sheet that is titled and opened elsewhere. */
export function MobileStockPickerBody({ onClose }: { onClose: () => void }) {
  const picker = usePickerModel({ closeOnSelect: true })
  const { active, categories, locked, search, fieldRef } = picker
  // The state keeps the answer of the first render. Leaving the boards for another tab later
  // therefore does not pull the focus into the field and raise the keyboard.
  const [opensOnBoards] = useState(active?.key === BOARDS_CATEGORY)
  useEscapeClose(onClose, true)
  // The boards are read, not searched, and the keyboard would cover half of them.
  useEffect(() => {
    if (!opensOnBoards) fieldRef.current?.focus({ preventScroll: true })
  }, [fieldRef, opensOnBoards])

  return (
    <div className="picker picker--phone">
      <div className="picker__header">
        {search.searching ? (
          <PickerSearchScopeTags model={search} size="sm" showLoginScopeHint={locked.size > 0} />
        ) : (
          <CategoryTabs categories={categories} activeKey={active?.key} locked={locked} />
        )}
      </div>
      <div className="picker__field">
        <PickerSearchInput ref={fieldRef} model={search} value={picker.keyword} onChange={picker.setKeyword} />
      </div>
      <PickerBody model={picker} layout="mobile" />
    </div>
  )
}
