/*
 * Decides whether an unknown item is a known piece of evidence, by finding the check for its kind
 * in a table and running it on the whole item. The types of evidence are derived from the same
 * table, so one new entry both types a kind and lets it be accepted.
 */
import type { Guarded } from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { isValidBacktestEvidence } from './backtestEvidence.ts'
import { isValidComparison, isValidIndicatorValues, isValidTimeframeSummary } from './instrumentEvidence.ts'
import { isValidBoardFlow, isValidChipDistribution, isValidDailyBrief, isValidDragonTiger } from './marketEvidence.ts'
import { isValidMicrostructureEvidence } from './microstructureEvidence.ts'
import { isValidRealtimeQuoteEvidence, isValidReferenceEvidence } from './referenceEvidence.ts'
import { isValidStructureAnalysis } from './structureEvidence.ts'

/** The kinds of `Turn.analysisEvidence`. Both sides check by these: the service what it stores, the page what it shows. */
const EVIDENCE_CHECKS = {
  indicator_values: isValidIndicatorValues,
  multi_timeframe_summary: isValidTimeframeSummary,
  symbol_comparison: isValidComparison,
  structure_analysis: isValidStructureAnalysis,
  dragon_tiger: isValidDragonTiger,
  chip_distribution: isValidChipDistribution,
  board_money_flow: isValidBoardFlow,
  daily_brief: isValidDailyBrief,
  reference: isValidReferenceEvidence,
  realtime_quote: isValidRealtimeQuoteEvidence,
  market_microstructure: isValidMicrostructureEvidence,
  strategy_backtest: isValidBacktestEvidence,
}

export type EvidenceKind = keyof typeof EVIDENCE_CHECKS
/**
 * Taken from what the check of that kind proves, so there is no separate type to keep in step.
 */
export type EvidenceOf<Kind extends EvidenceKind> = Guarded<(typeof EVIDENCE_CHECKS)[Kind]>
/** Evidence of any kind, told apart by `kind`. */
export type KnownEvidence = EvidenceOf<EvidenceKind>

export function isKnownEvidence(item: unknown): item is KnownEvidence {
  // The record test comes first because reading kind from null would throw. Only own keys count,
  // so a missing kind or "toString" is refused.
  if (!isPlainRecord(item) || !Object.hasOwn(EVIDENCE_CHECKS, item['kind'] as string)) return false
  return EVIDENCE_CHECKS[item['kind'] as EvidenceKind](item)
}
