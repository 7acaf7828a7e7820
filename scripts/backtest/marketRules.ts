/*
 * Works out what a backtest may use on one instrument, and fits a request to it. The instrument's
 * trade rule is widened with a label, timeframes and tips. The adjustment starts from that rule,
 * replaces a timeframe that is not available, and writes the rule into the settings. Labels and
 * tips are translated on the spot, so a resolved rule keeps the language of that moment.
 */
import { t } from '#app/i18n/i18n.ts'
import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isAShareMarket } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import type { BacktestConfig, BacktestTradeDirection } from '#pine/backtest/BacktestConfig.ts'
import { BACKTEST_TIMEFRAMES } from '#pine/backtest/requestedBars.ts'
import { resolveTradeRule, withTradeRule, type TradedInstrument, type TradeRule } from '#pine/backtest/tradeRule.ts'

const RULE_VERSION = 1

const MARKET_LABEL_KEYS: Record<string, string> = {
  HK: 'sweepUi.backtest.marketHk',
  US: 'sweepUi.backtest.marketUsStock',
  FUTURES: 'sweepUi.backtest.marketFutures',
  FUT: 'sweepUi.backtest.marketFutures',
}

/** The market FX holds every instrument that trades around the clock. */
const FX_LABEL_KEYS: Record<string, string> = {
  crypto: 'sweepUi.backtest.marketCrypto',
  stock: 'sweepUi.backtest.marketUsStock',
  commodity: 'sweepUi.backtest.marketCommodity',
  futures: 'sweepUi.backtest.marketCommodity',
}

export type BacktestInstrument = StockInfo & TradedInstrument

/** What a backtest must know of one instrument, and what its settings may offer. */
export interface MarketBacktestRule extends TradeRule {
  marketLabel: string
  ruleVersion: number
  defaultTradeDirection: BacktestTradeDirection
  tradeDirectionCapability: Record<BacktestTradeDirection, boolean>
  supportedTimeframes: string[]
  /**
   * The rest of `BACKTEST_TIMEFRAMES`. A timeframe outside that list is in neither collection.
   */
  unsupportedTimeframes: ReadonlySet<string>
  ruleTips: string[]
}

interface BacktestRequest {
  timeframe: string
  tradeDirection: BacktestTradeDirection
  backtestConfig: BacktestConfig
}

/**
 * A-shares are tested first, then `FX` by its type, then the table by the exact market name. A
 * type that `FX` does not list is told as forex, and a market that no step knows gets the label
 * for unknown ones.
 */
export function marketRuleLabel(market: string, type = ''): string {
  if (isAShareMarket(market)) return t('sweepUi.backtest.marketAShare')
  if (market === 'FX' || market === 'FOREX') return t(FX_LABEL_KEYS[type] ?? 'sweepUi.backtest.marketForex')
  return t(MARKET_LABEL_KEYS[market] ?? 'sweepUi.backtest.marketUnknown')
}

export function resolveMarketBacktestRule(symbol: BacktestInstrument | null): MarketBacktestRule {
  const tradeRule = resolveTradeRule(symbol)
  const { market, tickSize, pointValueMissing } = tradeRule
  // Without a symbol every timeframe is offered. The filter keeps the order of
  // `BACKTEST_TIMEFRAMES`, on which the search for a longer one depends.
  const supportedTimeframes = BACKTEST_TIMEFRAMES.filter((id) => !symbol || isTimeframeSupported(symbol, id))
  const unsupportedTimeframes = new Set(BACKTEST_TIMEFRAMES.filter((id) => !supportedTimeframes.includes(id)))

  const ruleTips = [t('scriptingUi.rules.matchingSemantics'), t('scriptingUi.rules.noMarketLimits')]
  // A tick size of 0 gives no tip.
  if (tickSize > 0) ruleTips.push(t('scriptingUi.rules.tickSize', { tick: tickSize }))
  if (pointValueMissing) ruleTips.push(t('scriptingUi.rules.noContractMultiplier'))
  // The lack of 1h alone stands for having no intraday bars.
  if (unsupportedTimeframes.has('1h')) ruleTips.push(t('scriptingUi.rules.noMinuteData'))

  return {
    ...tradeRule,
    marketLabel: marketRuleLabel(market, symbol?.type),
    ruleVersion: RULE_VERSION,
    defaultTradeDirection: 'both',
    tradeDirectionCapability: { both: true, long_only: true, short_only: true },
    supportedTimeframes,
    unsupportedTimeframes,
    ruleTips,
  }
}

/** A timeframe that the instrument lacks gives way to the next longer one. `adjustments` tells the user what changed. */
export function adjustBacktestRequestForMarket(request: BacktestRequest & { symbol: BacktestInstrument | null }) {
  const { symbol, tradeDirection } = request
  const rules = resolveMarketBacktestRule(symbol)
  const wanted = normalizeTimeframe(request.timeframe)
  // `find` stops at the first match, which is the nearest longer timeframe only while the list
  // runs from short to long. For 5m on an instrument with 1d and 1w it gives 1d.
  const longer = rules.supportedTimeframes.find((id) => getMinutes(id) >= getMinutes(wanted))
  // Without a symbol the wish stands as it is. Where nothing as long is supported, 1d is the last
  // resort.
  const timeframe = !symbol || isTimeframeSupported(symbol, wanted) ? wanted : (longer ?? '1d')

  const adjustments: string[] = []
  // Compared after normalising, so another spelling of the same timeframe is not reported as a
  // change. The message quotes what was asked for in its own spelling.
  if (timeframe !== wanted) {
    const params = { from: request.timeframe, to: timeframe, market: rules.marketLabel }
    adjustments.push(t('sweepUi.backtest.timeframeAdjusted', params))
  }
  // This only adds a note: the direction itself is returned unchanged.
  if (tradeDirection === 'short_only') adjustments.push(t('sweepUi.backtest.shortOnlyAdjustment'))
  const backtestConfig = withTradeRule(request.backtestConfig, rules, tradeDirection)
  return { rules, timeframe, tradeDirection, backtestConfig, adjustments }
}
