// The checks of what chart windows send, and of what an earlier run has stored about them. Undefined means refused. The
// limits keep one window from filling the settings file or holding up the others.
import {
  CHART_WATCHLIST_ACTIONS,
  type ChartWatchlistEdit,
  type ChartWatchlistSnapshot,
  type ChartWindowDrawingsReport,
  type ChartWindowSymbol,
  type ChartWindowView,
  type PendingDrawingBatch,
} from '#packages/core/desktop/chartWindows.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { choiceOf, isFlag, isText, itemsOf, optionalOf, recordOf, valuesOf } from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { MAX_WATCHLIST_ENTRIES } from '#packages/core/wire/watchlist.ts'
import type { Bounds } from '#src/main/shell/Shell.ts'

export const MAX_CHART_WINDOWS = 3
const MAX_CODE_LENGTH = 32
const MAX_NAME_LENGTH = 64
const MAX_SHORT_FIELD_LENGTH = 32
const MAX_INSTRUMENT_ID_LENGTH = 96
const MAX_USER_ID_LENGTH = 128
const MAX_DRAWING_ID_LENGTH = 128
const MAX_VIEW_INDICATORS = 100
const MAX_VIEW_SCRIPTS = 100
const MAX_WATCHLIST_EDIT_ARGUMENTS = 4
/** A visitor may have more on this device than an account can hold. */
const MAX_WATCHLIST_SNAPSHOT_ITEMS = 5 * MAX_WATCHLIST_ENTRIES
const MAX_DRAWING_REPORT_SYMBOLS = 200
const MAX_DRAWINGS_PER_SYMBOL = 2000

/** In characters of the value's JSON text. */
const MAX_VIEW_INDICATORS_BYTES = 256 * 1024
const MAX_WATCHLIST_EDIT_BYTES = 1024 * 1024
const MAX_WATCHLIST_SNAPSHOT_BYTES = 1024 * MAX_WATCHLIST_SNAPSHOT_ITEMS
const MAX_DRAWING_REPORT_BYTES = 8 * 1024 * 1024

/** The slash stands in pairs such as BTC/USDT, the colon behind a source such as okx:BTCUSDT, "(", ")" and "+" in AU(T+D). */
const CODE_PATTERN = /^[A-Za-z0-9._\-^=/:()+]+$/
const TIMEFRAME_PATTERN =
  /^(?:\d{1,4}(?:s|m|h|d|w|mo|q|y|D|W|M)|custom_\d{1,4}(?:[a-z]{1,3}|[HDWM])|intraday|call_auction)$/

/** A window as it is saved for the next start. */
export interface SavedChartWindow {
  view: ChartWindowView
  /** Whose window it is. It is absent where nobody was signed in, and in files of earlier versions. */
  userId?: string
  bounds: Bounds
  isMaximized: boolean
}

const isIndicatorList = itemsOf(recordOf({ type: isText }), { maxItems: MAX_VIEW_INDICATORS })
const isScriptList = itemsOf(isText, { maxItems: MAX_VIEW_SCRIPTS })
const isBounds = recordOf({ x: isFiniteNumber, y: isFiniteNumber, width: isFiniteNumber, height: isFiniteNumber })
const isSnapshot = recordOf({
  watchlist: itemsOf(recordOf({ code: isText }), { maxItems: MAX_WATCHLIST_SNAPSHOT_ITEMS }),
  groups: itemsOf(recordOf({ id: isText }), { maxItems: MAX_WATCHLIST_SNAPSHOT_ITEMS }),
  assign: valuesOf(itemsOf(isText)),
})
const isEdit = recordOf({
  action: choiceOf({ enum: CHART_WATCHLIST_ACTIONS }),
  args: itemsOf((_value: unknown): _value is unknown => true, { maxItems: MAX_WATCHLIST_EDIT_ARGUMENTS }),
})
const isChange = recordOf({
  upserts: itemsOf(recordOf({ id: isDrawingId }), { maxItems: MAX_DRAWINGS_PER_SYMBOL }),
  deletedIds: itemsOf(isDrawingId, { maxItems: MAX_DRAWINGS_PER_SYMBOL }),
})

/** Fields that a symbol doesn't have are dropped, and so are those that are empty. */
export function sanitizeChartWindowSymbol(value: unknown): ChartWindowSymbol | undefined {
  if (!isPlainRecord(value)) return undefined
  const { code } = value
  if (!isText(code) || code.length > MAX_CODE_LENGTH || !CODE_PATTERN.test(code)) return undefined
  const fields = {
    name: optionalString(value['name'], MAX_NAME_LENGTH),
    market: optionalString(value['market'], MAX_SHORT_FIELD_LENGTH),
    type: optionalString(value['type'], MAX_SHORT_FIELD_LENGTH),
    instrumentId: optionalString(value['instrumentId'], MAX_INSTRUMENT_ID_LENGTH),
  }
  if (Object.values(fields).includes(null)) return undefined
  return withoutUndefined({ code, ...fields }) as ChartWindowSymbol
}

