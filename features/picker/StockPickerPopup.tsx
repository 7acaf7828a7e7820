import { Lock } from 'lucide-react'
import { Suspense, useEffect, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { KeyCap } from '#app/kit/button/KeyCap.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { Dialog, DialogPortal } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import { DialogCloseButton, DialogDescription, DialogTitle } from '#app/kit/dialog/dialogParts.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { usePhoneLayout } from '#app/platform/device/usePhoneLayout.ts'
import type { PickerCategory } from '#market-data/instruments/categories/pickerCategories.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import {
  beginPickerInteraction,
  closePickerInteraction,
  recordPickerStep,
} from '#services/reporting/pickerMarketObservability.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import {
  BOARDS_CATEGORY,
  isProductsCategory,
  PICKER_HISTORY_SCOPE,
  pickerLockedCategoryKeys,
  pickerSearchScopes,
  resolvePickerCategory,
} from './categories/categoryRules.ts'
import { usePickerCategories } from './categories/usePickerCategories.ts'
import { PickerInstrumentList, type PickerInstrumentListProps } from './list/PickerInstrumentList.tsx'
import { PickerLoading } from './list/PickerListPlaceholder.tsx'
import { PickerSearchInput, PickerSearchResults, PickerSearchScopeTags } from './search/PickerSearch.tsx'
import { usePickerSearch } from './search/usePickerSearch.ts'
import { usePickerSelect } from './select/usePickerSelect.ts'
import { StockPickerProductsTab } from './StockPickerProductsTab.tsx'
import './StockPickerPopup.css'

const StockPickerBoardsTab = lazyWithRetry(() => import('./boards/StockPickerBoardsTab.tsx'), 'StockPickerBoardsTab', {
  displayKey: 'dataUi.categories.sector',
})

/** Any screen opens it with the workspace's `openStockPicker`. */
export function StockPickerPopup() {
  const isOpen = useAppStore((state) => state.stockPickerOpen)
  const isPhone = usePhoneLayout()
  if (!isOpen) return null
  return (
    <>
      <PickerInteraction />
      <Dialog open onOpenChange={useAppStore.getState().closeStockPicker}>
        <DialogPortal>
          <DialogContent size="lg" className={classNames('picker', isPhone && 'picker--phone')}>
            <PickerBody isPhone={isPhone} />
          </DialogContent>
        </DialogPortal>
      </Dialog>
    </>
  )
}

/** It stands before the dialog, so that the interaction has begun when the lists record their first requests. */
function PickerInteraction() {
  useEffect(() => {
    beginPickerInteraction()
    recordPickerStep({ event: 'picker.open', result: 'success', stage: 'open' })
    return () => closePickerInteraction()
  }, [])
  return null
}

function PickerBody({ isPhone }: { isPhone: boolean }) {
  const { t } = useI18n()
  const [keyword, setKeyword] = useState('')
  const fieldRef = useRef<HTMLInputElement>(null)
  const { categories } = usePickerCategories()
  const locked = pickerLockedCategoryKeys(
    categories,
    useAuthStore((state) => state.isLoggedIn),
  )
  const activeKey = resolvePickerCategory(
    useAppStore((state) => state.stockPickerTab),
    categories,
    locked,
  )
  const active = categories.find(({ key }) => key === activeKey)
  const { handleSelect } = usePickerSelect()
  const search = usePickerSearch({ keyword, scopes: pickerSearchScopes(categories, locked), onSelect: handleSelect })

  const focusField = () => fieldRef.current?.focus({ preventScroll: true })
  // On a phone the focus would raise the keyboard over the list that the user has just asked for.
  useEffect(() => {
    if (!isPhone) focusField()
  }, [isPhone, activeKey])

  function offerKeyword(offered: string): void {
    setKeyword(offered)
    focusField()
  }

  return (
    <>
      <DialogTitle className="sr-only">{t('chartUi.picker.popupTitle')}</DialogTitle>
      <DialogDescription className="sr-only">{t('chartUi.picker.popupDescription')}</DialogDescription>
      <div className="picker__header">
        {search.searching ? (
          <PickerSearchScopeTags model={search} size={isPhone ? 'sm' : 'xs'} showLoginScopeHint={locked.size > 0} />
        ) : (
          <CategoryTabs categories={categories} activeKey={activeKey} locked={locked} />
        )}
        {!isPhone && <KeyCap aria-hidden>Esc</KeyCap>}
        <DialogCloseButton label={t('chartUi.common.close')} />
      </div>
      <div className="picker__field">
        <PickerSearchInput ref={fieldRef} model={search} value={keyword} onChange={setKeyword} autoFocus />
      </div>
      <div className="picker__body">
        {/* The list keeps its place while a search covers it. */}
        <div className="picker__layer" inert={search.searching}>
          {active && (
            <BrowseArea
              key={active.key}
              category={active}
              isPhone={isPhone}
              onSelect={handleSelect}
              onUseKeyword={offerKeyword}
            />
          )}
        </div>
        {search.searching && (
          <div className="picker__layer">
            <PickerSearchResults model={search} onUseKeyword={offerKeyword} />
          </div>
        )}
      </div>
    </>
  )
}

interface CategoryTabsProps {
  categories: readonly PickerCategory[]
  activeKey: string | undefined
  locked: ReadonlySet<string>
}

function CategoryTabs({ categories, activeKey, locked }: CategoryTabsProps) {
  const { t } = useI18n()
  return (
    <div className="picker__tabs" role="group" aria-label={t('chartUi.picker.popupTitle')}>
      {categories.map(({ key, label, subcategories }) => {
        const lockText = locked.has(key) ? t('toolbar.tf.loginRequiredTip', { label }) : undefined
        return (
          <Button
            key={key}
            variant="ghost"
            disabled={locked.has(key)}
            aria-pressed={key === activeKey}
            aria-label={lockText}
            title={lockText ?? subcategories.map((sub) => sub.label).join(' / ')}
            iconRight={lockText && <Icon icon={Lock} size="sm" />}
            onClick={() => useAppStore.getState().setStockPickerTab(key)}
          >
            {label}
          </Button>
        )
      })}
    </div>
  )
}

interface BrowseAreaProps extends Pick<PickerInstrumentListProps, 'onSelect' | 'onUseKeyword'> {
  category: PickerCategory
  isPhone: boolean
}

function BrowseArea({ category, isPhone, ...actions }: BrowseAreaProps) {
  if (category.key === BOARDS_CATEGORY) {
    return (
      <Suspense fallback={<PickerLoading textKey="chartUi.picker.loadingBoardFlowText" />}>
        <StockPickerBoardsTab layout={isPhone ? 'mobile' : 'desktop'} />
      </Suspense>
    )
  }
  const list = {
    ...actions,
    categoryKey: category.key,
    categoryLabel: category.label,
    historyScope: PICKER_HISTORY_SCOPE,
  }
  return isProductsCategory(category) ? (
    <StockPickerProductsTab {...list} subcategories={category.subcategories} />
  ) : (
    <PickerInstrumentList {...list} />
  )
}
