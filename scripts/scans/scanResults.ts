// The rows of the two scans, their order, and the account of what has no row.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import type { BacktestConfig } from '#pine/backtest/BacktestConfig.ts'
import type { RejectReasonCounters } from '#pine/backtest/runPolicy.ts'
import { makeCatalogId } from '#scripts/library/catalog/catalogIds.ts'
import { hashScriptText } from '#scripts/library/hashScriptText.ts'
import { unroundedScore } from '#scripts/report/scoreBacktest.ts'
import type { RunNotice } from '#scripts/run/RunBars.ts'
import { BUILTIN_TEMPLATES } from '#scripts/templates/builtinTemplates.ts'
import type { KlineAdjust } from '#state/preferences/useChartPreferencesStore.ts'
import type { ScanStrategy } from './scanChoices.ts'

export const SCAN_SORT_KEYS = ['compositeScore', 'totalReturnPct', 'winRate', 'sharpeRatio'] as const
export type ScanSortKey = (typeof SCAN_SORT_KEYS)[number]

/** In the order in which a result names them. */
export const OMISSION_REASONS = [
  'fetchFailed',
  'tooFewBars',
  'notInWatchlist',
  'scriptError',
  'lookahead',
  'changed',
  'noSignal',
] as const

export type RankedNotice = Exclude<RunNotice['kind'], 'lookahead'>

export const NOTICE_LABEL_KEYS: Record<RankedNotice, string> = {
  capitalLost: 'scriptStudio.crossScanner.notices.capitalLost',
  engineWarning: 'scriptStudio.crossScanner.notices.engineWarning',
  historyTruncated: 'scriptStudio.crossScanner.notices.historyTruncated',
  repairedBars: 'scriptStudio.crossScanner.notices.repairedBars',
  chartFallback: 'scriptStudio.crossScanner.notices.chartFallback',
  seriesQuality: 'scriptStudio.crossScanner.notices.seriesQuality',
  otherSymbols: 'scriptStudio.crossScanner.notices.otherSymbols',
  lowerTimeframe: 'scriptStudio.crossScanner.notices.lowerTimeframe',
  unsupportedParams: 'scriptStudio.crossScanner.notices.unsupportedParams',
}

/** One backtest that made a trade. */
export interface ScanFigures {
  totalReturn: number
  totalReturnPct: number
  winRate: number
  trades: number
  maxDrawdownPct: number
  sharpeRatio: number
  /** 99 without a losing trade, since storage can't hold infinity. */
  profitFactor: number
  /** With the result's `explicitFields` it repeats the run. */
  backtestConfig: BacktestConfig
  adjustment: KlineAdjust
  strategyCodeFingerprint: string
  hasUnsafeLookahead: boolean
  /** What the run's report would warn of, apart from a look-ahead. They are worded when they are shown. */
  notices: RankedNotice[]
}

/** The first and the last bar that were scanned. The dates are the instrument's. */
export interface ScannedSpan {
  actualStartDate: string
  actualEndDate: string
  actualStartMS: number
  actualEndMS: number
}

export interface RankResult extends ScanFigures {
  id: string
  title: string
  positionSizePct: number
}

export interface CrossScanResult extends ScanFigures, ScannedSpan {
  strategyId: string
  strategyTitle: string
  /** Qualified by its market. */
  stockCode: string
  stockName: string
  market: string
  timeFrame: string
}

type EntryRefusal = keyof RejectReasonCounters['entry']

/** A stock, a strategy or a pair of them that has no row. */
export interface ScanOmission {
  reason: (typeof OMISSION_REASONS)[number]
  /** The names are of the language at the time of the scan, for a strategy or a stock that is no longer known. */
  stock?: StockInfo
  stockName?: string
  strategyId?: string
  strategyTitle?: string
  /** The engine's or the data service's own words. */
  message?: string
  /** What is wrong with the stock's bars. */
  notice?: RankedNotice
  /** Why most entries of a strategy without a trade were refused. */
  refusal?: EntryRefusal
}

/** What both results keep beside their rows, so that neither passes for more than it is. */
export interface ScanAccount {
  omissions: ScanOmission[]
  /** Present when the user stopped the scan. Both count backtests. */
  stoppedEarly?: { done: number; total: number }
  /** The user's settings that won over the scripts' own. */
  explicitFields: readonly string[]
}

/** A template's labels and comments follow the interface language, which makes it no other strategy. */
export function fingerprintStrategyCode({ id, code }: ScanStrategy): string {
  const template = BUILTIN_TEMPLATES.find((each) => makeCatalogId('builtin', each.id) === id)
  return hashScriptText(template?.code ?? code)
}

export function crossScanCompositeScore(row: ScanFigures): number {
  return unroundedScore({ ...row, totalTrades: row.trades })
}

/** It reads the future or lost all its capital: its figures could win every ranking, so it has no place in one. */
export function isUnsound({ hasUnsafeLookahead, notices }: ScanFigures): boolean {
  return hasUnsafeLookahead || notices.includes('capitalLost')
}

export function countRanked(rows: readonly ScanFigures[]): number {
  return rows.filter((row) => !isUnsound(row)).length
}

/** Largest first. What is unsound comes last. */
export function sortScanRows<Row extends ScanFigures>(rows: readonly Row[], key: ScanSortKey): Row[] {
  const valueOf = key === 'compositeScore' ? crossScanCompositeScore : (row: Row) => row[key]
  return rows.toSorted((a, b) => Number(isUnsound(a)) - Number(isUnsound(b)) || valueOf(b) - valueOf(a))
}

/** A row holds only for the code that ran. The strategies that were edited or removed since are named instead. */
export function dropOutdatedRows<Row extends ScanFigures>(
  rows: readonly Row[],
  strategyOf: (row: Row) => { id: string; title: string },
  strategies: readonly ScanStrategy[],
): { rows: Row[]; omissions: ScanOmission[] } {
  const fingerprints = new Map(strategies.map((strategy) => [strategy.id, fingerprintStrategyCode(strategy)]))
  const isCurrent = (row: Row) => fingerprints.get(strategyOf(row).id) === row.strategyCodeFingerprint
  const outdated = rows.filter((row) => !isCurrent(row)).map(strategyOf)
  const outdatedTitles = new Map(outdated.map(({ id, title }) => [id, title]))
  return {
    rows: rows.filter(isCurrent),
    omissions: [...outdatedTitles].map(([strategyId, strategyTitle]) => ({
      reason: 'changed',
      strategyId,
      strategyTitle,
    })),
  }
}

export function countOmissions(omissions: readonly ScanOmission[], reason: ScanOmission['reason']): number {
  return omissions.filter((omission) => omission.reason === reason).length
}

/** Says how the rows' orders were sized. It is empty when they differ in that, as stocks of several markets do. */
export function crossScanPositionLine(rows: readonly Pick<ScanFigures, 'backtestConfig'>[], t: Translate): string {
  const lines = new Set(
    rows.map(({ backtestConfig: { positionSizePct = 0, lotSize = 1 } }) =>
      positionSizePct > 0
        ? t('scriptStudio.panels.crossResults.positionPercent', { pct: Math.round(positionSizePct * 100), lotSize })
        : t('scriptStudio.panels.crossResults.positionFixed', { lotSize }),
    ),
  )
  return lines.size === 1 ? [...lines][0]! : ''
}
