// What a question tells of a backtest.
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { scriptObjectKey } from '#agent/asking/entry/entryKeys.ts'
import type { AskAiOptions } from '#agent/asking/entry/AskAiOptions.ts'
import { readText } from '#app/i18n/i18n.ts'
import { isAgentInterval } from '#packages/core/agent/AgentChartContext.ts'
import {
  clipEntryText,
  normalizeEntryCount,
  normalizeEntryDate,
  normalizeEntryInstrumentId,
  roundEntryNumber,
} from '#packages/core/agent/entryChecks.ts'
import type { EntryData, Mention } from '#packages/core/agent/TurnRequest.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { BacktestStatistics, BacktestTrade } from '#pine/backtest/BacktestResult.ts'
import type { ZeroTradeDiagnosis } from '#scripts/report/curves/buildZeroTradeDiagnosis.ts'
import { translateScriptMessage } from '#scripts/editor/translateScriptMessage.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'
import type { RunNotice } from '#scripts/run/RunBars.ts'
import { buildScriptRef, type AskScriptHandle } from './scriptRef.ts'

export type BacktestFocus = 'summary' | 'zero_trades' | 'trade'

/** The instrument and the bars of a backtest, as a question names them. */
export interface BacktestAskContext {
  symbol: { label: string; mentions: Mention[] }
  timeframe: string
  /**
   * Becomes the `interval` of the entry and part of the object key, so it has to be a value that
   * `isAgentInterval` accepts, not a label.
   */
  rawTimeframe: string
}

interface AskedBacktest {
  focus: BacktestFocus
  result: BacktestReport
  /** Of the window on show. Without them, the whole run's. */
  metrics?: BacktestStatistics | undefined
  /** The trades of that window. Without them, the whole run's. */
  shownTrades?: readonly BacktestTrade[] | undefined
  /** The number of the trade in focus, from 1. */
  focusN?: number | undefined
  /**
   * Read only when the focus is `zero_trades`; with another focus it is left out of the entry.
   */
  zeroTrade?: ZeroTradeDiagnosis | undefined
}

/** On each side of the trade in focus, or the last ones. A question has no room for more (`fitEntryData`). */
const TRADES = { around: 30, last: 60 }
/**
 * `details` and `warnings` limit how many items are sent. The other figures limit the length of a
 * single text.
 */
const MAX = { code: 24, market: 8, type: 16, summary: 200, details: 8, detail: 160, warnings: 5, warning: 160 }
const PRICE_DECIMALS = 8

/**
 * Joins the script handle and the context to the asked backtest. An absent symbol code gives null
 * data and no object key. Null data can also come from buildBacktestEntry, and then the object key
 * is still there.
 */
export function buildBacktestAskPayload({
  ref,
  context,
  ...asked
}: AskedBacktest & { ref: AskScriptHandle; context: BacktestAskContext }): Pick<AskAiOptions, 'data' | 'object'> {
  const { code, market } = asked.result.symbol
  if (!code) return { data: null }
  // The id comes from the mention of the instrument, so the data and the visible mention name the
  // same one. Without it the object key falls back to the symbol code.
  const instrumentId = context.symbol.mentions.find(({ kind }) => kind === 'instrument')?.id
  const interval = context.rawTimeframe
  const script = buildScriptRef(ref.entry)
  return {
    data: buildBacktestEntry({ ...asked, script, symbol: { code, market }, instrumentId, interval }),
    object: scriptObjectKey(script.ref, instrumentId ?? code, interval),
  }
}

