// The fields of the workspace store that are read from storage, each with the rule by which a stored value is
// accepted. A field that is to outlast a reload gets a row here. Its name goes into `storeKeys.ts`, where its list says
// whether it is the account's, the device's or the tab's.
import { DEFAULT_CHANLUN_PARAMS } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import { DOW_THEORY_DEFAULTS } from '#packages/core/analysis/dowTheoryParams.ts'
import { normalizeSmcParams } from '#packages/core/analysis/smcParams.ts'
import { normalizeChartSettings } from '#packages/core/chart/ChartSettings.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { isSyncedKey } from '#packages/core/storage/storeKeys.ts'
import { sanitizeCustomShortcuts } from '#state/shortcuts/bindings.ts'
import {
  normalizeWatchlist,
  normalizeWatchlistAddedAt,
  normalizeWatchlistGroupAssign,
  normalizeWatchlistGroups,
  readStoredStock,
} from '#state/watchlist/watchlistItems.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { normalizeFavoriteIndicatorIds, normalizeIndicatorList } from '#state/workspace/charts/indicatorLists.ts'
import {
  isSubChartKey,
  normalizeChartTimeframeOverrides,
  normalizeCustomTimeframes,
  normalizePersistedTimeframe,
  normalizePinnedTimeframes,
} from '#state/workspace/charts/timeframeLists.ts'
import { isReplaySpeed } from '#packages/core/chart/replaySpeed.ts'
import { chartCountOf, normalizeChartLayout } from '#state/workspace/symbols/chartSlots.ts'
import { chartTemplateFallbacks, normalizeChartTemplate } from '#state/workspace/templates/ChartTemplate.ts'
import {
  normalizeRightPanelTab,
  STOCK_PICKER_MODES,
  UI_ZOOM_BOUNDS,
  WORKSPACE_MODES,
} from '#state/workspace/ui/uiSlice.ts'
import type { Snapshot } from './schemaSteps.ts'

/** Returns undefined to refuse the value. `state` already holds the fields of the rows above. */
type Reader<Value> = (stored: unknown, state: AppState) => Value | undefined

const log = createLogger('AppStore')

const flag: Reader<boolean> = (stored) => (typeof stored === 'boolean' ? stored : undefined)
/**
 * Null is a real value here, meaning that nothing is chosen. Only undefined refuses.
 */
const textOrNull: Reader<string | null> = (stored) => (isText(stored) || stored === null ? stored : undefined)

/**
 * The order of the rows matters, because a reader may depend on a field accepted before it:
 * chartOverrides looks up identifiers in the watchlist, activeChartIndex is checked against
 * chartLayout, and chartTemplates takes its fallbacks from the state. A row moved above the one it
 * depends on would be read against the older value. `satisfies` checks the value type of each row
 * against AppState, yet keeps the exact key names from which PersistedKey is made.
 */
