import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { stepsOf } from '#pine/backtest/runPolicy.ts'
import { resolveTradeRule } from '#pine/backtest/tradeRule.ts'
import type { InputOverrideValue } from '#scripts/library/store/ScriptState.ts'
import type { ScriptRunOptions } from '#scripts/runtime/pool/prepareScriptExecutionConfig.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

interface RunSubject {
  symbol: StockInfo
  timeframe: string
  inputOverrides: Record<string, InputOverrideValue>
  isLastBarForming: boolean
}

/** The one place that says what a script learns about the chart on which it runs. */
export function buildScriptRunOptions(subject: RunSubject): ScriptRunOptions {
  const { symbol, timeframe, isLastBarForming } = subject
  const { code, name, market, type, tickSize, sessionProfile } = symbol
  const inputs = Object.entries(subject.inputOverrides)
  return {
    timeframe,
    symbolInfo: {
      ticker: symbol.displaySymbol ?? code,
      tickerId: toQualifiedCode(symbol),
      prefix: market,
      description: name,
      mintick: tickSize,
      market,
      type,
      sessionProfile,
    },
    // A backtest puts its own settings in their place, which have the same steps.
    strategyConfig: stepsOf(resolveTradeRule(symbol)),
    inputOverrides: new Map(
      inputs.map(([title, value]) => [title, typeof value === 'boolean' ? Number(value) : value]),
    ),
    realtimeLastBarMode: isLastBarForming ? 'stream_update' : undefined,
    // The chart's own marks are worked out with the same ones.
    chanLunParams: { ...useAppStore.getState().chanLunParams, timeframe },
  }
}
