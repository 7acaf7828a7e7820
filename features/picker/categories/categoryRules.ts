// What every picker derives from the categories: the locked ones, the one to show, and where a search looks.
import { t } from '#app/i18n/i18n.ts'
import type { PickerCategory } from '#market-data/instruments/categories/pickerCategories.ts'
import { byEdition, EDITION_COUNTRY_STOCK_MARKETS } from '#packages/core/markets/edition.ts'

export const BOARDS_CATEGORY = 'sector'
export const GLOBAL_CATEGORY = 'global'
/** Each edition begins with the stocks of its own readers. */
const FIRST_CATEGORY = byEdition({ cn: 'a-stock', global: GLOBAL_CATEGORY })

/** The history that the popup's lists and its search share. */
export const PICKER_HISTORY_SCOPE = 'picker'

export interface PickerSearchScope {
  key: string
  label: string
  category: string
  subcategory?: string
}

/** The boards come from the reference data, which needs a token. */
export function pickerLockedCategoryKeys(categories: readonly PickerCategory[], isSignedIn: boolean): Set<string> {
  return new Set(categories.map(({ key }) => key).filter((key) => !isSignedIn && key === BOARDS_CATEGORY))
}

export function resolvePickerCategory(
  storedTab: string | null,
  categories: readonly PickerCategory[],
  locked: ReadonlySet<string>,
): string | undefined {
  const open = categories.map(({ key }) => key).filter((key) => !locked.has(key))
  return [storedTab, FIRST_CATEGORY].find((key) => open.some((other) => other === key)) ?? open[0]
}

export function isProductsCategory({ key }: PickerCategory): boolean {
  return key === GLOBAL_CATEGORY
}

/** An instrument belongs to the first scope that finds it. */
export function pickerSearchScopes(
  categories: readonly PickerCategory[],
  locked: ReadonlySet<string>,
): PickerSearchScope[] {
  return categories
    .filter(({ key }) => !locked.has(key) && key !== BOARDS_CATEGORY)
    .flatMap(({ key, label, subcategories }) => {
      const whole = { key, label, category: key }
      if (key !== GLOBAL_CATEGORY) return whole
      const parts = subcategories.map((sub) => ({
        key: `${key}:${sub.key}`,
        label: sub.label,
        category: key,
        subcategory: sub.key,
      }))
      // The whole category comes last, for what is in no subcategory, such as US funds.
      return [...parts, ...countryScopes(), whole]
    })
}

function countryScopes(): PickerSearchScope[] {
  return [...EDITION_COUNTRY_STOCK_MARKETS].map((market) => {
    const key = `${market.toLowerCase()}-stock`
    return { key, label: t(`chartUi.picker.countries.${market}`), category: key }
  })
}
