/*
 * Packs a result that the engine really made, clones it as posting between threads would, and
 * expects the unpacked one to equal it.
 */
import { expect, test } from 'vitest'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import { testEngine } from '#pine/samples/runScript.testing.ts'
import { packScriptResult, unpackScriptResult } from './packedScriptResult.ts'

const HALTING = `//@version=5
strategy("S", default_qty_type=strategy.percent_of_equity, default_qty_value=100)
strategy.risk.max_drawdown(1, strategy.percent_of_equity)
strategy.entry("E", bar_index % 6 < 3 ? strategy.long : strategy.short)
`

test('a strategy’s result arrives from a worker as the engine made it', () => {
  const result = testEngine.execute(HALTING, randomWalk(200, 1), { strategyConfig: {} })
  const halted = result.strategyRuntimeOutput!.barSnapshots.map(({ riskHalted }) => riskHalted)
  // Both values must occur in the run, or a flag that always came back as false could still pass.
  expect(new Set(halted)).toEqual(new Set([false, true]))
  expect(unpackScriptResult(structuredClone(packScriptResult(result)))).toEqual(result)
})