const READERS = {
  watchlist: list(normalizeWatchlist),
  watchlistGroups: list(normalizeWatchlistGroups),
  watchlistGroupAssign: record(normalizeWatchlistGroupAssign),
  watchlistAddedAt: normalizeWatchlistAddedAt,

  currentSymbol: readCurrentSymbol,
  timeframe: normalizePersistedTimeframe,
  chartLayout: normalizeChartLayout,
  // With a layout of four charts, 3 is accepted and 4 is refused. If the snapshot brings no
  // layout, the current one sets the limit.
  activeChartIndex: (stored, { chartLayout }) =>
    isIndex(stored) && stored < chartCountOf(chartLayout) ? stored : undefined,
  chartSyncEnabled: flag,
  chartOverrides: record(readChartOverrides),
  chartBorrowedSymbols: record(readChartOverrides),
  chartTimeframeOverrides: record(normalizeChartTimeframeOverrides),

  indicators: list(normalizeIndicatorList),
  favoriteIndicators: list((ids) => normalizeFavoriteIndicatorIds(ids).ids),
  chartSettings: record(normalizeChartSettings),
  customTimeframes: list(normalizeCustomTimeframes),
  pinnedTimeframes: list(normalizePinnedTimeframes),
  panels: list((panels) => (panels.length > 0 ? panels : undefined)),
  subPanelHeightRatios: recordOf(isFiniteNumber),
  chanLunParams: record((params) => ({ ...DEFAULT_CHANLUN_PARAMS, ...params })),
  smcParams: record(normalizeSmcParams),
  dowTheoryParams: overlaying(DOW_THEORY_DEFAULTS),
  // The volume profile checks each value when it reads them.
  volumeProfileParams: record((params) => params as IndicatorParams),

  chartTemplates: list((templates, state) =>
    templates.filter(isPlainRecord).map((template) => normalizeChartTemplate(template, chartTemplateFallbacks(state))),
  ),
  themeTemplates: list((templates) => templates),
  defaultTemplateId: textOrNull,

  themeOverrides: recordOf(isText),
  // Both bounds are allowed. A zoom outside them is refused, not moved to the nearest bound.
  uiZoom: (stored) =>
    isFiniteNumber(stored) && stored >= UI_ZOOM_BOUNDS.min && stored <= UI_ZOOM_BOUNDS.max ? stored : undefined,
  sidebarCollapsed: flag,
  rightPanelActiveTab: normalizeRightPanelTab,
  rightPanelCollapsed: flag,
  watchlistPanelSide: oneOf(['left', 'right']),
  workspaceMode: oneOf(WORKSPACE_MODES),
  extendedPinnedTimeframesEnabled: flag,
  customShortcuts: record(sanitizeCustomShortcuts),
  stockPickerMode: oneOf(STOCK_PICKER_MODES),
  stockPickerTab: textOrNull,
  // Only the form is checked: 0, 2 and null pass, while -1 and 1.5 don't. The number isn't
  // compared with the chart count.
  stockPickerChartIndex: (stored) => (isIndex(stored) || stored === null ? stored : undefined),
  replaySpeed: (stored) => (isReplaySpeed(stored) ? stored : undefined),
  dataTimestamps: recordOf(isFiniteNumber),
} satisfies { [Key in keyof AppState]?: Reader<AppState[Key]> }

export type PersistedKey = keyof typeof READERS

/**
 * Object.keys returns these names in the order of the rows, which readPersistedFields relies on.
 */
export const APP_STORE_PERSISTED_KEYS = Object.keys(READERS) as readonly PersistedKey[]
export const APP_STORE_CLOUD_MERGE_KEYS: readonly PersistedKey[] = APP_STORE_PERSISTED_KEYS.filter(isSyncedKey)

/** For these keys, the accepted value replaces the stored one when they differ. */
export const TIMEFRAME_WRITE_BACK_KEYS: readonly PersistedKey[] = [
  'timeframe',
  'pinnedTimeframes',
  'chartTimeframeOverrides',
  'customTimeframes',
  'favoriteIndicators',
]

/** Returns the fields that it accepts. One that is absent, refused or unreadable costs no other. */
export function readPersistedFields(snapshot: Snapshot, current: AppState): Partial<AppState> {
  // Two results grow side by side: `patch` holds only what was accepted, while `state` is a
  // shallow copy of the current fields in which later readers see the accepted ones. The caller's
  // object stays unchanged.
  const patch: Record<string, unknown> = {}
  const state = { ...current }
  for (const key of APP_STORE_PERSISTED_KEYS) {
    // Only undefined counts as absent. A stored null goes on to its reader, since some fields
    // accept it.
    if (snapshot[key] === undefined) continue
    try {
      const value = READERS[key](snapshot[key], state)
      // The comparison is with undefined, so that false, 0, null and an empty list are still
      // accepted.
      if (value !== undefined) (state as Snapshot)[key] = patch[key] = value
    } catch (error) {
      // A reader that throws leaves its key out of the patch, and the loop goes on with the next
      // row.
      log.warn(`加载 ${key} 状态失败，使用默认值`, error)
    }
  }
  return patch
}

