/*
 * Shows the cards of a written script from fixed data: one draft that compiled, one that failed
 * its check, and the figures of a backtest. Nothing is compiled or run here. Both drafts spread
 * the same base and differ only in their state and check.
 */
import { PineDraftCard } from '#agent/actions/scripts/drafts/PineDraftCard.tsx'
import { RunFigures } from '#agent/actions/scripts/runs/RunFigures.tsx'
import type { PineRunResult } from '#packages/core/agent/actions/scriptActions.ts'
import type { PineDraft } from '#packages/core/agent/pineDraft.ts'
import { sampleTurn } from '#packages/core/agent/samples.testing.ts'

const SOURCE = `//@version=5
strategy("Two averages")
fast = ta.sma(close, 5)
slow = ta.sma(close, 20) // of a month
if ta.crossover(fast, slow)
    strategy.entry("L", strategy.long)`

const sourceSha256 = '0'.repeat(64)
/**
 * `as const` keeps 'pine' and 'strategy' as literal types. As plain strings they would not fit
 * `PineDraft` after the spread.
 */
const base = { draftId: 'a', language: 'pine', kind: 'strategy', source: SOURCE, sourceSha256 } as const

/**
 * `validationState` is also the React key below, so each state may occur only once.
 */
const DRAFTS: PineDraft[] = [
  {
    ...base,
    validationState: 'compiled',
    check: { stage: 'run', bars: 2917, plots: 0, strategy: { orders: 166, closedTrades: 83 } },
  },
  {
    ...base,
    validationState: 'check_failed',
    check: {
      stage: 'compile',
      bars: 0,
      plots: 0,
      errors: [{ type: 'parse', message: '函数未定义: ta.crosses', line: 5, name: 'ta.crosses' }],
    },
  },
]

/**
 * Rates are in percent, not fractions: 9 wins in 27 trades make 33.33. `profitFactor` is null, so
 * the figures also have to cope with a value that is absent.
 */
const RUN: PineRunResult = {
  sourceSha256,
  target: 'sandbox',
  mode: 'backtest',
  interval: '1d',
  barCount: 999,
  status: 'ok',
  errors: [],
  warnings: [],
  plots: [],
  backtest: {
    totalTrades: 27,
    winRate: 33.33,
    totalReturnPct: -6.76,
    annualizedReturn: -2.5,
    maxDrawdownPct: 40.85,
    sharpeRatio: 0.07,
    profitFactor: null,
    buyHoldReturnPct: 15.02,
    avgHoldingBars: 17.26,
  },
}

/** What an answer shows of a script that it has written, and of its run. */
export function ScriptSamples() {
  return (
    <>
      {DRAFTS.map((pineDraft) => (
        <section key={pineDraft.validationState} className="turn">
          <PineDraftCard turn={sampleTurn(undefined, { pineDraft })} />
        </section>
      ))}
      <section className="turn">
        <RunFigures result={RUN} />
      </section>
    </>
  )
}
