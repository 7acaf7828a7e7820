// The last result of each scan, as it is kept for the user on this device.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { isJsonObject, scalarText, type Fields } from '#packages/core/records/readFields.ts'
import type { BacktestTradeDirection } from '#pine/backtest/BacktestConfig.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { offeredRange, type ScanWindow } from './scanChoices.ts'
import type { CrossScanResult, RankResult, ScanAccount, ScannedSpan, ScanSortKey } from './scanResults.ts'

export const SINGLE_RANK_KEY = 'rankScan.singleResult.v1'
export const CROSS_SCAN_KEY = 'rankScan.crossResult.v1'

/** Change it when a stored row would no longer match a new run: with the broker's rules, the statistics or the records. */
export const scanFingerprint = 'scan-3'

const log = createLogger('RankScan')

interface PersistedScan extends ScanWindow, ScanAccount {
  version: 1
  savedAt: number
}

export interface PersistedSingleRank extends PersistedScan, ScannedSpan {
  /** Whole, because its tick size and lot size shape the run that a row repeats. */
  stock: StockInfo
  direction: BacktestTradeDirection
  sortKey: ScanSortKey
  failedCount: number
  hasRun: true
  results: RankResult[]
  windowCandleCount: number
}

export interface CrossScanBatch {
  /** The day of the scan in UTC, as "YYYYMMDD". */
  tradeDate: string
  stockCount: number
  strategyCount: number
  resultCount: number
}

export interface PersistedCrossScan extends PersistedScan {
  activeCodes: string[]
  /** By qualified code, so that a row still opens after its stock has left the watchlist. */
  stocks: Record<string, StockInfo>
  sortBy: ScanSortKey
  batch: CrossScanBatch
  results: CrossScanResult[]
  /** How many rows there were before the list was cut. */
  foundCount: number
  rangeStartDate?: string
  rangeEndDate?: string
}

interface StoredKind<Scan> {
  key: string
  isValid: (stored: unknown) => stored is Scan & Fields
  /** These two name the scan in the log. */
  name: string
  loaderName: string
}

export function persistScan(key: string, scan: PersistedSingleRank | PersistedCrossScan): void {
  void persistenceManager.persist(key, { ...scan, fingerprint: scanFingerprint })
}

export function loadPersistedSingleRank(): Promise<PersistedSingleRank | undefined> {
  return loadScan({
    key: SINGLE_RANK_KEY,
    isValid: isValidRank,
    name: 'single rank',
    loaderName: 'loadPersistedSingleRank',
  })
}

export function loadPersistedCrossScan(): Promise<PersistedCrossScan | undefined> {
  const isValid = isValidPersistedCrossScan
  return loadScan({ key: CROSS_SCAN_KEY, isValid, name: 'cross scan', loaderName: 'loadPersistedCrossScan' })
}

export function isValidPersistedCrossScan(stored: unknown): stored is PersistedCrossScan & Fields {
  const isValidRow = (row: Fields) =>
    [row.timeFrame, row.actualStartDate, row.actualEndDate].every((text) => typeof text === 'string') &&
    [row.actualStartMS, row.actualEndMS].every((time) => typeof time === 'number')
  return isScanRecord(stored) && Array.isArray(stored.activeCodes) && stored.results.every(isValidRow)
}

function isValidRank(stored: unknown): stored is PersistedSingleRank & Fields {
  return isScanRecord(stored) && isJsonObject(stored.stock)
}

function isScanRecord(stored: unknown): stored is Fields & { results: Fields[] } {
  const isRow = (row: unknown) =>
    isJsonObject(row) && isJsonObject(row.backtestConfig) && typeof row.strategyCodeFingerprint === 'string'
  return isJsonObject(stored) && stored.version === 1 && Array.isArray(stored.results) && stored.results.every(isRow)
}

/** Whatever is wrong with a record is logged, and reads as if there were none. */
async function loadScan<Scan extends PersistedScan>(kind: StoredKind<Scan>): Promise<Scan | undefined> {
  const tag = kind.name.replace(' ', '-')
  try {
    const stored = await persistenceManager.load(kind.key)
    if (stored === null || stored === undefined) return undefined
    if (!kind.isValid(stored)) {
      log.warn(`persisted ${kind.name} payload invalid, ignore`)
      return undefined
    }
    const fingerprint = scalarText(stored.fingerprint) ?? '(none)'
    if (fingerprint !== scanFingerprint) {
      log.info(`${tag} discarded: fingerprint ${fingerprint} != ${scanFingerprint}`)
      return undefined
    }

    const timeFrame = normalizeTimeframe(stored.timeFrame)
    const range = offeredRange(timeFrame, stored.range)
    if (timeFrame !== stored.timeFrame || range !== stored.range)
      log.info(`${tag} migrated: ${stored.timeFrame}/${stored.range} → ${timeFrame}/${range}`)
    return { ...stored, timeFrame, range }
  } catch (error) {
    log.warn(`${kind.loaderName} failed:`, error)
    return undefined
  }
}
