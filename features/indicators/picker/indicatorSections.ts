// What the pickers list: the items, their categories, and the sections for a query or a category.
import { localizedIndicatorName } from '#chart/indicators/catalogue/indicatorNames.ts'
import { INDICATOR_INFO_TEXTS } from '#chart/indicators/catalogue/indicatorTexts.ts'
import { CATALOG_INDICATORS, type IndicatorGroup, type IndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { isFavoriteBuiltinIndicator } from '#state/workspace/charts/indicatorLists.ts'
import { isVolumeRowVisible, scoreIndicatorMatch } from './indicatorSearch.ts'

/** Stands for the chart's volume display, which is a setting and no instance. */
export const VOLUME_TYPE = 'VOL'

/** A match on an alias scores the same as a match on the start of a name's initials. */
const ALIAS_SCORE = 70

export const GROUP_ORDER: readonly IndicatorGroup[] = ['trend', 'momentum', 'volume', 'volatility']
export const TIERS = ['core', 'standard', 'advanced'] as const

export const CATEGORY_LABEL_KEYS = {
  all: 'shellUi.mobileIndicator.categoryAll',
  active: 'shellUi.mobileIndicator.categoryActive',
  managed: 'shellUi.mobileIndicator.categoryManaged',
  favorites: 'shellUi.mobileIndicator.categoryFavorites',
  core: 'shellUi.mobileIndicator.categoryCore',
  standard: 'shellUi.mobileIndicator.categoryStandard',
  advanced: 'shellUi.mobileIndicator.categoryAdvanced',
  trend: 'shellUi.mobileIndicator.categoryTrend',
  momentum: 'shellUi.mobileIndicator.categoryMomentum',
  volume: 'shellUi.mobileIndicator.categoryVolume',
  volatility: 'shellUi.mobileIndicator.categoryVolatility',
  scripts: 'configUi.indicator.scripts',
  community: 'configUi.common.community',
}

export type PickerCategory = keyof typeof CATEGORY_LABEL_KEYS

export interface IndicatorItem {
  type: string
  label: string
  desc?: string
  hasSettings: boolean
  /** A managed tool has none. */
  meta?: Pick<IndicatorMeta, 'group' | 'tier'>
}

interface IndicatorSection {
  id: string
  titleKey?: string
  items: IndicatorItem[]
  pinned?: true
}

interface PickerChoice {
  favorites: readonly string[]
  enabledTypes: ReadonlySet<string>
}

interface SectionsRequest extends PickerChoice {
  query: string
  category: PickerCategory
  /** The analyses that the workspace switches on and off apart from ordinary indicators. */
  managedItems?: readonly IndicatorItem[]
  builtinItems: readonly IndicatorItem[]
  groupOrder?: readonly IndicatorGroup[]
}

/** The volume display, then the catalogue, in the language of the moment. */
export function listBuiltinItems(): IndicatorItem[] {
  const textsOf = (type: string) => ({
    type,
    label: localizedIndicatorName(type),
    desc: INDICATOR_INFO_TEXTS.get(type)?.brief,
  })
  return [
    { ...textsOf(VOLUME_TYPE), hasSettings: false, meta: { group: 'volume', tier: 'core' } },
    ...CATALOG_INDICATORS.map((meta) => ({ ...textsOf(meta.type), hasSettings: true, meta })),
  ]
}

export function isInCategory(
  { type, label, meta }: IndicatorItem,
  category: PickerCategory,
  choice: PickerChoice,
): boolean {
  if (category === 'all') return true
  if (!meta) return category === 'managed'
  if (category === 'favorites') return isFavoriteBuiltinIndicator(choice.favorites, type)
  if (type === VOLUME_TYPE) return isVolumeRowVisible(category, '', label, choice.enabledTypes.has(type))
  if (category === 'active') return choice.enabledTypes.has(type)
  return category === meta.group || category === (meta.tier ?? 'standard')
}

/** Returns the items that match, the best first. Equals keep their order. */
export function rankItems(items: readonly IndicatorItem[], query: string): IndicatorItem[] {
  return items
    .map((item) => ({ item, score: scoreItem(item, query) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ item }) => item)
}

export function buildIndicatorSections(request: SectionsRequest): IndicatorSection[] {
  const { query, category, managedItems = [], builtinItems, enabledTypes, groupOrder = GROUP_ORDER } = request
  const passes = (item: IndicatorItem) => isInCategory(item, category, request)
  const [managed, builtin] = [managedItems.filter(passes), builtinItems.filter(passes)]
  if (query) return withItems([{ id: 'search', items: rankItems([...managed, ...builtin], query) }])

  const isPinned = ({ type }: IndicatorItem) => category === 'all' && enabledTypes.has(type)
  const lists: [PickerCategory, IndicatorItem[]][] = [
    ['managed', managed],
    ...groupOrder.map((id): [PickerCategory, IndicatorItem[]] => [
      id,
      builtin.filter(({ meta }) => meta?.group === id),
    ]),
  ]
  const pinnedItems = lists.flatMap(([, items]) => items.filter(isPinned))
  return withItems([
    { id: 'active', titleKey: CATEGORY_LABEL_KEYS.active, items: pinnedItems, pinned: true },
    ...lists.map(([id, items]) => ({
      id,
      titleKey: CATEGORY_LABEL_KEYS[id],
      items: items.filter((item) => !isPinned(item)),
    })),
  ])
}

function scoreItem(item: IndicatorItem, query: string): number {
  const score = scoreIndicatorMatch(query, item)
  // The volume row also answers to its aliases.
  return item.type === VOLUME_TYPE && !score && isVolumeRowVisible('all', query, item.label, true) ? ALIAS_SCORE : score
}

function withItems(sections: IndicatorSection[]): IndicatorSection[] {
  return sections.filter(({ items }) => items.length > 0)
}
