// The data of a question about a long backtest, beside the least that it takes: the hash of the script, and the JSON.
import { speak } from '#app/i18n/speak.testing.ts'
import { sha256Hex } from '#packages/core/math/sha256Hex.ts'
import { sampleReport } from '#scripts/report/sampleReport.testing.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { buildBacktestAskPayload } from './backtestEntry.ts'
import { resolveAskScriptRef } from './scriptRef.ts'

const TRADES = 10_000

await speak('en')
/**
 * The side flips from bar to bar, so an order reverses the position the previous one opened. That
 * yields about one trade per bar, hence one close more than the trades wanted.
 */
const report = sampleReport({
  closes: Array.from({ length: TRADES + 1 }, (_, bar) => 100 + (bar % 7)),
  orders: 'strategy.entry("E", bar_index % 2 == 0 ? strategy.long : strategy.short, qty=1)',
  config: { initialCapital: 1e6 },
})
/**
 * buildBacktestEntry returns null without an effective range, and prepare would then have no data
 * to measure.
 */
const dates = { effectiveStartDate: '2024-01-01', effectiveEndDate: '2051-05-18' }
const result = { ...report, dataMeta: { ...report.dataMeta, ...dates } }
// A run with fewer trades would still be timed, but under a name that promises 10,000.
if (result.trades.length < TRADES) throw new Error(`only ${result.trades.length} trades`)
const code = `//@version=5\nstrategy("Long")\n${'// A line of some length\n'.repeat(400)}`
const context = { symbol: { label: 'Sample', mentions: [] }, timeframe: 'Daily', rawTimeframe: result.timeframe }

function prepare() {
  const ref = resolveAskScriptRef({ currentScriptId: null, savedScripts: [], currentCode: code }, 'This script')
  return buildBacktestAskPayload({ focus: 'summary', result, ref, context })
}

/**
 * One run outside the timing supplies the data that the baseline serialises, so both sides handle
 * the same content.
 */
const { data } = prepare()
if (!data) throw new Error('no data')
await compareSpeed({
  name: `what is asked about a backtest with ${TRADES} trades`,
  goal: 2,
  subject: prepare,
  baseline: () => [sha256Hex(code), JSON.stringify(data)],
})
