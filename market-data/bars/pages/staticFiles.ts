// The formats of the static daily bar files, and which file an instrument has.
import { staticSnapshotIdOf } from '#packages/core/instruments/instrumentId.ts'
import { splitSuffix } from '#packages/core/markets/codes/splitSuffix.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { lowerText, trimmedText, upperText } from '#packages/core/records/trimmedText.ts'
import { ContractError, demand, demandObject } from '#packages/core/wire/contract.ts'
import { STATIC_BARS_SCHEMA, type StaticBarsFile, type StaticHotFile } from '#packages/core/wire/staticBars.ts'

/**
 * Manifest entries under other keys are skipped, so a new kind of market has to be added here
 * before its files are used.
 */
const CN_MARKET_KEY = /^stock_(?:a|etf|idx|fut|hk)$/
const GLOBAL_MARKET_KEY = /^[a-z\d-]+$/
/** Versions and hashes become parts of an address, so they may hold nothing that leads elsewhere. */
const VERSION = /^[\w.-]+$/
const HASH = /^[a-z\d]+$/i
/**
 * Drives the checks of the lists as well as the type BarLists, so a column added here is demanded
 * of every file.
 */
const COLUMNS = ['t', 'o', 'h', 'l', 'c', 'v', 'a'] as const

/**
 * Maps the suffix or market of a code to the exchange part of an id. A key that is missing here
 * yields undefined, which ends up in the id as text and matches no exchange.
 */
const STOCK_EXCHANGES: Record<string, string> = { SH: 'sse', SZ: 'szse', BJ: 'bse' }
const FUTURES_EXCHANGES: Record<string, string> = {
  SHF: 'shfe',
  DCE: 'dce',
  ZCE: 'czce',
  CFX: 'cffex',
  INE: 'ine',
  GFEX: 'gfex',
}

/** The files were written for another version of the product. */
class StaticSchemaError extends ContractError {}

interface ParsedManifest {
  hotPattern: string
  coldPattern: string
  /**
   * Keyed by the market key of the manifest, which is what a snapshot target names as its market.
   */
  markets: Map<string, { tradeDate: string; version: string; generatedAtMs: number }>
}

export interface BarLists extends Pick<StaticBarsFile, (typeof COLUMNS)[number]> {
  /** The prices of the lists are the real ones times this. */
  scale?: number
}

export interface ParsedHotFile extends BarLists {
  tzOffsetMin?: number
  tradeDate?: string
  adj: StaticHotFile['adj']
  /** The years before those of the hot file, oldest first. */
  cold: [year: number, hash: string][]
}

/**
 * A wrong schema, pattern or market table throws and makes the whole manifest unusable. A single
 * bad market entry is left out, so that the other markets can still be read.
 */
export function parseStaticBarsManifest(value: unknown): ParsedManifest {
  const { schema, hot_pattern: hotPattern, cold_pattern: coldPattern, markets } = demandObject(value, 'manifest')
  demandSchema(schema, 'manifest')
  demand(isPattern(hotPattern, '{version}'), 'manifest hot_pattern')
  demand(isPattern(coldPattern, '{hash8}'), 'manifest cold_pattern')
  demand(isRecord(markets) && !Array.isArray(markets), 'manifest markets')

  const marketKey = EDITION === 'cn' ? CN_MARKET_KEY : GLOBAL_MARKET_KEY
  const parsed: ParsedManifest = { hotPattern, coldPattern, markets: new Map() }
  for (const [key, entry] of Object.entries(markets)) {
    if (!marketKey.test(key) || !isRecord(entry) || !VERSION.test(trimmedText(entry['version']))) continue
    // A missing or unreadable generation time gives NaN from Date.parse and is stored as 0.
    parsed.markets.set(key, {
      tradeDate: trimmedText(entry['trade_date']),
      version: trimmedText(entry['version']),
      generatedAtMs: Date.parse(trimmedText(entry['generated_at'])) || 0,
    })
  }
  return parsed
}

/**
 * The id in the file must equal the one asked for exactly, so a file served under a wrong address
 * is not taken for this instrument.
 */
