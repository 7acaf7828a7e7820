/*
 * Brings instrument identifiers into one comparable form, builds them for mainland stocks and
 * finds the static file that belongs to one. The lookup normalises first and then hands over to
 * the function of the current edition, so the patterns need to know lower case only. Null means
 * that there is no identifier or no file.
 */
import { byEdition } from '#packages/core/markets/edition.ts'
import { lowerText, trimmedText } from '#packages/core/records/trimmedText.ts'
import { BROAD_INDEX_CODES } from './spelling/specialCodes.ts'
import type { InstrumentId } from './StockInfo.ts'

/**
 * Older identifiers begin this way and are rewritten, so that both spellings compare as equal.
 */
const LEGACY_HK_PREFIX = 'hk.stock.hkex.'
const HK_PREFIX = 'cn.stock.hkex.'
const MAINLAND_STOCK_CODE = /^(\d{6})(?:\.(sh|sz|bj))?$/
const EXCHANGE_BY_MARKET = new Map([
  ['sh', 'sse'],
  ['sz', 'szse'],
  ['bj', 'bse'],
])

/** Where an instrument's static file of daily bars is filed. */
interface StaticSnapshotId {
  market: string
  snapshotId: string
}

const GLOBAL_SNAPSHOT = /^global\.([^.]+)\.infoway\../
const GLOBAL_HK_STOCK = /^global\.hk-stock\.[^.]+\.(\d{5})-hk$/
/**
 * The patterns are anchored at both ends and begin differently, so at most one fits and their
 * order is free.
 */
const CN_SNAPSHOT_MARKETS: [RegExp, string][] = [
  [/^cn\.stock\.(?:sse|szse|bse)\.\d{6}$/, 'stock_a'],
  [/^cn\.etf\.(?:sse|szse)\.\d{6}$/, 'stock_etf'],
  [
    new RegExp(`^cn\\.index\\.(?:sse\\.(?:${BROAD_INDEX_CODES.join('|')})|szse\\.39900[16]|bse\\.899050)$`),
    'stock_idx',
  ],
  [/^cn\.futures-continuous\.(?:shfe|dce|czce|cffex|ine|gfex)\.[a-z]+$/, 'stock_fut'],
  [/^cn\.stock\.hkex\.\d{5}$/, 'stock_hk'],
]

/** The form in which identifiers are compared; empty for anything that is no text. */
export function normalizeInstrumentId(value: unknown): InstrumentId {
  const id = lowerText(value)
  return id.startsWith(LEGACY_HK_PREFIX) ? HK_PREFIX + id.slice(LEGACY_HK_PREFIX.length) : id
}

export function toCnStockInstrumentId(code: unknown, market?: unknown): InstrumentId | null {
  const match = MAINLAND_STOCK_CODE.exec(trimmedText(code).toLowerCase())
  // The code's own suffix goes before the market: 000001.sz with SH gives `cn.stock.szse.000001`.
  // An unknown market gives null.
  const exchange = match && EXCHANGE_BY_MARKET.get(match[2] ?? lowerText(market))
  return exchange ? `cn.stock.${exchange}.${match[1]}` : null
}

export function staticSnapshotIdOf(instrumentId: unknown): StaticSnapshotId | null {
  return byEdition({ cn: cnSnapshotIdOf, global: globalSnapshotIdOf })(normalizeInstrumentId(instrumentId))
}

function cnSnapshotIdOf(id: InstrumentId): StaticSnapshotId | null {
  // Turns `global.hk-stock.infoway.00700-hk` into `cn.stock.hkex.00700`, under which the file is
  // kept; other identifiers pass unchanged.
  const snapshotId = id.replace(GLOBAL_HK_STOCK, `${HK_PREFIX}$1`)
  const market = CN_SNAPSHOT_MARKETS.find(([pattern]) => pattern.test(snapshotId))?.[1]
  return market ? { market, snapshotId } : null
}

function globalSnapshotIdOf(id: InstrumentId): StaticSnapshotId | null {
  // The market is the identifier's second part, such as us-stock.
  const market = GLOBAL_SNAPSHOT.exec(id)?.[1]
  return market ? { market, snapshotId: id } : null
}
