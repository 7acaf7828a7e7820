// The categories of the stock picker, and where in them a catalogue row belongs.
import { t } from '#app/i18n/i18n.ts'
import { catalogInstrumentToStockInfo } from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { boardOfCode } from '#packages/core/markets/priceLimits.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import type { CatalogInstrument } from '#packages/core/wire/catalogue.ts'

interface CategoryRow {
  source: string
  subcategories: readonly string[]
  /** The subcategories whose source is not "infoway", in a category whose source is "mixed". */
  mixed?: readonly string[]
}

/** The categories, in the order of the picker's tabs. */
export const PICKER_CATEGORIES = {
  'a-stock': { source: 'tqsdk', subcategories: ['main-board', 'chinext', 'star', 'bse'] },
  etf: { source: 'tqsdk', subcategories: ['broad', 'industry', 'thematic', 'commodity', 'qdii', 'bond', 'other'] },
  index: { source: 'tqsdk', subcategories: ['broad-base', 'thematic-index'] },
  'hk-stock': { source: 'infoway', subcategories: ['main-board', 'etf', 'index'] },
  futures: { source: 'tqsdk', subcategories: ['continuous', 'monthly'] },
  sector: { source: 'tushare', subcategories: ['industry', 'concept'] },
  global: {
    source: 'mixed',
    subcategories: byEdition({
      cn: ['intl-futures', 'energy', 'precious-metals', 'forex', 'crypto', 'us', 'kr'],
      global: ['us', 'intl-futures', 'energy', 'precious-metals', 'forex', 'crypto', 'kr'],
    }),
    mixed: ['precious-metals', 'crypto'],
  },
} satisfies Record<string, CategoryRow>

const SUBCATEGORY_BY_BOARD = { main: 'main-board', chinext: 'chinext', star: 'star', beijing: 'bse' }

export interface PickerCategory {
  key: string
  label: string
  source: string
  subcategories: { key: string; label: string; source?: string }[]
}

export interface PickerCatalogItem extends StockInfo {
  /** The names, by locale. */
  localizedNames: Record<string, string>
  pickerSubcategoryKey?: string
  pickerSubcategoryLabel?: string
  productKindLabel: string
}

/** The category table with its labels in the interface language. */
export function defaultPickerCategories(): PickerCategory[] {
  return Object.entries<CategoryRow>(PICKER_CATEGORIES).map(([key, { source, subcategories, mixed }]) => ({
    key,
    label: labelOf(key),
    source,
    subcategories: subcategories.map((sub) => ({
      key: sub,
      label: labelOf(sub),
      ...(mixed && { source: mixed.includes(sub) ? 'mixed' : 'infoway' }),
    })),
  }))
}

/** Rows whose market or type cannot be told are left out. */
export function toPickerItems(rows: readonly CatalogInstrument[]): PickerCatalogItem[] {
  return rows.flatMap((row) => {
    const stock = catalogInstrumentToStockInfo(row)
    if (!stock) return []
    const key = subcategoryOf(row)
    return {
      ...stock,
      localizedNames: row.localizedNames,
      ...(key && { pickerSubcategoryKey: key, pickerSubcategoryLabel: labelOf(key) }),
      productKindLabel: productKindLabelOf(stock),
    }
  })
}

export function subcategoryOf(row: CatalogInstrument): string | undefined {
  const group = lowerText(row.marketGroup)
  switch (lowerText(row.assetClass)) {
    case 'cn-stock':
      return listingBoardOf(row.displaySymbol)
    case 'cn-etf':
      return PICKER_CATEGORIES.etf.subcategories.includes(group) ? group : 'other'
    case 'cn-index':
      return group === 'broad-base' ? group : 'thematic-index'
    case 'cn-futures':
      // The gold exchange's products and the index contracts have the product kind of a dated contract, but no month.
      if (group === 'gold-exchange') return undefined
      return group === 'continuous' || lowerText(row.productKind) === 'futures-continuous' ? 'continuous' : 'monthly'
    case 'hk-stock':
      return 'main-board'
    case 'hk-etf':
      return 'etf'
    case 'hk-index':
      return 'index'
    case 'world-index':
      return 'intl-futures'
    default:
      return PICKER_CATEGORIES.global.subcategories.find((key) => key === group)
  }
}

/** The subcategory of "a-stock" that a mainland stock's code belongs to. */
export function listingBoardOf(code: string): string {
  return SUBCATEGORY_BY_BOARD[boardOfCode(code)]
}

function labelOf(key: string): string {
  return key === 'etf' ? 'ETF' : t(`dataUi.categories.${key}`)
}

function productKindLabelOf({ type, kind }: StockInfo): string {
  if (type === 'etf') return 'ETF'
  if (kind?.endsWith('-perp')) return t('dataUi.productKinds.perpetual')
  return t(`dataUi.productKinds.${type === 'crypto' || kind === 'otc-spot' ? 'spot' : type}`)
}