export function parseStaticBarsFile(value: unknown, instrumentId: string): BarLists {
  const file = demandObject(value, 'file')
  demandSchema(file['schema'], 'file')
  demand(file['instrument_id'] === instrumentId, 'instrument mismatch')
  demand(file['interval'] === '1d', 'interval must be 1d')
  // Has to run before the cast below, which takes for granted that the columns are lists of finite
  // numbers.
  for (const name of COLUMNS) {
    const list = file[name]
    demand(Array.isArray(list) && list.every(isFiniteNumber), `${name} must be a list of numbers`)
  }
  const { t, o, h, l, c, v, a, scale } = file as unknown as BarLists
  const lists = { t, o, h, l, c, v, a }
  for (const name of COLUMNS) demand(lists[name].length === t.length, `${name} length mismatch`)
  // Equal times are refused too, so one file cannot hold two bars for the same day.
  demand(
    t.every((time, i) => i === 0 || time > t[i - 1]!),
    't must be strictly ascending',
  )
  // Prices are later divided by the scale, so zero, a negative or a non-number is dropped and the
  // prices count as unscaled.
  return isFiniteNumber(scale) && scale > 0 ? { ...lists, scale } : lists
}

export function parseKlineHotFile(value: unknown, instrumentId: string): ParsedHotFile {
  const lists = parseStaticBarsFile(value, instrumentId)
  // The cast holds because parseStaticBarsFile has thrown by now if the value is not an object.
  const { adj, tz_offset_min: tzOffsetMin, trade_date: tradeDate, hist } = value as Record<string, unknown>
  demand(isRecord(adj), 'hot file adj')
  const { points } = adj
  demand(Array.isArray(points), 'adj.points')
  demand(points.every(isAdjustmentPoint), 'adj.points entry')
  demand(tzOffsetMin === undefined || Number.isInteger(tzOffsetMin), 'tz_offset_min')
  // Optional parts that are malformed are dropped without an error: a trade date that is not eight
  // digits, or a year with a bad hash. The years are sorted upwards because readDays takes the
  // newest from the end of the list.
  return {
    ...lists,
    ...(typeof tzOffsetMin === 'number' && { tzOffsetMin }),
    ...(typeof tradeDate === 'string' && /^\d{8}$/.test(tradeDate) && { tradeDate }),
    adj: { type: adj['type'] === 'qfq' ? 'qfq' : 'none', points, degraded: adj['degraded'] === true },
    cold: Object.entries(isRecord(hist) ? hist : {})
      .filter(([year, hash]) => /^\d{4}$/.test(year) && typeof hash === 'string' && HASH.test(hash))
      .map(([year, hash]): [number, string] => [Number(year), hash as string])
      .sort(([a], [b]) => a - b),
  }
}

/** Returns where the instrument's files are filed, or null when none are published for it. */
export function staticSnapshotTargetFor(stock: {
  instrumentId?: string
  code?: string
  market?: string
  type?: string
}) {
  // A given id settles the matter, and code, market and type are not looked at. In the global
  // edition there is no other way to a file.
  if (stock.instrumentId) return staticSnapshotIdOf(stock.instrumentId)
  if (EDITION === 'global') return null
  return staticSnapshotIdOf(
    mainlandIdOf(upperText(stock.code), upperText(stock.market), lowerText(stock.type) || 'stock'),
  )
}

function mainlandIdOf(code: string, market: string, type: string): string | null {
  const { stem, suffix } = splitSuffix(code)
  // Six digits are tried first, whatever the market. The suffix wins over the market, which serves
  // for bare codes: "600519" with market SH gives cn.stock.sse.600519.
  if (/^\d{6}$/.test(stem)) return `cn.${type}.${STOCK_EXCHANGES[suffix || market]}.${stem}`
  // The whole code is tested here, so a suffix other than .HK is refused. "700" is padded to
  // "00700".
  if (market === 'HK' && /^\d{1,5}(?:\.HK)?$/.test(code)) return `cn.${type}.hkex.${stem.padStart(5, '0')}`
  // Letters alone pass, so a contract code with a delivery month in digits has no file. The
  // exchange comes from the suffix, since the market says just FUTURES.
  if (market === 'FUTURES' && /^[A-Z]+$/.test(stem)) return `cn.futures-continuous.${FUTURES_EXCHANGES[suffix]}.${stem}`
  return null
}

function demandSchema(schema: unknown, label: string): void {
  if (schema !== STATIC_BARS_SCHEMA) throw new StaticSchemaError(`${label} schema ${String(schema)}`)
}

/**
 * Without both placeholders, different instruments or versions would share one address, and with
 * it one entry in the file cache.
 */
function isPattern(value: unknown, placeholder: string): value is string {
  return typeof value === 'string' && value.includes('{instrument_id}') && value.includes(placeholder)
}

/**
 * The factor must be above zero because prices are divided by it.
 */
function isAdjustmentPoint(point: unknown): point is [number, number] {
  return Array.isArray(point) && point.length === 2 && point.every(isFiniteNumber) && point[1]! > 0
}