/** Null for a run whose dates or timeframe the agent could not name. */
export function buildBacktestEntry({
  focus,
  script,
  result,
  metrics = result.metrics,
  shownTrades = result.trades,
  symbol,
  instrumentId,
  interval,
  focusN,
  zeroTrade,
}: AskedBacktest & {
  script: ReturnType<typeof buildScriptRef>
  symbol: { code: string; market: string }
  instrumentId?: string | undefined
  interval: string
}): EntryData | null {
  const { dataMeta, interactionStats } = result
  // Kept apart from the effective dates because both pairs are sent: the requested range may be
  // wider than the bars that were loaded.
  const [requestedFrom, requestedTo] = [dataMeta.requestedStartDate, dataMeta.requestedEndDate].map(normalizeEntryDate)
  const effectiveFrom = normalizeEntryDate(dataMeta.effectiveStartDate) ?? requestedFrom
  const effectiveTo = normalizeEntryDate(dataMeta.effectiveEndDate) ?? requestedTo
  // An effective date that is absent or does not normalise has already been replaced by the
  // requested one, so this fails only if both are unusable, or if the interval is.
  if (!isAgentInterval(interval) || !effectiveFrom || !effectiveTo) return null
  const { adjustment } = dataMeta
  const rows = selectTradeRows({ result, focus, focusN, shownTrades })
  // `||` rather than `??`, so a loaded count of 0 also falls back to the bars of the backtest.
  const bars = normalizeEntryCount(dataMeta.loadedBarCount || result.backtestBarCount)
  // An empty summary doubles as the sign that there is no diagnosis to send. `zeroTrade` is
  // therefore read further down only when its summary has text.
  const summary = focus === 'zero_trades' ? clipEntryText(zeroTrade?.summary, MAX.summary) : ''
  // Optional parts are set to undefined and then removed, so the entry has no keys without a
  // value. `focusN` is sent only if a row bears that number, which keeps it from pointing at a
  // trade the agent cannot see.
  return withoutUndefined({
    kind: 'backtest',
    focus,
    script,
    instrumentId: normalizeEntryInstrumentId(instrumentId),
    symbol: { code: clipEntryText(symbol.code, MAX.code), market: clipEntryText(symbol.market, MAX.market) },
    interval,
    adjustment: adjustment === 'qfq' || adjustment === 'hfq' ? adjustment : 'raw',
    adjustDegraded: dataMeta.adjustDegraded === true,
    range: withoutUndefined({ requestedFrom, requestedTo, effectiveFrom, effectiveTo, bars }),
    config: describeConfig(result.config),
    metrics: roundBacktestMetrics(metrics),
    trades: withoutUndefined({
      total: shownTrades.length,
      rows: rows.length > 0 ? rows : undefined,
      focusN: focus === 'trade' && rows.some(({ n }) => n === focusN) ? focusN : undefined,
    }),
    rejections: { entry: interactionStats.entryRejectReasons, close: interactionStats.closeRejectReasons },
    zeroTrade: summary
      ? {
          summary,
          details: zeroTrade!.details.slice(0, MAX.details).map((detail) => clipEntryText(detail, MAX.detail)),
        }
      : undefined,
    warnings: warningsForQuestion(result.notices, result.warnings),
    data: {
      ...(dataMeta.historyTruncated && { historyTruncated: true }),
      ...(dataMeta.realtimeTailRemoved && { realtimeTailRemoved: true }),
    },
  })
}

/** Whatever makes the figures less reliable comes first. */
export function warningsForQuestion(notices: readonly RunNotice[], warnings: readonly string[] = []) {
  // The order matters because of the cut below: with three notices and four warnings, the three
  // notices and the first two warnings are sent. Without texts the result is undefined, so the
  // entry has no `warnings` key.
  const texts = [...notices.map(({ message }) => readText(message)), ...warnings].map(translateScriptMessage)
  return texts.length > 0 ? texts.slice(0, MAX.warnings).map((text) => clipEntryText(text, MAX.warning)) : undefined
}

/** Each row bears the trade's number in the whole result. */
export function selectTradeRows({
  result: { trades },
  focus,
  focusN = 0,
  shownTrades = trades,
}: Pick<AskedBacktest, 'result' | 'focus' | 'focusN' | 'shownTrades'>) {
  // The default of 0 gives index -1, which finds no trade, so a trade focus without a number
  // yields no rows.
  const at = focusN - 1
  if (focus === 'zero_trades' || (focus === 'trade' && !trades[at])) return []
  // Number 100 has index 99 and takes trades 70 to 130, which is 61 rows. Number 5 takes 1 to 35:
  // Math.max stops the start at 0, since a negative start would count from the end of the array.
  // The neighbours come from the whole run, even if a window is on show; the other case takes the
  // last 60 of the window.
  const asked =
    focus === 'trade'
      ? trades.slice(Math.max(0, at - TRADES.around), at + TRADES.around + 1)
      : shownTrades.slice(-TRADES.last)
  // The number is found by identity, so the shown trades must be the very objects of the result; a
  // copy would get number 0. Searching from the end is quick for the last trades of a long run.
  return asked.map((trade) => ({ n: trades.lastIndexOf(trade) + 1, ...describeTrade(trade) }))
}

