/*
 * Puts the facts of a finished backtest into words for the user. The warnings of a result are
 * translated at once and keep that language, while the note on unsupported parameters is a
 * function that translates whenever it is called.
 */
import { t, type PageText } from '#app/i18n/i18n.ts'
import { decimalSum } from '#packages/core/math/Decimal.ts'
import type { PineScriptMeta } from '#packages/core/scripts/PineScriptResult.ts'
import { createMarketSimModel } from '#pine/strategy/account/marketSimModels.ts'
import { translateScriptMessage } from '#scripts/editor/translateScriptMessage.ts'
import type { BacktestWarningsInput } from '#pine/backtest/BacktestEngine.ts'

const PARAM_LABEL_KEYS = new Map([
  ['currency', 'scriptingUi.backtest.paramCurrency'],
  ['close_entries_rule', 'scriptingUi.backtest.paramCloseEntriesRule'],
])

/** What a `BacktestEngine` of the page is given to fill the warnings of its results. */
export function collectBacktestWarnings(input: BacktestWarningsInput): string[] {
  const { window, scriptResult, warmupCount, openQty, config } = input
  // The larger count is taken, not the sum, so that an exit which both sources report is not told
  // twice.
  const exitsWithoutTriggers = Math.max(
    window.exitWithoutTriggersCount,
    window.rejections.filter(({ reason }) => reason === 'exit_without_triggers').length,
  )
  const pendingOrders = window.pendingOrdersAtEnd
  // Called only when no trade closed. With a warm-up of 50 bars, an entry on index 49 does not
  // count as a try, and one on index 50 does.
  const triedToEnter = () =>
    scriptResult.strategyCommands.some(
      ({ kind, barIndex }) => (kind === 'entry' || kind === 'order') && barIndex >= warmupCount,
    )
  const warnings = [
    window.processOrdersOnClose && t('scriptingUi.backtest.onCloseAssumption'),
    window.pointValueMissing && t('scriptingUi.rules.noContractMultiplier'),
    ...createMarketSimModel({ mode: config.marketSimMode }).ruleTips.map((tip) => translateScriptMessage(tip)),
    exitsWithoutTriggers > 0 && t('scriptingUi.backtest.exitWithoutTriggers', { count: exitsWithoutTriggers }),
    ...describeMarginCalls(window),
    ...window.riskHaltBars.map((bar) => t('scriptingUi.backtest.riskHaltBar', { bar: bar + 1 })),
    pendingOrders > 0 && t('scriptingUi.backtest.pendingOrdersAtEnd', { count: pendingOrders }),
    openQty > 0 && !window.liquidatedAtEnd && t('scriptingUi.backtest.openPositionAtEnd', { qty: openQty }),
    window.closedTrades.length === 0 &&
      t(triedToEnter() ? 'scriptingUi.project.noFillDetail' : 'scriptingUi.project.noEntry'),
  ]
  // Conditions that do not hold leave `false` or undefined in the list, which the type check
  // removes. The set then drops repeated texts and keeps the order of the first ones.
  return [...new Set(warnings.filter((warning) => typeof warning === 'string'))]
}

export function describeUnsupportedParams({ unsupportedParams = [] }: PineScriptMeta): PageText | undefined {
  if (unsupportedParams.length === 0) return undefined
  return () => {
    // A name without a label of its own is shown as the script writes it.
    const labels = unsupportedParams.map((name) => (PARAM_LABEL_KEYS.has(name) ? t(PARAM_LABEL_KEYS.get(name)!) : name))
    return t('scriptingUi.backtest.unsupportedParams', { params: labels.join(t('configUi.common.listSeparator')) })
  }
}

function describeMarginCalls({ marginCallBars, fills }: BacktestWarningsInput['window']): string[] {
  const soldByBar = new Map<number, number>()
  // One bar can have several forced fills, recognised by the prefix of their order id.
  // `decimalSum` avoids results such as 0.30000000000000004.
  for (const { orderId, barIndex, qty } of fills) {
    if (orderId.startsWith('margin_call')) soldByBar.set(barIndex, decimalSum(soldByBar.get(barIndex) ?? 0, qty))
  }
  // A bar without such a fill is still told, with a quantity of 0.
  return marginCallBars.map((bar) =>
    t('scriptingUi.backtest.marginCallBar', { bar: bar + 1, qty: soldByBar.get(bar) ?? 0 }),
  )
}