/** A symbol that was opened before the load stays. It only gains the stored identifier, if it is the same instrument. */
function readCurrentSymbol(stored: unknown, { currentSymbol }: AppState): StockInfo | undefined {
  const symbol = readStoredStock(stored)
  if (!symbol || symbol.availabilityStatus === 'unsupported') return undefined
  // With a symbol already open, the stored one serves only as a source for the identifier. The
  // cloud merge passes null as the current symbol, and so gets the stored symbol itself.
  return currentSymbol ? withIdentifierFrom(currentSymbol, [symbol]) : symbol
}

/**
 * Serves both chartOverrides and chartBorrowedSymbols. A slot with an unfit key or an unreadable
 * symbol is dropped alone, and the others stay.
 */
function readChartOverrides(stored: Record<string, unknown>, { watchlist }: AppState): Record<number, StockInfo> {
  const entries = Object.entries(stored).flatMap(([slot, raw]) => {
    const symbol = isSubChartKey(slot) ? readStoredStock(raw) : null
    // flatMap removes one level of nesting, so the pair is wrapped in a second array to arrive
    // whole, and an empty array leaves the slot out.
    return symbol ? [[slot, withIdentifierFrom(symbol, watchlist)]] : []
  })
  return Object.fromEntries(entries)
}

/**
 * Returns the same object if the symbol has an identifier already or no known one matches, and a
 * copy otherwise. The given symbol is never changed.
 */
function withIdentifierFrom(symbol: StockInfo, known: readonly StockInfo[]): StockInfo {
  // Known symbols without an identifier are passed over in the search. Otherwise the first match
  // could end it with nothing to hand on.
  const resolved = !symbol.instrumentId && known.find((other) => other.instrumentId && isSameInstrument(other, symbol))
  return resolved ? { ...symbol, instrumentId: resolved.instrumentId } : symbol
}

/**
 * Refuses anything but an array. What the elements may be is left to `read`, which can still
 * refuse the whole list by returning undefined, as `panels` does for an empty one.
 */
function list<Value>(read: (stored: unknown[], state: AppState) => Value | undefined): Reader<Value> {
  return (stored, state) => (Array.isArray(stored) ? read(stored, state) : undefined)
}

function record<Value>(read: (stored: Record<string, unknown>, state: AppState) => Value): Reader<Value> {
  return (stored, state) => (isPlainRecord(stored) ? read(stored, state) : undefined)
}

/**
 * Drops single entries, not the whole record: with isFiniteNumber, { a: 1, b: 'x' } becomes { a: 1
 * }. If no entry fits, the result is an empty record, which still counts as accepted.
 */
function recordOf<Value>(isValue: (value: unknown) => value is Value): Reader<Record<string, Value>> {
  return record((stored) =>
    Object.fromEntries(Object.entries(stored).filter((entry): entry is [string, Value] => isValue(entry[1]))),
  )
}

/** A stored field of another type than its default is left out. */
function overlaying<Value extends Record<string, unknown>>(defaults: Value): Reader<Value> {
  // A field that the defaults don't know is kept. For a known one only `typeof` is compared, so
  // where the default is a number, a stored '5' gives way to it and a stored 7 stays.
  const fits = ([field, value]: [string, unknown]) =>
    !Object.hasOwn(defaults, field) || typeof value === typeof defaults[field]
  // The stored fields are spread last, so they win over the defaults, which fill only the gaps.
  return record((stored) => ({ ...defaults, ...Object.fromEntries(Object.entries(stored).filter(fits)) }))
}

/**
 * `find` returns undefined when nothing is strictly equal, which is just how a reader refuses. The
 * `const` type parameter keeps literal types, so oneOf(['left', 'right']) yields 'left' | 'right'
 * and not string.
 */
function oneOf<const Value>(values: readonly Value[]): Reader<Value> {
  return (stored) => values.find((value) => value === stored)
}

function isText(value: unknown): value is string {
  return typeof value === 'string'
}

function isIndex(value: unknown): value is number {
  return isFiniteNumber(value) && Number.isInteger(value) && value >= 0
}