export function roundBacktestMetrics(metrics: BacktestStatistics) {
  // JSON has no infinity or NaN, so such a figure is written as null. Unlike undefined, null keeps
  // the key, which tells the agent that the figure exists but has no value.
  const round = (value: number, decimals: number) => (Number.isFinite(value) ? roundEntryNumber(value, decimals) : null)
  return {
    totalTrades: round(metrics.totalTrades, 0),
    winRatePct: round(metrics.winRate, 2),
    totalReturnPct: round(metrics.totalReturnPct, 2),
    annualizedReturnPct: round(metrics.annualizedReturn, 2),
    maxDrawdownPct: round(metrics.maxDrawdownPct, 2),
    profitFactor: round(metrics.profitFactor, 3),
    sharpe: round(metrics.sharpeRatio, 3),
    sortino: round(metrics.sortinoRatio, 3),
    expectancy: round(metrics.expectancy, 2),
    avgHoldingBars: round(metrics.avgHoldingBars, 1),
    maxConsecutiveLosses: round(metrics.maxConsecutiveLosses, 0),
    buyHoldReturnPct: round(metrics.buyHoldReturnPct, 2),
    totalFees: round(metrics.totalFees, 2),
    tradesPerMonth: round(metrics.tradesPerMonth, 2),
  }
}

/** The context of a result. Undefined for an instrument that the service could not find. */
export function backtestContextOf(
  { symbol, timeframe }: Pick<BacktestReport, 'symbol' | 'timeframe'>,
  timeframeLabel: string,
): BacktestAskContext | undefined {
  // No mention means no context, and callers such as askAboutTrade stop there.
  const mention = instrumentMentionFor(symbol)
  return mention && { symbol: mention, timeframe: timeframeLabel, rawTimeframe: timeframe }
}

/**
 * Prices and quantity keep eight decimals, so that small prices do not round to zero, while money
 * and percentages keep two.
 */
function describeTrade(trade: BacktestTrade) {
  return {
    direction: trade.direction,
    entryMs: trade.entryTime,
    entryPrice: roundEntryNumber(trade.entryPrice, PRICE_DECIMALS),
    exitMs: trade.exitTime,
    exitPrice: roundEntryNumber(trade.exitPrice, PRICE_DECIMALS),
    qty: roundEntryNumber(trade.qty, PRICE_DECIMALS),
    netPnl: roundEntryNumber(trade.netPnl, 2),
    returnPct: roundEntryNumber(trade.returnPct, 2),
    holdingBars: trade.holdingBars,
    exitReason: trade.exitReason,
  }
}

/**
 * The lot size is sent as a whole number of at least 1: 2.7 becomes 2, and 0.5, which rounds down
 * to 0, is raised to 1.
 */
function describeConfig(config: BacktestReport['config']) {
  return {
    initialCapital: roundEntryNumber(config.initialCapital, 2),
    positionSizePct: roundEntryNumber(config.positionSizePct, 2),
    commission: {
      type: clipEntryText(config.commissionType, MAX.type),
      value: roundEntryNumber(config.commission, 6),
    },
    slippageTicks: roundEntryNumber(config.slippage, 4),
    allowShort: config.allowShort,
    marginLong: roundEntryNumber(config.marginLong, 2),
    marginShort: roundEntryNumber(config.marginShort, 2),
    lotSize: Math.max(1, Math.floor(positiveOr(config.lotSize, 1))),
    processOrdersOnClose: config.processOrdersOnClose,
  }
}