/** A timeframe that a window can't be opened with again is cleared, and the rest of the view stays. */
export function sanitizeChartWindowView(value: unknown): ChartWindowView | undefined {
  if (!isPlainRecord(value)) return undefined
  const { timeframe, pinned, watchlistOpen, indicators, showVolume, scriptIds } = value
  const symbol = value['symbol'] == null ? null : sanitizeChartWindowSymbol(value['symbol'])
  const hasValidIndicators =
    indicators === undefined || (isIndicatorList(indicators) && isWithinSize(indicators, MAX_VIEW_INDICATORS_BYTES))
  if (!optionalOf(isScriptList)(scriptIds) || !optionalOf(isFlag)(showVolume)) return undefined
  if (symbol === undefined || !optionalOf(isFlag)(pinned) || !optionalOf(isFlag)(watchlistOpen) || !hasValidIndicators)
    return undefined
  return {
    symbol,
    timeframe: isText(timeframe) && TIMEFRAME_PATTERN.test(timeframe) ? timeframe : null,
    pinned: pinned === true,
    watchlistOpen: watchlistOpen !== false,
    ...(indicators && { indicators }),
    ...(showVolume !== undefined && { showVolume }),
    ...(scriptIds && { scriptIds }),
  }
}

export function clampChartWindowLimit(value: unknown): number {
  if (!isFiniteNumber(value)) return value === Infinity ? MAX_CHART_WINDOWS : 0
  return clamp(Math.floor(value), 0, MAX_CHART_WINDOWS)
}

/** Each user has as many as can be open at a time. */
export function parseSavedChartWindows(stored: unknown): SavedChartWindow[] {
  const windows = entriesOf(stored).flatMap(({ view, userId: storedUserId, bounds, isMaximized }) => {
    const kept = sanitizeChartWindowView(view)
    const userId = sanitizeUserId(storedUserId)
    if (!kept || userId === null || !isBounds(bounds)) return []
    const { x, y, width, height } = bounds
    const place = { bounds: { x, y, width, height }, isMaximized: isMaximized === true }
    return [{ view: kept, ...(userId && { userId }), ...place }]
  })
  const ordinalOf = ({ userId }: SavedChartWindow, index: number) =>
    windows.slice(0, index).filter((earlier: SavedChartWindow) => earlier.userId === userId).length
  return windows.filter((window, index) => ordinalOf(window, index) < MAX_CHART_WINDOWS)
}

/** Returns undefined while nobody is signed in, and null for what is no user's id. */
export function sanitizeUserId(value: unknown): string | undefined | null {
  return optionalString(value, MAX_USER_ID_LENGTH)
}

export function sanitizeChartWatchlistEdit(value: unknown): ChartWatchlistEdit | undefined {
  if (!isEdit(value) || !isWithinSize(value.args, MAX_WATCHLIST_EDIT_BYTES)) return undefined
  return { action: value.action, args: value.args }
}

export function sanitizeChartWatchlistSnapshot(value: unknown): ChartWatchlistSnapshot | undefined {
  return isSnapshot(value) && isWithinSize(value, MAX_WATCHLIST_SNAPSHOT_BYTES) ? value : undefined
}

/** One change that fails refuses the whole report: the window sends all of its changes again with the next one. */
export function sanitizeChartWindowDrawingReport(value: unknown): ChartWindowDrawingsReport | undefined {
  if (!isPlainRecord(value) || !Array.isArray(value['changes'])) return undefined
  if (value['changes'].length > MAX_DRAWING_REPORT_SYMBOLS) return undefined
  const userId = sanitizeUserId(value['userId'])
  if (userId === null) return undefined
  const changes = value['changes'].flatMap((change: unknown) => {
    const symbol = isPlainRecord(change) && sanitizeChartWindowSymbol(change['symbol'])
    return symbol && isChange(change) ? [{ symbol, upserts: change.upserts, deletedIds: change.deletedIds }] : []
  })
  const isWhole = changes.length === value['changes'].length && isWithinSize(changes, MAX_DRAWING_REPORT_BYTES)
  return isWhole ? { ...(userId && { userId }), changes } : undefined
}

export function parsePendingDrawingBatches(stored: unknown): PendingDrawingBatch[] {
  return entriesOf(stored).flatMap(({ id, report }) => {
    const kept = sanitizeChartWindowDrawingReport(report)
    return isDrawingId(id) && kept && kept.changes.length > 0 ? [{ id, report: kept }] : []
  })
}

function isDrawingId(value: unknown): value is string {
  return isText(value) && value !== '' && value.length <= MAX_DRAWING_ID_LENGTH
}

/** Returns undefined for what is absent or empty, and null for what is no text of that length. */
function optionalString(value: unknown, maxLength: number): string | undefined | null {
  if (value === undefined || value === null || value === '') return undefined
  return isText(value) && value.length <= maxLength ? value : null
}

function entriesOf(stored: unknown): Record<string, unknown>[] {
  return Array.isArray(stored) ? stored.filter(isPlainRecord) : []
}

/** A value that can't be written as JSON fits nowhere. */
function isWithinSize(value: unknown, maxLength: number): boolean {
  try {
    return JSON.stringify(value).length <= maxLength
  } catch {
    return false
  }
}
