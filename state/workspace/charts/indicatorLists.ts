// The doors for stored indicators and favourites, and the tests that screens apply to both lists.
import { ADVANCED_INDICATOR_TYPES, type IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { BUILTIN_TIMEFRAME_IDS } from '#packages/core/markets/timeframes/timeframeMenuModel.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { CustomTimeframe } from './timeframeLists.ts'

const BUILTIN_PREFIX = 'builtinIndicator:'
const CATALOG_PREFIX = 'catalog:'

export const WYCKOFF_COMPANION_TYPES: readonly string[] = ['WEIS_WAVE', 'EFFORT_RESULT']

/**
 * Drops what is no indicator and the repeats of an in-place type, and repairs what a chart could not draw. Returns the
 * same list when all is well.
 */
export function normalizeIndicatorList(list: readonly unknown[]): IndicatorConfig[] {
  const repaired = list
    .filter(isPlainRecord)
    .filter((entry) => trimmedText(entry['type']))
    .map(repairIndicator)
    .filter(({ type }, index, all) => !isInPlaceIndicatorType(String(type)) || isFirstOfType(all, index))
  return (isSameStoredValue(repaired, list) ? list : repaired) as IndicatorConfig[]
}

/** A chart has at most one instance of these, so a template changes that one and adds no second. */
export function isInPlaceIndicatorType(type: string): boolean {
  return type === 'VOL' || WYCKOFF_COMPANION_TYPES.includes(type)
}

/** Whether the type is one of the analyses that the workspace switches on and off apart from ordinary indicators. */
export function isAdvancedIndicatorType(type: string): boolean {
  return isOneOf(type, ADVANCED_INDICATOR_TYPES)
}

/**
 * An indicator's list of timeframes names where it shows. This brings the lists up to date after the user's own timeframes
 * have changed. Returns the same indicators when that concerns none of them.
 */
export function followTimeframes(
  indicators: IndicatorConfig[],
  before: readonly CustomTimeframe[],
  now: readonly CustomTimeframe[],
): IndicatorConfig[] {
  const [idsBefore, idsNow] = [before.map(({ id }) => id), now.map(({ id }) => id)]
  const remaining = idsBefore.filter((id) => !idsNow.includes(id)).reduce(withoutTimeframe, indicators)
  const known = [...BUILTIN_TIMEFRAME_IDS, ...idsBefore]
  const added = idsNow.filter((id) => !idsBefore.includes(id))
  return added.reduce((list, id) => withNewTimeframe(list, id, known), remaining)
}

/**
 * A list that leaves few of the `known` timeframes out was made to hide the indicator there, and only there, so a new one
 * joins it.
 */
function withNewTimeframe(
  indicators: IndicatorConfig[],
  timeframe: string,
  known: readonly string[],
): IndicatorConfig[] {
  const joins = ({ visibleTimeframes: shown = [] }: IndicatorConfig) =>
    !shown.includes(timeframe) && known.filter((id) => !shown.includes(id)).length < shown.length
  if (!indicators.some(joins)) return indicators
  return indicators.map((indicator) =>
    joins(indicator)
      ? { ...indicator, visibleTimeframes: [...(indicator.visibleTimeframes ?? []), timeframe] }
      : indicator,
  )
}

/** Where that timeframe was the only one, the emptied list means all. */
function withoutTimeframe(indicators: IndicatorConfig[], timeframe: string): IndicatorConfig[] {
  if (!indicators.some(({ visibleTimeframes }) => visibleTimeframes?.includes(timeframe))) return indicators
  return indicators.map((indicator) => {
    const { visibleTimeframes: shown } = indicator
    return shown?.includes(timeframe)
      ? { ...indicator, visibleTimeframes: shown.filter((id) => id !== timeframe) }
      : indicator
  })
}

/** Early versions began every workspace with a moving average and a volume entry, which no picker offers any more. */
export function isLegacyDefaultIndicatorSet(indicators: readonly IndicatorConfig[]): boolean {
  return isSameStoredValue(indicators.map(({ type }) => type).sort(), ['MA', 'VOL'])
}

export function builtinIndicatorId(type: string): string {
  return BUILTIN_PREFIX + type
}

export function catalogIndicatorId(catalogId: string): string {
  return CATALOG_PREFIX + catalogId
}

export function isFavoriteBuiltinIndicator(favorites: readonly string[], type: string): boolean {
  return favorites.includes(builtinIndicatorId(type))
}

export function isFavoriteCatalogIndicator(favorites: readonly string[], catalogId: string): boolean {
  return favorites.includes(catalogIndicatorId(catalogId))
}

/** Older versions stored bare indicator types and script ids. */
export function normalizeFavoriteIndicatorIds(list: readonly unknown[]): { ids: string[]; changed: boolean } {
  const ids = [...new Set(list.map(trimmedText).filter(Boolean).map(toFavoriteId))]
  return { ids, changed: !isSameStoredValue(ids, list) }
}

/** Turns the id of a script, installed or not, into the id of its item in the strategy catalogue. */
export function canonicalCatalogItemId(scriptId: string): string {
  if (/^(builtin|community|custom):/.test(scriptId)) return scriptId
  const [, source = 'custom', key = scriptId] = /^(?:installed_)?(builtin|community)_(.+)$/.exec(scriptId) ?? []
  return `${source}:${key}`
}

function toFavoriteId(text: string): string {
  if (text.startsWith(BUILTIN_PREFIX) || text.startsWith(CATALOG_PREFIX)) return text
  return getIndicatorMeta(text) ? builtinIndicatorId(text) : catalogIndicatorId(canonicalCatalogItemId(text))
}

function isFirstOfType(entries: Record<string, unknown>[], index: number): boolean {
  return entries.findIndex(({ type }) => type === entries[index]!['type']) === index
}

function repairIndicator(entry: Record<string, unknown>): Record<string, unknown> {
  const style = isPlainRecord(entry['style']) ? entry['style'] : {}
  const colors: unknown[] = Array.isArray(style['colors']) ? style['colors'] : []
  return {
    ...withoutFalseLists(entry, ['visibleTimeframes']),
    params: isPlainRecord(entry['params']) ? entry['params'] : {},
    style: {
      ...withoutFalseLists(style, ['lineWidths', 'lineVisibility', 'lineStyles']),
      colors: colors.filter((color) => typeof color === 'string'),
      lineWidth: isFiniteNumber(style['lineWidth']) ? style['lineWidth'] : 1,
    },
  }
}

function withoutFalseLists(record: Record<string, unknown>, listFields: string[]): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(record).filter(([field, value]) => !listFields.includes(field) || Array.isArray(value)),
  )
}
