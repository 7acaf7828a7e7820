import { useEffect, useState } from 'react'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { BOARDS_CATEGORY } from '#features/picker/categories/categoryRules.ts'
import { BrowseArea, CategoryTabs, usePickerModel } from '#features/picker/pickerParts.tsx'
import { PickerSearchInput, PickerSearchResults, PickerSearchScopeTags } from '#features/picker/search/PickerSearch.tsx'
import '#features/picker/StockPickerPopup.css'

/**
 * The picker of a phone, for a sheet that is titled and opened elsewhere. What it shows while browsing stays in place
 * under a search, so that a list is found again as it was left.
 */
export function MobileStockPickerBody({ onClose }: { onClose: () => void }) {
  const { active, categories, locked, search, ...picker } = usePickerModel({ closeOnSelect: true })
  const { fieldRef } = picker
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
      <div className="picker__body">
        <div className="picker__layer" inert={search.searching}>
          {active && (
            <BrowseArea
              key={active.key}
              category={active}
              layout="mobile"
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
    </div>
  )
}
