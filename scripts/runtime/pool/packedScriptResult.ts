// A strategy's result holds a record for each bar. The page takes 4.6 ms to receive 5,000 of them from a worker, more than
// all the rest of the result, and a sweep receives hundreds. So they travel as numbers and are put together again here.
import type { PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import type { BarSnapshot } from '#packages/core/scripts/StrategyExecutionReport.ts'

const NUMBERS_PER_SNAPSHOT = 14

export interface PackedScriptResult {
  /** Without its bar snapshots. */
  data: PineScriptResult
  snapshots?: { numbers: Float64Array; riskSettings: BarSnapshot['riskSettings'][] }
}

export function packScriptResult(result: PineScriptResult): PackedScriptResult {
  const report = result.strategyRuntimeOutput
  if (!report) return { data: result }
  const { barSnapshots } = report
  const numbers = new Float64Array(barSnapshots.length * NUMBERS_PER_SNAPSHOT)
  let at = 0
  for (const snapshot of barSnapshots) {
    numbers[at++] = snapshot.barIndex
    numbers[at++] = snapshot.time
    numbers[at++] = snapshot.open
    numbers[at++] = snapshot.high
    numbers[at++] = snapshot.low
    numbers[at++] = snapshot.close
    numbers[at++] = snapshot.equity
    numbers[at++] = snapshot.cash
    numbers[at++] = snapshot.netprofit
    numbers[at++] = snapshot.openprofit
    numbers[at++] = snapshot.positionSize
    numbers[at++] = snapshot.positionAvgPrice
    numbers[at++] = snapshot.closedTrades
    numbers[at++] = Number(snapshot.riskHalted)
  }
  return {
    data: { ...result, strategyRuntimeOutput: { ...report, barSnapshots: [] } },
    snapshots: { numbers, riskSettings: barSnapshots.map(({ riskSettings }) => riskSettings) },
  }
}

export function unpackScriptResult({ data, snapshots }: PackedScriptResult): PineScriptResult {
  if (!data.strategyRuntimeOutput || !snapshots) return data
  const { numbers } = snapshots
  let at = 0
  const barSnapshots = snapshots.riskSettings.map((riskSettings): BarSnapshot => ({
    barIndex: numbers[at++]!,
    time: numbers[at++]!,
    open: numbers[at++]!,
    high: numbers[at++]!,
    low: numbers[at++]!,
    close: numbers[at++]!,
    equity: numbers[at++]!,
    cash: numbers[at++]!,
    netprofit: numbers[at++]!,
    openprofit: numbers[at++]!,
    positionSize: numbers[at++]!,
    positionAvgPrice: numbers[at++]!,
    closedTrades: numbers[at++]!,
    riskSettings,
    riskHalted: numbers[at++] === 1,
  }))
  return { ...data, strategyRuntimeOutput: { ...data.strategyRuntimeOutput, barSnapshots } }
}
