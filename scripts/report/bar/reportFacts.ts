// What a report says about its own run. All of it comes from the result, never from the settings as they are now.
import { readText, type Translate } from '#app/i18n/i18n.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { translateScriptMessage } from '#scripts/editor/translateScriptMessage.ts'
import type { BacktestViewSlice } from '#scripts/report/window/sliceBacktestResult.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'

/**
 * The keys are the values of `tradeDirection`, so a new direction needs an entry here.
 */
const DIRECTION_KEYS = {
  long_only: 'scriptStudio.common.longOnly',
  short_only: 'scriptStudio.common.shortOnly',
  both: 'scriptStudio.common.longShort',
}

/**
 * Typed by plain strings, so that an adjustment not listed here can be looked up too. It yields
 * undefined, and the meta line then falls back to 'adjustNone'.
 */
const ADJUSTMENT_KEYS: Record<string, string> = {
  hfq: 'scriptStudio.summary.adjustBack',
  qfq: 'scriptStudio.summary.adjustForward',
}

/**
 * Lists the rules in a fixed order. Conditions that do not apply leave a falsy entry, which the
 * filter at the end removes. A run in both directions whose config forbids shorts gets the
 * no-short line as well. A quantity step of 0.001 names a lot size though it is below 1, since any
 * nonzero step is enough. A position size of 0.25 reads as 25 percent, and 0 reads as the script's
 * own quantity. The date range needs both ends, and takes the suffix if the range was clamped.
 */
export function buildBacktestRuleFacts(result: BacktestReport, isNarrowed: boolean, t: Translate): string[] {
  const { config, tradeDirection, dataMeta } = result
  const { effectiveStartDate: start, effectiveEndDate: end } = dataMeta
  const adjusted = dataMeta.rangeResolution === 'clamped' ? t('scriptStudio.summary.adjusted') : ''
  return [
    t(DIRECTION_KEYS[tradeDirection]),
    (tradeDirection === 'long_only' || !config.allowShort) && t('scriptStudio.summary.noShort'),
    tradeDirection === 'short_only' && t('scriptStudio.summary.noLong'),
    t(config.processOrdersOnClose ? 'scriptStudio.summary.fillOnClose' : 'scriptStudio.summary.fillOnOpen'),
    config.qtyStep || config.lotSize > 1
      ? t('scriptStudio.summary.lotSize', { size: positiveOr(config.qtyStep, config.lotSize) })
      : t('scriptStudio.summary.lotSize1'),
    config.positionSizePct > 0
      ? t('scriptStudio.summary.positionPct', { pct: Math.round(config.positionSizePct * 100) })
      : t('scriptStudio.summary.scriptDefaultQty'),
    t('scriptStudio.summary.bsFill'),
    t('scriptStudio.summary.crossCondition'),
    isNarrowed && t('scriptStudio.summary.indicatorWindow'),
    start && end && `${start} ~ ${end}${adjusted}`,
    readText(dataMeta.dataSourceLabel),
  ].filter((fact): fact is string => Boolean(fact))
}

/** The whole run's return leaves out a position that is still open, and says so. That of a narrower window has it. */
export function buildBacktestWarnings(
  { notices, warnings, openQty }: BacktestReport,
  { active: isNarrowed, isEmpty }: Pick<BacktestViewSlice, 'active' | 'isEmpty'>,
  t: Translate,
): string[] {
  // The warnings are finished texts without a kind, so the one to drop is found by building the
  // same sentence again. Key and quantity must match those it was written with. For the whole run
  // this is false, which equals no string, so each warning stays.
  const untrue = isNarrowed && t('scriptingUi.backtest.openPositionAtEnd', { qty: openQty })
  // The order is the one the reader sees: first that the dates hold no bars, then the run's
  // notices, then the engine's warnings.
  const messages = [
    ...(isEmpty ? [t('scriptStudio.report.datesWithoutBars')] : []),
    ...notices.map(({ message }) => readText(message)),
    ...warnings.filter((warning) => warning !== untrue),
  ]
  return messages.map(translateScriptMessage)
}

/**
 * Joins instrument, timeframe, bar count and adjustment. The qualified code stands in for an
 * instrument without a display name, and the timeframe the data really had goes before the
 * requested one. Empty parts are filtered out before joining, so no separator is left over.
 */
export function buildBacktestMetaLine(result: BacktestReport, t: Translate): string {
  const { symbol, timeframe, backtestBarCount, dataMeta } = result
  // A degraded adjustment takes precedence over the named one. The text is shown only if
  // `adjustment` is set.
  const adjustmentKey = dataMeta.adjustDegraded
    ? 'scriptStudio.summary.adjustBackDegraded'
    : (ADJUSTMENT_KEYS[dataMeta.adjustment ?? ''] ?? 'scriptStudio.summary.adjustNone')
  return [
    instrumentDisplayName(symbol) || toQualifiedCode(symbol),
    translateTimeframeLabel(dataMeta.effectiveTimeframe ?? timeframe, t),
    t('scriptStudio.summary.barCount', { count: formatCount(backtestBarCount) }),
    dataMeta.adjustment && t(adjustmentKey),
  ]
    .filter(Boolean)
    .join(' · ')
}
