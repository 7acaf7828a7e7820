/*
 * Offers the picker's categories as two groups of chips in a bottom sheet, each chip with a count
 * that the parent works out. Nothing is stored here: the current category comes in as a prop, and
 * a press passes the new one to onSelect and then closes the sheet.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { ToggleChips } from '#app/kit/form/choice/Chips.tsx'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { triggerHaptic } from '#app/platform/phone/triggerHaptic.ts'
import {
  CATEGORY_LABEL_KEYS,
  GROUP_ORDER,
  TIERS,
  type PickerCategory,
} from '#features/indicators/picker/indicatorSections.ts'

const MAX_HEIGHT_SHARE = 0.7
/**
 * The categories 'active', 'scripts' and 'community' have labels but no chip here.
 */
const CHIP_GROUPS: readonly { titleKey: string; categories: readonly PickerCategory[] }[] = [
  { titleKey: 'shellUi.mobileIndicator.categoryMenuType', categories: ['all', 'favorites', 'managed', ...GROUP_ORDER] },
  { titleKey: 'shellUi.mobileIndicator.categoryMenuTier', categories: TIERS },
]

interface IndicatorCategorySheetProps {
  category: PickerCategory
  countOf: (category: PickerCategory) => number
  onSelect: (category: PickerCategory) => void
  onClose: () => void
}

export function IndicatorCategorySheet({ category, countOf, onSelect, onClose }: IndicatorCategorySheetProps) {
  const { t } = useI18n()

  function choose(chosen: PickerCategory): void {
    triggerHaptic('tap')
    // A press on the chip that is already chosen goes back to 'all', so some category is in force
    // at any time. With 'trend' chosen, 'trend' gives 'all' and 'momentum' gives 'momentum'.
    onSelect(chosen === category ? 'all' : chosen)
    onClose()
  }

  return (
    <BottomSheet
      open
      density="compact"
      maxHeight={MAX_HEIGHT_SHARE}
      title={t('shellUi.mobileIndicator.categoryMenu')}
      onClose={onClose}
    >
      {CHIP_GROUPS.map(({ titleKey, categories }) => (
        <section key={titleKey} className="indicator-categories">
          <h3 className="indicator-list__title">{t(titleKey)}</h3>
          <ToggleChips
            aria-label={t(titleKey)}
            options={categories.map((value) => ({
              value,
              label: t(CATEGORY_LABEL_KEYS[value]),
              count: countOf(value),
            }))}
            pressed={[category]}
            onToggle={choose}
          />
        </section>
      ))}
    </BottomSheet>
  )
}
