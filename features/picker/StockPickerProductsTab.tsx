/*
 * Lets the user pick one subcategory through chips and lists the instruments of that one alone.
 * The chosen key is kept per category and checked against the current subcategories on each
 * render, and the result drives both the chips and the list.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { FilterChips } from '#app/kit/form/choice/Chips.tsx'
import { useKeptChoice } from '#features/market/useKeptChoice.ts'
import { GLOBAL_CATEGORY } from './categories/categoryRules.ts'
import { PickerInstrumentList, type PickerInstrumentListProps } from './list/PickerInstrumentList.tsx'
import { PickerListPlaceholder } from './list/PickerListPlaceholder.tsx'

interface StockPickerProductsTabProps extends Pick<
  PickerInstrumentListProps,
  'categoryLabel' | 'onSelect' | 'onUseKeyword' | 'historyScope'
> {
  categoryKey?: string
  subcategories: readonly { key: string; label: string; description?: string }[]
}

/** A category whose subcategories have too little in common for one list. */
export function StockPickerProductsTab({
  categoryKey = GLOBAL_CATEGORY,
  categoryLabel,
  subcategories,
  ...list
}: StockPickerProductsTabProps) {
  const { t } = useI18n()
  // The category key is part of the storage name, so two categories don't overwrite each other's
  // choice.
  const [chosenKey, setChosenKey] = useKeptChoice(`picker ${categoryKey}`, '')
  // A kept key that is no longer offered falls back to the first subcategory. `active` is
  // therefore undefined only for an empty list, which shows the placeholder.
  const active = subcategories.find(({ key }) => key === chosenKey) ?? subcategories[0]
  if (!active) return <PickerListPlaceholder message={t('chartUi.picker.noGlobalCategories')} />

  const options = subcategories.map(({ key, label, description }) => ({
    value: key,
    label: <span title={description}>{label}</span>,
  }))
  return (
    <>
      <FilterChips
        className="picker-products"
        aria-label={categoryLabel}
        options={options}
        value={active.key}
        onChange={setChosenKey}
      />
      <PickerInstrumentList
        {...list}
        categoryKey={categoryKey}
        categoryLabel={active.key === 'all' ? categoryLabel : active.label}
        subcategoryKey={active.key}
      />
    </>
  )
}
