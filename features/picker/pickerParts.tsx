// What the picker's dialog and its sheet on a phone have in common.
import { Lock } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { typeInField } from '#app/kit/interaction/keyEvents.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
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
import { PickerSearchResults } from './search/PickerSearch.tsx'
import { usePickerSearch } from './search/usePickerSearch.ts'
import { usePickerSelect } from './select/usePickerSelect.ts'
import { StockPickerProductsTab } from './StockPickerProductsTab.tsx'

/**
 * Its code is fetched when the boards are first shown, so a picker that stays on other categories
 * does not load it.
 */
const StockPickerBoardsTab = lazyWithRetry(
  () => import('./boards/StockPickerBoardsTab.tsx'),
  'StockPickerBoardsTab',
  'dataUi.categories.sector',
)

/** The keyword, the categories and the search of one open picker. */
export function usePickerModel(options: { closeOnSelect?: boolean } = {}) {
  // Local to one mounted picker, so it starts empty with each mount, whereas the chosen tab lives
  // in the app store and outlasts the picker.
  const [keyword, setKeyword] = useState('')
  const fieldRef = useRef<HTMLInputElement>(null)
  const { categories } = usePickerCategories()
  const isSignedIn = useAuthStore((state) => state.isLoggedIn)
  const storedTab = useAppStore((state) => state.stockPickerTab)
  // Comes first, because the active category and the search scopes both depend on the locks.
  // Signing in changes all three in the same render.
  const locked = pickerLockedCategoryKeys(categories, isSignedIn)
  // Resolved on each render, since the categories or the locks may have changed after the tab was
  // stored.
  const activeKey = resolvePickerCategory(storedTab, categories, locked)
  const { handleSelect } = usePickerSelect(options)
  const search = usePickerSearch({ keyword, scopes: pickerSearchScopes(categories, locked), onSelect: handleSelect })
  // Without `preventScroll` the browser may scroll the surroundings to bring the field into view.
  const focusField = () => fieldRef.current?.focus({ preventScroll: true })
  return {
    keyword,
    setKeyword,
    fieldRef,
    categories,
    locked,
    active: categories.find(({ key }) => key === activeKey),
    search,
    handleSelect,
    // The offered text goes the way of typed text: it becomes the keyword, from which the search
    // follows. The focus moves to the field so that the user can go on typing.
    offerKeyword: (offered: string) => {
      setKeyword(offered)
      focusField()
    },
  }
}

/** It stands before the picker, so that the interaction has begun when the lists record their first requests. */
export function PickerInteraction() {
  // React runs the effects of an earlier sibling before those of a later one, which is why the
  // place in the tree matters. The empty dependencies tie the interaction to the mount, and the
  // cleanup closes it.
  useEffect(() => {
    beginPickerInteraction()
    recordPickerStep({ event: 'picker.open', result: 'success', stage: 'open' })
    return () => closePickerInteraction()
  }, [])
  return null
}

interface CategoryTabsProps {
  categories: readonly PickerCategory[]
  activeKey: string | undefined
  locked: ReadonlySet<string>
}

export function CategoryTabs({ categories, activeKey, locked }: CategoryTabsProps) {
  const { t } = useI18n()
  return (
    <div className="picker__tabs m2-scroll-x" role="group" aria-label={t('chartUi.picker.popupTitle')}>
      {categories.map(({ key, label, subcategories }) => {
        // One value decides the accessible name, the tooltip and the lock icon. A category that is
        // not locked has no text here: its visible label stays its name, and the tooltip lists its
        // subcategories, as in "A / B".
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

interface PickerBodyProps {
  model: ReturnType<typeof usePickerModel>
  layout: BrowseAreaProps['layout']
}

/** What is browsed stays in place under a search, so that a list is found again as it was left. */
export function PickerBody({ model, layout }: PickerBodyProps) {
  // The browsed layer stays mounted during a search and only becomes inert, so it takes neither
  // focus nor clicks beneath the results. Its key is the category, so a change of tab does mount a
  // new area, and state held in the former one is lost.
  const { active, search, fieldRef, handleSelect, offerKeyword } = model
  return (
    <div className="picker__body" onKeyDown={(event) => typeInField(event, fieldRef.current)}>
      <div className="picker__layer" inert={search.searching}>
        {active && (
          <BrowseArea
            key={active.key}
            category={active}
            layout={layout}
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
  )
}

/**
 * The two actions take their types from the list's own props, so the spread in `BrowseArea` keeps
 * fitting when those props change.
 */
interface BrowseAreaProps extends Pick<PickerInstrumentListProps, 'onSelect' | 'onUseKeyword'> {
  category: PickerCategory
  layout: 'desktop' | 'mobile'
}

/**
 * The boards are told by their key and return early, because they take the layout and none of the
 * list's actions.
 */
function BrowseArea({ category, layout, ...actions }: BrowseAreaProps) {
  if (category.key === BOARDS_CATEGORY) {
    return (
      <LateBoundary
        screen={StockPickerBoardsTab}
        fallback={<PickerLoading textKey="chartUi.picker.loadingBoardFlowText" />}
      >
        <StockPickerBoardsTab layout={layout} />
      </LateBoundary>
    )
  }
  // Common to both kinds of list below. `usePickerSearch` remembers searches and choices under the
  // same history scope.
  const list = {
    ...actions,
    categoryKey: category.key,
    categoryLabel: category.label,
    historyScope: PICKER_HISTORY_SCOPE,
  }
  // Only the products tab is given the subcategories.
  return isProductsCategory(category) ? (
    <StockPickerProductsTab {...list} subcategories={category.subcategories} />
  ) : (
    <PickerInstrumentList {...list} />
  )
}
